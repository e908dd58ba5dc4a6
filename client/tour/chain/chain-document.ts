// A published tour as a document like any drawn one: a leg for each stretch that is travelled in one way.
import { CONN_FLAG } from '../../extras/graph/graph-files.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, addNode } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { GAP_M } from '../../route/document/path.ts';
import { nodes } from '../../route/document/read.ts';
import type {
  LegRef,
  Mode,
  NodeKind,
  TourDocument,
  TourLeg,
  TourNode,
} from '../../route/document/types.ts';
import { distM } from '../../route/line/distance.ts';
import { type NamedPlace, nodeName } from '../name/labels.ts';
import type { TourPage } from '../pages/tour-page.ts';
import type { ChainStretch, TourWays } from './tour-chain.ts';

const PLACE_KINDS: ReadonlySet<string> = new Set<NodeKind>([
  'hut',
  'summit',
  'pass',
  'parking',
  'bus',
  'train',
  'lift_bottom',
  'lift_top',
  'depot',
  'end',
  'fork',
]);

/** A place's id begins with its kind. */
function kindOf(placeId: string | null | undefined, other: NodeKind): NodeKind {
  const [kind = ''] = (placeId ?? '').split(':');
  return placeId?.includes(':') && PLACE_KINDS.has(kind) ? (kind as NodeKind) : other;
}

function modeOf({ mode, flags }: ChainStretch, isUp: boolean): Mode {
  if (mode.startsWith('lift')) return 'lift';
  if (flags & CONN_FLAG.foot) return isUp ? 'boot' : 'walk';
  if (isUp) return 'skin';
  return mode === 'piste' ? 'piste' : 'ski';
}

interface Run {
  /** It doesn't begin where the one before ends. */
  readonly isApart: boolean;
  readonly mode: Mode;
  readonly isUp: boolean;
  /** Each lift is a ride of its own. */
  readonly lift: string;
  readonly coords: LonLat[];
  readonly conn: { id: string }[];
}

function runsOf({ up, down }: TourWays): Run[] {
  const runs: Run[] = [];
  const parts = [
    ...up.map((part) => ({ part, isUp: true })),
    ...down.map((part) => ({ part, isUp: false })),
  ];
  for (const { part, isUp } of parts) {
    const mode = modeOf(part, isUp);
    const lift = mode === 'lift' ? part.lift : '';
    let run = runs.at(-1);
    const leapM = run ? distM(...run.coords.at(-1)!, ...part.coords[0]!) : 0;
    const isApart = leapM > GAP_M;
    if (run?.mode !== mode || run.isUp !== isUp || run.lift !== lift || isApart) {
      run = { mode, isUp, lift, isApart, coords: [], conn: [] };
      runs.push(run);
    }
    const isJoined = run.coords.length > 0 && leapM === 0;
    run.coords.push(...part.coords.slice(isJoined ? 1 : 0));
    run.conn.push({ id: part.id });
  }
  return runs;
}

/** The map knows it by a word and that number, and its name and ski area besides. */
const liftOf = (lift: string): LegRef => ({
  src: 'openskimap',
  kind: 'lift',
  id: `lift${lift}`,
  name: '',
});

export interface ChainDocOptions {
  readonly name?: string;
  /** By its id. */
  placeOf?(id: string): Pick<NamedPlace, 'name' | 'ele'> | undefined;
}

/** Null for a chain without any stretch. */
export function chainDoc(
  page: TourPage,
  chain: TourWays,
  { name, placeOf }: ChainDocOptions = {},
): TourDocument | null {
  const runs = runsOf(chain);
  const [start] = runs[0]?.coords ?? [];
  if (!start) return null;

  const document = newRoute({ title: name || page.name || '' });
  /** `other`: its kind where the place tells none. */
  function placeAt([lon, lat]: LonLat, id: string | null | undefined, other: NodeKind): string {
    const kind = kindOf(id, other);
    const place = id ? placeOf?.(id) : undefined;
    return addNode(document, { lon, lat, kind, name: place && nodeName({ ...place, kind }) });
  }
  let from = placeAt(start, page.start, 'start');
  for (const [i, { mode, isUp, lift, isApart, coords, conn }] of runs.entries()) {
    const next = runs[i + 1];
    const end = coords.at(-1)!;
    if (isApart) from = placeAt(coords[0]!, null, 'transition');
    let to: string;
    if (isUp && !next?.isUp) to = placeAt(end, page.dest, 'summit');
    else if (next) to = placeAt(end, null, 'transition');
    else to = placeAt(end, chain.downTo, 'end');
    const ref = lift ? liftOf(lift) : undefined;
    const id = addLeg(document, { coords, mode, from, to, ref, brk: isApart });
    const leg = document.features.find((feature) => feature.id === id) as TourLeg;
    leg.properties.conn = conn;
    from = to;
  }
  const tour = page.id === undefined ? null : String(page.id);
  document.velmora.graph = { tour, build: null, aliases: [] };
  return document;
}

/** For a tour that was put together before the names of its places had come. `named` is the same one with them. */
export function namePlaces(document: TourDocument, named: TourDocument): void {
  const keyOf = ({ geometry }: TourNode) => String(geometry.coordinates);
  const names = new Map(nodes(named).map((node) => [keyOf(node), node.properties.name]));
  for (const node of nodes(document)) {
    const name = names.get(keyOf(node));
    if (name) node.properties.name ??= name;
  }
}
