// Keeps an open page up to date: it follows the day, and reads the forecast's manifest again when the reader comes
// back to it or the network does, and from time to time.

import { afterQuiet } from '../core/after-quiet.ts';
import type { ForecastInForce } from '../forecast/in-force.ts';
import type { ShellContext } from './shell-context.ts';

type Refresh = Pick<
  ForecastInForce,
  'refreshCurrent' | 'noteToday' | 'isLookDue' | 'setOffline' | 'noteRevalidation' | 'renewSnow'
>;

const MINUTE_MS = 60_000;
/** The phone app looks for newer snow cell by cell, seconds apart on a slow link, and all of it is drawn anew. */
const CELLS_MS = 10_000;

/** The phone app's store of files has read one anew. */
interface StoreNews {
  readonly key: string;
  /** It has reached the network. */
  readonly ok?: boolean;
}

const isManifest = ({ key }: StoreNews, root = '') =>
  key.endsWith(new URL(`${root}/current.json`, document.baseURI).pathname);

export function installRefresh(
  ctx: Pick<ShellContext, 'S' | 'neighbours' | 'reloadStations' | 'runtime'>,
  { refreshCurrent, noteToday, isLookDue, setOffline, noteRevalidation, renewSnow }: Refresh,
  page: Pick<Window, 'addEventListener'> & {
    readonly document: Pick<Document, 'addEventListener' | 'visibilityState'>;
  } = window,
): void {
  const { S, neighbours, runtime } = ctx;
  const isSeen = () => page.document.visibilityState === 'visible';

  function look(): void {
    S.avy?.refreshDay();
    void refreshCurrent();
  }

  /** Nobody tells a page in front that midnight has passed, or that a new forecast is there. */
  function eachMinute(): void {
    runtime.after(MINUTE_MS, eachMinute);
    if (isSeen() && isLookDue()) look();
  }

  runtime.after(MINUTE_MS, eachMinute);
  page.addEventListener('offline', setOffline);
  page.addEventListener('online', () => {
    setOffline();
    if (S.stationsError) ctx.reloadStations(S.dateIdx);
    void refreshCurrent();
  });
  page.document.addEventListener('visibilitychange', () => {
    if (isSeen()) look();
    else noteToday();
  });
  if (!neighbours.phone.nativeOn()) return;
  const renewSnowSoon = afterQuiet(runtime, CELLS_MS, renewSnow);
  page.addEventListener('velmora:offline-fresh', (event) => {
    const { detail } = event as CustomEvent<StoreNews>;
    if (isManifest(detail)) void refreshCurrent();
    else if (detail.key.endsWith('.nq.gz')) renewSnowSoon();
  });
  page.addEventListener('velmora:offline-reval', (event) => {
    const { detail } = event as CustomEvent<StoreNews>;
    // Station-corrected snow has a manifest of its own, which may fail alone.
    if (isManifest(detail, S.dataRoot ?? undefined)) noteRevalidation(detail.ok !== false);
  });
}
