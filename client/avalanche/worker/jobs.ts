// The avalanche worker's work. Several jobs run at once, taking turns while they wait.

import {
  indexRegions,
  type RegionIndex,
  type RegionOutlines,
  treelineOf,
} from '../../bulletins/danger/region-index.ts';
import { failWords, getJSON, type ReadFailure } from '../../core/net/netcache.ts';
import { createRests, yieldTick } from '../../core/yield-tick.ts';
import { packFar } from '../far/far-raster.ts';
import { rasterRegions } from '../far/region-raster.ts';
import { assembleTerrainTiles } from '../terrain/assemble.ts';
import { neighbourPad } from '../terrain/lattice.ts';
import { terrainFromBlock } from '../terrain/raster.ts';
import { numberRegions, writeRegionRow } from './cell-regions.ts';
import { createCoverageReader } from './coverage-reader.ts';
import type {
  Answers,
  AssembleRequest,
  AvyWorkerReply,
  AvyWorkerRequest,
  CellRequest,
  FarRequest,
  RegionsRequest,
  TerrainRequest,
  ToAvyWorker,
} from './protocol.ts';

const OUTLINES_MS = 30_000;

/** How long idle work goes on before it looks for a message. */
const SLICE_MS = 2;

/**
 * `ids` leads from number to id and `numbers` back. The three are replaced together, since numbers
 * hold only for the outlines they were made from.
 */
interface Outlines {
  readonly regions: RegionIndex;
  readonly numbers: ReadonlyMap<string, number>;
  readonly ids: readonly (string | null)[];
}

export interface AvyJobParts {
  readonly post: (message: AvyWorkerReply, transfer?: Transferable[]) => void;
  readonly request?: typeof fetch;
  readonly nowMs?: () => number;
  /** Lets messages that wait be heard. */
  readonly yieldOnce?: () => Promise<void>;
}

/**
 * Thrown by `checkpoint` to leave a job from any depth; the message handler turns it into a
 * `cancelled` reply instead of an error.
 */
class Cancelled extends Error {}

export function createAvyJobs({
  post,
  request = fetch,
  nowMs = () => performance.now(),
  yieldOnce = yieldTick,
}: AvyJobParts): (message: ToAvyWorker) => Promise<void> {
  // Ids stay here from their cancel message until their job ends, so a cancel also counts when it
  // comes before the job's turn.
  const cancelled = new Set<number>();
  const coverageOf = createCoverageReader((url, init) => request(url, init), nowMs);
  let outlines: Outlines | undefined;
  // The latest read, which may still run or have failed, while `outlines` is the last that
  // succeeded. Jobs await this one first, so a failed read fails them even if older outlines are
  // there.
  let reading: Promise<Outlines> | undefined;

  /** Every job passes here before a step that costs something. */
  function checkpoint(id: number): void {
    if (cancelled.has(id)) throw new Cancelled();
  }

  async function readOutlines(url: string): Promise<Outlines> {
    const { json } = await getJSON(url, { timeout: OUTLINES_MS, init: {}, fetcher: request });
    const regions = indexRegions(json as RegionOutlines);
    // Some other answer than the file: all ground would lie outside.
    if (!regions.regs.length) {
      // The handler copies `words` from the error into the reply.
      throw Object.assign(new Error('no regions in the outlines'), { words: failWords(null) });
    }
    const ids = numberRegions(regions);
    // The null at 0 is skipped but still counted: [null, 'AT-07-01', 'AT-07-02'] gives 1 and 2.
    const numbers = new Map(ids.flatMap((id, number) => (id ? [[id, number] as const] : [])));
    outlines = { regions, numbers, ids };
    return outlines;
  }

  async function regions({ url }: RegionsRequest): Promise<Answers['regions']> {
    // Set before the first await, so that a cell whose message comes right after waits for this
    // read instead of failing.
    reading = readOutlines(url);
    const { ids, regions: index } = await reading;
    // Kept as long as `ids`, with undefined at 0, so that names and treelines can be looked up by
    // region number.
    const regions = ids.map((id) => (id ? index.byId.get(id) : undefined));
    return {
      ids,
      names: regions.map((region) => region?.props.n ?? {}),
      treelines: regions.map(treelineOf),
    };
  }

  async function cell(job: CellRequest & { id: number; low?: boolean }): Promise<Answers['cell']> {
    const startMs = nowMs();
    await reading;
    // Awaiting an undefined `reading` passes at once, so this catches a cell sent before any
    // outlines were asked for.
    if (!outlines) throw new Error('regions not loaded');
    checkpoint(job.id);
    const { size, row0 = 0 } = job;
    const row1 = Math.min(job.row1 ?? size, size);
    const coverageAt = await coverageOf(job.cov, job.w, job.s);
    const rowBytes = size * 4;
    // Holds the asked rows only: rows 60 to 120 of a raster of 181 take 60 * 724 = 43440 bytes. A
    // range that starts beyond its end gives an empty raster.
    const reg = new Uint8Array(Math.max(0, row1 - row0) * rowBytes);
    const rests = createRests({ ticksMs: nowMs }, yieldOnce, SLICE_MS);
    for (let j = row0; j < row1; j++) {
      checkpoint(job.id);
      const { regions: index, numbers } = outlines;
      writeRegionRow(reg, (j - row0) * rowBytes, j, job, index, numbers, coverageAt);
      // Only `low` jobs pause, so only they can hear a cancel between rows; other cells write
      // their rows in one go. After the last row a pause would just delay the answer.
      if (job.low && j + 1 < row1 && rests.isDue()) await rests.pause();
    }
    return { reg, size, row0, row1, ms: nowMs() - startMs };
  }

  function terrain({ u16, N, dx, dz, mode, pn = 0, rs }: TerrainRequest): Answers['terrain'] {
    const startMs = nowMs();
    // The block needs the wider of the margin sent and the margin the mode asks for. With `N` 128,
    // `pn` 1 and a pad of 3, `side` is 135: the 131 samples sent and 2 without data on each side.
    const margin = Math.max(pn, neighbourPad(mode, dx, dz));
    const side = N + 1 + 2 * margin;
    const heights = toMetres(u16, N + 1 + 2 * pn, margin - pn);
    // Widened by as much as the heights, to keep one factor for each row of the block.
    const factors = rs && widen(rs, margin - pn);
    const raster = terrainFromBlock(heights, side, margin, mode, dx, dz, factors);
    const { ter, w, h, fineY, n, fn, steps, walls, fineWalls } = raster;
    return { ter, w, h, fineY, n, fn, steps, walls, fineWalls, ms: nowMs() - startMs };
  }

  function assemble({ tiles, m, outSize }: AssembleRequest): Answers['assemble'] {
    const startMs = nowMs();
    const { ter, any } = assembleTerrainTiles(tiles, m, outSize);
    return { ter, any, w: outSize, h: outSize, ms: nowMs() - startMs };
  }

  async function far({ maxW }: FarRequest): Promise<Answers['far']> {
    await reading;
    if (!outlines) throw new Error('regions not loaded');
    // Skipping the null puts region number 1 at position 0, number 2 at 1 and so on.
    const { regions: index, ids } = outlines;
    // In the order of their numbers, which all rasters share.
    const regs = ids.flatMap((id) => (id && index.byId.get(id)) || []);
    return packFar(rasterRegions(regs), regs.length, maxW);
  }

  // Terrain and assembly run to their end without a pause, so a cancel spares their work only if
  // it was heard before they began.
  function run(job: AvyWorkerRequest): Answers[keyof Answers] | Promise<Answers[keyof Answers]> {
    switch (job.op) {
      case 'regions':
        return regions(job);
      case 'cell':
        return cell(job);
      case 'terrain':
        return terrain(job);
      case 'assemble':
        return assemble(job);
      case 'far':
        return far(job);
    }
  }

  return async (message) => {
    if ('cancel' in message) {
      // A cancel gets no reply of its own; the job it names answers.
      cancelled.add(message.cancel);
      return;
    }
    const { id } = message;
    try {
      checkpoint(id);
      const answer = await run(message);
      // Drops an answer that was cancelled while its job waited.
      checkpoint(id);
      // The buffers move to the page, so the worker must not touch the rasters after this.
      post({ id, ...answer }, buffersOf(answer));
    } catch (error) {
      if (error instanceof Cancelled) post({ id, cancelled: true });
      else {
        // Anything can be thrown, even null: what has no message is told as a string.
        const { message = String(error), words } = (error ?? {}) as Partial<ReadFailure>;
        post({ id, error: message, ...(words && { words }) });
      }
    } finally {
      cancelled.delete(id);
    }
  };
}

/**
 * Tells the answers apart by the field that holds their raster. Regions have none and are copied.
 */
function buffersOf(answer: Answers[keyof Answers]): ArrayBuffer[] {
  if ('reg' in answer) return [answer.reg.buffer];
  if ('ter' in answer) return [answer.ter.buffer];
  return 'data' in answer ? [answer.data.buffer] : [];
}

/** Decimetres as metres, with `more` samples of no data around them. */
function toMetres(u16: Uint16Array, side: number, more: number): Float32Array {
  const wide = side + 2 * more;
  const metres = new Float32Array(wide * wide).fill(Number.NaN);
  for (let y = 0; y < side; y++) {
    const to = (y + more) * wide + more;
    for (let x = 0; x < side; x++) {
      const decimetres = u16[y * side + x];
      // A height of 0 stays NaN, so that missing ground is not taken for sea level; 20000 becomes
      // 2000 m.
      if (decimetres > 0) metres[to + x] = decimetres * 0.1;
    }
  }
  return metres;
}

/**
 * Repeats the first and last factor outwards: with `more` 2, rows a, b, c become a, a, a, b, c, c,
 * c.
 */
function widen(rs: Float32Array, more: number): Float32Array {
  if (more === 0) return rs;
  const last = rs.length - 1;
  return Float32Array.from({ length: rs.length + 2 * more }, (_, row) => {
    return rs[Math.min(last, Math.max(0, row - more))];
  });
}
