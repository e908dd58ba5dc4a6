// The two halves of the day, as the legend offers them: the map wears the colours of one, and the other may be worse.
import type { AvyLayer } from '../../avalanche/layer.ts';
import { levelOf } from '../../bulletins/danger/level-here.ts';
import { type HalfLevel, levelsOfDay } from '../../bulletins/danger/point-danger.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { t } from '../../core/language/i18n.ts';
import type { HalfChoice } from '../../map/ports/avalanche.ts';
import { halfName } from './issue-words.ts';

const HALVES: readonly Period[] = ['morning', 'afternoon'];

const isSplit = ({ danger = {}, problems = [] }: Bulletin) =>
  Boolean(danger.earlier || danger.later) ||
  problems.some(({ per = 'all_day' }) => per !== 'all_day');

const rank = ({ level, sub }: HalfLevel) => levelOf({ lvl: level, sub: sub || '=' });

/** None where both halves give these regions the same colours. `show` takes the map to a half. */
export function halfChoices(
  days: AvyLayer['days'],
  regions: Iterable<string>,
  show: (half: Period) => void,
): readonly HalfChoice[] {
  const { daily, otherHalf: other } = days;
  const { period } = days.state;
  if (!other) return [];
  // Whoever went to another half than the clock's must find the way back.
  let isOffered = period !== days.clockHalf();
  let worst: HalfLevel | null = null;
  for (const id of regions) {
    const bulletin = ratingBulletin(daily, id);
    if (!bulletin) continue;
    const there = ratingBulletin(other.daily, id);
    const levels = levelsOfDay(bulletin, there, Number.NaN, { period, treeline: Number.NaN });
    const worse = levels.find(({ half }) => half === other.period);
    if (worse && (!worst || rank(worse) > rank(worst))) worst = worse;
    isOffered ||= worse !== undefined || isSplit(bulletin);
  }
  if (!isOffered) return [];
  return HALVES.map((half) => {
    const worse = half === period ? null : worst;
    return {
      text: worse
        ? t('{half}: up to level {level}', {
            half: halfName(half),
            level: `${worse.level}${worse.sub}`,
          })
        : halfName(half),
      level: worse?.level ?? null,
      isOn: half === period,
      choose: () => show(half),
    };
  });
}
