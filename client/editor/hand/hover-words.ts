// What the bubble says of the tour under the pointer.
import { inDays } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { toSegment } from '../../geo/segment.ts';
import { path } from '../../route/document/path.ts';
import { nodeById } from '../../route/document/read.ts';
import type { NodeKind, TourLeg, TourNode } from '../../route/document/types.ts';
import { fmtDeg, fmtDist, fmtH } from '../../route/line/line-format.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { isGain } from '../panel/day-numbers.ts';
import { travelWords } from '../panel/leg-words.ts';
import { placeOfNode } from '../panel/places.ts';
import { travelOf } from '../panel/tour-sections.ts';
import type { EditorContext } from '../rooms.ts';

const HOVER_PX = 14;
/** Of so many samples one is looked for on the screen first, and the line between two of them counts. */
const EVERY = 3;
/** What climbs or falls less is level. */
const LEVEL_M = 5;
const GOALS: ReadonlySet<NodeKind> = new Set(['summit', 'hut']);

export interface OnTour {
  readonly way: readonly TourLeg[];
  readonly sampled: readonly SampledRoute[];
  /** Which leg, and which of its samples. */
  readonly k: number;
  readonly i: number;
  /** Metres from the tour's start, and in all. */
  readonly s: number;
  readonly total: number;
}

export function tourAt({ rooms, state }: EditorContext, x: number, y: number): OnTour | null {
  const way = path(state.doc, state.vid);
  const sampled = way.map((leg) => rooms.legs.sample(leg));
  const onScreen = (k: number, i: number) =>
    rooms.route.toScreen(sampled[k].lon[i], sampled[k].lat[i]);
  let [total, bestPx] = [0, HOVER_PX];
  let best: { readonly k: number; readonly first: number; readonly start: number } | null = null;
  for (const [k, { s, L, back }] of sampled.entries()) {
    let from = onScreen(k, 0);
    for (let first = 0; first < s.length - 1; first += EVERY) {
      const to = onScreen(k, Math.min(first + EVERY, s.length - 1));
      const d = from && to ? toSegment([x, y], from, to).d : Infinity;
      if (d < bestPx) [best, bestPx] = [{ k, first, start: total }, d];
      from = to;
    }
    total += back ? 2 * L : L;
  }
  if (!best) return null;
  const { k, first, start } = best;
  const { s } = sampled[k];
  let [i, nearestPx] = [first, Infinity];
  for (let each = first; each <= Math.min(first + EVERY, s.length - 1); each++) {
    const at = onScreen(k, each);
    const px = at ? Math.hypot(at[0] - x, at[1] - y) : Infinity;
    if (px < nearestPx) [i, nearestPx] = [each, px];
  }
  return { way, sampled, k, i, s: start + s[i], total };
}

interface Stretch {
  /** Its last leg. */
  readonly last: number;
  /** From its start to its end, whatever lies between. */
  readonly riseM: number;
  readonly isBack: boolean;
  /** The summit or hut at its end. */
  readonly goal: TourNode | null;
}

/** Legs of one way of travel are one climb or descent: roads, bootpacks and the ground's slope cut it into dozens. */
function stretchesOf({ state }: EditorContext, { way, sampled }: OnTour): readonly Stretch[] {
  const found: Stretch[] = [];
  let startM = sampled[0].h[0];
  for (const [last, leg] of way.entries()) {
    const { to, back: isBack = false } = leg.properties;
    const node = nodeById(state.doc, to);
    const goal = node && GOALS.has(node.properties.kind) ? node : null;
    const next = way[last + 1];
    if (next && travelOf(next) === travelOf(leg) && !isBack && !goal) continue;
    const { h: heights } = sampled[last];
    found.push({ last, riseM: heights[heights.length - 1] - startM, isBack, goal });
    startM = sampled[last + 1]?.h[0];
  }
  return found;
}

/** What is left of the climb or descent under the pointer. A climb ends on a summit or at a hut. */
function ahead(ctx: EditorContext, found: OnTour): string {
  const { sampled, k, i } = found;
  const stretches = stretchesOf(ctx, found);
  let at = stretches.findIndex(({ last }) => last >= k);
  const { riseM } = stretches[at];
  const isUp = riseM > LEVEL_M;
  if (!isUp && !(riseM < -LEVEL_M)) return '';
  const goesOn = ({ isBack, goal }: Stretch, next?: Stretch) =>
    next && !isBack && (isUp ? !goal && next.riseM > LEVEL_M : next.riseM < -LEVEL_M);
  while (goesOn(stretches[at], stretches[at + 1])) at++;
  const { last, goal } = stretches[at];
  const { h: heights } = sampled[last];
  const left = heights[heights.length - 1] - sampled[k].h[i];
  const metres = fmtH(Math.abs(left));
  if (isUp && left > 0.5) {
    const name = goal?.properties.name && placeOfNode(goal)?.name;
    return t('{metres} to {goal}', { metres, goal: name || t('the top of this climb') });
  }
  return !isUp && left < -0.5 ? t('{metres} down to go', { metres }) : '';
}

export function hoverWords(ctx: EditorContext, found: OnTour): readonly (Node | string)[] {
  const { way, sampled, k, i, s, total } = found;
  const leg = sampled[k];
  const { label, name } = travelWords(way[k], leg);
  const height = leg.h[i];
  const slope = leg.slope[i];
  const along = t('{done} in · {left} to go', { done: fmtDist(s), left: fmtDist(total - s) });
  const ground = [
    Number.isFinite(height) && fmtH(height),
    Number.isFinite(slope) && t('terrain {slope}', { slope: fmtDeg(slope) }),
  ];
  const snow = [
    Number.isFinite(leg.depth[i]) && t('snow {depth}', { depth: ctx.host.fmtSnow(leg.depth[i]) }),
    isGain(leg.powder[i]) &&
      inDays(t('fresh +{change}', { change: ctx.host.fmtSnow(leg.powder[i]) }), ctx.host.since()),
  ];
  const lines = [along, ahead(ctx, found), joined(...ground), joined(...snow)].filter(Boolean);
  return [
    h('b', '', label),
    name && ` · ${name}`,
    ...lines.flatMap((line) => [h('br'), line]),
  ].filter((part) => part !== '');
}
