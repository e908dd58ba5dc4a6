// Reads what a resort tells of its lifts and runs: from its own feed, else from what is published of it, else from
// what the device has kept.
import { isRecord } from '../../core/foreign-json.ts';
import {
  failWords,
  getJSON,
  type JsonRequest,
  type ReadFailure,
  readText,
} from '../../core/net/netcache.ts';
import { addressOf } from '../../core/published.ts';
import type { Clock, TextStore } from '../../core/runtime.ts';
import { buildLiveStatus, type LiveStatusMapping } from './build-live-status.ts';
import { asStatusDocument, type Dated, type StatusDocument, toldAt } from './status-document.ts';

export interface NewsSources {
  readonly clock: Pick<Clock, 'nowMs'>;
  readonly local: Pick<TextStore, 'read' | 'write'>;
  /** The folder that holds `status/` and `places/`, without a slash at its end. */
  readonly root: string;
  /** The resorts' own feeds, if there are any. */
  readonly feeds?: string;
  /** Stands in for the platform's `fetch`. */
  readonly fetcher?: JsonRequest['fetcher'];
}

export interface ResortNews {
  readonly doc: StatusDocument | null;
  readonly from: 'live' | 'published' | 'saved';
  /** When it came over the network, in milliseconds since 1970; 0 for unknown. */
  readonly gotAt: number;
  /** What went wrong with the newest source: English words, to be translated. */
  readonly fail: string | null;
}

export const NO_NEWS: ResortNews = { doc: null, from: 'saved', gotAt: 0, fail: null };

export const TIMEOUT_MS = 15_000;
const SAVED_KEY = 'velmora.liftstatus.';

export const wordsOf = (error: unknown) => (error as ReadFailure)?.words ?? failWords(error);

export const isNewer = (a: Dated | null, b: Dated) => toldAt(a ?? {}) > toldAt(b);

/** The answer reads the news of a resort, given those that are known. It never rejects. */
export function createNewsReader({ clock, local, root, feeds, fetcher }: NewsSources) {
  const mappings = new Map<string, Promise<LiveStatusMapping>>();
  const read = (path: string) => getJSON(`${root}/${path}`, { timeout: TIMEOUT_MS, fetcher });

  /** Once it is there, it holds. */
  function mappingOf(slug: string): Promise<LiveStatusMapping> {
    let mapping = mappings.get(slug);
    if (!mapping) {
      mapping = read(addressOf('liveStatus', slug)).then(({ json }) => json as LiveStatusMapping);
      mapping.catch(() => mappings.delete(slug));
      mappings.set(slug, mapping);
    }
    return mapping;
  }

  /** Nobody is asked for a feed that cannot be understood. */
  async function readFeed(slug: string): Promise<StatusDocument> {
    const mapping = await mappingOf(slug);
    const text = await readText(`${feeds}/${slug}/data?lang=en`, { timeout: TIMEOUT_MS, fetcher });
    const doc = buildLiveStatus(mapping, JSON.parse(text), clock.nowMs(), text);
    // An error is a fine JSON text too.
    if (!doc.lifts.length && !doc.pistes.length && !doc.routes.length) {
      throw new Error(`${slug} tells of no lift and no run`);
    }
    return doc;
  }

  /** Without its rows, which nobody reads later: settings and drafts share the room. */
  function saveFeed(slug: string, doc: StatusDocument): void {
    const brief = { ...doc, lifts: [], pistes: [], routes: [], pois: [] };
    local.write(SAVED_KEY + slug, JSON.stringify({ doc: brief, at: clock.nowMs() }));
  }

  function savedFeed(slug: string): ResortNews {
    try {
      const copy: unknown = JSON.parse(local.read(SAVED_KEY + slug) ?? '');
      const doc = isRecord(copy) && asStatusDocument(copy.doc);
      return doc && copy.at ? { ...NO_NEWS, doc, gotAt: Number(copy.at) } : NO_NEWS;
    } catch {
      return NO_NEWS;
    }
  }

  return async (slug: string, known: ResortNews): Promise<ResortNews> => {
    const fresh = (doc: StatusDocument, from: 'live' | 'published'): ResortNews => ({
      doc,
      from,
      gotAt: clock.nowMs(),
      fail: null,
    });
    let failure: unknown;
    if (feeds) {
      try {
        const doc = await readFeed(slug);
        saveFeed(slug, doc);
        return fresh(doc, 'live');
      } catch (error) {
        failure = error;
      }
    }
    let published = NO_NEWS;
    try {
      const { json, cached, savedAt, error } = await read(addressOf('resortStatus', slug));
      const doc = asStatusDocument(json);
      if (doc) published = cached ? { ...NO_NEWS, doc, gotAt: savedAt } : fresh(doc, 'published');
      // Nobody else could have a newer word.
      if (!feeds && published.from === 'published') return published;
      // Nothing has failed where a copy answers while the network is still being asked.
      failure ??= error ?? (doc ? undefined : new Error(`no status of ${slug}`));
    } catch (error) {
      failure ??= error;
    }
    // A feed that fails must not open the lifts that it has closed since the morning.
    const newest = [published, savedFeed(slug), { ...known, from: 'saved' as const }].reduce(
      (a, b) => (!a.doc || isNewer(b.doc, a.doc) ? b : a),
    );
    if (newest.from === 'published') return newest;
    return { ...newest, fail: failure ? wordsOf(failure) : null };
  };
}
