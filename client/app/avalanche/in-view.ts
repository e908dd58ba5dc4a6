// What the window shows of the avalanche layer: its regions, and whose colours the ground wears.
import type { FarPainting } from '../../avalanche/far/far-painting.ts';
import type { AvyLayer } from '../../avalanche/layer.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { AvalancheLegend, DangerScale } from '../../map/ports/avalanche.ts';
import type { ShellContext } from '../shell-context.ts';
import { COLUMNS, createViewRays, type SeenGround } from '../view-rays.ts';

/**
 * Shares of the ground with which something comes into the legend and leaves it again: apart, so that no small
 * move of the camera changes anything.
 */
const COMES_AT = 0.12;
const GOES_BELOW = 0.04;

const isSeen = (share: number, wasSeen: boolean) => share >= (wasSeen ? GOES_BELOW : COMES_AT);

/** From near to far. */
export function scalesInView(
  slopeShare: number,
  shown: readonly DangerScale[],
): readonly DangerScale[] {
  const shares = { slopes: slopeShare, regions: 1 - slopeShare };
  return (['slopes', 'regions'] as const).filter((scale) =>
    isSeen(shares[scale], shown.includes(scale)),
  );
}

type Place = Pick<GroundHit, 'x' | 'z'>;

/** Steps from ray to ray: seen from afar, a region has room between them. */
const STEPS = 8;

/** Where a grid of rays met the ground, and between any four that did. */
export function groundUnder(rays: readonly (Place | null)[], columns: number): readonly Place[] {
  const between = rays.flatMap((a, i) => {
    const [b, c, d] = [rays[i + 1], rays[i + columns], rays[i + columns + 1]];
    if (!a || !b || !c || !d || (i + 1) % columns === 0) return [];
    return Array.from({ length: STEPS ** 2 }, (_, step) => {
      const [u, v] = [(step % STEPS) / STEPS, Math.floor(step / STEPS) / STEPS];
      const at = (axis: keyof Place) =>
        (1 - v) * ((1 - u) * a[axis] + u * b[axis]) + v * ((1 - u) * c[axis] + u * d[axis]);
      return { x: at('x'), z: at('z') };
    });
  });
  return [...rays.filter((hit) => hit !== null), ...between];
}

/** Stands among the regions for ground that lies in none: no service speaks for it. */
const OUTSIDE = '';

export interface InView extends Pick<AvalancheLegend, 'scales' | 'areMixed'> {
  readonly regions: ReadonlySet<string>;
  /** The ground wears its colours. Far ground has none before the regions' places are read. */
  readonly isPainted: boolean;
  /** True when it finds something else than before. */
  look(): boolean;
}

export function createInView(
  ctx: Pick<ShellContext, 'S' | 'map'>,
  layer: Pick<AvyLayer, 'regionOf'>,
  far: Pick<FarPainting, 'isRead' | 'regionNumberAt'>,
): InView {
  let regions: ReadonlySet<string> = new Set();
  let scales: readonly DangerScale[] = ['regions'];
  let areMixed = false;
  let isPainted = false;
  const { S, map } = ctx;
  const lookAround = createViewRays(ctx);
  let seen: SeenGround | null = null;
  let ground: readonly Place[] = [];

  /** Colours go on changing after the camera has come to rest. */
  function followGround(): SeenGround {
    const now = lookAround();
    if (now !== seen) ground = groundUnder(now.rays, COLUMNS);
    seen = now;
    return now;
  }

  /** Until its slopes have been computed, near ground wears its region's level too. */
  const wearsSlopes = ({ x, z }: Place) =>
    (S.merc?.nodeAt(x, z)?.mat.uniforms.hasAvy.value ?? 0) > 0;

  const found = () => [...regions, ...scales, areMixed, isPainted].join();

  return {
    get regions() {
      return regions;
    },
    get scales() {
      return scales;
    },
    get areMixed() {
      return areMixed;
    },
    get isPainted() {
      return isPainted;
    },

    look() {
      if (!S.ts || map.camMoving()) return false;
      const { rays, distancesM } = followGround();
      if (!ground.length) return false;
      const before = found();
      const numbers = ground.map(({ x, z }) => far.regionNumberAt(x, z));
      const outside = numbers.filter((number) => number === 0);
      const hasOutside =
        far.isRead && isSeen(outside.length / numbers.length, regions.has(OUTSIDE));
      const ids = [...new Set(numbers)].flatMap((number) => layer.regionOf(number)?.id ?? []);
      regions = new Set(hasOutside ? [...ids, OUTSIDE] : ids);
      const { y: start, z: end } = S.ts.shared.avyFarK.value;
      const hits = rays.filter((hit) => hit !== null);
      const near = hits.filter((_, i) => distancesM[i]! < (start + end) / 2);
      const slopes = near.filter(wearsSlopes);
      scales = scalesInView(slopes.length / hits.length, scales);
      areMixed = isSeen((near.length - slopes.length) / hits.length, areMixed);
      isPainted = far.isRead || !scales.includes('regions');
      return found() !== before;
    },
  };
}
