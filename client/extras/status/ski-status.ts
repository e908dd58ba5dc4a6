// Which lifts and runs are open. Resorts are asked for as long as the map shows them, and no more often than they
// have something new to say.
import { innsbruckToday } from '../../core/days/dates.ts';
import { siteMs } from '../../core/days/site-clock.ts';
import { viennaDay, viennaMinutes } from '../../core/days/vienna-clock.ts';
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { getJSON, type ReadFailure, whenOnline } from '../../core/net/netcache.ts';
import { addressOf } from '../../core/published.ts';
import type { Clock } from '../../core/runtime.ts';
import type { SkiStatus, ToldLine } from './live-status.ts';
import {
  createNewsReader,
  isNewer,
  type NewsSources,
  NO_NEWS,
  type ResortNews,
  TIMEOUT_MS,
  wordsOf,
} from './resort-news.ts';
import {
  type Dated,
  isOutdated,
  readStamp,
  type StatusDocument,
  toldAt,
} from './status-document.ts';

export interface SkiStatusOptions extends NewsSources {
  readonly clock: Pick<Clock, 'nowMs' | 'after'>;
  readonly page: Pick<Document, 'hidden' | 'addEventListener'>;
}

/** After a resort's own word, after anything else, and after the list of resorts. */
const REFRESH_MS = 600_000;
const RETRY_MS = 300_000;
const INDEX_REFRESH_MS = 1_800_000;
/** After a copy that answered while the network was still being asked. */
const SOON_MS = 10_000;
/** How often the map is asked what it shows. */
const LOOK_MS = 60_000;
/** Minute of the day from which lifts are closed for a reason: all are at night. */
const LIFTS_RUN_MIN = 9 * 60;

/** What the list tells of a resort. */
type Listed = Pick<StatusDocument, 'slug' | 'sids'> & Partial<StatusDocument>;

/** Something that is read from time to time. */
interface Asked {
  reading: Promise<void> | null;
  /** When it was last read, in milliseconds since 1970 or 0, and how long it then rests: also while the device sleeps. */
  readMs: number;
  restMs: number;
}

interface Resort extends Asked {
  news: ResortNews;
  /** What the lines look like by its news. */
  shown: string;
}

export function createSkiStatus(options: SkiStatusOptions): SkiStatus {
  const { clock, page, root, fetcher } = options;
  const readNews = createNewsReader(options);
  const index: Asked & { fail: string | null } = {
    reading: null,
    readMs: 0,
    restMs: 0,
    fail: null,
  };
  /** By ski area; null until the list has been read. */
  let listedOf: ReadonlyMap<string, readonly Listed[]> | null = null;
  const resorts = new Map<string, Resort>();
  const listeners: (() => void)[] = [];
  const followed: (() => Iterable<string>)[] = [];
  let revision = 0;
  let stopLooking: (() => void) | null = null;

  /** Unless it rests or is being read. `attempt` never rejects, and answers how long to rest. */
  function ask(asked: Asked, attempt: () => Promise<number>): Promise<void> | null {
    // A clock that was set back is no reason to wait for hours.
    const isRested = Math.abs(clock.nowMs() - asked.readMs) >= asked.restMs;
    if (!asked.reading && isRested) {
      asked.reading = attempt().then((restMs) => {
        asked.reading = null;
        Object.assign(asked, { readMs: clock.nowMs(), restMs });
        for (const tell of listeners) tell();
      });
    }
    return asked.reading;
  }

  const askIndex = () =>
    ask(index, async () => {
      try {
        const url = `${root}/${addressOf('resortStatus', 'index')}`;
        const { json, cached, error } = await getJSON(url, { timeout: TIMEOUT_MS, fetcher });
        listedOf = byArea(json);
        index.fail = error ? wordsOf(error) : null;
        if (error) return RETRY_MS;
        return cached ? SOON_MS : INDEX_REFRESH_MS;
      } catch (error) {
        index.fail = wordsOf(error);
        return (error as ReadFailure).status === 404 ? INDEX_REFRESH_MS : RETRY_MS;
      }
    });

  function askResort({ slug }: Listed): void {
    const resort = resorts.get(slug) ?? {
      reading: null,
      readMs: 0,
      restMs: 0,
      news: NO_NEWS,
      shown: '',
    };
    resorts.set(slug, resort);
    void ask(resort, async () => {
      resort.news = await readNews(slug, resort.news);
      const { doc, from, fail } = resort.news;
      const ranks = ['o', 'c'].map((state) => rankOf(resort.news, state));
      const shown = doc ? JSON.stringify([doc.f, ranks]) : '';
      if (shown !== resort.shown) revision++;
      resort.shown = shown;
      if (fail || from === 'published') return RETRY_MS;
      return from === 'live' ? REFRESH_MS : SOON_MS;
    });
  }

  const listed = (sid: string) => listedOf?.get(sid) ?? [];

  async function want(sid: string): Promise<void> {
    if (!sid || page.hidden) return;
    stopLooking ??= clock.after(LOOK_MS, look);
    await askIndex();
    for (const resort of listed(sid)) askResort(resort);
  }

  /** A map at rest wants nothing by itself. */
  function look(): void {
    stopLooking?.();
    stopLooking = page.hidden ? null : clock.after(LOOK_MS, look);
    for (const shown of followed) for (const sid of shown()) void want(sid);
  }

  page.addEventListener('visibilitychange', look);
  whenOnline(() => {
    if (index.fail) index.restMs = 0;
    for (const resort of resorts.values()) {
      if (resort.news.from !== 'live') resort.restMs = 0;
    }
    look();
  });

  /** The word that counts most; of several alike the first resort's. */
  function toldOf({ sid, k }: ToldLine) {
    const told = (k ? listed(sid) : []).flatMap(({ slug }) => {
      const news = resorts.get(slug)?.news ?? NO_NEWS;
      const { doc } = news;
      return doc && Object.hasOwn(doc.f, k) ? [{ ...news, doc, state: doc.f[k] }] : [];
    });
    return told.sort((a, b) => rankOf(b, b.state).localeCompare(rankOf(a, a.state)))[0] ?? null;
  }

  /** Whoever published it may have stopped since, and would still call it new. */
  const isOld = ({ stale, updated = '', fetched = '' }: Partial<StatusDocument>) =>
    stale === true || isOutdated(updated, clock.nowMs()) || isOutdated(fetched, clock.nowMs());

  /** What a resort has closed stays closed for the day, also where no newer word comes. */
  function holds({ doc, from, gotAt }: ResortNews): boolean {
    if (!doc || isOld(doc)) return false;
    const nowMs = clock.nowMs();
    const gotMs = siteMs(gotAt, nowMs);
    const isOfToday = viennaDay(gotMs) === innsbruckToday(nowMs);
    return from !== 'saved' || (isOfToday && viennaMinutes(gotMs) >= LIFTS_RUN_MIN);
  }

  /**
   * The greater text counts more: news that hold come first, then the newer day. By the minute, two resorts that
   * both tell all day would take turns. An "open" of unknown age gives way to any word that has a day.
   */
  function rankOf(news: ResortNews, state: string): string {
    const { updated = '', fetched = '' }: Dated = news.doc ?? {};
    const isAgeless = state === 'o' && !readStamp(updated);
    return `${holds(news) ? 1 : 0} ${isAgeless ? '' : toldAt({ updated, fetched }).slice(0, 10)}`;
  }

  return {
    get revision() {
      return revision;
    },
    want: (sid) => void want(sid),
    follow: (shown) => void followed.push(shown),
    onChange: (changed) => void listeners.push(changed),

    of(line) {
      const told = toldOf(line);
      if (!told) return null;
      const { doc, state, from, gotAt, fail } = told;
      return {
        open: state === 'o' || (state === 'c' ? false : null),
        stale: isOld(doc),
        name: doc.credit?.name ?? doc.name,
        url: doc.credit?.url ?? '',
        updated: doc.updated ?? '',
        savedAt: from === 'saved' ? gotAt : 0,
        fail,
      };
    },

    closed(line) {
      const told = toldOf(line);
      return told?.state === 'c' && holds(told);
    },

    async info(sid) {
      await askIndex();
      return listed(sid).map((entry) => {
        const news = resorts.get(entry.slug)?.news ?? NO_NEWS;
        const { doc, from } = news;
        const newest = doc && (from === 'live' || isNewer(doc, entry)) ? doc : entry;
        return {
          name: newest.credit?.name ?? newest.name ?? '',
          url: newest.credit?.url ?? entry.credit?.url ?? '',
          updated: newest.updated ?? '',
          stale: isOld(newest),
          isOnMap: holds(news),
          counts: newest.counts ?? null,
        };
      });
    },

    state(sid) {
      if (index.reading || !index.readMs) return { mapped: null, loading: true, fail: null };
      if (!listedOf) return { mapped: null, loading: false, fail: index.fail };
      const asked = listed(sid).flatMap(({ slug }) => resorts.get(slug) ?? []);
      const failed = asked.filter(({ news }) => news.fail);
      const isAllFailed = failed.length === asked.length;
      const worst = failed.find(({ news }) => !news.doc) ?? (isAllFailed ? failed[0] : null);
      return {
        mapped: listed(sid).length > 0,
        loading: asked.some(({ reading, news }) => reading && !news.doc),
        fail: worst?.news.fail ?? null,
      };
    },
  };
}

function byArea(json: unknown): Map<string, Listed[]> {
  if (!isRecord(json) || !Array.isArray(json.resorts)) throw new Error('no list of resorts');
  const areas = new Map<string, Listed[]>();
  for (const resort of json.resorts.filter(isRecord) as unknown as Listed[]) {
    for (const sid of listOf(resort.sids) as string[]) {
      areas.set(sid, [...(areas.get(sid) ?? []), resort]);
    }
  }
  return areas;
}
