// Whether a day file that was read may speak for the chosen day, and if not, why. That no valid
// bulletin exists is a good answer; a wrong one is not.
import { daysBetween } from '../../core/days/vienna-clock.ts';
import type { AvalancheDayFile } from '../day-file.ts';
import {
  type BulletinKind,
  KIND,
  type Period,
  type SelectedBulletinState,
} from '../selected-state.ts';
import { periodOf } from './period.ts';
import { sameSeason } from './season.ts';
import { clockText } from './state-words.ts';
import { coversMs, overlapsDay, periodMs, validRange } from './validity.ts';

/** Days back from which an older issue may still be shown, with its date and without colours. */
export const OLDER_VIEW_DAYS = 30;

export interface DayFileRead {
  /** The chosen day. */
  readonly want: string;
  readonly doc?: AvalancheDayFile | null;
  /** It came from the copy saved on the device, at `savedAt`. */
  readonly cached?: boolean;
  readonly savedAt?: number;
  /** What the network reader says of a failure. */
  readonly err?: { readonly words?: string } | null;
  /** "ok" (also for an answer that is no file), "no-file" for a 404, else any word for no answer. */
  readonly status?: string;
  readonly period?: Period | null;
  readonly now: number;
}

export function resolve(read: DayFileRead): SelectedBulletinState {
  const { want, doc, err, status, period, now } = read;
  const state = freshState(want, periodOf({ period, day: want, now }));
  const abstain = (kind: BulletinKind, reason: string) => Object.assign(state, { kind, reason });
  const saved = { cached: read.cached ?? false, savedAt: read.savedAt ?? 0 };
  const paint = (kind: BulletinKind) =>
    Object.assign(state, saved, { kind, valid: true, paint: true });

  if (!doc) {
    if (status === 'no-file') return abstain(KIND.ABSENT, err?.words ?? 'not published');
    const why = status === 'ok' ? 'it could not be read' : 'no connection';
    return abstain(KIND.UNAVAILABLE, err?.words ?? why);
  }

  const { day, from, to, stated } = validRange(doc);
  state.day = day;
  state.validity = stated ? { from, to } : null;
  if (!day && !stated) {
    return abstain(KIND.NO_VALIDITY, 'the file states no day and no validity');
  }

  state.covers = coversMs(doc, periodMs(want, period, now));
  if (day === want) {
    if (overlapsDay(doc, want) !== false) return paint(saved.cached ? KIND.CACHED : KIND.OFFICIAL);
    const times = `${clockText(from)} to ${clockText(to)}`;
    return abstain(KIND.MISMATCH, `dated ${want} but its validity runs ${times}`);
  }

  state.age = day ? daysBetween(day, want) : 0;
  if (day && !sameSeason(day, want)) {
    const reason = `the newest file in reach is dated ${day}, a different season`;
    return abstain(KIND.OTHER_SEASON, reason);
  }
  if (state.covers) return paint(KIND.PREVIOUS);
  if (day) state.older = { day, doc, age: state.age, ...saved, validity: state.validity };
  return abstain(
    KIND.EXPIRED,
    stated ? `its validity ended ${clockText(to)}` : 'it states no validity',
  );
}

const freshState = (want: string, period: Period): SelectedBulletinState => ({
  want,
  day: null,
  kind: KIND.NONE,
  valid: false,
  paint: false,
  rating: null,
  estimated: null,
  age: 0,
  cached: false,
  savedAt: 0,
  validity: null,
  covers: null,
  reason: null,
  older: null,
  period,
  loading: false,
});
