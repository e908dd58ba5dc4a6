// Finds the pieces that one run was mapped in. Pure.
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LineFeature } from './line-feature.ts';

const JOIN_M = 30;

type Piece = Pick<LineFeature, 'type' | 'name' | 'sid' | 'area' | 'difficulty' | 'lon' | 'lat'>;

/** Where one piece ends, in metres. */
interface End {
  readonly x: number;
  readonly y: number;
  readonly member: number;
}

function joinedIn(bucket: readonly number[], feats: readonly Piece[], joinM: number): number[][] {
  const parent = bucket.map((_, member) => member);
  const rootOf = (member: number) => {
    let root = member;
    while (parent[root] !== root) root = parent[root] = parent[parent[root] as number] as number;
    return root;
  };
  const first = feats[bucket[0] as number] as Piece;
  const kx = METRES_PER_DEGREE * Math.cos(((first.lat[0] as number) * Math.PI) / 180);
  const side = Math.max(joinM, 1);
  const cells = new Map<string, End[]>();
  for (const [member, index] of bucket.entries()) {
    const { lon, lat } = feats[index] as Piece;
    for (const i of [0, lon.length - 1]) {
      const end = { x: (lon[i] as number) * kx, y: (lat[i] as number) * METRES_PER_DEGREE, member };
      const [column, row] = [Math.floor(end.x / side), Math.floor(end.y / side)];
      for (const dx of [-1, 0, 1]) {
        for (const dy of [-1, 0, 1]) {
          for (const other of cells.get(`${column + dx}/${row + dy}`) ?? []) {
            if (other.member === member) continue;
            if (Math.hypot(other.x - end.x, other.y - end.y) > joinM) continue;
            parent[rootOf(other.member)] = rootOf(member);
          }
        }
      }
      const key = `${column}/${row}`;
      cells.set(key, [...(cells.get(key) ?? []), end]);
    }
  }
  const runs = new Map<number, number[]>();
  for (const [member, index] of bucket.entries()) {
    const root = rootOf(member);
    runs.set(root, [...(runs.get(root) ?? []), index]);
  }
  return [...runs.values()];
}

/**
 * For each line the places of all pieces of its run, itself among them, ascending; null for a run in one piece.
 * Pieces share one list, which is known by its identity. They have the same name, ski area and difficulty, and
 * an end of each lies near an end of the next.
 */
export function groupRuns(feats: readonly Piece[], joinM = JOIN_M): (readonly number[] | null)[] {
  const buckets = new Map<string, number[]>();
  for (const [index, { type, name, sid, area, difficulty, lon }] of feats.entries()) {
    if (type !== 'run' || !name || lon.length < 2) continue;
    const key = `${difficulty}\n${sid || area}\n${name}`;
    const bucket = buckets.get(key);
    if (bucket) bucket.push(index);
    else buckets.set(key, [index]);
  }
  const groups: (readonly number[] | null)[] = feats.map(() => null);
  for (const bucket of buckets.values()) {
    if (bucket.length < 2) continue;
    for (const run of joinedIn(bucket, feats, joinM)) {
      if (run.length > 1) for (const index of run) groups[index] = run;
    }
  }
  return groups;
}
