// The forecast's manifest: reading it at the start, and again while the page stays open.

import { pickDayIndex } from '../../core/days/calendar.ts';
import { innsbruckToday } from '../../core/days/dates.ts';
import type { ForecastManifest } from '../../core/forecast-data.ts';
import { fetchJSON, type ReadMeta, type ReadOptions } from '../../core/net/fetches.ts';
import { createRefreshGuard, isOlder, isOlderRun, pickBetaData } from '../../core/net/stale.ts';
import { rowsOnDevice } from '../days/days-on-device.ts';
import type { DataRoots, ShellContext } from '../shell-context.ts';
import { manifestDeadline, type takeEarly } from './early.ts';

export interface ManifestChoice {
  readonly current: ForecastManifest;
  /** Of the tree that it came from. */
  readonly root: string;
  readonly source?: 'beta' | 'live';
  readonly betaUnavailable?: boolean;
}

export interface ManifestOptions {
  /** Takes over what the page asked for before any module ran. */
  readonly early?: typeof takeEarly;
  /** Is told where the answer came from. */
  readonly meta?: ReadMeta;
}

/** Rejects what is no manifest, as a half-written file or the sign-in page of a hotel's network. */
export async function readManifest(root: string, options?: ReadOptions): Promise<ForecastManifest> {
  const file = await fetchJSON(`${root}/current.json`, 'snow', {
    cache: 'no-cache',
    ...options,
  });
  const { dates } = (file ?? {}) as Partial<ForecastManifest>;
  if (typeof dates !== 'object' || !dates) throw new Error('the manifest lists no days');
  return file as ForecastManifest;
}

/** An early request counts its time from before the code came, which takes a minute on a slow link. */
async function readEarly(
  root: string,
  { response, ...options }: ReadOptions,
): Promise<ForecastManifest> {
  if (response) {
    try {
      return await readManifest(root, { ...options, response });
    } catch (error) {
      if (!/^(Timeout|Abort)Error$/.test((error as Error).name)) throw error;
    }
  }
  return readManifest(root, options);
}

/** Rejects when no usable manifest came. */
export async function fetchLiveCurrent(
  roots: Pick<DataRoots, 'DATA_LIVE' | 'DATA_BETA'>,
  { early, meta }: ManifestOptions = {},
): Promise<ManifestChoice> {
  const { DATA_LIVE, DATA_BETA } = roots;
  const signal = manifestDeadline(roots);
  const ofLive = early?.('current', `${DATA_LIVE}/current.json`);
  if (!DATA_BETA) {
    const current = await readEarly(DATA_LIVE, { signal, meta, response: ofLive });
    return { current, root: DATA_LIVE };
  }
  const metas = { beta: {} as ReadMeta, live: {} as ReadMeta };
  const ofBeta = early?.('currentBeta', `${DATA_BETA}/current.json`);
  const [beta, live] = await Promise.allSettled([
    readEarly(DATA_BETA, { signal, meta: metas.beta, response: ofBeta }),
    readEarly(DATA_LIVE, { signal, meta: metas.live, response: ofLive }),
  ]);
  const answerOf = (read: PromiseSettledResult<ForecastManifest>) =>
    read.status === 'fulfilled' ? read.value : null;
  const choice = pickBetaData(answerOf(beta), answerOf(live), DATA_BETA, DATA_LIVE);
  if (choice) {
    Object.assign(meta ?? {}, metas[choice.source]);
    return choice;
  }
  for (const read of [live, beta]) if (read.status === 'rejected') throw read.reason;
  throw new Error('neither data source returned a usable forecast manifest');
}

/** A link that comes back is not always told as such. */
const RETRY_MS = 20_000;

export interface RefreshParts {
  /** The calendar's rows of the manifest in use. */
  rowsOf(current: ForecastManifest): ShellContext['S']['rows'];
  invalidateDateList(): void;
  updateFreshness(): void;
  loadAccuracy(): Promise<void>;
}

export function createManifestRefresh(ctx: ShellContext, parts: RefreshParts) {
  const { S, roots } = ctx;
  const guard = createRefreshGuard();
  /** Whether the manifest in use stands in for one that nobody could read: only a new one ends that. */
  let isSaved = false;
  /** Whether the device takes that network for a good one. */
  let standsIn = false;
  let cancelRetry: (() => void) | undefined;
  /** Shown since nothing is there of the day that would have opened. */
  let standInDay: string | undefined;

  function noteSource(meta: ReadMeta): void {
    isSaved = meta.fromSWCache === true;
    standsIn = isSaved && navigator.onLine;
    S.offline = isSaved || !navigator.onLine;
    S.fromPhone = meta.fromOffline === true;
  }

  function retryLater(): void {
    cancelRetry?.();
    cancelRetry = standsIn ? ctx.runtime.after(RETRY_MS, () => void refreshCurrent()) : undefined;
  }

  function setOffline(): void {
    S.offline = isSaved || !navigator.onLine;
    parts.updateFreshness();
  }

  function isOutdated({ current, root, betaUnavailable }: ManifestChoice): boolean {
    const shown = S.current as ForecastManifest;
    if (!roots.DATA_BETA) return isOlder(current, shown);
    const leavesBeta = betaUnavailable === true && S.dataRoot === roots.DATA_BETA;
    return !leavesBeta && isOlderRun(current, shown, root === S.dataRoot);
  }

  const todayIso = () => innsbruckToday(ctx.runtime.nowMs());

  const isStandInOver = () => standInDay !== undefined && !S.offline;

  /** The shown day stays, wherever it lies in the new calendar. */
  function renewCalendar(current: ForecastManifest): void {
    const { wxPreview } = ctx.neighbours;
    const kept = wxPreview.active ? (wxPreview.committed ?? S.dateIdx) : S.dateIdx;
    const shown = S.rows[kept]?.date;
    const date = isStandInOver() && shown === standInDay ? undefined : shown;
    if (!S.offline) standInDay = undefined;
    S.rows = parts.rowsOf(current);
    parts.invalidateDateList();
    parts.updateFreshness();
    const index = pickDayIndex(S.rows, todayIso(), date);
    wxPreview.rebase(index);
    void ctx.setDate(index, { fromUser: false });
  }

  function apply({ current, root }: ManifestChoice): void {
    if (root !== S.dataRoot) {
      S.dataRoot = root;
      for (const image of S.ov ? [S.ov.image, ...S.ov.images2] : []) image.setDataRoot(root);
    }
    S.current = current;
    S.indexes = new Map();
    S.stationsByDate = new Map();
    renewCalendar(current);
    void parts.loadAccuracy();
    ctx.map.loadSky();
  }

  /** A page that stayed open over midnight calls yesterday today, also when nothing new is published. */
  function followToday(): void {
    const named = S.rows[0]?.today;
    if (S.current && named !== undefined && named < todayIso()) renewCalendar(S.current);
  }

  async function refreshCurrent(): Promise<void> {
    // The start reads its own, and shows its first day undisturbed.
    if (S.current && !S.fixture && !S.firstPass) await refresh();
    retryLater();
  }

  async function refresh(): Promise<void> {
    const generation = guard.begin();
    const meta: ReadMeta = {};
    let choice: ManifestChoice;
    try {
      choice = await fetchLiveCurrent(roots, { meta });
    } catch {
      if (!guard.owns(generation)) return;
      if (!navigator.onLine) setOffline();
      followToday();
      return;
    }
    if (!guard.owns(generation)) return;
    if (isOutdated(choice)) {
      followToday();
      return;
    }
    const hadNoLink = standsIn;
    noteSource(meta);
    parts.updateFreshness();
    const isNew = choice.root !== S.dataRoot || choice.current.generated !== S.current?.generated;
    if (isNew) apply(choice);
    else if (isStandInOver()) renewCalendar(choice.current);
    else followToday();
    // All who wait for the network listen to this alone.
    if (hadNoLink && !S.offline) window.dispatchEvent(new Event('online'));
  }

  return {
    noteSource(meta: ReadMeta): void {
      noteSource(meta);
      retryLater();
    },

    refreshCurrent,

    /** Its index in the calendar. */
    async firstDay(wanted: string | null): Promise<number> {
      const index = pickDayIndex(S.rows, todayIso(), wanted);
      if (wanted || !(S.offline || S.fromPhone)) return index;
      const rows = S.offline ? await rowsOnDevice(S.rows, ctx.neighbours.phone.copies()) : S.rows;
      const kept = pickDayIndex(rows, todayIso());
      // An old manifest may not know of today yet.
      if (S.rows[kept]?.date !== todayIso()) standInDay = S.rows[kept]?.date;
      return kept;
    },

    /** The start showed a copy undisturbed, also when the published manifest had come meanwhile, as on a slow link. */
    async afterStart(): Promise<void> {
      if (S.fromPhone || standsIn) await refreshCurrent();
    },

    /** Being connected again does not make a saved copy new. */
    setOffline,

    /** The saved copy in use has been compared with the published one, or could not be. */
    noteRevalidation(isSame: boolean): void {
      const hadNoLink = standsIn;
      isSaved = !isSame;
      standsIn = isSaved && navigator.onLine;
      setOffline();
      retryLater();
      if (hadNoLink && !S.offline) window.dispatchEvent(new Event('online'));
    },
  };
}
