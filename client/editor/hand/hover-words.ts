// What the bubble says of the tour under the pointer.
import { inDays } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { toSegment } from '../../geo/segment.ts';
import { path } from '../../route/document/path.ts';
import { byId, isNode } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { fmtDeg, fmtDist, fmtH } from '../../route/line/line-format.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { isGain } from '../panel/day-numbers.ts';
import { travelWords } from '../panel/leg-words.ts';
import type { EditorContext } from '../rooms.ts';

const HOVER_PX = 14;
/** Of so many samples one is looked for on the screen first, and the line between two of them counts. */
const EVERY = 3;
/** A leg that climbs or falls less is level. */
const LEVEL_M = 5;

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

const rise = ({ h: heights }: SampledRoute) => heights[heights.length - 1] - heights[0];

/** The next summit or hut on the climb, and metres up to it. */
function ahead(ctx: EditorContext, { way, sampled, k, i }: OnTour): readonly [number, string] {
  for (let at = k; at < way.length; at++) {
    const node = byId(ctx.state.doc, way[at].properties.to);
    const { kind = '', name = '' } = node && isNode(node) ? node.properties : {};
    const isGoal = kind === 'summit' || kind === 'hut';
    const goesOn =
      !isGoal && !way[at].properties.back && rise(sampled[at + 1] ?? sampled[at]) > LEVEL_M;
    if (goesOn && at + 1 < way.length) continue;
    const heights = sampled[at].h;
    const left = heights[heights.length - 1] - sampled[k].h[i];
    return [left, (isGoal && name) || t('the top of this climb')];
  }
  return [0, ''];
}

export function hoverWords(ctx: EditorContext, found: OnTour): readonly (Node | string)[] {
  const { way, sampled, k, i, s, total } = found;
  const leg = sampled[k];
  const { label, name } = travelWords(way[k], leg);
  const height = leg.h[i];
  const slope = leg.slope[i];
  const lines: string[] = [
    t('{done} in · {left} to go', { done: fmtDist(s), left: fmtDist(total - s) }),
  ];
  if (Number.isFinite(height) && rise(leg) > LEVEL_M) {
    const [metres, goal] = ahead(ctx, found);
    if (metres > 0.5) lines.push(t('{metres} to {goal}', { metres: fmtH(metres), goal }));
  } else if (Number.isFinite(height) && rise(leg) < -LEVEL_M) {
    const metres = height - leg.h[leg.h.length - 1];
    if (metres > 0.5) lines.push(t('{metres} down to go', { metres: fmtH(metres) }));
  }
  const ground = [
    Number.isFinite(height) && fmtH(height),
    Number.isFinite(slope) && t('terrain {slope}', { slope: fmtDeg(slope) }),
  ];
  const snow = [
    Number.isFinite(leg.depth[i]) && t('snow {depth}', { depth: ctx.host.fmtSnow(leg.depth[i]) }),
    isGain(leg.powder[i]) &&
      inDays(t('fresh +{change}', { change: ctx.host.fmtSnow(leg.powder[i]) }), ctx.host.since()),
  ];
  for (const parts of [ground, snow]) {
    const words = parts.filter(Boolean).join(' · ');
    if (words) lines.push(words);
  }
  return [
    h('b', '', label),
    name && ` · ${name}`,
    ...lines.flatMap((line) => [h('br'), line]),
  ].filter((part) => part !== '');
}
