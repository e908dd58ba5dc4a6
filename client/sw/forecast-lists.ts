// The list of forecasts as a page without a network has it: the last one of whose snow there is some on the device. A
// link may bring the newest list, and die before any snow.
import { isRecord } from '../core/foreign-json.ts';
import type { AppStore } from './app-store.ts';
import type { BoundedStore } from './bounded-store.ts';
import type { Keep } from './ways.ts';

export const isForecastList = (url: string): boolean => url.endsWith('/current.json');

const FOLDER = /\w+\/\d{4}-\d\d-\d\d\/\d{10}\//g;

/** Folders of its own day's snow: near by, farther away, and the picture of all of it. */
async function foldersOf(list: Response): Promise<readonly string[]> {
  const file: unknown = await list.json().catch(() => null);
  if (!isRecord(file) || !isRecord(file.dates)) return [];
  const today = JSON.stringify(file.dates[String(file.today)] ?? '');
  return today.replaceAll('"', '/').match(FOLDER) ?? [];
}

/** `kept` holds the newest of them. */
export function createForecastLists(
  kept: Keep,
  app: AppStore,
  fields: Pick<BoundedStore, 'list'>,
): Keep {
  const formerOf = (url: string) => `${url}?former`;

  async function hasSnow(list: Response): Promise<boolean> {
    const folders = await foldersOf(list.clone());
    const stored = folders.length ? await fields.list() : [];
    return stored.some((url) => folders.some((folder) => url.includes(folder)));
  }

  return {
    read: kept.read,

    async readAlone(url) {
      const newest = await kept.read(url);
      const former = newest && (await app.read(formerOf(url)));
      const isBetter = former && !(await hasSnow(newest)) && (await hasSnow(former));
      return isBetter ? former : newest;
    },

    async put(url, answer) {
      const last = await kept.read(url);
      if (last && (await hasSnow(last))) await app.put(formerOf(url), last);
      await kept.put(url, answer);
    },
  };
}
