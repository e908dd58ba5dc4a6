// Reads the tables of all ranges: the network's own, and the older ones for what it doesn't cover.
import { isRecord } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { graphCovers, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { adaptLegacy, type FinderTable, parseIndex, parseTable } from '../core/tables.ts';
import type { FinderParts } from './finder-parts.ts';

export interface TourTables {
  /** All tours that are known by now. Reads what is still missing, and nothing twice. */
  load(): Promise<readonly FinderTour[]>;
  /** Whether something could not be read that may be there. */
  readonly isCut: boolean;
}

type Read = (url: string) => Promise<unknown>;

const isTable = (file: unknown): file is FinderTable =>
  isRecord(file) && Array.isArray(file.fields) && Array.isArray(file.items);

/** Which only the network's table has. */
const knowsAspects = ({ fields }: FinderTable) => fields.includes('fun_asp');

/** So many rows at a time don't hold up a phone. */
const SLICE = 250;

async function toursOf(
  table: FinderTable,
  region: RegionId,
  isGraph: boolean,
): Promise<readonly FinderTour[]> {
  const tours: FinderTour[] = [];
  for (let at = 0; at < table.items.length; at += SLICE) {
    const part = { ...table, region, items: table.items.slice(at, at + SLICE) };
    tours.push(...(isGraph ? parseTable(part) : adaptLegacy(parseIndex(part))));
    await yieldTick();
  }
  return tours;
}

/** A file that can't be read, or makes no tours, counts as none; `missed` hears of one that may be there. */
async function readRange(
  region: RegionId,
  urls: readonly string[] | undefined,
  fetchJSON: Read,
  /** By their addresses, what files have given before: those are not read again. */
  made: Map<string, unknown>,
  missed: () => void,
): Promise<readonly FinderTour[]> {
  async function read<Value>(
    url: string,
    make: (file: unknown) => Value | Promise<Value>,
  ): Promise<Value | null> {
    if (made.has(url)) return made.get(url) as Value;
    try {
      const value = await make(await fetchJSON(url));
      made.set(url, value);
      return value;
    } catch (error) {
      if ((error as { status?: number }).status !== 404) missed();
      return null;
    }
  }

  const network = tourgraphRegion(region) ?? '';
  const [first = '', ...others] = urls ?? [
    addressOf('tourNetwork', network, 'finder'),
    addressOf('overlay', 'tours', region, 'finder'),
  ];
  const newest = await read(first, async (file) => {
    if (!isTable(file)) return null;
    const isGraph = knowsAspects(file);
    return { isGraph, tours: await toursOf(file, region, isGraph) };
  });
  if (newest && !newest.isGraph) return newest.tours;

  const ranked = newest?.tours ?? [];
  const extent =
    newest && !urls
      ? await read(addressOf('tourNetwork', network, 'index'), (file) =>
          isRecord(file) ? file.bbox : null,
        )
      : null;
  if (newest && !extent) return ranked;
  for (const url of others) {
    const older = await read(url, (file) => (isTable(file) ? toursOf(file, region, false) : null));
    if (!older) continue;
    return [...ranked, ...older.filter(({ lon, lat }) => !graphCovers(extent, lon, lat))];
  }
  return ranked;
}

export function createTourTables({
  regions,
  tables,
  fetchJSON,
}: Pick<FinderParts, 'regions' | 'tables' | 'fetchJSON'>): TourTables {
  const known = new Map<string, readonly FinderTour[]>();
  const missing = new Set<string>();
  const made = new Map<string, unknown>();
  let loading: Promise<readonly FinderTour[]> | null = null;

  async function loadRange(region: RegionId): Promise<void> {
    if (known.has(region) && !missing.has(region)) return;
    let isCut = false;
    const tours = await readRange(region, tables?.(region), fetchJSON, made, () => {
      isCut = true;
    });
    known.set(region, tours);
    if (isCut) missing.add(region);
    else missing.delete(region); // not before: whoever asks meanwhile hears that it is missing
  }

  return {
    get isCut() {
      return missing.size > 0;
    },
    load() {
      loading ??= Promise.all(regions.map(loadRange)).then(() => {
        loading = null;
        return regions.flatMap((region) => known.get(region) ?? []);
      });
      return loading;
    },
  };
}
