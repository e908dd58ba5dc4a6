// Takes away where the route goes out to a turn and comes back on its own track.
import type { LonLat } from '../../geo/lon-lat.ts';
import { rounded } from '../../route/document/position.ts';
import { legs, nodeById } from '../../route/document/read.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { pointAt, project, sliceLine } from '../../route/line/polyline.ts';
import type { LegDesk } from '../legs/leg-desk.ts';
import { endsFreely } from '../legs/terrain-leg.ts';

/** Ways this near to each other are one. */
const SAME_M = 15;
const STEP_M = 10;
/** A shorter spur is how a route turns, and a shorter leg is none. */
const LEAST_M = 40;

/** Between two legs at `node`. `isMeant` is asked about the way from the turn to where the two part. */
export function cutSpur(
  { doc, vid }: LegDesk,
  node: string,
  isMeant: (spur: readonly LonLat[], lengthM: number) => boolean,
): void {
  const way = legs(doc, vid);
  const k = way.findIndex(({ properties }) => properties.from === node);
  const [before, after] = [way[k - 1], way[k]];
  if (before?.properties.to !== node || !endsFreely({ doc }, before, after)) return;

  const there = before.geometry.coordinates.toReversed();
  const back = after.geometry.coordinates;
  const [thereM, backM] = [metresAlong(there), metresAlong(back)];
  const [mostM, mostBackM] = [thereM, backM].map((metres) => metres.at(-1)! - LEAST_M);
  let [spurM, spurBackM] = [0, 0];
  while (spurM + STEP_M < mostM) {
    const next = sliceLine(back, backM, spurBackM, spurBackM + 3 * STEP_M);
    const same = project(next, pointAt(there, thereM, spurM + STEP_M));
    if (!same || same.d > SAME_M) break;
    const atM = spurBackM + metresAlong([...next.slice(0, same.i + 1), same.at]).at(-1)!;
    if (atM > mostBackM) break;
    spurM += STEP_M;
    spurBackM = atM;
  }
  if (spurM < LEAST_M || isMeant(sliceLine(there, thereM, 0, spurM), spurM)) return;

  const onwards = sliceLine(back, backM, spurBackM, Infinity).map(rounded);
  const [parting] = onwards;
  const kept = sliceLine(there, thereM, spurM + STEP_M, Infinity)
    .toReversed()
    .map(rounded);
  before.geometry.coordinates = [...kept, parting];
  after.geometry.coordinates = onwards;
  nodeById(doc, node)!.geometry.coordinates = parting;
}
