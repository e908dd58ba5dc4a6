// What the bubble says of the tour under the pointer.
import { inDays } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDeg, fmtDist, fmtH } from '../../core/language/measures.ts';
import { apart, toSegment } from '../../geo/segment.ts';
import { isRide, SKI_DOWN } from '../../route/document/modes.ts';
import { path } from '../../route/document/path.ts';
import { nodeById } from '../../route/document/read.ts';
import type { NodeKind, TourLeg, TourNode } from '../../route/document/types.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { isGain } from '../panel/day-numbers.ts';
import { travelWords } from '../panel/leg-words.ts';
import { placeOfNode } from '../panel/places.ts';
import type { EditorContext, RouteOnMap } from '../rooms.ts';

const HOVER_PX = 14;
/** Lines as near to each other look like one: the tour's is 6.5 wide. */
const SAME_PX = 5;
/** Of so many samples one is looked for on the screen first, and the line between two of them counts. */
const EVERY = 3;
/** What climbs or falls less is level. */
const LEVEL_M = 5;
/** A summit's place on the map, and with it a way's end there, may lie as much below the highest ground around it. */
const BESIDE_TOP_M = 30;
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

/** A climb or a descent, and its place nearest to the pointer. */
interface Pass {
  k: number;
  i: number;
  s: number;
  px: number;
  /** From the pointer to its beginning. */
  readonly turnPx: number;
}

/** One place on each climb and each descent that passes there: many tours go back the way they came. */
export function tourAt({ rooms, state }: EditorContext, x: number, y: number): readonly OnTour[] {
  const way = path(state.doc, state.vid);
  const sampled = way.map((leg) => rooms.legs.sample(leg));
  const passes: Pass[] = [];
  let [total, direction] = [0, 0];
  for (const [k, leg] of sampled.entries()) {
    const own = directionOf(leg);
    if (!k || own * direction < 0) {
      const turn = rooms.route.toScreen(leg.lon[0], leg.lat[0]);
      const turnPx = turn ? apart(turn, [x, y]) : Infinity;
      passes.push({ turnPx, px: HOVER_PX, k, i: 0, s: total });
    }
    direction = own || direction;
    const pass = passes[passes.length - 1];
    const nearest = nearestOn(leg, rooms.route, [x, y], pass.px);
    if (nearest) Object.assign(pass, { ...nearest, k, s: total + leg.s[nearest.i] });
    total += leg.back ? 2 * leg.L : leg.L;
  }
  const leastPx = Math.min(...passes.map(({ px }) => px));
  return oneForEachVisit(passes)
    .filter(({ px }) => px < Math.min(HOVER_PX, leastPx + SAME_PX))
    .map(({ k, i, s }) => ({ way, sampled, k, i, s, total }));
}

/** The sample in sight that is nearest to the pointer; null for none within `reachPx`. */
function nearestOn(
  { lon, lat }: SampledRoute,
  route: RouteOnMap,
  pointer: readonly [x: number, y: number],
  reachPx: number,
): Pick<Pass, 'i' | 'px'> | null {
  let nearest: Pick<Pass, 'i' | 'px'> | null = null;
  let from = route.toScreen(lon[0], lat[0]);
  for (let first = 0; first < lon.length - 1; first += EVERY) {
    const last = Math.min(first + EVERY, lon.length - 1);
    const to = route.toScreen(lon[last], lat[last]);
    const near = from && to && toSegment(pointer, from, to);
    if (near && near.d < (nearest?.px ?? reachPx)) {
      const i = Math.round(first + near.t * (last - first));
      if (route.isSeen([lon[i], lat[i]])) nearest = { i, px: near.d };
    }
    from = to;
  }
  return nearest;
}

/** The line has come back only if it was farther away between. In a dip under the pointer, the nearer pass counts. */
function oneForEachVisit(passes: readonly Pass[]): readonly Pass[] {
  const visits: Pass[] = [];
  for (const pass of passes) {
    const before = visits.at(-1);
    if (!before || pass.turnPx > Math.max(before.px, pass.px)) visits.push(pass);
    else if (pass.px <= before.px) visits[visits.length - 1] = pass;
  }
  return visits;
}

/** 1 for a climb, -1 for a descent. Who keeps the skins on behind a pass climbs again soon. */
function directionOf({ mode, h: heights }: SampledRoute): number {
  if (mode === 'skin' || mode === 'boot') return 1;
  if (SKI_DOWN.has(mode)) return -1;
  const riseM = heights[heights.length - 1] - heights[0];
  return Math.abs(riseM) > LEVEL_M ? Math.sign(riseM) : 0;
}

/**
 * What is left of the climb or descent under the pointer, to its highest or lowest place: roads, bootpacks and the
 * ground's slope cut it into dozens of legs. A climb ends on a summit or at a hut.
 */
function ahead({ state }: EditorContext, { way, sampled, k, i }: OnTour): string {
  const directions = sampled.map(directionOf);
  const direction = directions.slice(k).find(Boolean) ?? 0;
  const from = sampled[k].h[i];
  let [top, bottom, end] = [from, from, from];
  let goal: TourNode | null = null;
  let at = k;
  for (; at < way.length && directions[at] !== -direction; at++) {
    for (const height of sampled[at].h.subarray(at === k ? i : 0)) {
      if (height > top) top = height;
      if (height < bottom) bottom = height;
      end = height;
    }
    const { to, back } = way[at].properties;
    const node = nodeById(state.doc, to);
    goal = direction > 0 && node && GOALS.has(node.properties.kind) ? node : null;
    if (goal || back) break;
  }
  if (direction > 0 && top - from > LEVEL_M) {
    const name = top - end < BESIDE_TOP_M && goal?.properties.name && placeOfNode(goal)?.name;
    const upTo = (climbM: number, goal: string) =>
      t('{metres} up to {goal}', { metres: fmtH(climbM), goal });
    // A dip ends a climb, and much of the way up may lie behind it. What the dip loses is climbed again.
    let [highest, climbM, soFarM] = [top, top - from, top - from];
    for (let next = goal ? at + 1 : at; next < way.length; next++) {
      const { h: heights, stats } = sampled[next];
      const isOwn = !isRide(way[next].properties);
      for (const height of heights) {
        if (height <= highest) continue;
        highest = height;
        climbM = soFarM + (isOwn ? height - heights[0] : 0);
      }
      if (isOwn) soFarM += stats.up;
    }
    return joined(
      upTo(top - from, name || t('the top of this climb')),
      highest - top > LEVEL_M && upTo(climbM, t('the highest point')),
    );
  }
  if (from - bottom <= LEVEL_M) return '';
  const words = at < way.length ? '{metres} down to the next climb' : '{metres} down to go';
  return t(words, { metres: fmtH(from - bottom) });
}

type Line = readonly (Node | string)[];

function passLines(ctx: EditorContext, pass: OnTour): readonly Line[] {
  const { way, sampled, k, s, total } = pass;
  const { label, name } = travelWords(way[k], sampled[k]);
  return [
    [h('b', '', label), name && ` · ${name}`],
    [t('{done} in · {left} to the end', { done: fmtDist(s), left: fmtDist(total - s) })],
    [ahead(ctx, pass)],
  ];
}

export function hoverWords(ctx: EditorContext, passes: readonly OnTour[]): Line {
  const [{ sampled, k, i }] = passes;
  const leg = sampled[k];
  const height = leg.h[i];
  const slope = leg.slope[i];
  const ground = [
    Number.isFinite(height) && fmtH(height),
    Number.isFinite(slope) && t('terrain {slope}', { slope: fmtDeg(slope) }),
    leg.isRough && t('coarse terrain'),
  ];
  const snow = [
    Number.isFinite(leg.depth[i]) && t('snow {depth}', { depth: ctx.host.fmtSnow(leg.depth[i]) }),
    isGain(leg.powder[i]) &&
      inDays(t('fresh +{change}', { change: ctx.host.fmtSnow(leg.powder[i]) }), ctx.host.since()),
  ];
  const lines = [
    ...passes.flatMap((pass) => passLines(ctx, pass)),
    [joined(...ground)],
    [joined(...snow)],
  ];
  return lines
    .filter(([first]) => first)
    .flatMap((line, at) => (at ? [h('br'), ...line] : line))
    .filter((part) => part !== '');
}
