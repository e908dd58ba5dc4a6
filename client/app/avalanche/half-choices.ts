// The two halves of the day, as the legend offers them: the map wears the colours of one, and the other may be worse.
import type { AvyLayer } from '../../avalanche/layer.ts';
import { halvesDiffer } from '../../bulletins/danger/halves-differ.ts';
import { rankOf, signed } from '../../bulletins/danger/level-here.ts';
import { type HalfLevel, levelsOfDay } from '../../bulletins/danger/point-danger.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';
import { edgesOf } from '../../bulletins/elevation-range.ts';
import { otherHalf } from '../../bulletins/issue/period.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import type { DayHalf, Period } from '../../bulletins/selected-state.ts';
import { t } from '../../core/language/i18n.ts';
import type { HalfChoice } from '../../map/ports/avalanche.ts';
import { halfName } from './issue-words.ts';

const HALVES: readonly Period[] = ['morning', 'afternoon'];

const rank = (found: HalfLevel | undefined) => (found ? rankOf(found) : 0);

/** Of the whole region. */
const highestIn = (bulletin: Bulletin, period: Period): HalfLevel | undefined =>
  levelsOfDay(bulletin, null, Number.NaN, { period, treeline: Number.NaN })[0];

/** What the other half has where it is the worse one, if only lower down. */
function risenIn(
  other: DayHalf,
  bulletin: Bulletin,
  there: Bulletin,
  treeline: number,
): readonly HalfLevel[] {
  const { danger = {}, problems = [] } = bulletin;
  const heightsM = edgesOf([...Object.values(danger).flat(), ...problems], treeline);
  const asked = { period: otherHalf(other.period), treeline };
  return heightsM.flatMap((zM) =>
    levelsOfDay(bulletin, there, zM, asked).filter(({ half }) => half === other.period),
  );
}

const worse = (a: HalfLevel | undefined, b: HalfLevel | undefined) => (rank(b) > rank(a) ? b : a);

/** None where both halves give these regions the same colours. `show` takes the map to a half. */
export function halfChoices(
  layer: Pick<AvyLayer, 'days' | 'treelineOf'>,
  regions: Iterable<string>,
  show: (half: Period) => void,
): readonly HalfChoice[] {
  const { days } = layer;
  const { daily, otherHalf: other } = days;
  const { period } = days.state;
  if (!other) return [];
  // Whoever went to another half than the clock's must find the way back.
  let isOffered = period !== days.clockHalf();
  let shown: HalfLevel | undefined;
  let risen: HalfLevel | undefined;
  // Many regions share a bulletin, and the height where their forests end.
  const alike = new Map(
    [...regions].map((id) => [`${daily?.regions?.[id]} ${layer.treelineOf(id)}`, id]),
  );
  for (const id of alike.values()) {
    const bulletin = ratingBulletin(daily, id);
    if (!bulletin) continue;
    const here = highestIn(bulletin, period);
    shown = worse(shown, here);
    if (!halvesDiffer({ period, daily }, other, [id])) continue;
    isOffered = true;
    const there = ratingBulletin(other.daily, id);
    // The milder half may be worse somewhere too, but nobody is to take it for the worse one.
    if (!there || rank(highestIn(there, other.period)) < rank(here)) continue;
    risen = risenIn(other, bulletin, there, layer.treelineOf(id)).reduce(worse, risen);
  }
  if (!isOffered) return [];
  // "Up to level 4" would be taken for the rise of ground that has 4 in both halves.
  const words =
    rank(risen) > rank(shown) ? '{half}: up to level {level}' : '{half}: higher in places';
  return HALVES.map((half) => {
    const then = half === period ? undefined : risen;
    return {
      text: then ? t(words, { half: halfName(half), level: signed(then) }) : halfName(half),
      level: then?.level ?? null,
      isOn: half === period,
      choose: () => show(half),
    };
  });
}
