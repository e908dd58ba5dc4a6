// Which cells a published day has, read once for all who ask.
import type { fetchJSON, ReadMeta } from '../core/net/fetches.ts';
import { mergeIngestIndex } from './calendar.ts';
import { type ProductEntry, type ProductIndex, productIndexUrl } from './records.ts';
import type { ForecastState } from './state.ts';

interface IndexOptions {
  readonly label?: string;
  readonly silent?: boolean;
}

export interface IndexReads {
  readonly fetchJSON: typeof fetchJSON;
}

export function createIndexes(S: Pick<ForecastState, 'dataRoot' | 'indexes'>, reads: IndexReads) {
  /** A failed read is forgotten, so that the next caller asks again. */
  function once(key: string, read: () => Promise<ProductIndex>): Promise<ProductIndex> {
    // A newer manifest brings a cache of its own.
    const { indexes } = S;
    const known = indexes.get(key);
    if (known) return known;
    const reading = read();
    indexes.set(key, reading);
    reading.then(
      ({ standsIn = false }) => void (indexes.hasCopies ||= standsIn),
      () => indexes.delete(key),
    );
    return reading;
  }

  async function read(
    root: string,
    { path, run }: ProductEntry,
    { label = 'snow', silent = false }: IndexOptions,
  ): Promise<ProductIndex> {
    const url = productIndexUrl(root, path);
    const meta: ReadMeta = {};
    const file = (await reads.fetchJSON(url, label, { silent, meta })) as ProductIndex | null;
    // As with half a file: what stands there is not the index.
    if (!Array.isArray(file?.cells)) throw new SyntaxError(`${url} lists no cells`);
    return {
      ...file,
      bytes: file.bytes ?? {},
      cellSet: new Set(file.cells),
      root,
      standsIn: meta.fromSWCache === true && file.run !== run,
    };
  }

  const readOnce = (root: string, entry: ProductEntry, options: IndexOptions) =>
    once(`${root}|${entry.path}`, () => read(root, entry, options));

  /** Corrected cells, and production's where there are none. One list serves until the other can be read. */
  async function readMerged(
    entry: ProductEntry,
    root: string,
    options: IndexOptions,
    forget: () => void,
  ): Promise<ProductIndex> {
    const { fallback } = entry;
    let unread: unknown;
    const unlessFailed = (reading: Promise<ProductIndex | null>) =>
      reading.catch((error: unknown) => {
        unread = error;
        return null;
      });
    const [own, production] = await Promise.all([
      unlessFailed(readOnce(root, entry, options)),
      unlessFailed(loadIndex(fallback, options)),
    ]);
    if (unread) forget();
    const productionRoot = fallback?.root ?? S.dataRoot ?? '';
    const index = own ? mergeIngestIndex(own, production, root, productionRoot) : production;
    if (!index) throw unread;
    const isGone = (unread as { status?: number } | undefined)?.status === 404;
    return { ...index, unread: isGone ? undefined : unread };
  }

  /** Null without an entry. Rejects when the read fails. */
  async function loadIndex(
    entry: ProductEntry | null | undefined,
    options: IndexOptions = {},
  ): Promise<ProductIndex | null> {
    if (!entry) return null;
    const root = entry.root ?? S.dataRoot ?? '';
    if (!entry.root) return readOnce(root, entry, options);
    const { indexes } = S;
    const mergedKey = `${root}|${entry.path}|merged`;
    return once(mergedKey, () => readMerged(entry, root, options, () => indexes.delete(mergedKey)));
  }

  return { loadIndex };
}
