// Pistes by difficulty, and lifts. A run that is mapped in pieces is one run.
import { t } from '../../core/language/i18n.ts';
import type { PassVerdict } from '../../map/ports/labels.ts';
import type { LineFeature } from './line-feature.ts';
import type { LineLayerApi } from './line-layer-api.ts';
import { LineOverlay } from './line-overlay.ts';
import { difficultyStyle, type LineStyle, liftLabel, liftStyle } from './line-style.ts';
import { decodePistes, type LineTile } from './line-tile.ts';
import { type LiveStatus, NO_SKI_STATUS, type SkiStatus } from './live-status.ts';
import type { Pass } from './ski-pass.ts';

/** The course of a whole run, piece by piece, in degrees. */
export interface PisteGeometry {
  readonly kind: 'piste';
  readonly name: string;
  readonly difficulty: string;
  readonly pieces: readonly { readonly lon: number[]; readonly lat: number[] }[];
}

export class PisteLayer extends LineOverlay<LineFeature> {
  #status: SkiStatus = NO_SKI_STATUS;
  #pass: Pass | null = null;

  constructor(api: LineLayerApi) {
    super({ kind: 'pistes', label: 'pistes', api });
  }

  /** Once, when the source is made. */
  setStatus(status: SkiStatus): void {
    this.#status = status;
    status.onChange(() => this.restyle());
  }

  setPass(pass: Pass | null): void {
    if (pass === this.#pass) return;
    this.#pass = pass;
    this.restyle();
  }

  statusOf(line: LineFeature): LiveStatus | null {
    return this.#status.of(line);
  }

  passStatus(line: LineFeature): PassVerdict | null {
    return this.#pass?.featureStatus(line) ?? null;
  }

  override decodeTile(json: unknown): readonly LineFeature[] {
    return decodePistes(json as LineTile);
  }

  override styleOf(line: LineFeature): LineStyle {
    return line.type === 'lift'
      ? liftStyle(line.lift, line.tunnel)
      : difficultyStyle(line.difficulty);
  }

  override labelOf({ type, lift, difficulty, tunnel }: LineFeature): string {
    if (type === 'run') return t(difficultyStyle(difficulty).label);
    return tunnel ? `${t(liftLabel(lift))} ${t('(in a tunnel)')}` : t(liftLabel(lift));
  }

  /** Null for none there. */
  geometryOf(_index: number): PisteGeometry | null {
    return null;
  }
}
