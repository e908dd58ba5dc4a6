// Which crossings of contour lines may carry a number. One a cell of a grid that lies still in the range's
// frame, and one a line in any neighbourhood. Pure, and without the camera, so that numbers stand still while
// the map moves.

/** Metres of the range's frame, east and south. */
interface Place {
  readonly x: number;
  readonly z: number;
}

/** Where a level is crossed. */
export interface Crossing extends Place {
  /** Metres above the sea. */
  readonly v: number;
}

export interface CrossingCandidate extends Crossing {
  /** The lowest of a cell wins. */
  readonly score: number;
  readonly kx: number;
  readonly kz: number;
  /** On an index line. */
  readonly idx: boolean;
  /** Goes on with a number that stands on the map now. */
  readonly held: boolean;
}

/** In cells: how far a held number may have moved, and how near one line may be numbered again. */
const HELD = 0.25;
const SAME = 1.6;
/** Indices of cells stay below half of it. */
const CELLS = 2 ** 26;

const keyOf = (kx: number, kz: number) => (kx + CELLS / 2) * CELLS + kz + CELLS / 2;

/** From a number to the nearest between two others. */
const gap = (a: number, b: number, to: number) =>
  Math.max(Math.min(a, b) - to, 0, to - Math.max(a, b));

export interface CellRule {
  readonly cellM: number;
  /** Metres between index lines. */
  readonly indexM: number;
  readonly heldNumbers: readonly Crossing[];
}

export class CellChoice {
  readonly #rule: CellRule;
  readonly #best = new Map<number, CrossingCandidate>();

  constructor(rule: CellRule) {
    this.#rule = rule;
  }

  /** Of one cell first a held number stays, then an index line, then what is nearest its middle. */
  keep({ x, z, v }: Crossing): void {
    const { cellM } = this.#rule;
    const [kx, kz] = [Math.floor(x / cellM), Math.floor(z / cellM)];
    const score = this.scoreOf({ x, z, v });
    const key = keyOf(kx, kz);
    const best = this.#best.get(key);
    if (best && score >= best.score) return;
    const held = this.#isHeld(x, z, v, 0);
    this.#best.set(key, { x, z, v, score, kx, kz, idx: this.#isIndex(v), held });
  }

  scoreOf({ x, z, v }: Crossing): number {
    const { cellM } = this.#rule;
    const [kx, kz] = [Math.floor(x / cellM), Math.floor(z / cellM)];
    const [east, south] = [x - (kx + 0.5) * cellM, z - (kz + 0.5) * cellM];
    return this.#score(east, south, this.#isIndex(v), this.#isHeld(x, z, v, 0));
  }

  /** False when no crossing between two points of a row or column can win: it need not be searched. */
  canWin(a: Place, b: Place, v: number): boolean {
    const { cellM } = this.#rule;
    const mayHold = this.#isHeld(a.x, a.z, v, Math.hypot(b.x - a.x, b.z - a.z));
    const isIndex = this.#isIndex(v);
    const cells = (from: number, to: number) =>
      [Math.min(from, to), Math.max(from, to)].map((metres) => Math.floor(metres / cellM));
    const [west, east] = cells(a.x, b.x);
    const [north, south] = cells(a.z, b.z);
    for (let kx = west; kx <= east; kx++) {
      for (let kz = north; kz <= south; kz++) {
        const best = this.#best.get(keyOf(kx, kz));
        if (!best) return true;
        const offX = gap(a.x, b.x, (kx + 0.5) * cellM);
        const offZ = gap(a.z, b.z, (kz + 0.5) * cellM);
        if (this.#score(offX, offZ, isIndex, mayHold) < best.score) return true;
      }
    }
    return false;
  }

  #isIndex(v: number): boolean {
    return v % this.#rule.indexM === 0;
  }

  #isHeld(x: number, z: number, v: number, reachM: number): boolean {
    const { cellM, heldNumbers } = this.#rule;
    return heldNumbers.some(
      (number) => number.v === v && Math.hypot(number.x - x, number.z - z) < HELD * cellM + reachM,
    );
  }

  /** Of a crossing so many metres off its cell's middle. */
  #score(east: number, south: number, idx: boolean, held: boolean): number {
    return east ** 2 + south ** 2 + this.#rule.cellM ** 2 * ((idx ? 0 : 4) - (held ? 8 : 0));
  }

  /** One number a line and neighbourhood, held ones first. */
  candidates(): CrossingCandidate[] {
    const ordered = [...this.#best.values()].sort(
      (a, b) => Number(b.held) - Number(a.held) || a.kx - b.kx || a.kz - b.kz,
    );
    return spread(ordered, SAME * this.#rule.cellM);
  }
}

/** Leaves out what comes nearer than `apartM` to an earlier one of the same level. */
function spread(ordered: readonly CrossingCandidate[], apartM: number): CrossingCandidate[] {
  // Squares of that side: who is too near lies in the same one or next to it.
  const squares = new Map<number, CrossingCandidate[]>();
  return ordered.filter((one) => {
    const [sx, sz] = [Math.floor(one.x / apartM), Math.floor(one.z / apartM)];
    for (let dx = -1; dx <= 1; dx++) {
      for (let dz = -1; dz <= 1; dz++) {
        const isTaken = squares
          .get(keyOf(sx + dx, sz + dz))
          ?.some(({ x, z, v }) => v === one.v && Math.hypot(x - one.x, z - one.z) < apartM);
        if (isTaken) return false;
      }
    }
    const key = keyOf(sx, sz);
    const square = squares.get(key);
    if (square) square.push(one);
    else squares.set(key, [one]);
    return true;
  });
}

/** Index lines first; among equals the order is random, and the same at every visit. */
export function rankOf({ kx, kz, v, idx }: CrossingCandidate): number {
  let hash =
    Math.imul(kx, 73_856_093) ^ Math.imul(kz, 19_349_663) ^ Math.imul(Math.round(v), 83_492_791);
  hash ^= hash >>> 13;
  hash = Math.imul(hash, 0x5bd1e995);
  hash ^= hash >>> 15;
  return Number(idx) + (hash >>> 0) / 2 ** 32;
}
