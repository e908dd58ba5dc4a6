// The published forecasts of mobile coverage: one byte for each cell of about 80 by 90 m, in tiles of
// 0.1 by 0.1 degrees. Pure; read by the page and by workers.

/** Cells of a tile, and their size in degrees. Row 0 is the northern one. */
export const NX = 100;
export const NY = 120;
export const PX = 0.001;
export const PY = 0.1 / 120;

/** Puts a point that lies on a tile's edge into the tile to the east or north. */
const EDGE = 1e-9;

/** A source's code by the number in a cell's byte. */
const SOURCES = ['', 'AT', 'DE', 'CH', 'FR', 'IT', 'ES', 'MODEL'] as const;
const DATED = ['AT', 'DE', 'CH', 'FR', 'IT', 'MODEL'] as const;

/** First and last column, both included, by tile row. */
export type TileRuns = Readonly<Record<string, readonly (readonly [number, number])[]>>;

export interface CoverageIndexFile {
  readonly dir?: string;
  readonly build?: string;
  readonly tiles?: TileRuns;
  /** By byte: tiles that hold it throughout, and have no file. */
  readonly uniform?: Readonly<Record<string, TileRuns>>;
  readonly sources?: Readonly<Record<string, { readonly data_date?: string }>>;
}

export interface CoverageIndex {
  readonly dir: string;
  readonly tiles: ReadonlySet<string>;
  readonly uniform: ReadonlyMap<string, number>;
  readonly sources: NonNullable<CoverageIndexFile['sources']>;
  /** How recent each source is. */
  readonly dateText: string;
}

export interface CoverageByte {
  readonly nodata: boolean;
  /** Networks: none, one, two or more, some. */
  readonly cnt: number;
  readonly g4: boolean;
  readonly g2: boolean;
  readonly src: (typeof SOURCES)[number];
}

const fourDigits = (n: number) => String(Math.abs(n)).padStart(4, '0');

/** Column and row are tenths of a degree. */
export const tileKey = (tx: number, ty: number) =>
  `${tx < 0 ? 'W' : 'E'}${fourDigits(tx)}_N${fourDigits(ty)}`;

export function pixelOf(lon: number, lat: number): { key: string; c: number; r: number } {
  const tx = Math.floor(lon * 10 + EDGE);
  const ty = Math.floor(lat * 10 + EDGE);
  const c = Math.floor((lon - tx / 10) / PX);
  const r = Math.floor((ty / 10 + 0.1 - lat) / PY);
  return { key: tileKey(tx, ty), c: clamp(c, NX), r: clamp(r, NY) };
}

const clamp = (index: number, count: number) => Math.min(count - 1, Math.max(0, index));

export function unruns(rows: TileRuns | undefined): Set<string> {
  const keys = new Set<string>();
  for (const [ty, runs] of Object.entries(rows ?? {})) {
    for (const [first, last] of runs) {
      for (let tx = first; tx <= last; tx++) keys.add(tileKey(tx, Number(ty)));
    }
  }
  return keys;
}

export function decodeByte(byte: number): CoverageByte {
  const source = (byte >> 4) & 7;
  return {
    nodata: source === 0,
    cnt: byte & 3,
    g4: (byte & 4) !== 0,
    g2: (byte & 8) !== 0,
    src: SOURCES[source],
  };
}

export function prepareIndex(file: CoverageIndexFile): CoverageIndex {
  const sources = file.sources ?? {};
  const dates = DATED.filter((code) => sources[code]?.data_date);
  const uniform = Object.entries(file.uniform ?? {}).flatMap(([byte, rows]) =>
    Array.from(unruns(rows), (key) => [key, Number(byte)] as const),
  );
  return {
    dir: file.dir ?? file.build ?? '',
    tiles: unruns(file.tiles),
    uniform: new Map(uniform),
    sources,
    dateText: dates
      .map((code) => `${code === 'MODEL' ? 'model' : code} ${sources[code].data_date}`)
      .join(', '),
  };
}

/** The cells of a tile's file, by rows from the north. */
export function decodeRle(file: Uint8Array): Uint8Array {
  const cells = new Uint8Array(NX * NY).fill(file[0] ?? 0);
  const paletteSize = file[1] ?? 0;
  const indexBits = paletteSize > 1 ? Math.ceil(Math.log2(paletteSize)) : 0;
  let at = 2 + paletteSize;
  const varint = () => {
    let value = 0;
    // Lengths may pass 32 bits: no bit operators.
    for (let factor = 1; ; factor *= 128) {
      const byte = file[at++] ?? 0;
      value += (byte % 128) * factor;
      if (byte < 128) return value;
    }
  };
  for (let cell = 0; at < file.length && cell < cells.length; ) {
    cell += varint();
    const run = varint();
    const index = run % 2 ** indexBits;
    const length = Math.floor(run / 2 ** indexBits);
    const byte = index < paletteSize ? file[2 + index] : 0;
    cells.fill(byte, cell, Math.min(cells.length, cell + length));
    cell += length;
  }
  return cells;
}

/** The tiles with files that these points lie in. */
export function keysNeeded(
  index: CoverageIndex,
  lon: ArrayLike<number>,
  lat: ArrayLike<number>,
): Set<string> {
  const keys = new Set<string>();
  for (let i = 0; i < lon.length; i++) {
    if (!Number.isFinite(lon[i]) || !Number.isFinite(lat[i])) continue;
    const { key } = pixelOf(lon[i], lat[i]);
    if (index.tiles.has(key)) keys.add(key);
  }
  return keys;
}

/** Nothing while the point's tile has not been read. */
export function byteAt(
  index: CoverageIndex,
  tiles: Pick<ReadonlyMap<string, Uint8Array>, 'get'>,
  lon: number,
  lat: number,
): number | undefined {
  const { key, c, r } = pixelOf(lon, lat);
  const uniform = index.uniform.get(key);
  if (uniform !== undefined) return uniform;
  return index.tiles.has(key) ? tiles.get(key)?.[r * NX + c] : 0;
}
