// Looks for the issue that speaks for a day: its own, an earlier one still in force, and if there is
// none, the newest older one that may be shown with its date.

import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { inForceAt } from '../../bulletins/issue/in-force.ts';
import { OLDER_VIEW_DAYS, resolve } from '../../bulletins/issue/resolve.ts';
import { sameSeason } from '../../bulletins/issue/season.ts';
import { periodMs } from '../../bulletins/issue/validity.ts';
import { readDayFile } from '../../bulletins/read-files.ts';
import {
  KIND,
  type OlderView,
  type Period,
  type SelectedBulletinState,
} from '../../bulletins/selected-state.ts';
import { addDays } from '../../core/days/dates.ts';
import { daysBetween } from '../../core/days/vienna-clock.ts';
import { type FileRead, type ReadJson, readFile } from './reads.ts';

/** Days back, one at a time, in which an issue still in force is looked for. */
const FALLBACK_DAYS = 2;

const OWN_MS = 15_000;
const OTHER_MS = 8000;
const MOST_OLDER = 3;

export interface FoundIssue {
  readonly state: SelectedBulletinState;
  /** The whole file behind a state that paints, and the part of it that is in force. */
  readonly whole: AvalancheDayFile | null;
  readonly daily: AvalancheDayFile | null;
  /** When what is shown arrived, 0 for unknown. */
  readonly savedAt: number;
}

export interface IssueSearch {
  readonly read: ReadJson;
  /** Where the day files lie, without a slash at the end. */
  readonly base: string;
  readonly want: string;
  readonly period: Period;
  /** What was read of it before: it stands in where there is no answer now. */
  readonly held?: FileRead<AvalancheDayFile> | null;
  /** Only this very day is looked at. */
  readonly isPinned: boolean;
  readonly nowMs: () => number;
  /** False once nobody waits for the answer. */
  readonly isCurrent: () => boolean;
}

interface AvalancheDayIndex {
  readonly days?: Readonly<
    Record<
      string,
      { readonly regions_rated?: number; readonly estimates?: number; readonly file?: string }
    >
  >;
}

/** A file written empty cannot stand in for another day. */
export const rates = (doc: AvalancheDayFile | null | undefined): boolean =>
  Object.keys(doc?.regions ?? {}).length > 0 || Object.keys(doc?.estimates ?? {}).length > 0;

/** Null once nobody waits for it. */
export async function findIssue(search: IssueSearch): Promise<FoundIssue | null> {
  const { want, held, isPinned, isCurrent } = search;
  const answer = await readDay(search, `${want}.json`, OWN_MS);
  const own = answer.status === 'offline' && held ? held : answer;
  if (!isCurrent()) return null;
  let found = judge(search, own);
  let older = found.state.older;

  for (let back = 1; back <= FALLBACK_DAYS && !found.state.paint && !isPinned; back++) {
    const day = addDays(want, -back);
    if (!sameSeason(day, want)) break;
    const read = await readDay(search, `${day}.json`, OTHER_MS);
    if (!isCurrent()) return null;
    const earlier = read.file && judge(search, read);
    if (earlier?.state.paint && earlier.state.kind === KIND.PREVIOUS) found = earlier;
    else if (earlier && !older && rates(read.file)) older = viewOf(want, earlier.state, read, day);
  }
  if (!found.state.paint && !older && !isPinned) older = await newestOlder(search);
  if (!isCurrent()) return null;
  found.state.older ??= older;
  return { ...found, savedAt: found.state.savedAt || own.savedAt };
}

const readDay = (search: IssueSearch, name: string, timeout: number) =>
  readFile(search.read, `${search.base}/${name}`, timeout, readDayFile);

/** An earlier issue paints only the regions whose own bulletin still holds. */
export function judge(
  { want, period, nowMs }: Pick<IssueSearch, 'want' | 'period' | 'nowMs'>,
  { file: doc, ...read }: FileRead<AvalancheDayFile>,
): FoundIssue {
  const now = nowMs();
  const state = resolve({ want, doc, period, now, ...read });
  const none = { state, whole: null, daily: null, savedAt: state.savedAt };
  if (!doc || !state.paint) return none;
  if (state.kind !== KIND.PREVIOUS) return { ...none, whole: doc, daily: doc };
  const daily = inForceAt(doc, periodMs(want, period, now));
  if (daily) return { ...none, whole: doc, daily };
  const ended = { kind: KIND.EXPIRED, valid: false, paint: false, reason: 'its validity ended' };
  const older = state.day ? viewOf(want, state, { file: doc, ...read }, state.day) : null;
  return { ...none, state: Object.assign(state, ended, { older }) };
}

function viewOf(
  want: string,
  state: SelectedBulletinState,
  { file: doc, cached, savedAt }: FileRead<AvalancheDayFile>,
  listedDay: string,
): OlderView | null {
  if (state.older || !doc) return state.older;
  // What is no bulletin of this season is none to show either.
  if (!state.valid) return null;
  const day = state.day ?? listedDay;
  return { day, doc, age: daysBetween(day, want), cached, savedAt, validity: state.validity };
}

async function newestOlder(search: IssueSearch): Promise<OlderView | null> {
  const { read, base, want, isCurrent } = search;
  const { file: index } = await readFile<AvalancheDayIndex>(read, `${base}/index.json`, OTHER_MS);
  const candidates = Object.entries(index?.days ?? {})
    .filter(
      ([day, { regions_rated = 0, estimates = 0 }]) =>
        day < want &&
        (regions_rated > 0 || estimates > 0) &&
        sameSeason(day, want) &&
        daysBetween(day, want) <= OLDER_VIEW_DAYS,
    )
    .sort(([a], [b]) => (a < b ? 1 : -1))
    .slice(0, MOST_OLDER);
  for (const [day, { file = `${day}.json` }] of candidates) {
    if (!isCurrent()) return null;
    const answer = await readDay(search, file, OTHER_MS);
    if (!answer.file || !rates(answer.file)) continue;
    return viewOf(want, judge(search, answer).state, answer, day);
  }
  return null;
}
