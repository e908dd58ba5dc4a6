// The one owner of the shown day's avalanche bulletin: its issue, the half of the day that it is read for, and
// where the warning regions lie. Map, cards, tours and the finder ask it, so that all of them speak of one bulletin.
import {
  indexRegions,
  OUTLINES_FILE,
  type RegionIndex,
  type RegionOutlines,
} from '../../bulletins/danger/region-index.ts';
import { periodOf } from '../../bulletins/issue/period.ts';
import { mayPaint } from '../../bulletins/issue/rate.ts';
import type { ShownIssue } from '../../bulletins/matching/bulletin-says.ts';
import { endOf } from '../../bulletins/region-bulletin.ts';
import {
  type DayHalf,
  KIND,
  type Period,
  type SelectedBulletinState,
} from '../../bulletins/selected-state.ts';
import { createKeptFiles, FAILED_MS } from '../../core/net/kept-files.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import {
  AFTER_RETRY_MS,
  BulletinDay,
  type BulletinDayParts,
  type BulletinNews,
} from './bulletin-day.ts';
import { readFile } from './reads.ts';
import { SIDE_FOLDERS } from './side-files.ts';

const OUTLINES_MS = 30_000;
const AHEAD_MS = 30_000;

/** "none": nobody rates this day. "unread": it could not be read, and is asked for again. */
export type BulletinStanding = 'held' | 'reading' | 'none' | 'unread';

/** What can be asked about a point: the bulletin with the regions that it speaks of. */
export interface IssueInForce extends ShownIssue {
  readonly state: SelectedBulletinState;
  readonly regions: RegionIndex;
  readonly other: DayHalf | null;
  /** "" for the site's own files. */
  readonly foreignHost: string;
  /** By the site's clock. */
  nowMs(): number;
  /** Whether a bulletin that ends then is over by now, or by the shown half of a day ahead. */
  hasEnded(isoTime: string | null | undefined): boolean;
}

export interface ShownBulletin {
  readonly days: BulletinDay;
  /**
   * Reads the regions' outlines when first asked. Null unless `standing` is "held". The same object for as long as it
   * says the same: what was worked out from it stays good.
   */
  issue(): IssueInForce | null;
  standing(): BulletinStanding;
  /** Where the warning regions lie, also on a day without a bulletin. Null when that cannot be read now. */
  regions(): Promise<RegionIndex | null>;
  /** Chosen by a press: until the shown day, or the clock's own half of it, is another. */
  showHalf(half: Period): void;
  /** By a press or by the link that opened the page; null where the clock decides. */
  chosenHalf(): Period | null;
  /** The page's clock tells another time: a bulletin may have ended since, or a half of the day. */
  clockMoved(): void;
  /** `fromUser`: somebody chose it. Else it gives way to the day that the address asks for. */
  setDay(iso: string, fromUser?: boolean): void;
  /** Somebody looks, and there may be news. */
  refresh(): void;
  /** The device keeps whatever is read: that day's bulletin is there without a signal, too. */
  readAhead(iso: string): void;
  /** Anything that it answers may be another; "words": only texts. The answer ends it. */
  listen(heard: (news: BulletinNews) => void): () => void;
}

export function createShownBulletin(parts: BulletinDayParts): ShownBulletin {
  const { read, base, nowMs } = parts;
  /** Ends with the first day that it is shown for, and with any choice. */
  let linkedHalf = parts.period ?? null;
  const days = new BulletinDay(parts);
  const listeners = new Set<(news: BulletinNews) => void>();
  const tell = (news: BulletinNews = 'issue') => {
    for (const heard of listeners) heard(news);
  };
  const outlines = createKeptFiles({ nowMs, landed: outlinesLanded, read: readOutlines });
  const outlinesUrl = `${base}/${OUTLINES_FILE}`;
  /** The half without anybody's press: by the true hour, and by the one that is set for the sun. */
  function clock(): string {
    const half = periodOf({ day: days.wantedDay(), now: days.nowMs() });
    return `${half} ${days.clockHalf()}`;
  }
  let pressedAt = '';
  let ended = 0;
  let inForce: IssueInForce | null = null;
  /** What it was made from. */
  let from: readonly unknown[] = [];
  days.listen(tell);
  whenOnline(() => {
    days.backOnline();
    if (outlines.hasFailed(outlinesUrl)) tell();
  });

  /** They are read when somebody asks, and whoever listens asks anew. */
  function outlinesLanded(): void {
    tell();
    if (outlines.hasFailed(outlinesUrl)) parts.setTimer(() => tell(), FAILED_MS + AFTER_RETRY_MS);
  }

  async function readOutlines(url: string): Promise<RegionIndex> {
    const { json } = await read(url, { timeout: OUTLINES_MS, init: {} });
    const regions = indexRegions(json as RegionOutlines);
    // Some other answer than the file: every tour would lie outside.
    if (!regions.regs.length) throw new Error('no regions in the outlines');
    return regions;
  }

  function countEnded(): number {
    const { daily } = days;
    return (daily?.bulletins ?? []).filter((each) => daily && days.hasEnded(endOf(daily, each)))
      .length;
  }

  function standing(): BulletinStanding {
    const { state, daily } = days;
    if (state.loading) return 'reading';
    if (!daily || !mayPaint(state)) return state.kind === KIND.UNAVAILABLE ? 'unread' : 'none';
    if (outlines.want(outlinesUrl)) return 'held';
    return outlines.get(outlinesUrl) === null ? 'unread' : 'reading';
  }

  return {
    days,
    standing,

    regions() {
      outlines.retry(); // somebody waits for them
      return outlines.load(outlinesUrl);
    },

    issue() {
      const regions = standing() === 'held' && outlines.get(outlinesUrl);
      const { state, daily, otherHalf: other, foreignHost } = days;
      if (!regions || !daily) return null;
      const { want, kind, cached, period } = state;
      const { advice, conditions } = days.sides;
      const texts = [advice, conditions];
      const now = [want, kind, cached, period, daily, other?.daily, regions, ended, ...texts];
      if (inForce && now.every((each, i) => each === from[i])) return inForce;
      from = now;
      inForce = {
        state,
        daily,
        regions,
        period,
        other,
        advice,
        conditions,
        foreignHost,
        nowMs: () => days.nowMs(),
        hasEnded: (isoTime) => days.hasEnded(isoTime),
      };
      return inForce;
    },

    showHalf(half) {
      linkedHalf = null;
      pressedAt = clock();
      days.setPeriod(half);
    },

    chosenHalf: () => days.periodWant,

    clockMoved() {
      const before = ended;
      ended = countEnded();
      if (ended !== before) tell();
      if (clock() !== pressedAt) days.periodWant = linkedHalf;
      days.periodCommit();
    },

    setDay(iso, fromUser = true) {
      if (!fromUser && days.pinDay && !days.dayPick) return;
      // A new calendar tells the same day once more.
      if (iso !== days.dayPick && (fromUser || days.dayPick)) linkedHalf = null;
      // Without a word, since it speaks of the day that is being left.
      if (iso !== days.wantedDay()) days.periodWant = linkedHalf;
      days.setDay(iso);
      days.periodCommit();
    },

    refresh() {
      // Nobody who looks waits long for what could not be read.
      if (standing() === 'unread') days.backOnline();
      else days.refreshDay();
    },

    readAhead(iso) {
      // Without its texts, a bulletin lacks the warnings that no problem zone tells.
      const folders = [base, ...Object.values(SIDE_FOLDERS).map((name) => `${base}/${name}`)];
      for (const folder of folders) void readFile(read, `${folder}/${iso}.json`, AHEAD_MS);
    },

    listen(heard) {
      listeners.add(heard);
      return () => void listeners.delete(heard);
    },
  };
}
