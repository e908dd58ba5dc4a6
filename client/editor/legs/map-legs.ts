// Legs along what the map knows: lifts are ridden from their lower station, runs and roads followed from one place
// to another.
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { legs } from '../../route/document/read.ts';
import type { Mode } from '../../route/document/types.ts';
import { densifyPoints } from '../../route/line/densify.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { between, lineOf, metresApart, project, sliceLine } from '../../route/line/polyline.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import type { LegDesk } from './leg-desk.ts';
import { refOf, refOfRoad } from './leg-refs.ts';
import { append, endPoint, JOIN_SNAP_M, SNAP_M } from './leg-writer.ts';
import type { NearRoad } from './roads-near.ts';
import type { AddTerrain } from './terrain-leg.ts';
import type { CorridorBrush } from './terrain-search.ts';

/** For the way onto a line: one paint, or one for each target. */
export type BrushFor = CorridorBrush | ((to: LonLat) => CorridorBrush) | null;

export interface AlongLine {
  readonly to: LonLat;
  /** Where the paint meets the line; null for a click. */
  readonly from?: LonLat | null;
  /** Who stands so near needs no way onto it. */
  readonly joinM?: number;
  readonly brush?: BrushFor;
}

/** Each answers whether the route has grown. */
export interface MapLegs {
  addLift(desk: LegDesk, lift: LineFeature, brush?: BrushFor): Promise<boolean>;
  addRun(desk: LegDesk, run: LineFeature, along: AlongLine): Promise<boolean>;
  addRoad(desk: LegDesk, road: NearRoad, along: AlongLine): Promise<boolean>;
}

export interface MapLegParts {
  readonly terrain: Pick<RouteTerrainStore, 'ensure' | 'heightAt'>;
  readonly addTerrain: AddTerrain;
  /** Metres of snow; NaN for unknown. */
  depthAt(at: LonLat): number;
}

/** A shorter stretch is none. */
const LEAST_M = 15;
/** Getting onto a run from above may climb so much, and a road falls or rises from there on. */
const LEVEL_M = { run: 2, join: 5, road: 5, ski: 10 };
/** Less snow is bare ground, and a shorter bare or snowy part goes with its neighbour. */
const BARE_M = 0.05;
const LEAST_COVER_M = 200;
const COVER_STEP_M = 40;

export function createMapLegs({ terrain, addTerrain, depthAt }: MapLegParts): MapLegs {
  const heightOf = (at: LonLat) => terrain.heightAt(...at);

  const way = (brush: BrushFor | undefined, to: LonLat, dir: -1 | 0) => ({
    brush: typeof brush === 'function' ? brush(to) : brush,
    dir,
  });

  /** Leads the route onto a line, which runs down from there or not. */
  async function join(desk: LegDesk, to: LonLat, isDown: boolean, brush?: BrushFor): Promise<void> {
    const end = endPoint(desk);
    if (!end) {
      desk.start = to;
      return;
    }
    if (metresApart(end.at, to) <= JOIN_SNAP_M) return;
    await terrain.ensure([end.at, to]);
    desk.alive();
    const last = legs(desk.doc, desk.vid).at(-1)?.properties.mode;
    const rise = heightOf(to) - heightOf(end.at);
    const isSkied = (isDown || last === 'ski' || last === 'piste') && rise <= LEVEL_M.join;
    const gapM = metresApart(end.at, to);
    if (gapM >= LEAST_M && (await addTerrain(desk, to, way(brush, to, isSkied ? -1 : 0)))) return;
    const at = endPoint(desk)!.at;
    if (metresApart(at, to) > JOIN_SNAP_M) {
      append(desk, [at, to], isSkied || rise <= 0 ? 'ski' : 'walk');
    }
  }

  /** From where the route gets on, and begun there; null when it is too short. */
  function stretch(
    desk: LegDesk,
    line: readonly LonLat[],
    { to, from, joinM = SNAP_M }: AlongLine,
    isRun: boolean,
  ): LonLat[] | null {
    const target = project(line, to);
    const end = endPoint(desk)?.at;
    const met = from ?? end;
    let on = met && project(line, met);
    if (!target || !on) return null;
    const atEnd = end && project(line, end);
    if (atEnd && atEnd.d <= (from ? SNAP_M : joinM)) on = atEnd;
    else if (isRun && from && end && heightOf(target.at) < heightOf(end)) {
      // Nobody climbs to a run that leads down to the target.
      const below = between(line, on, target)
        .slice(0, -1)
        .filter((at) => heightOf(at) <= heightOf(end) + LEVEL_M.run)
        .sort((a, b) => metresApart(a, end) - metresApart(b, end));
      if (below[0]) on = project(line, below[0])!;
    }
    const part = between(line, on, target);
    return metresApart(part[0], part[part.length - 1]) < LEAST_M ? null : part;
  }

  const beginAtEnd = (desk: LegDesk, part: LonLat[]) => {
    const end = endPoint(desk)?.at;
    return end && metresApart(end, part[0]) <= JOIN_SNAP_M ? [end, ...part.slice(1)] : part;
  };

  /** The first click of a tour chooses where it starts. */
  function begin(desk: LegDesk, line: readonly LonLat[], { to, from }: AlongLine): boolean {
    if (from || endPoint(desk)) return false;
    desk.start = project(line, to)?.at ?? to;
    return true;
  }

  return {
    async addLift(desk, lift, brush) {
      let line = lineOf(lift);
      await terrain.ensure([line[0], line[line.length - 1]]);
      desk.alive();
      if (heightOf(line[0]) > heightOf(line[line.length - 1])) line = line.reverse();
      const [bottom] = line;
      const isFar = () => {
        const end = endPoint(desk);
        return end !== null && metresApart(end.at, bottom) > SNAP_M;
      };
      if (isFar()) await addTerrain(desk, bottom, way(brush, bottom, 0));
      const end = endPoint(desk);
      if (!end) desk.start = bottom;
      append(desk, [end?.at ?? bottom, ...line.slice(1)], 'lift', { ref: refOf(lift) });
      return true;
    },

    async addRun(desk, run, along) {
      const line = lineOf(run);
      if (begin(desk, line, along)) return true;
      await terrain.ensure([...line, along.to, ...(endPoint(desk) ? [endPoint(desk)!.at] : [])]);
      desk.alive();
      const part = stretch(desk, line, along, true);
      if (!part) return false;
      const isDown = !(heightOf(part[part.length - 1]) > heightOf(part[0]));
      await join(desk, part[0], isDown, along.brush);
      append(desk, beginAtEnd(desk, part), isDown ? 'piste' : 'skin', { ref: refOf(run) });
      return true;
    },

    async addRoad(desk, road, along) {
      const line = lineOf(road);
      if (begin(desk, line, along)) return true;
      const found = stretch(desk, line, along, false);
      if (!found) return false;
      await terrain.ensure(found);
      desk.alive();
      const fall = heightOf(found[0]) - heightOf(found[found.length - 1]);
      await join(desk, found[0], fall > LEVEL_M.road, along.brush);
      const part = beginAtEnd(desk, found);
      const ref = refOfRoad(road);
      for (const { coords, isBare } of byCover(part, depthAt)) {
        append(desk, coords, roadMode(coords, isBare), { ref });
      }
      return true;
    },
  };

  function roadMode(coords: readonly LonLat[], isBare: boolean): Mode {
    if (isBare) return 'walk';
    const fall = heightOf(coords[0]) - heightOf(coords[coords.length - 1]);
    return fall > LEVEL_M.ski ? 'ski' : 'skin';
  }
}

/** Where snow lies on a road and where not; parts that are worth a change of shoes. */
export function byCover(
  line: readonly LonLat[],
  depthAt: (at: LonLat) => number,
): { readonly coords: LonLat[]; readonly isBare: boolean }[] {
  const { lon, lat, s, L } = densifyPoints(line, COVER_STEP_M);
  const runs: { i0: number; i1: number; isBare: boolean }[] = [];
  for (let i = 0; i < s.length; i++) {
    const depth = depthAt([lon[i], lat[i]]);
    const run = runs.at(-1);
    const isBare = Number.isFinite(depth) ? depth < BARE_M : (run?.isBare ?? false);
    if (run?.isBare === isBare) run.i1 = i;
    else runs.push({ i0: i, i1: i, isBare });
  }
  for (let k = runs.length - 1; k >= 0 && runs.length > 1; k--) {
    if (s[runs[k].i1] - s[runs[k].i0] >= LEAST_COVER_M) continue;
    const [short] = runs.splice(k, 1);
    const neighbour = runs[Math.max(0, k - 1)];
    neighbour.i0 = Math.min(neighbour.i0, short.i0);
    neighbour.i1 = Math.max(neighbour.i1, short.i1);
  }
  const parts: typeof runs = [];
  for (const run of runs) {
    const before = parts.at(-1);
    if (before?.isBare === run.isBare) before.i1 = run.i1;
    else parts.push(run);
  }
  const metres = metresAlong(line);
  return parts
    .map(({ i1, isBare }, k) => {
      const from = k ? s[parts[k - 1].i1] : 0;
      const to = k === parts.length - 1 ? Math.max(L, metres[metres.length - 1]) : s[i1];
      return { coords: sliceLine(line, metres, from, to), isBare };
    })
    .filter(({ coords }) => coords.length > 1);
}
