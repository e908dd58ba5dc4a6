// Height grids by cell, in tenths of a metre, and the terrain index.
import { cellEdges } from '../../client/geo/frame.ts';
import { COARSE_CELLS, DETAIL_CELL, FAR_CELLS, FILL_BLOCK, FORECAST_CELLS } from '../cells.ts';
import { exists, sha256, writeBytes, writeJson } from '../files.ts';
import { encodeNq1, gzipStill } from '../formats/nq1.ts';
import { withMadeCells } from '../made-up/cells.ts';
import type { Ground, Stage, World } from '../stage.ts';

interface Bounds {
  w: number;
  s: number;
  e: number;
  n: number;
}

/** Samples along a side of each tier's grids. Routes alone are searched on the last two. */
const SAMPLES = { coarse: 91, far: 91, farfill: 91, fine: 361, detail: 1081 };

interface GridTask {
  tier: keyof typeof SAMPLES;
  key: string;
  bounds: Bounds;
}

interface GridFile {
  tier: GridTask['tier'];
  key: string;
  bytes: number;
  hash: string;
}

/** Its south-east corner has no data. */
const TORN_CELL = FAR_CELLS[0];

/** 0 is no data, so the sea and what lies below it are written as the lowest height there is. */
export const heightCode = (heightM: number) =>
  Math.min(65535, Math.max(1, Math.round(heightM * 10)));

/** A square of samples with its edges included, row 0 in the north. */
export function sampleGrid(ground: Ground, { w, s, e, n }: Bounds, samples: number): Uint16Array {
  const codes = new Uint16Array(samples * samples);
  for (let row = 0, at = 0; row < samples; row++) {
    const lat = n - ((n - s) * row) / (samples - 1);
    for (let col = 0; col < samples; col++, at++) {
      codes[at] = heightCode(ground.heightM(w + ((e - w) * col) / (samples - 1), lat));
    }
  }
  return codes;
}

/** The four quarters of a cell with their edges, from the north-west to the south-east. */
export function quarterBounds(cell: string): { key: string; bounds: Bounds }[] {
  const { w, s, e, n } = cellEdges(cell);
  const [middle, equator] = [(w + e) / 2, (s + n) / 2];
  return [
    { w, s: equator, e: middle, n },
    { w: middle, s: equator, e, n },
    { w, s, e: middle, n: equator },
    { w: middle, s, e, n: equator },
  ].map((bounds, q) => ({ key: `${cell}_q${q}`, bounds }));
}

export const heightFile = (codes: Uint16Array, samples: number) =>
  gzipStill(encodeNq1({ w: samples, h: samples, frames: [codes], scale: 0.1, offset: 0.1 }));

const INDEX = 'terrain/index.json';

export const heightGrids: Stage<GridTask, GridFile> = {
  name: 'height grids',
  plan(world) {
    if (exists(world, INDEX)) return [];
    const [w, s, e, n] = FILL_BLOCK.bbox;
    return [
      ...COARSE_CELLS.map((key): GridTask => ({ tier: 'coarse', key, bounds: cellEdges(key) })),
      ...FAR_CELLS.map((key): GridTask => ({ tier: 'far', key, bounds: cellEdges(key) })),
      { tier: 'farfill', key: FILL_BLOCK.key, bounds: { w, s, e, n } },
      ...FORECAST_CELLS.map((key): GridTask => ({ tier: 'fine', key, bounds: cellEdges(key) })),
      ...quarterBounds(DETAIL_CELL).map((quarter): GridTask => ({ tier: 'detail', ...quarter })),
    ];
  },
  run({ tier, key, bounds }, world, ground) {
    const samples = SAMPLES[tier];
    const codes = sampleGrid(ground, bounds, samples);
    if (key === TORN_CELL) {
      for (let row = 70; row < samples; row++)
        codes.fill(0, row * samples + 70, (row + 1) * samples);
    }
    const file = heightFile(codes, samples);
    const bytes = writeBytes(world, `terrain/${tier}/${key}.nq.gz`, file);
    return { tier, key, bytes, hash: sha256(file).slice(0, 8) };
  },
  finish: writeIndex,
};

function writeIndex(files: GridFile[], world: World): void {
  if (!files.length) return;
  const of = (tier: GridTask['tier']) => files.filter((file) => file.tier === tier);
  const table = (some: readonly GridFile[]) =>
    Object.fromEntries(
      // Only files that were baked anew bear a hash.
      some.map(({ tier, key, bytes, hash }) => [
        key,
        { bytes, ...(tier === 'coarse' && { v: hash }) },
      ]),
    );
  const { bbox, cells } = FILL_BLOCK;
  writeJson(world, INDEX, {
    coarse: table(withMadeCells(of('coarse'), world.size)),
    far: table(of('far')),
    farfill: Object.fromEntries(
      of('farfill').map(({ key, bytes }) => [key, { bytes, bbox, cells }]),
    ),
    fine: table(withMadeCells(of('fine'), world.size)),
    detail: table(of('detail')),
  });
}
