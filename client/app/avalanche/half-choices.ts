// The two halves of the day, as the legend offers them: the map wears the colours of one, and the other may be worse.
import type { AvyLayer } from '../../avalanche/layer.ts';
import { TREELINE } from '../../bulletins/danger/danger-scale.ts';
import { levelOf } from '../../bulletins/danger/level-here.ts';
import { type HalfLevel, levelsOfDay } from '../../bulletins/danger/point-danger.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';
import { boundM } from '../../bulletins/elevation-range.ts';
import { otherHalf } from '../../bulletins/issue/period.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import type { DayHalf, Period } from '../../bulletins/selected-state.ts';
import { t } from '../../core/language/i18n.ts';
import type { HalfChoice } from '../../map/ports/avalanche.ts';
import { halfName } from './issue-words.ts';

const HALVES: readonly Period[] = ['morning', 'afternoon'];

const isSplit = ({ danger = {}, problems = [] }: Bulletin) =>
  Boolean(danger.earlier || danger.later) ||
  problems.some(({ per = 'all_day' }) => per !== 'all_day');

const rank = (found: HalfLevel | undefined) =>
  found ? levelOf({ lvl: found.level, sub: found.sub || '=' }) : 0;

/** Of the whole region. */
const highestIn = (bulletin: Bulletin, period: Period): HalfLevel | undefined =>
  levelsOfDay(bulletin, null, Number.NaN, { period, treeline: TREELINE })[0];

/** Whether the other half is worse anywhere in the region, if only lower down. */
function isWorseIn(other: DayHalf, bulletin: Bulletin, there: Bulletin): boolean {
  const { danger = {}, problems = [] } = bulletin;
  const bounds = [...Object.values(danger).flat(), ...problems].flatMap(({ lo, hi }) => [lo, hi]);
  const heightsM = [0, ...bounds.map((bound) => boundM(bound, TREELINE) ?? 0)];
  const asked = { period: otherHalf(other.period), treeline: TREELINE };
  return heightsM.some((zM) =>
    levelsOfDay(bulletin, there, zM, asked).some(({ half }) => half === other.period),
  );
}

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
  let worst: HalfLevel | undefined;
  // Many regions share a bulletin.
  const bulletins = new Map([...regions].map((id) => [ratingBulletin(daily, id), id]));
  for (const [bulletin, id] of bulletins) {
    if (!bulletin) continue;
    isOffered ||= isSplit(bulletin);
    const there = ratingBulletin(other.daily, id);
    const then = there && highestIn(there, other.period);
    if (!there || rank(then) < rank(highestIn(bulletin, period)) || rank(then) <= rank(worst)) {
      continue;
    }
    if (isWorseIn(other, bulletin, there)) worst = then;
  }
  if (!isOffered) return [];
  return HALVES.map((half) => {
    const worse = half === period ? undefined : worst;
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
