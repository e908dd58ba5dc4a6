// Keeps asking a live timetable what leaves a stop next, for as long as the stop's card is open.
import { siteMs } from '../../core/days/site-clock.ts';
import type { fetchJSON } from '../../core/net/fetches.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import type { Clock } from '../../core/runtime.ts';
import type { TimetableSites } from '../../core/services.ts';
import type { StopRecord } from './stop-record.ts';
import {
  type DepartureRow,
  departureProviders,
  locationsUrl,
  matchStop,
  type Provider,
  parseDepartures,
  stationboardUrl,
} from './timetables.ts';

export const REFRESH_MS = 60_000;
/** A service in trouble is asked less and less often. */
const LONGEST_WAIT_MS = 8 * REFRESH_MS;
const DEADLINE_MS = 12_000;

/** "uncovered": nobody tells for this stop. */
export type Departures = 'loading' | 'uncovered' | 'failed' | readonly DepartureRow[];

export interface DeparturesHost {
  readonly clock: Pick<Clock, 'after' | 'nowMs'>;
  readonly sites: TimetableSites | undefined;
  readonly read: typeof fetchJSON;
  readonly page: Pick<Document, 'hidden' | 'addEventListener'>;
  show(departures: Departures): void;
}

/** The answer ends it. */
export function followDepartures(
  stop: StopRecord,
  { clock, sites, read, page, show }: DeparturesHost,
): () => void {
  const providers = departureProviders(stop).filter((provider) => sites?.[provider]);
  if (!providers.length) {
    show('uncovered');
    return () => {};
  }
  const life = new AbortController();
  let found: { readonly id: string; readonly provider: Provider } | null = null;
  let waitMs = REFRESH_MS;
  let request = new AbortController();
  let cancelNext = () => {};
  /** On the wall clock, which goes on while a phone sleeps and its timers don't. */
  let dueMs = Number.POSITIVE_INFINITY;

  async function ask(provider: Provider, path: string): Promise<unknown> {
    const { signal } = request;
    return read(sites?.[provider] + path, '', { credentials: 'omit', silent: true, signal });
  }

  async function findStop(): Promise<typeof found> {
    for (const provider of providers) {
      const match = matchStop(stop, await ask(provider, locationsUrl(stop, provider)));
      if (match) return { id: match.id, provider };
    }
    return null;
  }

  async function readBoard(): Promise<Departures> {
    found ??= await findStop();
    if (!found) return 'uncovered';
    const { id, provider } = found;
    const board = await ask(provider, stationboardUrl(id, provider, siteMs(clock.nowMs())));
    return parseDepartures(board, provider);
  }

  async function refresh(): Promise<void> {
    request = new AbortController();
    const cancelDeadline = clock.after(DEADLINE_MS, () => request.abort());
    const departures = await readBoard().catch((error: unknown): Departures => {
      if (!life.signal.aborted) console.warn('departures unavailable', error);
      return 'failed';
    });
    cancelDeadline();
    if (life.signal.aborted) return;
    show(departures);
    if (departures === 'uncovered') return;
    waitMs = departures === 'failed' ? Math.min(LONGEST_WAIT_MS, 2 * waitMs) : REFRESH_MS;
    dueMs = clock.nowMs() + waitMs;
    cancelNext = clock.after(waitMs, hurry);
  }

  /** Waits for nothing but a read that is under way. */
  function hurry(): void {
    if (dueMs < Number.POSITIVE_INFINITY) dueMs = 0;
    look();
  }

  /** Nobody reads a hidden board. Whoever comes back to it finds no buses that have left since. */
  function look(): void {
    if (page.hidden || clock.nowMs() < dueMs) return;
    cancelNext();
    dueMs = Number.POSITIVE_INFINITY;
    void refresh();
  }

  show('loading');
  page.addEventListener('visibilitychange', look, { signal: life.signal });
  const stopListening = whenOnline(hurry);
  void refresh();
  return () => {
    life.abort();
    stopListening();
    cancelNext();
    request.abort();
  };
}
