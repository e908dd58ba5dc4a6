// The published forecasts of mobile coverage, read where a tour goes.
import {
  byteAt,
  type CoverageIndex,
  type CoverageIndexFile,
  decodeRle,
  NX,
  NY,
  pixelOf,
  prepareIndex,
} from '../../core/mobile-coverage/tiles.ts';
import type { JsonAnswer } from '../../core/net/netcache.ts';
import { keptReads } from './kept-reads.ts';

export interface CoverageParts {
  /** Where the forecasts lie, with a slash at the end; null for none. */
  readonly coverage: string | null;
  readJson(url: string): Promise<JsonAnswer>;
  /** Rejects with the `status` of an answer that is no file. */
  readBytes(url: string): Promise<Uint8Array>;
  nowMs(): number;
}

export interface PhoneCoverage {
  /** Null while there is none. */
  index(): CoverageIndex | null;
  /** A cell's byte: undefined while it is being read or could not be, null where nothing is published. */
  at(lon: number, lat: number): number | null | undefined;
  hasFailed(lon: number, lat: number): boolean;
  backOnline(): void;
}

export function createPhoneCoverage(parts: CoverageParts, landed: () => void): PhoneCoverage {
  const { coverage, nowMs, readJson, readBytes } = parts;
  const indexes = keptReads<CoverageIndex>({ nowMs, landed });
  const tiles = keptReads<Uint8Array>({ nowMs, landed });

  const readIndex = async () =>
    prepareIndex((await readJson(`${coverage}index.json`)).json as CoverageIndexFile);

  async function readTile(url: string): Promise<Uint8Array> {
    try {
      return decodeRle(await readBytes(url));
    } catch (error) {
      if ((error as { status?: number }).status !== 404) throw error;
      return new Uint8Array(NX * NY); // no data
    }
  }

  const index = () => (coverage === null ? null : (indexes.get('', readIndex) ?? null));

  return {
    index,

    at(lon, lat) {
      const held = index();
      if (!held) return coverage === null || indexes.hasFailed('') ? null : undefined;
      const tileOf = (key: string) =>
        tiles.get(key, () => readTile(`${coverage}${held.dir}/${key}.bin`));
      return byteAt(held, { get: tileOf }, lon, lat);
    },

    hasFailed: (lon, lat) => tiles.hasFailed(pixelOf(lon, lat).key),

    backOnline() {
      indexes.endPauses();
      tiles.endPauses();
    },
  };
}
