// Reads painted strokes into legs: along the lifts, runs and roads under them, and over open ground between those.
import { t } from '../../core/language/i18n.ts';
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { type RouteProfile, routeProfile } from '../../route/bends/route-profile.ts';
import { WP } from '../../route/bends/waypoint-rules.ts';
import { deriveSpan } from '../../route/bends/waypoint-span.ts';
import {
  type AttachedWaypoint,
  attachWaypoints,
  paintToEnds,
  wpBands,
} from '../../route/bends/waypoints-in-corridor.ts';
import {
  legs as legsOf,
  nodeById,
  pointsAlong,
  unsnappedRoads,
} from '../../route/document/read.ts';
import type { ReadPiece, TourDocument, TourWaypoint } from '../../route/document/types.ts';
import { lineOf, metresApart, project } from '../../route/line/polyline.ts';
import { comesBack, type PaintedCorridor } from '../../route/strokes/corridor.ts';
import { forcedLiftClaim, forcedRoadClaim } from '../../route/strokes/forced-claim.ts';
import type { Claim } from '../../route/strokes/narrow-claim.ts';
import { nodeName } from '../../tour/name/labels.ts';
import type { TourEditorHost } from '../host.ts';
import type { LegDesk } from '../legs/leg-desk.ts';
import { endPoint, SNAP_M } from '../legs/leg-writer.ts';
import type { LegRoom } from '../legs/legs.ts';
import type { AlongLine } from '../legs/map-legs.ts';
import { isRoutable } from '../legs/roads-near.ts';
import { digitsOf } from '../network/leg-connections.ts';
import {
  type ClaimCandidate,
  createClaimRules,
  lowerEnd,
  meanRadius,
  type PaintPiece,
  piecesOf,
  placeClaims,
  type ReadPaint,
} from './claims.ts';
import { followedLines } from './followed-lines.ts';
import {
  isNearPaint,
  type Mapped,
  type MappedLine,
  measureLine,
  nameOf,
  paintBox,
  reachM,
} from './mapped-line.ts';
import {
  isDismissed,
  type PeakRecord,
  placeAt,
  samplesNear,
  type TourObjective,
} from './objectives.ts';
import { createOpenGround } from './open-ground.ts';
import { createRoutingBrush, type KeptOff } from './routing-brush.ts';
import { homeAt, startPlace, stopAt, THERE_M, wayEnds } from './tour-ends.ts';

export interface PaintWish {
  readonly waypoints?: readonly TourWaypoint[];
  /** The main line as it was read last, which the waypoints have bent. */
  readonly standing: TourDocument;
  /** Of a variant: lifts that it must not ride, the line that it leaves, and how high it left it. */
  readonly noLifts?: ReadonlySet<unknown>;
  readonly avoid?: KeptOff;
  readonly topH?: number;
  /** The way of the tour before this paint: it goes to no place on it again. */
  readonly visited?: readonly LonLat[];
  /** The line that it comes back to: it ends there, and at no bus stop. */
  readonly joined?: readonly LonLat[];
  /** How the tour has begun, where this paint is only a part of it. */
  readonly begun?: PaintedCorridor;
}

export interface PaintReading {
  readonly pieces: readonly ReadPiece[];
  readonly peaks: readonly PeakRecord[];
  readonly honoured: number;
}

export interface PaintReaderParts {
  readonly host: Pick<TourEditorHost, 'pistes' | 'places' | 'huts' | 'stops' | 'toast'>;
  readonly legs: LegRoom;
  readonly terrain: Parameters<typeof createOpenGround>[0]['terrain'];
  announce(key: string, text: string): void;
}

interface LinesWish extends Pick<PaintWish, 'noLifts'> {
  /** For lifts and runs that are still to come. */
  readonly waitMs?: number;
}

/** The first stroke may be faster than the map's lifts and runs, and without them it is another tour. */
const LINES_MS = 8000;
/** For those that the tour has come to already: the device has them since then, or the link is dead. */
const KNOWN_LINES_MS = 1000;
/** Around the widest brush, in metres. */
const ROAD_MARGIN_M = 30;
/** A shorter open piece between others is bridged by the legs beside it. */
const LEAST_OPEN_M = 40;
const WAYPOINT_ROAD_M = 150;
/** Between the route and a hut or a peak that it has been to. */
const VISITED_M = 80;

export function createPaintReader({ host, legs, terrain, announce }: PaintReaderParts) {
  const { heightAt } = terrain;

  function liftsAndRuns(): readonly LineFeature[] {
    const pistes = host.pistes();
    return pistes.visible ? pistes.feats : [];
  }

  /** What the tour follows already is known, even if the map can't tell of it now. */
  async function linesNear(
    desk: LegDesk,
    corridor: PaintedCorridor,
    standing: TourDocument,
    { noLifts = new Set(), waitMs = LINES_MS }: LinesWish = {},
  ): Promise<MappedLine[]> {
    const lines: MappedLine[] = [];
    const add = (mapped: Mapped) => {
      const line = measureLine(mapped, corridor);
      if (line.d.some(Number.isFinite)) lines.push(line);
    };
    const around = paintBox(corridor);
    const points = lineOf(corridor);
    const drawn = await host.pistes().linesAt(points, waitMs);
    desk.alive();
    for (const feature of drawn) {
      const { id, type } = feature;
      if ((type === 'lift' && noLifts.has(id)) || !isNearPaint(feature, corridor, around)) continue;
      add({ type, feature });
      await desk.slice();
    }
    const widest = corridor.rad.reduce((most, radius) => Math.max(most, radius), 0);
    const roads = await legs.near(points, widest + ROAD_MARGIN_M);
    for (const feature of roads.filter(isRoutable)) {
      add({ type: 'road', feature });
      await desk.slice();
    }
    const keyOf = (type: Mapped['type'], id: unknown) => type + digitsOf(id);
    const told = new Set([
      ...drawn.map(({ type, id }) => keyOf(type, id)),
      ...lines.map(({ f }) => keyOf(f.type, f.id)),
    ]);
    for (const line of followedLines(standing)) {
      const { type, feature } = line;
      if (!told.has(keyOf(type, feature.id)) && !noLifts.has(feature.id)) add(line);
    }
    return lines;
  }

  /** Where no band was kept, the bend is worked out once from the route that was dragged, and then kept. */
  async function keepBends(
    waypoints: readonly AttachedWaypoint[],
    corridor: PaintedCorridor,
    standing: TourDocument,
  ): Promise<void> {
    let main: RouteProfile | null = null;
    for (const { wp, i } of waypoints) {
      if (wpBands(wp).length || metresApart(wp.at, wp.to) < WP.BEND_MIN_M) continue;
      if (!main) {
        await terrain.ensure(pointsAlong(legsOf(standing, 'main')));
        main = routeProfile(standing, heightAt);
      }
      const span = deriveSpan(wp, main, corridor.rad[i]);
      if (span) wp.span = span;
    }
  }

  async function forceLift(
    { wp, i }: AttachedWaypoint,
    lines: readonly MappedLine[],
    corridor: PaintedCorridor,
  ): Promise<readonly [MappedLine, Claim] | null> {
    const { id, name } = wp.lift!;
    const isIt = (feature: { readonly id: unknown }) => String(feature.id) === String(id);
    const feature = liftsAndRuns().find((each) => each.type === 'lift' && isIt(each));
    const ft =
      lines.find(({ f }) => f.type === 'lift' && isIt(f)) ??
      (feature && measureLine({ type: 'lift', feature }, corridor));
    if (!ft) {
      console.warn(`waypoint ${wp.id}: the lift ${name || id} is not on the map: not ridden`);
      return null;
    }
    const [first, last] = [ft.line[0], ft.line[ft.line.length - 1]];
    await terrain.ensure([first, last]);
    const base = lowerEnd(ft.line, heightAt);
    const claim = forcedLiftClaim(corridor, i, base, base === first ? last : first);
    if (!claim) {
      const lift = name || t('that lift');
      announce(
        `nolift:${wp.id}:${id}`,
        t('{lift} does not go the way the route does there', { lift }),
      );
    }
    return claim && [ft, claim];
  }

  async function forceRoad(
    { wp, i }: AttachedWaypoint,
    lines: readonly MappedLine[],
    corridor: PaintedCorridor,
  ): Promise<readonly [MappedLine, Claim] | null> {
    const isIt = (feature: { readonly id: unknown }) => feature.id === wp.road!.id;
    let ft = lines.find(({ f }) => f.type === 'road' && isIt(f));
    if (!ft) {
      const feature = (await legs.near([wp.to], WAYPOINT_ROAD_M)).find(isIt);
      ft = feature && measureLine({ type: 'road', feature }, corridor);
    }
    const claim = ft && forcedRoadClaim(corridor, i, ft.line);
    return ft && claim ? [ft, claim] : null;
  }

  async function stopsNear(corridor: PaintedCorridor): Promise<TourObjective[]> {
    const stops = await host.stops(lineOf(corridor));
    return stops.map(({ kind, name, lon, lat }) => {
      return { kind: kind as 'bus' | 'train', name, lon, lat };
    });
  }

  async function hutsIn(corridor: PaintedCorridor): Promise<TourObjective[]> {
    const huts = await host.huts(lineOf(corridor));
    return huts.map(({ name, lon, lat, ele }) => ({
      kind: 'hut',
      name: name || t('hut'),
      lon,
      lat,
      ele,
    }));
  }

  /** Peaks that nobody has taken the route away from. */
  function peaksIn(desk: LegDesk, corridor: PaintedCorridor): TourObjective[] {
    const { west, east, south, north } = paintBox(corridor);
    return host
      .places()
      .filter(
        ({ kind, lon, lat }) =>
          kind === 'peak' && lon >= west && lon <= east && lat >= south && lat <= north,
      )
      .map(({ name, lon, lat, ele, prom }): TourObjective => {
        return { kind: 'summit', name, lon, lat, ele, prom };
      })
      .filter((peak) => !isDismissed(desk.doc, peak));
  }

  /** Where the paint follows lifts, runs and roads. */
  async function claimsIn(
    desk: LegDesk,
    corridor: PaintedCorridor,
    standing: TourDocument,
    wish?: LinesWish,
  ): Promise<ClaimCandidate[]> {
    const points = lineOf(corridor);
    const lines = await linesNear(desk, corridor, standing, wish);
    await terrain.ensure([...points, ...lines.flatMap(({ line }) => line)]);
    desk.alive();
    const h = Float64Array.from(points, (at) => heightAt(...at));
    const read = { corridor, h, heightAt, depthAt: legs.depthAt, peaks: new Set<number>() };
    return createClaimRules({ ...read, leftRoads: unsnappedRoads(standing) }).candidates(lines);
  }

  /** Whether a stroke goes on along a lift, a run or a road that the paint had come to before it. */
  async function followsOn(
    desk: LegDesk,
    corridor: PaintedCorridor,
    stroke: number,
    standing: TourDocument,
  ): Promise<boolean> {
    const joint = corridor.ranges[stroke]!.i0;
    const claims = await claimsIn(desk, corridor, standing, { waitMs: KNOWN_LINES_MS });
    return claims.some(({ ft: { pos }, i0, i1 }) => {
      if (i0 >= joint || i1 <= joint) return false;
      const [beforeM, onM] = [pos[joint] - pos[i0], pos[i1] - pos[joint]];
      return Math.min(beforeM, onM) > SNAP_M || Math.max(beforeM, onM) < -SNAP_M;
    });
  }

  /** Appends the legs at the desk. Throws what the desk throws. */
  async function readPaint(
    desk: LegDesk,
    painted: PaintedCorridor,
    wish: PaintWish,
  ): Promise<PaintReading> {
    const { waypoints = [], standing, noLifts, avoid, topH } = wish;
    const { joined, visited = [], begun = painted } = wish;
    const isNew = (place: TourObjective) =>
      (project(visited, placeAt(place))?.d ?? Infinity) > VISITED_M;
    const isBegun = endPoint(desk) !== null;
    const hit = attachWaypoints(painted, waypoints);
    const bending = hit.filter(({ wp }) => !wp.lift && !wp.road);
    await keepBends(bending, painted, standing);
    desk.alive();
    const toEnds = paintToEnds(painted, waypoints);
    const { corridor, start: draggedStart, end: draggedEnd } = toEnds;
    const { n, rad } = corridor;
    const points = lineOf(corridor);
    await terrain.ensure(points);
    desk.alive();

    const lines = await linesNear(desk, corridor, standing, { noLifts });
    // Which way runs lead, and which end of a lift is the lower one.
    await terrain.ensure(lines.flatMap(({ f, line }) => (f.type === 'road' ? [] : line)));
    desk.alive();
    const peaks = peaksIn(desk, corridor).filter(isNew);
    const read: ReadPaint = {
      corridor,
      heightAt,
      depthAt: legs.depthAt,
      h: Float64Array.from(points, (at) => heightAt(...at)),
      peaks: new Set(peaks.flatMap((peak) => samplesNear(corridor, peak, 0, n - 1))),
      leftRoads: unsnappedRoads(desk.doc),
    };
    await desk.slice();

    const labels = Array.from<MappedLine | null>({ length: n }).fill(null);
    let honoured = bending.length;
    for (const waypoint of hit) {
      const { wp } = waypoint;
      const forced = wp.lift
        ? await forceLift(waypoint, lines, corridor)
        : wp.road
          ? await forceRoad(waypoint, lines, corridor)
          : null;
      desk.alive();
      if (!forced) continue;
      const [ft, [a, b]] = forced;
      // Another circle may hold the route off that road, up to this one.
      const off = wp.road ? bending.filter((other) => other.wp.offRoad) : [];
      const isOff = (k: number) =>
        off.some(({ i, wp: { span } }) => {
          const awayM = corridor.s[k] - corridor.s[i];
          const isThisSide = Math.sign(k - waypoint.i) === Math.sign(i - waypoint.i);
          return isThisSide && awayM >= -(span?.back ?? 0) && awayM <= (span?.fwd ?? 0);
        });
      for (let k = a; k <= b; k++) if (!isOff(k)) labels[k] = ft;
      honoured++;
    }
    const rules = createClaimRules(read);
    placeClaims(rules.candidates(lines), labels, read, rules);
    const pieces = piecesOf(labels, read);
    await desk.slice();

    const stops = await stopsNear(corridor);
    desk.alive();
    const huts = (await hutsIn(corridor)).filter(isNew);
    const near = { tops: [...huts, ...peaks], stops };
    const start = startPlace(desk.doc, corridor, near, draggedStart);
    const isRound = !joined && !draggedEnd && comesBack(painted, begun);
    const end = isRound
      ? homeAt(desk.doc, corridor, near, begun)
      : stopAt(desk.doc, corridor, n - 1, stops, draggedEnd);
    /** Who rides up from a stop has left it. */
    const isLeft = pieces.some(({ ft, i1 }) => ft?.f.type === 'lift' && end && end.i < i1);
    const endStop = joined || isLeft ? null : end;
    const brush = createRoutingBrush(painted, waypoints.flatMap(wpBands), bending, avoid);
    if (!isBegun) desk.start = draggedStart?.to ?? (start ? placeAt(start) : brush.points[0]);
    await terrain.ensure(brush.points);
    desk.alive();
    const ground = createOpenGround({
      desk,
      legs,
      terrain,
      corridor,
      h: read.h,
      brush,
      peaks,
      huts,
      topH,
      announce,
      bentH: Float64Array.from(brush.points, (at) => heightAt(...at)),
      endStop,
      ends: wayEnds(corridor, { joined, dragged: draggedEnd, isRound }),
    });
    const way = pieces.filter(
      ({ ft, i0, i1 }) =>
        ft || pieces.length === 1 || corridor.s[i1] - corridor.s[i0] >= LEAST_OPEN_M,
    );
    const goal = draggedEnd?.to ?? goalBeside(way[way.length - 1]);
    await walk();
    if (goal) await arrive(goal);
    if (!isBegun) markStart();
    if (goal && endStop && metresApart(goal, placeAt(endStop.place)) <= THERE_M) {
      ground.reached(endStop.place);
    }
    return {
      honoured,
      peaks: ground.peaks,
      pieces: pieces.map(({ ft, i0, i1 }) => ({
        ...(ft ? { kind: ft.f.type, id: ft.f.id, name: nameOf(ft) } : { kind: 'terrain' as const }),
        from: Math.round(painted.s[i0]),
        to: Math.round(painted.s[i1]),
      })),
    };

    async function walk(): Promise<void> {
      let before: PaintPiece | null = null;
      for (const [k, piece] of way.entries()) {
        desk.alive();
        const { ft, i0, i1 } = piece;
        const isLast = k === way.length - 1;
        const own = bending.filter(({ i }) => i >= i0 && i <= i1);
        const from = before ? Math.max(0, before.i1 - 2) : 0;
        const join = (to: LonLat) => brush.brushFor(from, i1, to);
        const along = {
          from: points[i0],
          to: (isLast && goal) || points[i1],
          brush: join,
          joinM: reachM(meanRadius(corridor, i0, i1)),
        };
        if (ft) await follow(ft.mapped, along);
        else if (own.length || !isThere(piece)) {
          await ground.read(piece, own, isLast);
        }
        before = piece;
      }
    }

    /** Where the tour leaves its last run or road for: a stop, or a start that lies beyond the end of that line. */
    function goalBeside({ ft, i0 }: PaintPiece): LonLat | undefined {
      if (!ft || ft.f.type === 'lift') return undefined;
      if (endStop && endStop.i >= i0) return placeAt(endStop.place);
      const isBeyond = ft.pos[n - 1] <= 0 || ft.pos[n - 1] >= ft.L;
      return isRound && isBeyond ? points[n - 1] : undefined;
    }

    function markStart(): void {
      const node = nodeById(desk.doc, legsOf(desk.doc, desk.vid)[0]?.properties.from);
      if (!node) return;
      node.properties.kind = start?.kind ?? 'start';
      if (start?.name) node.properties.name = nodeName(start);
    }

    /** Roads go on past the place at which somebody wants to stop beside them. */
    async function arrive(to: LonLat): Promise<void> {
      const end = endPoint(desk)?.at;
      if (!end || metresApart(end, to) <= THERE_M) return;
      await legs.addTerrain(desk, to, { brush: { pts: [end, to], radius: rad[n - 1] } });
    }

    async function follow(mapped: Mapped, along: AlongLine): Promise<void> {
      if (mapped.type === 'road') await legs.addRoad(desk, mapped.feature, along);
      else if (mapped.type === 'run') await legs.addRun(desk, mapped.feature, along);
      else await legs.addLift(desk, mapped.feature, along.brush);
    }

    /** The tour stands beside the lift that comes next, and the paint goes nowhere else before it. */
    function isThere({ base, i0, i1 }: PaintPiece): boolean {
      const end = endPoint(desk)?.at;
      if (!base || !end || metresApart(end, base) > SNAP_M) return false;
      return points.slice(i0, i1).every((at, k) => metresApart(at, base) <= reachM(rad[i0 + k]));
    }
  }

  return { readPaint, claimsIn, followsOn };
}

export type PaintReader = ReturnType<typeof createPaintReader>;
