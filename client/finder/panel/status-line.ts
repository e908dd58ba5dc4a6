// What the line above the list says: how many tours there are, where, and what is not known of them. Pure.
import { fmtDate } from '../../core/days/dates.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { FinderScope } from './finder-parts.ts';
import { isOfMap, type Search } from './question.ts';

export interface ListStatus {
  readonly tours: number;
  readonly groups: number;
  readonly scope: FinderScope;
  /** Kilometres around the reader, or a place of the map. */
  readonly radius: number;
  readonly place: Search['place'];
  /** Nothing of that name lay near, so all tours were searched. */
  readonly isWidened: boolean;
  readonly hasPosition: boolean;
  readonly hasView: boolean;
  readonly date: string | null;
  readonly isRanked: boolean;
  /** The day's lines were compared with the avalanche bulletin. */
  readonly isChecked: boolean;
  /** Tours that were checked against a lower danger than the bulletins have by now. */
  readonly raised: number;
  /** Tours of a high level that nobody has checked against it: they come last, where there are others. */
  readonly unchecked: number;
  /** Tours that only the day's avalanche check hides. */
  readonly unsafe: number;
  /** Tours that are hidden because nobody knows the snow that the filters ask for. */
  readonly unknownSnow: number;
  /** Tours whose ground nobody has measured. */
  readonly unmeasured: number;
  /** Tours that may be missing, since a table could not be read. */
  readonly isCut: boolean;
  /** The day's conditions may be there, but could not be read. */
  readonly isDayCut: boolean;
}

const EVERYWHERE = 'in the Alps and the Pyrenees';

function whereText(status: ListStatus): string {
  const { scope, place, radius, isWidened } = status;
  const from = scope === 'place' ? place : null;
  const round = isOfMap(from) && t('within {r} km of {name}', { r: radius, name: from.name });
  const isNear = scope === 'near' && status.hasPosition;
  if (isWidened) {
    const here = round || t(isNear ? 'near you' : 'on screen');
    return t('in the Alps and the Pyrenees (none {here})', { here });
  }
  if (from) return round || t('from {name}', { name: from.name });
  if (isNear) return t('within {r} km of you', { r: radius });
  return t(scope === 'all' || !status.hasView ? EVERYWHERE : 'on screen');
}

/** After the two numbers. */
export const placeAndDay = (status: ListStatus): string =>
  [whereText(status), status.date && fmtDate(status.date)].filter(Boolean).join(' · ');

/** What the list lacks, and why. */
export function omissions(status: ListStatus): string {
  const { date, tours, isRanked, isChecked, isDayCut } = status;
  const { raised, unchecked, unsafe, unknownSnow, unmeasured, isCut } = status;
  // Without any tour the list lacks nothing that is told of one.
  const isOfDay = date && !isDayCut && tours > 0;
  return [
    date && isDayCut && t('not all conditions of this day could be read'),
    isOfDay && !isRanked && t('no tour ranking for this day'),
    isOfDay && !isChecked && t('no avalanche check for this day'),
    isChecked &&
      raised > 0 &&
      t('{n} not checked against the danger that the bulletin has now', { n: number(raised) }),
    unchecked > 0 && unchecked < tours && t('unchecked tours of level 4 and 5 come last'),
    // An empty list says so itself.
    unsafe > 0 && tours > 0 && t('{n} hidden by the avalanche check', { n: number(unsafe) }),
    unknownSnow > 0 && t('{n} hidden, since their snow is not known', { n: number(unknownSnow) }),
    unmeasured > 0 && t('{n} without terrain data', { n: number(unmeasured) }),
    isCut && t('some tours could not be read'),
  ]
    .filter(Boolean)
    .join(' · ');
}
