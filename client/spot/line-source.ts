// The ground along a drawn line. A line reads snow of its own for each cell that it crosses: the map holds
// only that of the cells in view, and the base day only while the change is shown. Degrees in, metres out.

import { createAnswers, pairId } from '../forecast/answers.ts';
import { fieldAtUV } from '../forecast/field-at.ts';
import type { DayRow, FieldEntry } from '../forecast/records.ts';
import { ANSWER_RETRY_MS, MISSING_MS, readCell } from '../forecast/snow-at.ts';
import { cellOf } from '../geo/frame.ts';
import { LEAST_FACING_DEG, slopeAspectAt } from '../ground/readouts/slope-readout.ts';
import type { SpotHost } from './host.ts';
import { changeAtUV, shareOf, valueAt } from './spot-reading.ts';

/** Cells kept with two days of snow each, half a megabyte together. */
const CELLS = 160;
const CELLS_ON_PHONES = 48;
/** What had to make room is not read again for so long: a line with more cells would never be done. */
const REREAD_MS = 300_000;

/** NaN for no data. */
export interface LineSnow {
  readonly depth: number;
  readonly change: number;
}

export interface LineSource {
  heightAt(lon: number, lat: number): number;
  slopeAt(lon: number, lat: number): number;
  aspectAt(lon: number, lat: number): number;
  /** All three at once. */
  sampleAt(lon: number, lat: number): GroundSample;
  /** The map's own snow until the line's has come. */
  valueAt(lon: number, lat: number): LineSnow | null;
  /** WorldCover class, -1 until it has come. */
  landcoverAt(lon: number, lat: number): number;
}

interface GroundSample {
  readonly h: number;
  readonly slope_deg: number;
  readonly aspect_deg: number;
}

const NO_GROUND: GroundSample = { h: Number.NaN, slope_deg: Number.NaN, aspect_deg: Number.NaN };

interface CellSnow {
  readonly a: FieldEntry | null;
  readonly b: FieldEntry | null;
}

interface LastAsked {
  root: SpotHost['S']['dataRoot'];
  row: DayRow | null;
  base: DayRow | null;
  cell: string;
  key: string;
}

export function createLineReader(host: SpotHost) {
  const { S, env, runtime } = host;
  const lineSnow = createAnswers<CellSnow>({
    limit: env.QUALITY.phone ? CELLS_ON_PHONES : CELLS,
    now: runtime.ticksMs,
  });
  /** When each cell was read. */
  const readMs = new Map<string, number>();
  const listeners = new Set<() => void>();

  function tellLanded(): void {
    for (const landed of [...listeners]) landed();
  }

  /** Another day, window or publication has another one, and is read anew. */
  function lineSnowPrefix(row: DayRow, base: DayRow | null): string {
    const root = S.dataRoot ?? '';
    return `${pairId(row, root)}/${base ? pairId(base, root) : '-'}/`;
  }

  /** The key last asked for: the next point of a line nearly always lies in the same cell. */
  const last = { root: S.dataRoot, row: null, base: null, cell: '', key: '' } as LastAsked;

  function keyOf(row: DayRow, base: DayRow | null, cell: string): string {
    const { dataRoot: root } = S;
    const isSame =
      last.row === row && last.base === base && last.cell === cell && last.root === root;
    if (!isSame) {
      Object.assign(last, { root, row, base, cell, key: lineSnowPrefix(row, base) + cell });
    }
    return last.key;
  }

  async function read(key: string, cell: string, row: DayRow, base: DayRow | null): Promise<void> {
    const claim = lineSnow.start(key);
    const { ts } = S;
    const tell = () => {
      if (S.ts === ts) tellLanded();
    };
    try {
      const day = await readCell(env, row, cell);
      const a = day.field;
      const before = a && base?.any ? await readCell(env, base, cell, a.product) : null;
      const isMissing = day.isMissing || before?.isMissing === true;
      const snow = { a, b: before?.field ?? null };
      const isNewest = lineSnow.settle(key, claim, snow, isMissing ? MISSING_MS : 0);
      if (isMissing) runtime.after(MISSING_MS, tell);
      else if (isNewest) readMs.set(key, runtime.ticksMs());
    } catch {
      lineSnow.settle(key, claim, undefined, ANSWER_RETRY_MS);
      runtime.after(ANSWER_RETRY_MS, tell);
    }
    tell();
  }

  function mayRead(key: string): boolean {
    const sinceMs = runtime.ticksMs() - (readMs.get(key) ?? Number.NEGATIVE_INFINITY);
    return sinceMs >= REREAD_MS && !lineSnow.pending(key);
  }

  /** Null while it is being read, and where the day has no snow. */
  function lineSnowAt(lon: number, lat: number): LineSnow | null {
    const { ts } = S;
    const row = env.row();
    if (!row?.any || !ts) return null;
    const base = env.prevRowOf();
    const cell = cellOf(lon, lat);
    const key = keyOf(row, base, cell);
    let snow = lineSnow.get(key);
    if (!snow && mayRead(key)) {
      void read(key, cell, row, base);
      snow = lineSnow.get(key); // one that has run out stands until then
    }
    if (!snow?.a) return null;
    const [x, z] = ts.frame.toWorld(lon, lat);
    const { u, v } = shareOf({ x, z }, ts.rect(cell));
    return { depth: fieldAtUV(snow.a, u, v), change: changeAtUV(snow.a, snow.b, u, v).metres };
  }

  function tileValueAt(lon: number, lat: number): LineSnow | null {
    if (!S.ts) return null;
    const [x, z] = S.ts.frame.toWorld(lon, lat);
    return valueAt(S, { x, z });
  }

  function sampleAt(lon: number, lat: number): GroundSample {
    const { ts } = S;
    if (!ts) return NO_GROUND;
    const [x, z] = ts.frame.toWorld(lon, lat);
    const ground = slopeAspectAt(ts, x, z);
    const isFacing = ground && ground.slope_deg >= LEAST_FACING_DEG;
    return {
      h: ts.sightHeightAt(x, z),
      slope_deg: ground ? ground.slope_deg : Number.NaN,
      aspect_deg: isFacing ? ground.aspect_deg : Number.NaN,
    };
  }

  const source: LineSource = {
    heightAt: (lon, lat) => S.ts?.sightHeightAt(...S.ts.frame.toWorld(lon, lat)) ?? Number.NaN,
    slopeAt: (lon, lat) => sampleAt(lon, lat).slope_deg,
    aspectAt: (lon, lat) => sampleAt(lon, lat).aspect_deg,
    sampleAt,
    valueAt: (lon, lat) => lineSnowAt(lon, lat) ?? tileValueAt(lon, lat),
    landcoverAt: (lon, lat) =>
      S.ts?.landcoverAtAny(...S.ts.frame.toWorld(lon, lat), tellLanded) ?? -1,
  };

  return {
    /** Follows the map to another range. */
    lineSource: () => source,
    lineSnowAt,
    tileValueAt,

    /** Whether any of it is still on its way. */
    linePending(what: 'snow' | 'land'): boolean {
      if (what === 'land') return (S.ts?.landCover.lcBusy ?? 0) > 0;
      const row = env.row();
      if (!row) return false;
      const prefix = lineSnowPrefix(row, env.prevRowOf());
      return lineSnow.pendingCount(prefix) > 0;
    },

    /** Whoever shows a line samples it again when snow or land cover has come. The answer ends that. */
    onLineLanded(landed: () => void): () => void {
      listeners.add(landed);
      return () => void listeners.delete(landed);
    },

    forget() {
      lineSnow.clear();
      readMs.clear();
    },
  };
}

export type TileReader = ReturnType<typeof createLineReader>;
