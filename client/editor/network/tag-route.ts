// Names the places and connections of the tours' network that a drawn tour runs over, so that it can be found among
// the network's own tours. Pure.
import type { ConnectionRecord, GraphPlace } from '../../extras/graph/graph-files.ts';
import { apart } from '../../geo/segment.ts';
import { legs, nodes } from '../../route/document/read.ts';
import type {
  Mode,
  NodeKind,
  TourDocument,
  TourLeg,
  TourNode,
} from '../../route/document/types.ts';
import { boxOf, type FlatPoint, flatAt, mayMeet } from './flat-lines.ts';
import { connectionsOf, type FlatConnection } from './leg-connections.ts';
import type { NetworkRules } from './network-rules.ts';

export interface TourNetwork {
  readonly places: readonly GraphPlace[];
  readonly connections: readonly ConnectionRecord[];
}

const PART_BY_MODE: Readonly<Partial<Record<Mode, TourLeg['properties']['part']>>> = {
  lift: 'lift',
  boot: 'boot',
  skin: 'climb',
  ski: 'ski',
  piste: 'ski',
  walk: 'slog',
  transit: 'slog',
};

type Radius = keyof NetworkRules['node_radius_m'];
type Search = readonly [kinds: readonly string[], radius: Radius];

const LIFT_STATIONS = ['lift_bottom', 'lift_top'];
const ARRIVALS = ['parking', 'bus', 'train'];
const ENDS: Search = [[...ARRIVALS, 'depot', 'end', ...LIFT_STATIONS], 'stop'];

/** Which places a stop of the tour may be, one search after the other. Others have to stand on theirs. */
const SEARCHES: Readonly<Partial<Record<NodeKind, readonly Search[]>>> = {
  hut: [[['hut'], 'hut']],
  summit: [[['summit'], 'summit']],
  pass: [[['pass'], 'pass']],
  lift_bottom: [[LIFT_STATIONS, 'lift']],
  lift_top: [[LIFT_STATIONS, 'lift']],
  start: [
    [[...ARRIVALS, ...LIFT_STATIONS], 'stop'],
    [['area'], 'area'],
  ],
  parking: [ENDS],
  bus: [ENDS],
  train: [ENDS],
  depot: [ENDS],
  end: [ENDS],
};

interface FlatPlace {
  readonly place: GraphPlace;
  readonly at: FlatPoint;
}

function nearest(places: readonly FlatPlace[], at: FlatPoint, withinM: number) {
  let found: GraphPlace | undefined;
  let foundM = Number.POSITIVE_INFINITY;
  for (const { place, at: there } of places) {
    const metres = apart(at, there);
    if (metres > withinM || metres >= foundM) continue;
    found = place;
    foundM = metres;
  }
  return found;
}

function placeFor(
  { properties: { kind } }: TourNode,
  at: FlatPoint,
  places: readonly FlatPlace[],
  rules: NetworkRules,
): GraphPlace | undefined {
  const underfoot = nearest(places, at, rules.node_snap_m);
  if (underfoot) return underfoot;
  for (const [kinds, radius] of SEARCHES[kind] ?? []) {
    const fitting = places.filter(({ place }) => kinds.includes(place.kind));
    const found = nearest(fitting, at, rules.node_radius_m[radius]);
    if (found) return found;
  }
  return undefined;
}

/** A copy; the tour itself where the network is empty. */
export function tagRoute(
  tour: TourDocument,
  { places, connections }: TourNetwork,
  rules: NetworkRules,
): TourDocument {
  if (!places.length && !connections.length) return tour;
  const doc = structuredClone(tour);
  const lats = [
    ...nodes(doc).map(({ geometry }) => geometry.coordinates[1]),
    ...legs(doc).flatMap(({ geometry }) => geometry.coordinates.map(([, lat]) => lat)),
  ];
  const flat = flatAt(lats.reduce((sum, lat) => sum + lat, 0) / (lats.length || 1));
  const flatPlaces = places.map((place) => ({ place, at: flat([place.lon, place.lat]) }));
  const route = boxOf(legs(doc).flatMap(({ geometry }) => geometry.coordinates.map(flat)));
  const { within_m } = rules.leg_match;
  /** Little of a network lies near one tour; only that is laid on its plane. */
  const isNear = (line: ConnectionRecord['lines'][number]) => {
    const { west, south, east, north } = boxOf(line);
    return mayMeet(boxOf([flat([west, south]), flat([east, north])]), route, within_m);
  };
  const flatConnections = connections
    .filter(({ ref, lines }) => ref || lines.some(isNear))
    .map(({ id, a, b, ref, lines }): FlatConnection => {
      return { id, a, b, ref, lines: lines.map((line) => line.map(flat)) };
    });

  /** By node. */
  const placeIds = new Map<string, string>();
  for (const node of nodes(doc)) {
    const { properties } = node;
    const before = properties.place;
    const found =
      placeFor(node, flat(node.geometry.coordinates), flatPlaces, rules) ??
      places.find(({ id }) => id === before?.id);
    if (found) {
      const more = before?.id === found.id ? before : {};
      properties.place = { ...more, id: found.id, kind: found.kind };
    }
    if (properties.place) placeIds.set(node.id, properties.place.id);
  }

  for (const { geometry, properties } of legs(doc)) {
    const { from, to, mode } = properties;
    const ends = { from: placeIds.get(from), to: placeIds.get(to) };
    const leg = { line: geometry.coordinates.map(flat), properties, ...ends };
    const conn = connectionsOf(leg, flatConnections, rules.leg_match);
    const part = PART_BY_MODE[mode];
    delete properties.conn;
    delete properties.part;
    Object.assign(properties, conn.length && { conn }, part && { part });
    properties.evidence = [{ how: 'drawn' }];
  }

  const { tour: own = null, build = null, aliases } = doc.velmora.graph ?? {};
  doc.velmora.graph = {
    tour: own,
    build: rules.build ?? build,
    aliases: Array.isArray(aliases) ? aliases : [],
  };
  return doc;
}
