// How fine the terrain under the screen's centre is, in one line: whether a coarse picture is a limit of
// the data or of the distance. Pure. All spacings are metres.
import { type Translate, t } from '../../core/language/i18n.ts';

const RES_STEPS = [5, 10, 15, 30, 60, 120, 240, 480, 960];
/** Below this, spacings are told to a tenth of a metre. */
const FINE_M = 4.5;
/** Drawn spacings this much above the finest count as the finest, in words and for a shared link. */
const AT_FINEST = 1.25;
const AT_FINEST_LINK = 1.15;

const isLength = (m: number | null | undefined): m is number => Number.isFinite(m) && Number(m) > 0;

export function roundRes(m: number): number {
  if (!isLength(m)) return Number.NaN;
  if (m < FINE_M) return Math.round(10 * m) / 10;
  const off = (step: number) => Math.abs(Math.log(m / step));
  return RES_STEPS.reduce((best, step) => (off(step) < off(best) ? step : best));
}

export interface TerrainNoteInputs {
  readonly drawn?: number;
  readonly finest?: number;
  readonly loading?: boolean;
  readonly loadingRes?: number | null;
  /** Nothing finer is asked for from so far away. */
  readonly tooFar?: boolean;
  /** Where the release has finer ground. */
  readonly elsewhere?: { readonly res: number; readonly place: string } | null;
}

/** Null when nothing is drawn and nothing loads. */
export function terrainNote(
  { drawn, finest, loading, loadingRes, tooFar, elsewhere }: TerrainNoteInputs,
  tr: Translate = t,
  num: (value: number) => string = String,
): string | null {
  const m = (value: number) => `${num(roundRes(value))}\u00a0m`;
  if (loading) {
    return isLength(loadingRes)
      ? tr('Loading {res} terrain…', { res: m(loadingRes) })
      : tr('Loading terrain…');
  }
  if (!isLength(drawn)) return null;
  const best = isLength(finest) && finest < drawn ? finest : drawn;
  const res = m(drawn);
  if (drawn <= AT_FINEST * best || roundRes(best) === roundRes(drawn)) {
    const hasFiner = isLength(elsewhere?.res) && elsewhere.res < drawn / AT_FINEST;
    return hasFiner && elsewhere.place
      ? tr('{res} terrain, the finest here · {fin} in {place}', {
          res,
          fin: m(elsewhere.res),
          place: elsewhere.place,
        })
      : tr('{res} terrain, the finest here', { res });
  }
  const key = tooFar ? '{res} terrain · zoom in for {fin}' : '{res} terrain · {fin} not loaded yet';
  return tr(key, { res, fin: m(best) });
}

/** The spacing that a download's label names; null for terrain without one, undefined for no terrain. */
export function terrainLabelRes(label: unknown, deepRes = 0.8): number | null | undefined {
  if (label === 'Deep terrain') return deepRes;
  if (label === 'fine terrain') return 5;
  if (label === 'terrain') return null;
  const [, spacing] = /^(\d+(?:\.\d+)?) m terrain$/.exec(String(label)) ?? [];
  return spacing === undefined ? undefined : Number(spacing);
}

export interface TerrainStatus {
  readonly drawn: number;
  readonly finest: number;
  readonly tooFar: boolean;
  readonly laser: boolean;
  readonly pending: boolean;
}

/** With nothing on its way, it is the distance that keeps the ground coarse. */
export const mercTerrainStatus = ({
  drawn,
  finest,
  pending = false,
}: {
  drawn: number;
  finest: number;
  pending?: boolean;
}): TerrainStatus => ({ drawn, finest, tooFar: !pending, laser: false, pending: false });

/** A step of a shared close-up's camera onto finer ground; null waits for it. */
export function deepLinkStep({
  h,
  res,
  prevRes = Infinity,
  finest = Number.NaN,
}: {
  h: number;
  res: number;
  prevRes?: number;
  finest?: number;
}): { h: number; res: number; last: boolean } | null {
  if (!Number.isFinite(h) || !(res < prevRes)) return null;
  return { h, res, last: !(finest > 0) || res <= AT_FINEST_LINK * finest };
}
