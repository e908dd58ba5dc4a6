// Where the terrain release has heights, and how deep they go.
import { ancestorAt, MAX_Z, nid, type Tile, tileBounds } from '../../geo/mercator.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { CoverageQuestions } from './coverage.ts';

/** `coverage.json`: tiles are "x_y", of level 13 but for those of `fine2`, which are of level 16. */
export interface CoverageFile {
  /** The pyramid exists where a tile touches one of these. */
  readonly regions: Readonly<Record<string, GeoBox>>;
  readonly coverage: {
    /** Every tile down to this level has heights. */
    readonly z: number;
    readonly fine_maxz: number;
    /** Under these, heights go down to `fine_maxz`. */
    readonly tiles: readonly (readonly [x: number, y: number])[];
    /** Under these, to a level of their own. */
    readonly fine?: Readonly<Record<string, number>>;
    readonly fine2?: {
      readonly z16_maxz: number;
      readonly tiles: Readonly<Record<string, number>>;
    };
  };
}

const FINE2_Z = 16;
/** Answers kept before they are forgotten together. */
const EXISTS_MAX = 60_000;

export const address = (x: number, y: number) => `${x}_${y}`;

export class MercCoverage implements CoverageQuestions {
  readonly z: number;
  readonly fineMaxZ: number;
  readonly tiles: ReadonlySet<string>;
  readonly fine: ReadonlyMap<string, number>;
  readonly fine2: ReadonlyMap<string, number>;
  readonly rects: CoverageQuestions['rects'];
  /** Whoever follows a line asks for the same tile thousands of times. */
  readonly #last = { id: -1, limit: -1 };
  readonly #exists = new Map<number, boolean>();
  readonly #roots = new Map<number, readonly (readonly [x: number, y: number])[]>();

  constructor({ coverage, regions }: Partial<CoverageFile>) {
    this.z = coverage?.z ?? 13;
    this.fineMaxZ = coverage?.fine_maxz ?? FINE2_Z;
    this.tiles = new Set(coverage?.tiles.map(([x, y]) => address(x, y)));
    this.fine = new Map(Object.entries(coverage?.fine ?? {}));
    this.fine2 = new Map(Object.entries(coverage?.fine2?.tiles ?? {}));
    this.rects = Object.values(regions ?? {}).map(([w, s, e, n]) => ({ w, s, e, n }));
  }

  intersectsRegion(z: number, x: number, y: number): boolean {
    const { w, s, e, n } = tileBounds(z, x, y);
    return this.rects.some((rect) => w <= rect.e && e >= rect.w && s <= rect.n && n >= rect.s);
  }

  heightsLimit(z: number, x: number, y: number): number {
    if (z < this.z) return this.exists(z, x, y) ? this.z : -1;
    const deeper = Math.max(0, z - FINE2_Z);
    const id = nid(z - deeper, x >> deeper, y >> deeper);
    if (this.#last.id !== id) {
      this.#last.limit = this.#limitAt(z - deeper, x >> deeper, y >> deeper);
      this.#last.id = id;
    }
    return this.#last.limit;
  }

  #limitAt(z: number, x: number, y: number): number {
    const deepest = z === FINE2_Z ? this.fine2.get(address(x, y)) : undefined;
    const [, bx, by] = ancestorAt(z, x, y, this.z);
    return deepest ?? this.limitUnder(address(bx, by));
  }

  /** The deepest ordinary level under a tile of the base level. */
  limitUnder(base: string): number {
    return this.fine.get(base) ?? (this.tiles.has(base) ? this.fineMaxZ : this.z);
  }

  hasHeights(z: number, x: number, y: number): boolean {
    return z <= this.z ? this.exists(z, x, y) : z <= this.heightsLimit(z, x, y);
  }

  heightsSource(z: number, x: number, y: number): Tile | null {
    for (let level = z; level >= 0; level--) {
      const tile = ancestorAt(z, x, y, level);
      if (this.hasHeights(...tile)) return tile;
    }
    return null;
  }

  /** Asked for every child of every split, and costs two latitude conversions: so it is remembered. */
  exists(z: number, x: number, y: number): boolean {
    if (z > MAX_Z) return false;
    const id = nid(z, x, y);
    const known = this.#exists.get(id);
    if (known !== undefined) return known;
    const answer = this.intersectsRegion(z, x, y);
    if (this.#exists.size > EXISTS_MAX) this.#exists.clear();
    this.#exists.set(id, answer);
    return answer;
  }

  rootsAt(z: number): readonly (readonly [x: number, y: number])[] {
    let roots = this.#roots.get(z);
    if (!roots) {
      const side = Array.from({ length: 2 ** z }, (_, i) => i);
      roots = side.flatMap((x) =>
        side.filter((y) => this.exists(z, x, y)).map((y) => [x, y] as const),
      );
      this.#roots.set(z, roots);
    }
    return roots;
  }
}
