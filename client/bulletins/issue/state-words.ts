// One plain line for each state of the bulletins.
import { hhmm, viennaDay, viennaMinutes } from '../../core/days/vienna-clock.ts';
import { KIND, type SelectedBulletinState } from '../selected-state.ts';

/** An instant as the clocks in the mountains show it: "2026-12-03 17:00". */
export function clockText(isoTime: string | null | undefined): string {
  if (!isoTime) return 'unknown';
  const ms = Date.parse(isoTime);
  return `${viennaDay(ms)} ${hhmm(viennaMinutes(ms))}`;
}

/** `key` is a text to translate, and the rest what its placeholders name. */
export interface StateWords {
  readonly key: string;
  readonly day?: string | null;
  /** ISO date-time. */
  readonly to?: string;
  readonly age?: number;
  readonly savedAt?: number;
  readonly why?: string | null;
}

export function stateWords(state: SelectedBulletinState | null | undefined): StateWords {
  if (!state) return { key: 'no avalanche bulletin' };
  const { want, day, age, savedAt, reason: why, older } = state;
  switch (state.kind) {
    case KIND.OFFICIAL:
      return { key: 'official bulletin', day };
    case KIND.CACHED:
      return { key: 'saved copy of {day}', day, savedAt };
    case KIND.PREVIOUS: {
      const to = state.validity?.to ?? '';
      return { key: 'an earlier issue, valid until {to}', day, to, age };
    }
    case KIND.NOBULLETIN:
      return { key: 'no bulletin was issued for {day}', day: want };
    case KIND.ABSENT:
      return { key: 'no bulletin was published for {day}', day: want };
    case KIND.UNAVAILABLE:
      return { key: 'the bulletin for {day} could not be read', day: want, why };
    case KIND.NO_VALIDITY:
      return { key: 'the file for {day} does not say when it is valid', day: want };
    case KIND.MISMATCH:
      return { key: 'the file for {day} does not belong to that day', day: want, why };
    case KIND.EXPIRED:
      return { key: expiredKey(age), day: older?.day, age };
    case KIND.OTHER_SEASON:
      return { key: 'the last issue in reach is from another season', day: older?.day };
    case KIND.NONE:
      return { key: 'no avalanche bulletin' };
  }
}

const expiredKey = (age: number) =>
  age === 1
    ? 'the last issue is a day old and has expired'
    : 'the last issue is {age} days old and has expired';
