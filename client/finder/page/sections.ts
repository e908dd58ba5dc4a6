// The pieces of a tour's page. Whatever its sources say stands there as text.
import { fmtDate } from '../../core/days/dates.ts';
import { isDay } from '../../core/days/vienna-clock.ts';
import { h, outsideLink } from '../../core/dom.ts';
import { labelled, sense, t } from '../../core/language/i18n.ts';
import { readServices } from '../../core/services.ts';
import { dangerRows } from '../../tour/danger/danger-rows.ts';
import { pageCredit } from '../../tour/pages/page-credit.ts';
import { type PhotoRecord, photoPage, photoUrls } from '../../tour/photos/photo.ts';
import type { FinderTour, TourId } from '../core/finder-tour.ts';
import { sourceNames } from '../core/texts.ts';
import type { TourDayAnswer } from '../core/tour-day.ts';
import type { ToldDanger } from '../panel/tour-dangers.ts';
import { conditionsOf } from './conditions.ts';
import { numbersOf } from './numbers.ts';
import type { RouteDescription } from './route-description.ts';
import { type FinderTourPage, otherDescents, type WayDownView, waysDownOf, wayUp } from './ways.ts';

/** Of a month, January first. */
const BEST_MONTH = 15;

type Children = Parameters<typeof h>[2][];

const section = (title: string, ...children: Children) =>
  h('section', '', h('h3', '', title), ...children);

/** A grade may be a whole sentence, which is not set as large as a number. */
const WORDS = /^\D{9,}$/;

const note = (...children: Children) => h('p', 'fine', ...children);

export function numbers(tour: FinderTour): HTMLElement {
  const cells = numbersOf(tour).map(([name, value]) =>
    h('div', '', h('small', '', name), h('b', WORDS.test(value) ? 'words' : '', value)),
  );
  return h('div', 'nums', ...cells);
}

/** Pages of the sites that describe the tour. */
export function routeLinks({ c, av }: FinderTour): HTMLElement | null {
  const { camptocamp, alpenvereinaktiv } = readServices().photos ?? {};
  const links = [
    c && camptocamp && outsideLink(routeAddress(camptocamp.site, c), 'Camptocamp'),
    av &&
      alpenvereinaktiv &&
      outsideLink(
        `${alpenvereinaktiv.site}/de/tour/${encodeURIComponent(String(av))}/`,
        'alpenvereinaktiv',
      ),
  ].filter((link) => link instanceof HTMLElement);
  return links.length
    ? h('span', '', ...links.flatMap((link, i) => (i ? [' · ', link] : [link])))
    : null;
}

const routeAddress = (site: string, route: TourId) =>
  `${site}/routes/${encodeURIComponent(String(route))}`;

export function season({ season12, season_guess: isGuess }: FinderTour): HTMLElement | null {
  if (season12?.length !== 12) return null;
  const bars = season12.map((value, month) => {
    const bar = h('i');
    bar.style.height = `${Math.max(2, (100 * value) / BEST_MONTH)}%`;
    const column = h('span', '', bar, h('small', '', String(month + 1)));
    column.title = `${month + 1}: ${value}/${BEST_MONTH}`;
    return column;
  });
  const strip = h('div', 'season', ...bars);
  strip.title = t('In season by month');
  strip.role = 'img';
  strip.ariaLabel = `${strip.title}: ${bars.map(({ title }) => title).join(', ')}`;
  const source = isGuess
    ? `${t('In season by month. This is a guess from averages.')} *`
    : t('In season by month, from the sources.');
  return h('div', '', strip, note(source));
}

const scoreOf = (score: string) =>
  h(
    'span',
    'score',
    h('b', '', score),
    ' ',
    h('small', '', sense('score (after its number)')),
    ' ',
  );

const UNREAD = 'The avalanche danger along the line could not be read yet.';

/** Null for a day that says nothing of the tour. */
export function conditions(
  day: string,
  record: TourDayAnswer,
  known: ToldDanger | 'unread' | null,
  /** Leads to the listed tour that stands for this one. */
  twin: HTMLElement | null,
): HTMLElement | null {
  const danger = known === 'unread' ? null : known;
  const view = record ? conditionsOf(record, day, danger) : null;
  if (!view && !known) return null;
  const { score, refusal, snow, levels = danger, avalanche, basis } = view ?? {};
  return section(
    t('Conditions on {d}', { d: fmtDate(day) }),
    refusal && h('p', 'bad', refusal),
    twin && h('p', '', twin),
    (score || snow) && h('p', 'day', score && scoreOf(score), snow && h('span', '', snow)),
    (levels || avalanche || known) && h('h4', '', t('Avalanche danger')),
    // The ranking's level stands in for what could not be read, and the line may lead into a higher one.
    ...(levels ? dangerRows(levels, known === 'unread') : []),
    danger?.about && note(danger.about),
    known === 'unread' && h('p', 'warn', t(UNREAD)),
    avalanche?.text && h('p', avalanche.cls, avalanche.text),
    basis && note(basis),
  );
}

const wayRows = (ways: readonly WayDownView[]) =>
  ways.map(({ title, about }) => h('p', 'way', h('b', '', title), h('small', '', about)));

/** `steps` are null while nobody knows them. */
function wayUpSection(steps: readonly unknown[] | null): HTMLElement {
  if (!steps) return section(t('Way up'), note(t('The steps of the way up are not loaded yet.')));
  const way = wayUp(steps);
  if (!way.steps.length) {
    return section(t('Way up'), note(t('No steps are listed for the way up.')));
  }
  const chain = way.steps.map(({ from, about, isLift }) =>
    h('li', isLift ? 'lift' : '', h('b', '', from), about && h('small', '', about)),
  );
  return section(t('Way up'), h('ol', 'steps', ...chain, h('li', '', h('b', '', way.end))));
}

/** Null for a page that is not there. */
export function wayUpAndDown(
  page: FinderTourPage | null,
  steps: readonly unknown[] | null,
  { dest_n: goal }: FinderTour,
): HTMLElement[] {
  if (!page) {
    const waiting = t('The steps of this tour and its descents are not loaded yet.');
    return [section(t('Way up and way down'), note(waiting))];
  }
  const down = waysDownOf(page);
  const others = otherDescents(page);
  const from = goal || t('this objective');
  return [
    wayUpSection(steps),
    section(
      t('Way down'),
      ...(down.length ? wayRows(down) : [note(t('No descent is recorded for this tour.'))]),
      page.descent_assumed &&
        note(
          t(
            others.length
              ? 'The map shows the first of the descents that other tours recorded.'
              : 'The skiing numbers above and the map use the way up, reversed.',
          ),
        ),
      others.length > 0 && h('h4', '', t('Other descents recorded from {name}', { name: from })),
      ...wayRows(others),
    ),
  ];
}

function photoLink(photo: PhotoRecord): HTMLElement | null {
  const [address] = photoUrls(photo);
  if (!address) return null;
  const picture = h('img');
  picture.loading = 'lazy';
  picture.decoding = 'async';
  picture.alt = photo.file ? '' : photo.title || t('photo of the route');
  picture.src = address;
  const page = photoPage(photo);
  const link = page ? outsideLink(page, '') : h('span');
  link.append(picture);
  const about = [photo.title, photo.author].filter(Boolean).join(' · ');
  link.title = `${about}${about && ' · '}CC BY-SA 3.0`;
  if (photo.file) link.ariaLabel = t('photo of the route');
  picture.addEventListener('error', () => {
    link.hidden = true;
  });
  return link;
}

/** Of any year, and outside data. */
const reportDay = (date: string): string =>
  isDay(date) ? fmtDate(date, { day: 'numeric', month: 'short', year: 'numeric' }) : date;

function reportCount(description: RouteDescription, route: TourId): HTMLElement | null {
  const { reportCount: n, lastReport, conditions: state } = description;
  const site = readServices().photos?.camptocamp?.site;
  if (!n) return null;
  const count =
    n === 1 ? t('1 trip report on Camptocamp') : t('{n} trip reports on Camptocamp', { n });
  const latest = lastReport && `, ${t('the latest from {d}', { d: reportDay(lastReport) })}`;
  const link =
    site &&
    outsideLink(`${site}/outings?r=${encodeURIComponent(String(route))}`, t('Read them there'));
  return h('p', '', count, latest, latest && state && ` (${t(state)})`, '. ', link, link && '.');
}

export function description(about: RouteDescription, route: TourId): HTMLElement[] {
  const { grade, paragraphs, remarks, photos, reports } = about;
  const site = readServices().photos?.camptocamp?.site;
  const pictures = photos.flatMap((photo) => photoLink(photo) ?? []);
  const credit = site ? outsideLink(routeAddress(site, route), 'Camptocamp') : 'Camptocamp';
  const recent = reports.map(({ date, quality, comment }) =>
    h(
      'p',
      '',
      h('b', '', reportDay(date)),
      quality && ` · ${t(quality)}`,
      comment && ` — ${comment}`,
    ),
  );
  return [
    section(
      t('Description'),
      grade && h('p', '', labelled(t('Camptocamp grade'), grade)),
      ...paragraphs.map((text) => h('p', 'told', text)),
      remarks && h('p', 'told fine', remarks),
      pictures.length > 0 && h('div', 'photos', ...pictures),
      reportCount(about, route),
      note(labelled(t('Text and photos')), credit, ', CC BY-SA 3.0.'),
    ),
    ...(recent.length ? [section(t('Recent outings'), ...recent)] : []),
  ];
}

/** Who told of the tour: each record of its page, or else the sources that the table names. */
export function renderTourSources(tour: FinderTour, page: FinderTourPage | null): Node {
  const credit = page?.records?.length ? pageCredit(page) : new DocumentFragment();
  if (!credit.childNodes.length) credit.append(sourceNames(tour.s).join(' · '));
  credit.append('.');
  return credit;
}
