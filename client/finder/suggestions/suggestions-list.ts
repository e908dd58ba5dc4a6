// The elements of the suggested tours: groups by where one sets out, and those that people have shared.
import { h } from '../../core/dom.ts';
import { joined } from '../../core/joined.ts';
import { number, t } from '../../core/language/i18n.ts';
import { kindMark } from '../../places/labels/kind-signs.ts';
import type { SharedTourNear } from '../core/shared-tours.ts';
import { toursText } from '../core/texts.ts';
import type { TourDayRecord } from '../core/tour-day.ts';
import { fewFirst } from '../list/few-first.ts';
import { groupHeading, type SuggestionGroup } from '../places/suggestion-groups.ts';
import type { ProposedTour } from './nearby.ts';

/** What a press on a row opens. */
export interface SuggestionActs {
  /**
   * Takes the slug alone, as the published tour is looked up by it; the other two hand over the
   * whole object.
   */
  readonly openPublished: (slug: string) => void;
  readonly openGroup: (group: SuggestionGroup<ProposedTour>) => void;
  readonly openTour: (tour: ProposedTour) => void;
}

/** Nobody has told where the reader is. */
const fromView = (km: number) => t('{km} km from the view', { km: number(Math.round(km)) });

/**
 * The class "sr" on a button is what the panel's click listener looks for when it marks the picked
 * row and holds the list. The default mark is made anew at each call, so rows don't share one
 * element.
 */
function row(
  cls: string,
  name: string,
  line: string,
  open: () => void,
  mark = h('i'),
): HTMLButtonElement {
  const button = h('button', `sr ${cls}`, mark, h('span', 'n', name), h('span', 'm', line));
  button.addEventListener('click', open);
  return button;
}

/**
 * Returns a list so that the caller can spread it: without shared tours there is no heading
 * either.
 */
export function sharedBlock(
  tours: readonly SharedTourNear[],
  { openPublished }: SuggestionActs,
): HTMLElement[] {
  if (!tours.length) return [];
  // The distance is compared with null, so a tour at 0 km still says how far it is, and one
  // without a place says nothing.
  const rows = fewFirst(tours, ({ name, slug, km }) =>
    row('k-tour k-pub', name, joined(t('Published tour'), km !== null && fromView(km)), () =>
      openPublished(slug),
    ),
  );
  return [h('section', 'sg-group', h('h3', 'sr-div', t('Published tours')), ...rows)];
}

/** A score praises a tour, which nobody may whose danger is unknown. */
const aboutTour = ({ len, asc, score, day }: ProposedTour, danger: string) =>
  joined(
    len > 0 && `${number(Math.round(len / 100) / 10)} km`,
    asc > 0 && t('{m} m up', { m: number(Math.round(asc)) }),
    Boolean(day.l) && score !== null && `${t('score')} ${number(Math.round(score))}`,
    danger,
  );

/**
 * The caller chooses how the danger is worded, since on a day without any check the line above the
 * list already says so.
 */
export function groupBlock(
  group: SuggestionGroup<ProposedTour>,
  { openGroup, openTour }: SuggestionActs,
  dangerOf: (day: TourDayRecord) => string,
): HTMLElement {
  const { count, shown, kind, placeId } = group;
  const { pattern, name } = groupHeading(group);
  // The count covers the whole group, not just the tours shown: 7 with 3 shown gives "+4 more".
  const hidden = count - shown.length;
  const line = joined(toursText(count), hidden > 0 && t('+{n} more', { n: number(hidden) }));
  const heading = t(pattern, { name });
  // Without a place there is nothing to open, so the heading is a plain div, which the panel's
  // click listener passes over.
  const head = placeId
    ? row(`sg-place k-${kind}`, heading, line, () => openGroup(group), kindMark(kind))
    : h('div', 'sr sg-place', h('i'), h('span', 'n', heading), h('span', 'm', line));
  const tours = shown.map((tour) =>
    row('k-tour', tour.name || t('Unnamed tour'), aboutTour(tour, dangerOf(tour.day)), () =>
      openTour(tour),
    ),
  );
  return h('section', 'sg-group', head, ...tours);
}

/** An address, and who is to be named. */
export function groupFigure(src: string, ...credit: readonly string[]): HTMLElement {
  // The address is set last, once the loading mode and the error listener are in place. If the
  // picture fails to load, the whole figure goes, so no credit is left standing without its
  // picture.
  const picture = h('img');
  picture.loading = 'lazy';
  picture.decoding = 'async';
  // An empty alternative text marks the picture as decoration; the caption still names its source.
  picture.alt = '';
  const figure = h('figure', 'sg-pic', picture, h('figcaption', '', joined(...credit)));
  picture.addEventListener('error', () => figure.remove());
  picture.src = src;
  return figure;
}
