// Pistes by difficulty, and lifts. A run that is mapped in pieces is one run.
import { afterQuiet } from '../../core/after-quiet.ts';
import { t } from '../../core/language/i18n.ts';
import type { IsLate } from '../../core/slices.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { PassVerdict } from '../../map/ports/labels.ts';
import { groundStations, type LiftPiece, starOn } from '../lifts/ground-stations.ts';
import { LiftCables, type LiftItem } from '../lifts/lift-cables.ts';
import type { StationSign } from '../lifts/lift-geometry.ts';
import type { Pass } from '../passes/pass.ts';
import { type LiveStatus, NO_SKI_STATUS, type SkiStatus } from '../status/live-status.ts';
import type { LineFeature } from './line-feature.ts';
import type { LineGround, LineLayerApi } from './line-layer-api.ts';
import { LineOverlay } from './line-overlay.ts';
import { difficultyStyle, type LineStyle, liftLabel, liftStyle } from './line-style.ts';
import { decodePistes, type LineTile } from './line-tile.ts';
import type { DrawnPath } from './lines-under.ts';
import { groupRuns, type RunGroups } from './run-groups.ts';

/** The course of a whole run, piece by piece, in degrees. */
export interface PisteGeometry {
  readonly kind: 'piste';
  readonly name: string;
  readonly difficulty: string;
  readonly pieces: readonly { readonly lon: number[]; readonly lat: number[] }[];
}

/**
 * The line is kept beside its piece because the choice of signs depends on the feature, while the
 * signs are built from the piece.
 */
interface LaidLift {
  readonly line: LineFeature;
  readonly piece: LiftPiece;
}

/** Resorts answer one by one, and thousands of lines are drawn anew. */
const ANSWERS_MS = 300;

/**
 * Spread over a finished style, so it replaces both the colour and the halo of a run.
 */
const CLOSED = { color: 0x8a94a3, halo: false };
const CLOSED_WIDTH = 0.85;
const STAR_COLOR = 0xffd24a;

/**
 * Lines are known by their place in feats, which changes with every new list, but ropes by feature
 * id, which does not. A lift may thus have a line, a rope or both, and the overrides here decide
 * which one is drawn, picked and lit.
 */
export class PisteLayer extends LineOverlay<LineFeature> {
  readonly #cables: LiftCables;
  #status: SkiStatus = NO_SKI_STATUS;
  #pass: Pass | null = null;
  #groups: RunGroups = [];
  /**
   * The list that the groups were made for. Groups hold places in that list and mean nothing for
   * another, so the two fields are set together.
   */
  #groupsOf: readonly LineFeature[] = [];

  constructor(api: LineLayerApi) {
    super({ kind: 'pistes', label: 'pistes', api });
    this.#cables = new LiftCables(api.scene, this.line.shared);
  }

  /** Once, when the source is made. */
  setStatus(status: SkiStatus): void {
    this.#status = status;
    // Asked anew at each call, so a hidden layer follows no ski area.
    status.follow(() => (this.visible ? sidsOf(this.feats) : []));
    let { revision } = status;
    // Many answers in a row lead to one restyle after a quiet spell, and to none if the revision
    // is the one last drawn.
    const settled = afterQuiet(this.api.clock, ANSWERS_MS, () => {
      // Most news say what the map shows already.
      if (status.revision === revision) return;
      revision = status.revision;
      this.restyle();
    });
    status.onChange(() => void settled());
    this.restyle(); // lines that are there already have asked for no news
  }

  setPass(pass: Pass | null): void {
    // Passes are compared by identity: one that was changed in place would not be drawn anew.
    if (pass === this.#pass) return;
    this.#pass = pass;
    this.restyle();
  }

  statusOf(line: LineFeature): LiveStatus | null {
    return this.#status.of(line);
  }

  get pass(): Pass | null {
    return this.#pass;
  }

  /**
   * Null both without a pass and where the pass has no verdict on this line.
   */
  passStatus(line: LineFeature): PassVerdict | null {
    return this.#pass?.featureStatus(line) ?? null;
  }

  override decodeTile(json: unknown): readonly LineFeature[] {
    return decodePistes(json as LineTile);
  }

  /**
   * Nothing is filtered out. This is the point where the status of each ski area among the lines
   * is asked for.
   */
  override select(lines: readonly LineFeature[]): readonly LineFeature[] {
    for (const sid of sidsOf(lines)) this.#status.want(sid);
    return lines;
  }

  /**
   * The pass comes first and closure last, so a closed line is grey under any pass, while the
   * widths multiply: an expert run under a pass that halves widths is 1.15 × 0.5 × 0.85, about
   * 0.49 wide.
   */
  override styleOf(line: LineFeature): LineStyle {
    const { type, lift, tunnel, difficulty } = line;
    const own = type === 'lift' ? liftStyle(lift, tunnel) : difficultyStyle(difficulty);
    const style = this.#underPass(line, own);
    if (!this.#status.closed(line)) return style;
    const { wmul, cable } = style;
    return {
      ...style,
      ...CLOSED,
      wmul: wmul * CLOSED_WIDTH,
      ...(cable && { cable: cable * CLOSED_WIDTH }),
    };
  }

  /**
   * Without a verdict the style is returned as it is. Runs with a halo are the black ones; unless
   * included, they take a fixed dark shade in place of the pass's tint, but still the pass's
   * width.
   */
  #underPass(line: LineFeature, style: LineStyle): LineStyle {
    const access = this.passStatus(line)?.access;
    if (!this.#pass || !access) return style;
    const { color, wmul } = this.#pass.draw(style.color, access);
    const { cable } = style;
    return {
      ...style,
      color: style.halo && access !== 'included' ? blackUnderPass(access) : color,
      wmul: style.wmul * wmul,
      ...(cable && { cable: cable * wmul }),
    };
  }

  override labelOf({ type, lift, difficulty, tunnel }: LineFeature): string {
    if (type === 'run') return t(difficultyStyle(difficulty).label);
    return tunnel ? `${t(liftLabel(lift))} ${t('(in a tunnel)')}` : t(liftLabel(lift));
  }

  /**
   * Works at once even if the groups are not ready, by finishing them without pauses. A line in
   * one piece has null there and is its own only part.
   */
  override partsOf(index: number): readonly number[] {
    this.#group(() => false).next(); // without a pause it is one step
    return this.#groups[index] ?? [index];
  }

  /**
   * Keeps hold of the list it began with, as feats may be replaced during a pause. If it is given
   * up halfway, the old pair of fields stays and the next call groups again.
   */
  *#group(isLate: IsLate): Generator<void, void> {
    const { feats } = this;
    if (this.#groupsOf === feats) return;
    this.#groups = yield* groupRuns(feats, isLate);
    this.#groupsOf = feats;
  }

  /** Null for none there. */
  geometryOf(index: number): PisteGeometry | null {
    const line = this.feats[index];
    if (!line) return null;
    const pieces = this.partsOf(index).map((part) => {
      const { lon, lat } = this.feats[part] as LineFeature;
      return { lon: [...lon], lat: [...lat] };
    });
    return { kind: 'piste', name: line.name, difficulty: line.difficulty, pieces };
  }

  override frame(w: number, h: number, pixelRatio: number, exag: number, hide = false): void {
    super.frame(w, h, pixelRatio, exag, hide);
    this.#cables.setAlpha(this.alpha);
  }

  protected override *laid(ground: LineGround, isLate: IsLate): Generator<void, void> {
    // Grouping first, with pauses, spares partsOf below from doing it all in one step.
    yield* this.#group(isLate);
    const heightAt: HeightFunction = (x, z) => ground.finestHeightAt(x, z);
    const lifts: LaidLift[] = [];
    const ropes: LiftItem[] = [];
    for (const [index, line] of this.feats.entries()) {
      if (isLate()) yield;
      if (line.type !== 'lift') continue;
      const { id, lift: kind } = line;
      const { x, z, src, color: own } = this.line.polys[index] ?? {};
      if (!x || !z || !src) continue;
      const color = own ?? 0;
      // Parts are in ascending order, so all pieces of one funicular get the same number: pieces
      // at 4 and 7 both get 4.
      const [lift = index] = this.partsOf(index);
      lifts.push({ line, piece: { lift, x, z, color } });
      // The style is asked for again because the polys carry no cable width. Lifts in a tunnel
      // have none and get no rope.
      const { cable } = this.styleOf(line);
      if (cable) ropes.push({ id, kind, x, z, src, color, wmul: cable });
    }
    yield* this.#cables.build(ropes, this.#signs(lifts, heightAt), heightAt, isLate);
    // What glows on the ground may have a rope by now.
    const { hl } = this.line;
    // Lighting the same place again hands the glow from the ground line to the rope. Below 0
    // nothing is lit.
    if (typeof hl === 'number' && hl >= 0) this.light(hl);
  }

  /** Of lifts on the ground, and of those that the pass lists one by one. */
  #signs(lifts: readonly LaidLift[], heightAt: HeightFunction): StationSign[] {
    // A funicular counts with or without a tunnel, other lifts only in one, and a railway in
    // neither case.
    const onGround = lifts.filter(
      ({ line: { lift, tunnel } }) => lift === 'funicular' || (tunnel && lift !== 'railway'),
    );
    // Without a pass that lists single lifts this is null, and no lift gets a star.
    const pass = this.#pass?.perLift ? this.#pass : null;
    const listed = lifts.filter(({ line }) => pass?.liftEntry(line));
    return [
      ...groundStations(
        onGround.map(({ piece }) => piece),
        heightAt,
      ),
      ...listed.flatMap(({ piece }) => starOn(piece, heightAt, STAR_COLOR) ?? []),
    ];
  }

  protected override cleared(): void {
    this.#cables?.clear();
  }

  protected override ropeOf(index: number): DrawnPath | null {
    return this.#cables.drawnRope(this.feats[index]?.id ?? '', this.api.camera);
  }

  /**
   * Either the rope or the ground line glows: with a rope, -1 puts out the line on the ground. The
   * rope is set before the return, so that it is updated even when the ground line has changed
   * too. A place without a line lights nothing, as its id is empty.
   */
  protected override light(index: number): boolean {
    const id = this.feats[index]?.id ?? '';
    const hasRope = this.#cables.has(id);
    const isRopeNew = this.#cables.setHighlight(id);
    return super.light(hasRope ? -1 : index) || isRopeNew;
  }

  override dispose(): void {
    super.dispose();
    this.#cables.dispose();
  }
}

/**
 * Lines without a ski area are left out, and each area comes once however many lines it has.
 */
const sidsOf = (lines: readonly LineFeature[]) => new Set(lines.flatMap(({ sid }) => sid || []));

/** A black run would hardly change by a tint. */
const blackUnderPass = (access: string) => (access === 'not_included' ? 0x4b5563 : 0x2b3442);
