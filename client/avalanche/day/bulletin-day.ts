// The one chosen day of the avalanche bulletins, the issue that stands for it and the half of the day
// that it is read for. Colours, cards, tours and the finder all ask here.
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { bulletinTable } from '../../bulletins/inputs/bulletin-table.ts';
import { otherHalf, periodOf } from '../../bulletins/issue/period.ts';
import { mayPaint, olderView, rate } from '../../bulletins/issue/rate.ts';
import { resolve } from '../../bulletins/issue/resolve.ts';
import { isoDay, parseTs, periodMs } from '../../bulletins/issue/validity.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import {
  type DayHalf,
  KIND,
  type OlderView,
  type Period,
  type SelectedBulletinState,
} from '../../bulletins/selected-state.ts';
import { innsbruckToday } from '../../core/days/dates.ts';
import { siteMs } from '../../core/days/site-clock.ts';
import { viennaMinutes } from '../../core/days/vienna-clock.ts';
import { overviewItem, pickOverview, type ServiceWords } from '../service-words.ts';
import { type FoundIssue, findIssue, judge } from './find-issue.ts';
import type { FileRead, ReadJson } from './reads.ts';
import { SideFileStore, type SideFiles } from './side-files.ts';

/** How long today's own issue counts as the newest. */
const REVISION_MS = 600_000;

const FIRST_RETRY_MS = 2000;
const LAST_RETRY_MS = 300_000;
/** Timers may fire a little early. */
export const AFTER_RETRY_MS = 50;

export interface BulletinDayParts {
  readonly read: ReadJson;
  /** Where the files lie, without a slash at the end. */
  readonly base: string;
  /** Of files that are not the site's own: nobody may call them official. */
  readonly foreignHost?: string;
  readonly nowMs: () => number;
  readonly setTimer: (callback: () => void, ms: number) => unknown;
  readonly clearTimer: (timer: unknown) => void;
  /** Only this day is ever shown, unless another one is chosen. */
  readonly day?: string | null;
  readonly period?: Period | null;
  /** The page's sun clock: minutes after midnight in Vienna, and whether somebody has set it. */
  readonly minutes?: (() => number | null) | null;
  readonly hasSun?: (() => boolean) | null;
}

/** "issue": another day, half of the day or bulletin speaks; "words": texts have come that belong to it. */
export type BulletinNews = 'issue' | 'words';

export class BulletinDay {
  readonly pinDay: string | null;
  /** "" for the site's own files. */
  readonly foreignHost: string;
  dayPick: string | null = null;
  periodWant: Period | null;
  /** What the colours were built for. */
  periodShown: Period | null = null;
  state: SelectedBulletinState;
  /** The file that is painted, as far as it is in force; null whenever nothing may be. */
  daily: AvalancheDayFile | null = null;
  savedAt = 0;
  readonly #parts: BulletinDayParts;
  readonly #sides: SideFileStore;
  readonly #listeners = new Set<(news: BulletinNews) => void>();
  #other: DayHalf | null = null;
  #whole: AvalancheDayFile | null = null;
  #generation = 0;
  #asked: { readonly day: string; isRunning: boolean } | null = null;
  #failures = 0;
  #retryAtMs = 0;
  #retryTimer: unknown = null;
  #isDisposed = false;

  constructor(parts: BulletinDayParts) {
    this.#parts = parts;
    this.pinDay = isoDay(parts.day);
    this.foreignHost = parts.foreignHost ?? '';
    this.periodWant = parts.period ?? null;
    this.#sides = new SideFileStore({ ...parts, onData: () => this.#tell('words') });
    this.state = this.#startingState();
  }

  /** The day that the painted file states about itself. */
  get day(): string | null {
    return this.state.day;
  }

  get older(): OlderView | null {
    return this.state.older;
  }

  get cached(): boolean {
    return this.state.cached;
  }

  /** What was read beside the painted issue, and for no other. */
  get sides(): SideFiles {
    return this.#sides.files;
  }

  /** The chosen day, which need not be the painted file's. */
  wantedDay(): string {
    return this.dayPick ?? this.pinDay ?? this.today();
  }

  today(): string {
    return innsbruckToday(this.#parts.nowMs());
  }

  /** By the site's clock. */
  nowMs(): number {
    return siteMs(this.#parts.nowMs());
  }

  /**
   * Whether a bulletin that ends then is over by now, or by the shown half of the day if that is still to come. That one
   * of a past day is needs no telling.
   */
  hasEnded(isoTime: string | null | undefined): boolean {
    const endMs = parseTs(isoTime);
    const [day, now] = [this.wantedDay(), this.nowMs()];
    if (endMs === null || day < this.today()) return false;
    return endMs <= Math.max(now, periodMs(day, this.period(), now));
  }

  period(): Period {
    return this.periodWant ?? this.clockHalf();
  }

  /**
   * The half that the page's clock stands in, whatever somebody chose. An hour that was set stays set while today goes
   * on, but the morning's danger does not last with it.
   */
  clockHalf(): Period {
    const { minutes, hasSun } = this.#parts;
    const day = this.wantedDay();
    const now = this.nowMs();
    const setMin = minutes?.() ?? null;
    const isPast = setMin !== null && day === this.today() && setMin < viennaMinutes(now);
    return periodOf({ minutes: isPast ? null : setMin, day, now, hasSun: hasSun?.() });
  }

  /** The half of the day that is not shown; null where no bulletin speaks for it. */
  get otherHalf(): DayHalf | null {
    return this.#other;
  }

  /** The answer ends it. */
  listen(heard: (news: BulletinNews) => void): () => void {
    this.#listeners.add(heard);
    return () => void this.#listeners.delete(heard);
  }

  /** True when the choice changed; anything but a period leaves it to the clock again. */
  setPeriod(period: unknown): boolean {
    const before = this.periodWant;
    this.periodWant = period === 'morning' || period === 'afternoon' ? period : null;
    this.periodCommit();
    return before !== this.periodWant;
  }

  periodTick(): boolean {
    return this.periodCommit();
  }

  /** Shows the other half of the day once it has begun; the day's own issue holds both. */
  periodCommit(): boolean {
    const period = this.period();
    if (period === this.periodShown) return false;
    this.periodShown = period;
    this.state.period = period;
    const stoodIn = this.state.kind === KIND.PREVIOUS;
    if (this.#showEarlier(period) || !stoodIn) {
      this.#changed();
      return true;
    }
    this.clear();
    this.#resetRetries();
    this.#load();
    return true;
  }

  olderView(): OlderView | null {
    return olderView(this.state);
  }

  /** True when it starts a read. Anything but a day leaves the choice to the pin or to today. */
  setDay(iso: unknown): boolean {
    const day = isoDay(iso);
    if (this.#isDisposed || day === this.dayPick) return false;
    this.dayPick = day;
    const isAsked = day !== null && this.#asked?.day === day;
    const isOfficial = mayPaint(this.state) && this.state.kind === KIND.OFFICIAL;
    if (isAsked && (this.#asked?.isRunning || isOfficial)) return false;
    this.clear();
    this.#resetRetries();
    this.#load();
    return true;
  }

  /** Forgets all of the day that was left: nothing of it stays on the ground. */
  clear(): void {
    this.#generation++;
    this.daily = null;
    this.#whole = null;
    this.savedAt = 0;
    this.#sides.clear();
    this.state = this.#startingState();
    this.#changed();
  }

  /** True when the answer paints; false also when another read has taken over. */
  async loadDay(day = this.wantedDay()): Promise<boolean> {
    const generation = ++this.#generation;
    const asked = { day, isRunning: true };
    this.#asked = asked;
    try {
      const period = this.period();
      this.periodShown = period;
      const isCurrent = () => !this.#isDisposed && generation === this.#generation;
      const isPinned = this.pinDay !== null && !this.dayPick;
      const { read, base, nowMs } = this.#parts;
      const found = await findIssue({
        read,
        base,
        nowMs,
        want: day,
        period,
        isPinned,
        isCurrent,
        held: this.#held(day),
      });
      if (!found || !isCurrent()) return false;
      // Noon may have passed meanwhile, and an earlier issue with it.
      this.periodShown = period;
      this.#apply(found);
      this.periodCommit();
      return mayPaint(this.state);
    } finally {
      asked.isRunning = false;
    }
  }

  /** Asks again when there may be news; true when it does. */
  refreshDay(): boolean {
    if (this.#isDisposed) return false;
    this.periodCommit();
    // The issue may be the newest, and yet lack its texts.
    this.#sides.ask(this.daily);
    const now = this.#parts.nowMs();
    if (this.#asked?.day === this.wantedDay()) {
      // A clock that has been set back, as after a laptop's sleep, makes waits longer than there are any.
      const waitMs = this.#retryAtMs - now;
      if (this.#asked.isRunning || (waitMs > 0 && waitMs <= LAST_RETRY_MS)) return false;
      const isOfficial = mayPaint(this.state) && this.state.kind === KIND.OFFICIAL;
      const isNew = (this.pinDay && !this.dayPick) || Math.abs(now - this.savedAt) < REVISION_MS;
      if (isOfficial && isNew) return false;
    }
    this.#load();
    return true;
  }

  /** The device is online again: a refresh need not wait for its turn. */
  backOnline(): void {
    this.#retryAtMs = 0;
    this.refreshDay();
  }

  /** The service's own words for a region, in a language of the reader's if there are any. */
  overviewFor(id: string, lang: string): ServiceWords | null {
    const item = overviewItem(this.sides.trans, this.daily, id);
    const words = pickOverview(item, lang);
    if (words) return words;
    const bulletin = ratingBulletin(this.daily, id);
    return pickOverview(bulletin && { hl: bulletin.hl }, lang);
  }

  dispose(): void {
    this.#isDisposed = true;
    this.#generation++;
    this.#parts.clearTimer(this.#retryTimer);
  }

  #load(): void {
    this.loadDay().catch((error: unknown) => {
      console.error('avalanche: the day could not be shown', error);
    });
  }

  #apply({ state, whole, daily, savedAt }: FoundIssue): void {
    this.state = state;
    // The same objects for as long as they say the same: what was worked out from them stays good, and the other half
    // of the day is read from the whole.
    const held = this.#whole && JSON.stringify([this.#whole, this.daily]);
    if (!held || JSON.stringify([whole, daily]) !== held) {
      this.#whole = whole;
      this.daily = daily;
    }
    this.savedAt = savedAt;
    if (state.paint && state.kind === KIND.OFFICIAL) this.#resetRetries();
    else this.#retryLater();
    this.#changed();
    this.#sides.ask(this.daily);
  }

  /** The state is told by what it rates, and then everybody else. */
  #changed(): void {
    const { daily } = this;
    const period = this.periodShown ?? this.period();
    const ids = Object.keys({ ...daily?.regions, ...daily?.estimates });
    const { rated, estimated = 0, srcs } = bulletinTable(daily, ids, { period }).summary;
    rate(this.state, { rated, estimated, official: [...srcs].some((src) => src !== 'estimate') });
    const other = otherHalf(period);
    const speaks = this.state.kind === KIND.PREVIOUS ? this.#earlierIn(other)?.daily : daily;
    this.#other = speaks ? { period: other, daily: speaks } : null;
    this.#tell('issue');
  }

  #tell(news: BulletinNews): void {
    for (const heard of this.#listeners) heard(news);
  }

  /** What was last read for the day, as a saved copy: for devices that keep none. */
  #held(day: string): FileRead<AvalancheDayFile> | null {
    const { want } = this.state;
    if (!this.#whole || want !== day) return null;
    return { file: this.#whole, status: 'ok', err: null, cached: true, savedAt: this.savedAt };
  }

  /** What an earlier day's issue is to a half of this day; null where none was read. */
  #earlierIn(period: Period): FoundIssue | null {
    const { want, kind, cached, savedAt, older } = this.state;
    const earlier = kind === KIND.PREVIOUS ? { doc: this.#whole, cached, savedAt } : older;
    if (!earlier) return null;
    const read = { ...earlier, file: earlier.doc, status: 'ok', err: null } as const;
    return judge({ want, period, nowMs: this.#parts.nowMs }, read);
  }

  /**
   * Shows the earlier issue if it speaks for this half, and answers whether it does: one that ends at noon speaks for
   * the morning alone, whichever half was read first.
   */
  #showEarlier(period: Period): boolean {
    const { older } = this.state;
    const found = this.#earlierIn(period);
    if (!found?.daily) return false;
    found.state.older ??= older;
    this.state = found.state;
    this.#whole = found.whole;
    this.daily = found.daily;
    this.#sides.ask(found.daily);
    return true;
  }

  #startingState(): SelectedBulletinState {
    const now = this.#parts.nowMs();
    const state = resolve({ want: this.wantedDay(), period: this.period(), now });
    return Object.assign(state, { kind: KIND.NONE, reason: null, loading: true });
  }

  #resetRetries(): void {
    this.#failures = 0;
    this.#retryAtMs = 0;
    this.#parts.clearTimer(this.#retryTimer);
  }

  /** The only way back to a fresh issue that waits for nobody. */
  #retryLater(): void {
    const waitMs = Math.min(LAST_RETRY_MS, FIRST_RETRY_MS * 2 ** this.#failures++);
    this.#retryAtMs = this.#parts.nowMs() + waitMs;
    this.#parts.clearTimer(this.#retryTimer);
    this.#retryTimer = this.#parts.setTimer(() => this.refreshDay(), waitMs + AFTER_RETRY_MS);
  }
}
