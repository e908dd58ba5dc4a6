// Reads a part of the main line's paint between the legs that stay before and after it.
import { WP } from '../../route/bends/waypoint-rules.ts';
import { attachWaypoints, sampleAt } from '../../route/bends/waypoints-in-corridor.ts';
import { legs, nodeById, pointsAlong, waypoints } from '../../route/document/read.ts';
import type {
  ReadPiece,
  TourDocument,
  TourFeature,
  TourNode,
  TourWaypoint,
} from '../../route/document/types.ts';
import { metresApart, project } from '../../route/line/polyline.ts';
import { linkStrokes, type PaintedCorridor } from '../../route/strokes/corridor.ts';
import { extendLink, sliceLink } from '../../route/strokes/corridor-part.ts';
import { runsThrough } from '../hand/touched-legs.ts';
import type { LegDesk } from '../legs/leg-desk.ts';
import type { LegRoom } from '../legs/legs.ts';
import { arriveAt } from './arrive.ts';
import { isUnsnapped } from './objectives.ts';
import type { PaintReader, PaintReading } from './read-paint.ts';
import type { KeptLeg, UnreadStretch } from './untouched.ts';

/** New legs go to the end of the line: those behind them wait as legs of a variant that is none. */
const WAITING = 'waiting';

const startOf = (doc: TourDocument): TourNode | undefined =>
  nodeById(doc, legs(doc, 'main')[0]?.properties.from);

/** The place at which the tour still begins, though the map may not know it now, unless a person has left it. */
function keptStart({ doc }: LegDesk, standing: TourDocument): TourNode | null {
  const start = startOf(standing);
  const isMoved = standing.velmora.unread?.includes(start?.id ?? '');
  if (!start || isMoved || legs(doc, 'main').length) return null;
  const { kind } = start.properties;
  const at = start.geometry.coordinates;
  // Older tours begin on a road that their start was dragged to, and no bend tells of it.
  const isOnRoad = ({ road, to }: TourWaypoint) => road && metresApart(to, at) <= WP.BEND_MIN_M;
  if (kind === 'start') return waypoints(standing).some(isOnRoad) ? start : null;
  return isUnsnapped(standing, { kind, lon: at[0], lat: at[1] }) ? null : start;
}

/** `standing`: the tour as it is; the desk's is the same without the legs that are replaced. */
export async function readStretch(
  desk: LegDesk,
  corridor: PaintedCorridor,
  { i0, i1, before, behind, replaced }: UnreadStretch,
  standing: TourDocument,
  { readPaint, legRoom }: Pick<PaintReader, 'readPaint'> & { readonly legRoom: LegRoom },
): Promise<PaintReading> {
  const { doc } = desk;
  const staying = legs(doc, 'main');
  const waiting = staying.filter(({ id }) => behind.some(({ leg }) => leg.id === id));
  for (const { properties } of waiting) properties.variant = WAITING;
  const start = keptStart(desk, standing);
  if (start) desk.start = start.geometry.coordinates;

  const [next] = waiting;
  const byHand = staying.slice(0, desk.reading!.after);
  const radius = corridor.rad[i1];
  const own = sliceLink(corridor, i0, i1);
  const { unread = [] } = standing.velmora;
  let attached: ReturnType<typeof attachWaypoints> | undefined;
  /** The hand that has just dragged it knows, and then the legs as they stood. The paint is asked where neither does. */
  function isHere(waypoint: TourWaypoint): boolean {
    const { id, at } = waypoint;
    if (unread.includes(id)) return true;
    const wasHere = replaced.some((leg) => runsThrough(leg, waypoint));
    if (wasHere !== staying.some((leg) => runsThrough(leg, waypoint))) return wasHere;
    attached ??= attachWaypoints(corridor, waypoints(standing));
    const bend = attached.find(({ wp, isBend }) => isBend && wp === waypoint);
    if (bend) return bend.i >= i0 && bend.i <= i1;
    const { d } = sampleAt(own, at);
    return staying.every(({ geometry }) => project(geometry.coordinates, at)!.d >= d);
  }
  const read = await readPaint(desk, next ? extendLink(own, next.geometry.coordinates[0]) : own, {
    waypoints: waypoints(standing).filter(isHere),
    standing,
    joined: next?.geometry.coordinates,
    begun: byHand.length ? linkStrokes([{ path: pointsAlong(byHand), radius }]) : corridor,
  });
  if (next) await arriveAt(desk, next.properties.from, radius, legRoom);
  const begun = start && startOf(doc);
  if (begun) begun.properties = structuredClone(start.properties);
  for (const { properties } of waiting) properties.variant = 'main';
  const late = new Set<TourFeature>(waiting);
  doc.features = [...doc.features.filter((feature) => !late.has(feature)), ...waiting];

  const { s } = corridor;
  const pieceOf = ({ leg, i0: a, i1: b }: KeptLeg): ReadPiece => {
    const { ref } = leg.properties;
    const along = { from: Math.round(s[a]), to: Math.round(s[b]) };
    if (!ref) return { kind: 'terrain', ...along };
    return { kind: ref.kind, ...('id' in ref && { id: ref.id }), name: ref.name, ...along };
  };
  const pieces = read.pieces.map(({ from, to, ...piece }) => {
    return { ...piece, from: from + Math.round(s[i0]), to: to + Math.round(s[i0]) };
  });
  return { ...read, pieces: [...before.map(pieceOf), ...pieces, ...behind.map(pieceOf)] };
}
