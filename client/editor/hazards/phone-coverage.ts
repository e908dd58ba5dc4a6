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
import { createKeptFiles } from '../../core/net/kept-files.ts';
import type { JsonAnswer } from '../../core/net/netcache.ts';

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
}

export function createPhoneCoverage(parts: CoverageParts, landed: () => void): PhoneCoverage {
  const { coverage, nowMs, readJson, readBytes } = parts;
  const indexes = createKeptFiles({
    nowMs,
    landed,
    read: async (url) => prepareIndex((await readJson(url)).json as CoverageIndexFile),
  });
  const tiles = createKeptFiles({ nowMs, landed, read: readTile });

  async function readTile(url: string): Promise<Uint8Array> {
    try {
      return decodeRle(await readBytes(url));
    } catch (error) {
      if ((error as { status?: number }).status !== 404) throw error;
      return new Uint8Array(NX * NY); // no data
    }
  }

  const index = () => (coverage === null ? null : indexes.want(`${coverage}index.json`));
  const urlOf = ({ dir }: CoverageIndex, key: string) => `${coverage}${dir}/${key}.bin`;

  return {
    index: () => index() ?? null,

    at(lon, lat) {
      const held = index();
      if (!held) return held;
      const tileOf = (key: string) => tiles.want(urlOf(held, key)) ?? undefined;
      return byteAt(held, { get: tileOf }, lon, lat);
    },

    hasFailed(lon, lat) {
      const held = index();
      return held ? tiles.hasFailed(urlOf(held, pixelOf(lon, lat).key)) : false;
    },
  };
}
