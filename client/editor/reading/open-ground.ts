// Reads a piece of the paint over open ground: to its objectives, in climbs and descents as it was painted.
import { t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { AttachedWaypoint } from '../../route/bends/waypoints-in-corridor.ts';
import { nodeById } from '../../route/document/read.ts';
import { metresApart, project } from '../../route/line/polyline.ts';
import { type PaintedCorridor, tailM } from '../../route/strokes/corridor.ts';
import {
  type Direction,
  isSameModeRoute,
  type StretchPlan,
  strokeStretchPlan,
} from '../../route/strokes/stretch.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import { nodeName } from '../../tour/name/labels.ts';
import { cutRouted } from '../legs/cut-line.ts';
import { type LegDesk, STALE } from '../legs/leg-desk.ts';
import { endPoint } from '../legs/leg-writer.ts';
import type { LegRoom } from '../legs/legs.ts';
import type { ChainWish } from '../legs/terrain-search.ts';
import { meanRadius, type PaintPiece } from './claims.ts';
import {
  type InPaint,
  isDismissed,
  judgePeak,
  type PeakRecord,
  placeAt,
  samplesNear,
  type TourObjective,
} from './objectives.ts';
import type { RoutingBrush } from './routing-brush.ts';
import type { WayEnds } from './tour-ends.ts';

/** Metres of climb within a descent at which the paint is cut. */
const STROKE_CLIMB_M = 25;
/** The route stands on an objective already: with its name on the node, and without. */
const THERE = { named: 40, plain: 8 };
const LEAST_CHAIN_M = 15;

export interface OpenGroundParts {
  readonly desk: LegDesk;
  readonly legs: Pick<LegRoom, 'addTerrain' | 'chain'>;
  readonly terrain: Pick<RouteTerrainStore, 'ensure' | 'heightAt'>;
  readonly corridor: PaintedCorridor;
  /** Metres under each sample, and under each point that the bends have moved. */
  readonly h: Float64Array;
  readonly bentH: Float64Array;
  readonly brush: RoutingBrush;
  readonly peaks: readonly TourObjective[];
  readonly huts: readonly TourObjective[];
  /** The stop at which the paint ends, or whatever place a round tour comes back to. */
  readonly endStop: InPaint | null;
  readonly ends: WayEnds;
  /** A variant's: how high it left the main line. */
  readonly topH?: number;
  announce(key: string, text: string): void;
}

interface Cut {
  readonly i: number;
  readonly dir: Direction;
  readonly place?: TourObjective;
}

export interface OpenGround {
  readonly peaks: readonly PeakRecord[];
  /** Names the route's end after what is there. */
  reached(place: TourObjective): void;
  read(piece: PaintPiece, waypoints: readonly AttachedWaypoint[], isLast: boolean): Promise<void>;
}

export function createOpenGround(parts: OpenGroundParts): OpenGround {
  const { desk, legs, terrain, corridor, h, bentH, brush, endStop, ends, topH, announce } = parts;
  const { s } = corridor;
  const records: PeakRecord[] = [];
  /** The sample of the last objective. */
  let lastI: number | null = null;

  function highest(i0: number, i1: number): number {
    let top = Number.NEGATIVE_INFINITY;
    for (let i = i0; i <= i1; i++) if (h[i] > top) top = h[i];
    return top;
  }

  function inPiece({ i0, i1 }: PaintPiece, isLast: boolean): InPaint[] {
    const found = [...parts.peaks, ...parts.huts].flatMap((place) =>
      samplesNear(corridor, place, i0, i1)
        .map((i) => ({ place, i }))
        .filter(ends.isBetween),
    );
    if (isLast && endStop) found.push(endStop);
    return found.sort((a, b) => a.i - b.i);
  }

  async function objectivesOf(piece: PaintPiece, isLast: boolean): Promise<InPaint[]> {
    const candidates = inPiece(piece, isLast);
    await terrain.ensure(candidates.map(({ place }) => placeAt(place)));
    desk.alive();
    let before = piece.i0;
    const objectives = candidates.filter((candidate) => {
      const { place, i } = candidate;
      let hTop = highest(before, i);
      before = i;
      if (topH !== undefined) {
        hTop = Math.max(hTop, highest(lastI ?? 0, i), lastI === null ? topH : hTop);
      }
      if (candidate === endStop) return true;
      if (isDismissed(desk.doc, place)) return false;
      if (place.kind !== 'summit') return true;
      const record = judgePeak(candidate, parts, terrain.heightAt(place.lon, place.lat), hTop);
      records.push(record);
      return record.bagged;
    });
    // A stop before another objective was only passed.
    const kept = objectives.filter(
      ({ place }, k) => k === objectives.length - 1 || !['bus', 'train'].includes(place.kind),
    );
    const last = kept.at(-1);
    if (last) lastI = Math.max(lastI ?? 0, last.i);
    // A round tour comes back there in the end.
    const begunM = s[piece.i0] + tailM(corridor.rad[piece.i0]);
    while (kept[0] && s[kept[0].i] < begunM && isThere(kept[0].place)) kept.shift();
    return kept;
  }

  function isThere(place: TourObjective): boolean {
    const end = endPoint(desk);
    if (!end) return false;
    const node = nodeById(desk.doc, end.node);
    const isNamed = node && ['summit', 'hut'].includes(node.properties.kind);
    return metresApart(end.at, placeAt(place)) <= (isNamed ? THERE.named : THERE.plain);
  }

  function reached(place: TourObjective): void {
    const node = nodeById(desk.doc, endPoint(desk)?.node);
    if (!node) return;
    const { kind, name } = place;
    node.properties.kind = kind;
    if (name) node.properties.name = nodeName(place);
    announce(`${kind}:${name}`, arrivalWords(place));
  }

  async function ride(
    from: number,
    waypoints: readonly AttachedWaypoint[],
    cuts: readonly Cut[],
    target: LonLat,
  ): Promise<void> {
    let at = from;
    for (const [k, { i, dir, place }] of cuts.entries()) {
      const isLast = k === cuts.length - 1;
      if (i <= at && !isLast) continue;
      desk.alive();
      const to = isLast ? target : brush.points[i];
      const wish = {
        brush: brush.brushFor(at, Math.max(at, i), to),
        dir,
        via: via(waypoints, at, i),
      };
      const hasGrown = await legs.addTerrain(desk, to, wish);
      at = Math.max(at, i);
      if (hasGrown && place) reached(place);
    }
  }

  /** One route for the whole stretch, where it goes the way that was painted. */
  async function rideInOne(
    { intent, deliberate, stops }: StretchPlan,
    from: number,
    to: number,
    target: LonLat,
    points: readonly LonLat[],
  ): Promise<boolean> {
    const end = endPoint(desk)?.at;
    if (!end || metresApart(end, target) < LEAST_CHAIN_M) return false;
    const paint = brush.brushFor(from, to, target);
    const wish: ChainWish = {
      via: points,
      brush: paint,
      isFree: false,
      profile: intent > 0 ? 'skin' : 'ski',
    };
    let hasLeft = false;
    const chain = await legs
      .chain(desk, end, target, wish, () => {
        hasLeft = true;
      })
      .catch((error) => {
        if (error === STALE) throw error;
        return null;
      });
    if (!chain || hasLeft) return false;
    await terrain.ensure(chain.coords);
    desk.alive();
    const { legs: cuts } = cutRouted(chain.coords, points, terrain.heightAt);
    if (deliberate && !isSameModeRoute(cuts, intent)) return false;
    // Where the paint comes back to itself, a short cut would leave out a whole lap. Who travels along the paint comes
    // under the brush at each turn.
    let rest = chain.coords;
    for (const { i } of stops.slice(0, -1)) {
      const turn = project(rest, brush.points[from + i])!;
      if (turn.d > corridor.rad[from + i]) return false;
      rest = rest.slice(turn.i);
    }
    return legs.addTerrain(desk, target, {
      brush: paint,
      dir: intent,
      via: points,
      preRouted: chain,
    });
  }

  return {
    peaks: records,
    reached,

    async read(piece, waypoints, isLast) {
      const objectives = await objectivesOf(piece, isLast);
      const cuts: { i: number; place?: TourObjective }[] = [...objectives];
      const last = objectives.at(-1);
      const radius = meanRadius(corridor, piece.i0, piece.i1);
      const restM = isLast || piece.isDrawn ? ends.tailM(radius) : 0;
      const endsThere = last && (last === endStop || s[piece.i1] - s[last.i] < restM);
      if (!endsThere) cuts.push({ i: piece.i1 });

      let from = piece.i0;
      for (const { i, place } of cuts) {
        desk.alive();
        const to = Math.max(from, i);
        const target = place ? placeAt(place) : (i === piece.i1 && piece.base) || brush.points[to];
        const end = endPoint(desk)?.at;
        await terrain.ensure(end ? [target, end] : [target]);
        desk.alive();
        const plan = strokeStretchPlan(bentH.subarray(from, to + 1), {
          strokeClimbM: STROKE_CLIMB_M,
          hStart: end ? terrain.heightAt(...end) : Number.NaN,
          hEnd: terrain.heightAt(...target),
        });
        const points = via(waypoints, from, to);
        const isWhole = plan.stops.length > 1 && plan.tryContinuous;
        if (isWhole && (await rideInOne(plan, from, to, target, points))) {
          if (place) reached(place);
        } else {
          const turns: Cut[] = plan.stops.map((stop) => ({ i: from + stop.i, dir: stop.dir }));
          const last = turns.pop();
          const turned = place?.kind === 'summit' ? 1 : (last?.dir ?? 0);
          const dir = turns.length ? turned : plan.intent;
          await ride(from, waypoints, [...turns, { i: to, dir, place }], target);
        }
        from = to;
      }
    },
  };
}

/** Where waypoints after one sample, and up to another, lead; after the first one, also its own. */
const via = (waypoints: readonly AttachedWaypoint[], after: number, to: number): LonLat[] =>
  waypoints.filter(({ i }) => (i > after || after === 0) && i <= to).map(({ wp }) => wp.to);

function arrivalWords({ kind, name }: TourObjective): string {
  switch (kind) {
    case 'summit':
      return t('to the top: {name}', { name });
    case 'hut':
      return t('to the hut: {name}', { name });
    case 'train':
      return t('to the train stop: {name}', { name: name || t('train station') });
    default:
      return t('to the bus stop: {name}', { name: name || t('bus stop') });
  }
}
