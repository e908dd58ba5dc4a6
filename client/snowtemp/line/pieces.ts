// The pieces of a mapped run, in the order in which one skis them. A fork or a merge is never guessed.
import { distM } from '../../route/line/distance.ts';

export interface LineSegment {
  /** Degrees, one entry a point. */
  readonly lon: readonly number[];
  readonly lat: readonly number[];
}

/** Metres above the sea, or NaN. */
export type HeightAtLonLat = (lon: number, lat: number) => number;

export interface OrderedPieces {
  readonly segments: readonly LineSegment[];
  /** Pieces whose successor is not sure. */
  readonly ambiguous: number;
}

/** Metres between an end and a start that belong together. */
export const JOIN_M = 30;
const SAME_M = 1;

interface Place {
  readonly lon: number;
  readonly lat: number;
}

const pointAt = ({ lon, lat }: LineSegment, at: number): Place => ({
  lon: lon.at(at)!,
  lat: lat.at(at)!,
});

const metres = (a: Place, b: Place): number => distM(a.lon, a.lat, b.lon, b.lat);

const turned = ({ lon, lat }: LineSegment): LineSegment => ({
  lon: lon.toReversed(),
  lat: lat.toReversed(),
});

/** A closed line starts at its highest point. */
function fromTop(ring: LineSegment, height: HeightAtLonLat): LineSegment {
  const heights = ring.lon.map((lon, i) => height(lon, ring.lat[i]!));
  const known = heights.map((metres) => (Number.isFinite(metres) ? metres : -Infinity));
  const top = known.indexOf(Math.max(...known));
  if (top <= 0) return ring;
  const around = (values: readonly number[]) => [...values.slice(top), ...values.slice(1, top + 1)];
  return { lon: around(ring.lon), lat: around(ring.lat) };
}

export function orderPieces(pieces: readonly LineSegment[], height: HeightAtLonLat): OrderedPieces {
  const heightOf = ({ lon, lat }: Place) => height(lon, lat);
  const lines = pieces
    .filter(({ lon }) => lon.length > 1)
    .map((piece) => {
      const isUphill = heightOf(pointAt(piece, 0)) < heightOf(pointAt(piece, -1));
      return isUphill ? turned(piece) : piece;
    });

  const nexts = lines.map((line, i) =>
    lines.flatMap((other, j) =>
      j !== i && metres(pointAt(line, -1), pointAt(other, 0)) <= JOIN_M ? [j] : [],
    ),
  );
  const before = lines.map((_, j) => nexts.filter((next) => next.includes(j)).length);
  const follower = nexts.map((next) =>
    next.length === 1 && before[next[0]!] === 1 ? next[0]! : -1,
  );
  const ambiguous = nexts.filter((next, i) => next.length > 0 && follower[i] < 0).length;

  const isTaken = lines.map(() => false);
  function chainFrom(start: number): LineSegment {
    const lon: number[] = [];
    const lat: number[] = [];
    for (let i = start; i >= 0 && !isTaken[i]; i = follower[i]!) {
      isTaken[i] = true;
      const line = lines[i]!;
      const end = lon.length ? { lon: lon.at(-1)!, lat: lat.at(-1)! } : null;
      const skip = end && metres(end, pointAt(line, 0)) <= SAME_M ? 1 : 0;
      lon.push(...line.lon.slice(skip));
      lat.push(...line.lat.slice(skip));
    }
    return { lon, lat };
  }
  const followed = new Set(follower);
  const chains = lines.flatMap((_, i) => (followed.has(i) ? [] : [chainFrom(i)]));
  // What is left goes round in circles.
  for (const [i] of lines.entries()) {
    if (!isTaken[i]) chains.push(fromTop(chainFrom(i), height));
  }

  const startOf = (chain: LineSegment) => heightOf(pointAt(chain, 0));
  const byHeight = chains.map((chain) => ({ chain, start: startOf(chain) }));
  const rank = (metres: number) => (Number.isFinite(metres) ? metres : -Infinity);
  byHeight.sort((a, b) =>
    rank(b.start) > rank(a.start) ? 1 : rank(b.start) < rank(a.start) ? -1 : 0,
  );
  return { segments: byHeight.map(({ chain }) => chain), ambiguous };
}
