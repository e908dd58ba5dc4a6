// Which forecast is in force, which day is today, and when either is looked for anew.

import { innsbruckToday } from '../core/days/dates.ts';
import { setForecastDay, setSiteClock } from '../core/days/site-clock.ts';
import { takeEarly } from '../core/net/early.ts';
import type { ReadMeta } from '../core/net/fetches.ts';
import { watchLink } from '../core/net/link-back.ts';
import type { Net } from '../core/net/net.ts';
import { pause } from '../core/net/until-answered.ts';
import type { Runtime } from '../core/runtime.ts';
import { pickDayIndex } from './calendar.ts';
import type { CorrectedTree } from './corrected-tree.ts';
import {
  createRefreshGuard,
  type ForecastRoots,
  fetchLiveCurrent,
  isOlder,
  isOlderRun,
  type ManifestChoice,
  readExample,
  saveCurrent,
  savedCurrent,
} from './manifest.ts';
import type { ForecastManifest } from './records.ts';
import type { ForecastState } from './state.ts';

/** Between the tries to read a forecast that is missing. A link that comes back is not always told as such. */
const FIRST_PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 30_000;
/** New forecasts come twice a day, at no fixed minute. */
const LOOK_MS = 15 * 60_000;
/** With a forecast on the device, the start waits no longer for the published one. */
const PATIENCE_MS = 5000;
/** The day in the tab's address, while that is there for today. */
const TODAY_KEY = 'brelkan.today';

const longer = (pauseMs: number) => Math.min(LONGEST_PAUSE_MS, 2 * pauseMs);

export interface InForceHost {
  /** `firstPass`: the start shows its first day, and is not disturbed. */
  readonly S: ForecastState & {
    readonly firstPass: boolean;
    /** The lists that the map draws by. */
    ix: object | null;
    /** The picture from afar. */
    readonly ov?: { readonly image: { readonly standsIn?: boolean } } | null;
  };
  /** The address's keys as the page was opened. */
  readonly q: URLSearchParams;
  readonly roots: ForecastRoots;
  readonly runtime: Runtime;
  readonly net: Pick<Net, 'listeners'>;
  readonly tree: Pick<CorrectedTree, 'waitForIngest' | 'layRows' | 'renew' | 'forgetSnow'>;
}

/** What the page does about it. */
export interface ForecastPage {
  /** Up to today, and with snow. */
  lastDayOnDevice(): Promise<string | undefined>;
  /** Not the one that a weather chart shows for a moment. */
  chosenDay(): number;
  /** Whoever was on it wants the new today, not one that they chose. */
  todayEnded(): void;
  updateFreshness(): void;
  /** Another manifest is in use, and its days are to follow. */
  manifestChanged(): void;
  /** Other rows are in use: shows one of them, which may be the same day as before. */
  rowsChanged(index: number): void;
  /** Both have changed on a page that was open. */
  renewed(): void;
  /** Some of the shown snow is to be read again. */
  snowForgotten(): void;
}

/** Of the start, while nothing can be read. */
export interface StartNews {
  failed(error: unknown): void;
  triesAgain(): void;
}

interface Found extends ManifestChoice {
  readonly meta: ReadMeta;
}

export type ForecastInForce = ReturnType<typeof createForecastInForce>;

export function createForecastInForce(
  { S, q, roots, runtime, net, tree }: InForceHost,
  page: ForecastPage,
) {
  const guard = createRefreshGuard();
  /** Whether the manifest in use stands in for one that nobody could read: only a new one ends that. */
  let isSaved = false;
  /** Whether the device takes that network for a good one. */
  let standsIn = false;
  let pauseMs = FIRST_PAUSE_MS;
  let cancelRetry: (() => void) | undefined;
  let lookedMs = 0;
  /** What the page itself shows to whoever wants today. Any other day was chosen, and stays. */
  let givenDay: string | undefined;
  /** The network has answered since today began, and did so last. */
  let isHeard = false;

  const todayIso = () => innsbruckToday(runtime.nowMs());

  function noteSource(meta: ReadMeta, { today }: ForecastManifest): void {
    isSaved = meta.fromSWCache === true;
    standsIn = isSaved && navigator.onLine;
    S.offline = isSaved || !navigator.onLine;
    S.fromPhone = meta.fromOffline === true;
    setForecastDay(today);
    const { askedMs, sent } = meta;
    // A copy tells when it was new.
    const isNew = !isSaved && !S.fromPhone;
    if (isNew || isSaved) isHeard = isNew;
    if (isNew && askedMs !== undefined && sent) setSiteClock([askedMs, runtime.nowMs()], sent);
  }

  function retryLater(): void {
    cancelRetry?.();
    cancelRetry = undefined;
    if (standsIn || S.fixture) {
      cancelRetry = runtime.after(pauseMs, () => void refreshCurrent());
      pauseMs = longer(pauseMs);
    } else pauseMs = FIRST_PAUSE_MS;
  }

  function setOffline(): void {
    S.offline = isSaved || !navigator.onLine;
    page.updateFreshness();
  }

  function put({ current, root, meta }: Found): void {
    noteSource(meta, current);
    S.current = current;
    S.dataRoot = root;
    S.fixture = current.fixture === true;
    S.indexes = new Map();
    S.badDays.clear();
    if (!S.fixture && !isSaved && !S.fromPhone) void saveCurrent({ current, root });
    page.manifestChanged();
  }

  /** What was read on an earlier visit is a forecast; the example is none. */
  async function readFirst(): Promise<Found> {
    const meta: ReadMeta = { askedMs: globalThis.__early?.current?.askedMs ?? runtime.nowMs() };
    const copy = await savedCurrent(roots);
    const live = fetchLiveCurrent(roots, { early: takeEarly, meta }).then((choice) => ({
      ...choice,
      meta,
    }));
    if (copy) {
      const standIn: Found = { ...copy, meta: { fromSWCache: true } };
      const late = new Promise<Found>((end) => {
        runtime.after(PATIENCE_MS, () => end(standIn));
      });
      return Promise.race([live.catch(() => standIn), late]);
    }
    try {
      return await live;
    } catch (error) {
      const isMissing = (error as { status?: number }).status === 404 && !q.get('data');
      if (!isMissing) throw error;
      return { ...(await readExample(roots.DATA_FIXTURE)), meta: {} };
    }
  }

  /** For as long as it takes: a train leaves its tunnel. */
  async function untilRead({ failed, triesAgain }: StartNews): Promise<Found> {
    for (let waitMs = FIRST_PAUSE_MS; ; waitMs = longer(waitMs)) {
      const link = watchLink(net, runtime);
      try {
        return await Promise.race([readFirst(), link.isBack.then(readFirst)]);
      } catch (error) {
        failed(error);
        await Promise.race([pause(runtime, waitMs), link.isBack]);
        triesAgain();
      } finally {
        link.stop();
      }
    }
  }

  function isOutdated({ current, root, betaUnavailable }: ManifestChoice): boolean {
    const shown = S.current as ForecastManifest;
    if (S.fixture) return false;
    if (!roots.DATA_BETA) return isOlder(current, shown);
    const leavesBeta = betaUnavailable === true && S.dataRoot === roots.DATA_BETA;
    return !leavesBeta && isOlderRun(current, shown, root === S.dataRoot);
  }

  /**
   * Today if the network can bring it, else the last day of which the device has snow. On a device without any,
   * `shown` stays.
   */
  async function dayForToday(shown?: string): Promise<number> {
    const kept = S.offline ? await page.lastDayOnDevice() : undefined;
    // The network may have come back meanwhile.
    if (isHeard && !S.offline) return pickDayIndex(S.rows, todayIso());
    return pickDayIndex(S.rows, todayIso(), kept ?? shown);
  }

  /** Of whoever looks at today, or at what the page gave in its place. */
  function dayThatFollows(): string | undefined {
    const { date, rel } = S.rows[page.chosenDay()] ?? {};
    return rel === 0 || date === givenDay ? date : undefined;
  }

  /** After each news of the network, and of what it has brought. */
  async function settleDay(): Promise<void> {
    const date = S.rows[page.chosenDay()]?.date;
    if (S.firstPass || !date || date !== givenDay) return;
    const index = await dayForToday(date);
    const shown = page.chosenDay();
    if (S.rows[shown]?.date !== date) return;
    givenDay = S.rows[index]?.date;
    // A tab that lies in the back goes on to the next day, too, and may be dropped there.
    runtime.tab.write(TODAY_KEY, givenDay ?? '');
    if (index !== shown) page.rowsChanged(index);
  }

  /** The same day, wherever it lies in the new calendar. */
  function renewCalendar(current: ForecastManifest): void {
    const date = S.rows[page.chosenDay()]?.date;
    tree.layRows(current);
    page.rowsChanged(pickDayIndex(S.rows, todayIso(), date));
  }

  const copies = () => [...S.fields.map].filter(([, { standsIn }]) => standsIn);
  const hasCopies = () =>
    copies().length > 0 || S.ov?.image.standsIn === true || S.indexes.hasCopies === true;

  /** Of what the device gave in place of the network. Cells draw it until they have the new snow. */
  function forgetCopies(hadNoLink: boolean): void {
    if (S.offline || (!hadNoLink && !hasCopies())) return;
    for (const [key] of copies()) S.fields.map.delete(key);
    S.indexes = new Map();
    S.ix = null;
    page.snowForgotten();
  }

  function apply(found: Found): void {
    put(found);
    renewCalendar(found.current);
    page.renewed();
  }

  /** As on a page that stays open over midnight, or whose device had a wrong clock. */
  const isDayOver = () => (S.rows[0]?.today ?? todayIso()) !== todayIso();

  async function refreshCurrent(): Promise<void> {
    // The start reads its own, and shows its first day undisturbed.
    if (S.current && !S.firstPass) {
      if (isDayOver()) {
        isHeard = false;
        givenDay = dayThatFollows();
        if (givenDay) page.todayEnded();
        renewCalendar(S.current);
      }
      await refresh();
      await settleDay();
    }
    retryLater();
  }

  async function refresh(): Promise<void> {
    const generation = guard.begin();
    lookedMs = runtime.ticksMs();
    const meta: ReadMeta = { askedMs: runtime.nowMs() };
    let choice: ManifestChoice;
    try {
      choice = await fetchLiveCurrent(roots, { meta });
    } catch {
      if (guard.owns(generation) && !navigator.onLine) setOffline();
      return;
    }
    if (!guard.owns(generation)) return;
    // It is published after the forecast that it corrects.
    void tree.renew();
    if (isOutdated(choice)) {
      isHeard ||= !meta.fromSWCache && !meta.fromOffline;
      // An older list that comes from the device tells that nothing else has come.
      if (meta.fromSWCache) {
        isSaved = true;
        standsIn = navigator.onLine;
        setOffline();
      }
      return;
    }
    const wasMissing = standsIn || S.fixture;
    const isNew = choice.root !== S.dataRoot || choice.current.generated !== S.current?.generated;
    if (isNew || S.fixture) apply({ ...choice, meta });
    else {
      noteSource(meta, choice.current);
      page.updateFreshness();
    }
    if (!S.fromPhone) forgetCopies(wasMissing);
    // All who wait for the network listen to this alone.
    if (wasMissing && !S.offline) window.dispatchEvent(new Event('online'));
  }

  async function firstDay(wanted: string | null): Promise<number> {
    if (wanted) return pickDayIndex(S.rows, todayIso(), wanted);
    const index = await dayForToday();
    givenDay = S.rows[index]?.date;
    return index;
  }

  return {
    /** Settles when there is one, with its days. */
    async start(news: StartNews): Promise<void> {
      const named = q.get('date');
      if (named && named === runtime.tab.read(TODAY_KEY)) {
        q.delete('date');
        if (named !== todayIso()) page.todayEnded();
      }
      const found = await untilRead(news);
      put(found);
      lookedMs = runtime.ticksMs();
      if (!S.fixture) await tree.waitForIngest();
      tree.layRows(found.current);
      retryLater();
    },

    refreshCurrent,

    /** Phones drop a tab that lies in the back, and load it anew the next morning. */
    noteToday(): void {
      if (!S.rows[page.chosenDay()]) return; // what the address says still stands
      runtime.tab.write(TODAY_KEY, dayThatFollows() ?? '');
    },

    /** Whether it is time to read the manifest again: soon where today has no snow yet that may come any minute. */
    isLookDue(): boolean {
      const isMissing = S.badDays.has(S.rows[S.dateIdx]?.date ?? '');
      const isBehind = !isHeard && givenDay !== undefined && givenDay !== todayIso();
      const isWaiting = !S.offline && (isBehind || hasCopies());
      return isMissing || isWaiting || isDayOver() || runtime.ticksMs() - lookedMs >= LOOK_MS;
    },

    /** Its index in the calendar. */
    firstDay,

    /** The start showed a copy undisturbed, also when the published manifest had come meanwhile, as on a slow link. */
    async afterStart(): Promise<void> {
      if (S.fromPhone || S.offline || S.fixture) await refreshCurrent();
    },

    /** Being connected again does not make a saved copy new. */
    setOffline,

    /** The phone app has answered with snow that stations have corrected anew since. */
    renewSnow(): void {
      tree.forgetSnow();
      page.snowForgotten();
    },

    /** The saved copy in use has been compared with the published one, or could not be. */
    noteRevalidation(isSame: boolean): void {
      const hadNoLink = standsIn;
      isSaved = !isSame;
      isHeard = isSame;
      standsIn = isSaved && navigator.onLine;
      setOffline();
      void settleDay();
      retryLater();
      if (isSame) forgetCopies(hadNoLink);
      if (hadNoLink && !S.offline) window.dispatchEvent(new Event('online'));
    },
  };
}
