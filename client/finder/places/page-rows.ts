// The rows of a place's page: buttons that lead to tours and to other places. All texts come from files and go in
// as text.

import { h } from '../../core/dom.ts';
import { labelled, number, t } from '../../core/language/i18n.ts';
import { fmtH } from '../../core/language/measures.ts';
import { recordWords } from '../../tour/pages/record-words.ts';
import { sourcesText, toursText, wayText } from '../core/texts.ts';
import {
  mayPropose,
  rankedScore,
  type TourDayAnswer,
  type TourDayRecord,
} from '../core/tour-day.ts';
import { slotsHTML, waySnowHTML } from './day-slots.ts';
import { kindLabel } from './place-kind.ts';
import type {
  DescentRow,
  Direction,
  ObjectiveRow,
  PlaceReference,
  ReachRow,
  RowSection,
  TourReference,
} from './place-model.ts';

/** The graph build's words for how a tour runs. */
const SHAPE_WORD: Readonly<Record<string, string>> = {
  summit: 'Summit',
  out_and_back: 'Summit and back',
  out_back: 'Summit and back',
  day_traverse: 'Day traverse',
  loop: 'Loop',
  traverse: 'traverse',
  multi_day: 'Multi-day traverse',
  descent_only: 'Descent only',
};

/** The shown day, YYYY-MM-DD, and what is known of it. */
export interface PageDay {
  readonly date: string | null;
  recordOf(tourId: string): TourDayAnswer;
}

/** Below all scores. */
const LAST = -1e6;

/** Those that nobody may propose come last, and of them those that the day says the least of. */
export function scoreOf(record: TourDayRecord | null): number {
  if (!record || record.absent) return 3 * LAST;
  if (mayPropose(record)) return rankedScore(record);
  return record.listed ? LAST : 2 * LAST;
}

/** Of a row of tours, what the best one of them has; null when the day knows none. */
export function bestRecord(
  tours: readonly { readonly id: string }[],
  day: Pick<PageDay, 'recordOf'>,
): TourDayRecord | null {
  let best: TourDayRecord | null = null;
  for (const { id } of tours) {
    const record = day.recordOf(id);
    if (record && (!best || scoreOf(record) > scoreOf(best))) best = record;
  }
  return best;
}

function row(
  data: Readonly<Record<string, string>>,
  name: string,
  parts: readonly (string | false | undefined)[],
  day?: Node,
): HTMLButtonElement {
  const about = parts.filter(Boolean).join(' · ');
  const button = h(
    'button',
    'lrow tg-line',
    h('span', '', h('b', '', name), about && h('small', '', about), day),
  );
  Object.assign(button.dataset, data);
  return button;
}

const MISSING = 'Tour not in this region index';
const climb = (metres: number) => metres > 0 && `${fmtH(metres)} ${t('up')}`;
const length = (metres: number) => metres > 0 && wayText(metres);

function shapeOf({ traverse, shape }: TourReference): string {
  const word = Object.hasOwn(SHAPE_WORD, shape) ? t(SHAPE_WORD[shape] as string) : shape;
  return traverse && word !== t('traverse')
    ? [t('traverse'), word].filter(Boolean).join(' · ')
    : word;
}

function tourRowHTML(
  tour: TourReference,
  day: PageDay,
  attrs: { readonly dir?: Direction } = {},
): HTMLButtonElement {
  const { id, name, missing, len, asc } = tour;
  return row(
    { tour: id, ...attrs },
    name,
    [missing && t(MISSING), length(len), climb(asc), shapeOf(tour)],
    slotsHTML(day.recordOf(id), day.date),
  );
}

/** From the least to the most of some tours. */
function climbs(tours: readonly TourReference[]): string | false {
  const known = tours.map(({ asc }) => asc).filter((metres) => metres > 0);
  const [least, most] = [Math.min(...known), Math.max(...known)];
  return least < most ? `${number(least)}–${climb(most)}` : climb(most);
}

/** Its numbers end at the place: a word tells them from those of the whole tour. */
function reachRow({ tour, way, len, asc, nsrc }: ReachRow, day: PageDay): HTMLButtonElement {
  const own = [length(len), climb(asc)].filter(Boolean).join(' · ');
  return row(
    { tour: tour.id, way },
    tour.name,
    [
      tour.missing && t(MISSING),
      own
        ? labelled(t('Way up'), own)
        : [length(tour.len), climb(tour.asc)].filter(Boolean).join(' · '),
      nsrc > 0 && sourcesText(nsrc),
      way === 'lift_descent' && t('by lift & descent'),
    ],
    waySnowHTML(day.recordOf(tour.id), day.date),
  );
}

/** From a hut one climbs less than its tours do: there a word says what the metres count. */
function objectiveRow(
  { dest, name, ele, asc, tours }: ObjectiveRow,
  day: PageDay,
  isOnTheWay: boolean,
) {
  const up = climbs(tours) || climb(asc);
  return row(
    { place: dest },
    name,
    [
      ele > 0 && fmtH(ele),
      toursText(tours.length),
      up && isOnTheWay ? labelled(t('Whole tour'), up) : up,
    ],
    waySnowHTML(bestRecord(tours, day), day.date),
  );
}

const descentRow = ({ to, name, records, evidence }: DescentRow) =>
  row({ place: to }, name, [
    t('descent recorded'),
    records > 0 && recordWords(records),
    evidence !== 'recorded' && evidence && t(evidence),
  ]);

/** Empty beside a nameless place, which is called by its kind already. */
export function kindBeside({ kind, name }: Pick<PlaceReference, 'kind' | 'name'>): string {
  const label = t(kindLabel(kind || 'place'));
  return label === name ? '' : label;
}

function placeRow(place: PlaceReference): HTMLElement {
  const { id, name, hasNoPage } = place;
  const made = row({ place: id }, name, [kindBeside(place)]);
  return hasNoPage ? h('div', made.className, ...made.childNodes) : made;
}

/** Beside each row, what stands above it: the starts around a place are told by area and point. */
export interface PageRow {
  readonly row: HTMLElement;
  readonly area?: string;
  readonly point?: string;
}

function reachRows(rows: readonly ReachRow[], day: PageDay): PageRow[] {
  return rows.map((reach, i) => {
    const { area, areaId, point } = reach;
    const last = rows[i - 1];
    const isNewArea = last?.areaId !== areaId || last.area !== area;
    const isNewPoint = isNewArea || last?.point.id !== point.id;
    const here = rows.filter((other) => other.areaId === areaId && other.point.id === point.id);
    const start = [point.name, kindBeside(point)].filter(Boolean).join(' ');
    return {
      row: reachRow(reach, day),
      area: isNewArea ? area : '',
      point: isNewPoint && start ? `${start} · ${toursText(here.length)}` : '',
    };
  });
}

export function sectionRows(section: RowSection, day: PageDay): PageRow[] {
  const plain = <Row>(rows: readonly Row[], make: (row: Row) => HTMLElement): PageRow[] =>
    rows.map((each) => ({ row: make(each) }));
  switch (section.key) {
    case 'reach':
    case 'ways':
      return reachRows(section.rows, day);
    case 'onward':
    case 'starts':
      return plain(section.rows, (objective) =>
        objectiveRow(objective, day, section.key === 'onward'),
      );
    case 'descents':
      return plain(section.rows, descentRow);
    case 'from':
    case 'to':
    case 'also':
      return plain(section.rows, placeRow);
    case 'caution':
      return plain(section.rows, ({ text }) => h('p', 'warnbox', t(text)));
    default:
      return plain(section.rows, (tour) => tourRowHTML(tour, day, tour.dir && { dir: tour.dir }));
  }
}
