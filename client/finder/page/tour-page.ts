// The page of the selected tour. What the finder's table knows shows at once; the tour's own file and what a
// community tells of it fill their places when they come.
import './tour-page.css';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { createKeptFiles, type KeptFiles } from '../../core/net/kept-files.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { fmt } from '../../look/format.ts';
import { detailsFile } from '../../tour/photos/route-details.ts';
import { miniRoseSvg } from '../controls/mini-rose.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { sourcesText } from '../core/texts.ts';
import { mayPropose, type TourDayAnswer } from '../core/tour-day.ts';
import { hasTourText } from '../core/tour-kinds.ts';
import type { TourToShow } from '../panel/finder-parts.ts';
import type { ToldDanger } from '../panel/tour-dangers.ts';
import { rowTitles } from '../rows/row-titles.ts';
import { twinOf } from './conditions.ts';
import { routeDescription } from './route-description.ts';
import * as sections from './sections.ts';
import type { FinderTourPage } from './ways.ts';

export interface TourPageParts {
  /** All that the finder has loaded. */
  tours(): readonly FinderTour[];
  dayOf(tour: FinderTour): TourDayAnswer;
  /** The shown day, YYYY-MM-DD. */
  date(): string | null;
  /** How far away the tour's start is. */
  travelWords(tour: FinderTour): string;
  /** Another way up to the same goal was chosen. */
  select(key: string): void;
  backToList(): void;
  /** Whether the map took it; if not, the reader has been told why. */
  show(tour: TourToShow): Promise<boolean>;
  close(): void;
  toast(text: string): void;
  /** The tours' own pages, by their keys. */
  readonly pages: KeptFiles<FinderTourPage | null>;
  /** Along the line of an opened tour; null while that is not known, and where nobody rates it. */
  dangerOf(tour: FinderTour): ToldDanger | 'unread' | null;
  fetchJSON(url: string): Promise<unknown>;
  nowMs(): number;
  /** The page has become longer or shorter. */
  resized(): void;
}

export interface TourPageColumn {
  /** After each choice of a tour, and whenever the list or the day has changed. */
  render(tour: FinderTour | null): void;
  /** Closes the finder when the map takes the tour. */
  showOnMap(): Promise<void>;
  /** The finder has closed: nobody waits here any more for a tour to open. */
  closed(): void;
}

const SHOW = 'Show on the map';

const shown = (tour: FinderTour): TourToShow => {
  const { id, tid, r, region, graph, lon, lat, title, tlon, tlat } = tour;
  return { id, tid, r, region, graph, lon, lat, n: title, top: [tlon, tlat] };
};

export function createTourPage(host: HTMLElement, parts: TourPageParts): TourPageColumn {
  const { pages } = parts;
  /** By the tours' keys too: of those whose pages name their way up by connections alone. */
  const steps = createKeptFiles<readonly unknown[]>({
    read: async (key) => (await pages.get(key)?.steps?.()) ?? [],
    nowMs: parts.nowMs,
  });
  const descriptions = createKeptFiles({ read: parts.fetchJSON, nowMs: parts.nowMs });
  const showButton = h('button', 'btn main', t(SHOW));
  const ways = h('div', 'parts');
  const told = h('div', 'parts');
  const credit = h('span');
  let current: FinderTour | null = null;
  /** On its way to the map. Without a network that may take long, and others can be opened meanwhile. */
  let opening: FinderTour | null = null;
  /** What the page said when it was made, as far as that can change. */
  let drawn = '';

  /** By the least climb first. */
  function waysTo({ dest, r }: FinderTour): FinderTour[] {
    if (!dest) return [];
    return parts
      .tours()
      .filter((tour) => tour.dest === dest && tour.r === r)
      .sort((a, b) => (a.asc ?? 0) - (b.asc ?? 0));
  }

  function waysUp(tour: FinderTour, all: readonly FinderTour[]): HTMLElement | null {
    if (all.length < 2) return null;
    const titles = rowTitles(all, 'objective');
    const buttons = all.map((way) => {
      const isThis = way.key === tour.key;
      const about = [
        way.asc && `${number(way.asc)} m`,
        way.effort_h && fmt(way.effort_h, 1, ' h'),
        way.nsrc && sourcesText(way.nsrc),
        isThis && t('this tour'),
      ].filter(Boolean);
      const button = h(
        'button',
        'way-up',
        h('b', '', titles.get(way.key) ?? way.title),
        h('small', '', about.join(' · ')),
      );
      button.ariaCurrent = isThis ? 'true' : null;
      button.addEventListener('click', () => parts.select(way.key));
      return button;
    });
    const name = tour.dest_n || tour.title;
    return h('section', '', h('h3', '', t('Ways up to {name}', { name })), ...buttons);
  }

  function listedTwin({ r }: FinderTour, record: TourDayAnswer): FinderTour | null {
    const id = record && twinOf(record);
    const twin = id ? parts.tours().find((each) => String(each.tid) === id && each.r === r) : null;
    return twin && mayPropose(parts.dayOf(twin)) ? twin : null;
  }

  function twinLink({ key, title }: FinderTour): HTMLElement {
    const link = h('button', 'link', t('Its twin {name} is listed', { name: title }));
    link.addEventListener('click', () => parts.select(key));
    return link;
  }

  function fillWays(tour: FinderTour): void {
    const page = pages.get(tour.key) ?? null;
    const way = page?.steps ? steps.get(tour.key) : page?.up;
    ways.replaceChildren(...sections.wayUpAndDown(page, way ?? null, tour));
    credit.replaceChildren(sections.renderTourSources(tour, page));
    parts.resized();
  }

  async function readWays(tour: FinderTour): Promise<void> {
    const page = await pages.load(tour.key);
    if (tour === current) fillWays(tour);
    if (!page?.steps) return;
    await steps.load(tour.key);
    if (tour === current) fillWays(tour);
  }

  function fillDescription(tour: FinderTour, file: unknown): void {
    const about = tour.c ? routeDescription(file, tour.c) : null;
    told.replaceChildren(...(about && tour.c ? sections.description(about, tour.c) : []));
    parts.resized();
  }

  /** What is already there shows at once: the page does not jump each time that the list changes. */
  function fill(tour: FinderTour): void {
    if (tour.graph) {
      fillWays(tour);
      void readWays(tour);
    } else {
      ways.replaceChildren();
      credit.replaceChildren(sections.renderTourSources(tour, null));
    }
    const file = hasTourText(tour) ? detailsFile(tour.c) : null;
    fillDescription(tour, file && descriptions.get(file));
    if (!file) return;
    void descriptions.load(file).then((known) => {
      if (tour === current) fillDescription(tour, known);
    });
  }
  whenOnline(() => {
    if (current && host.isConnected) fill(current);
  });

  function backButton(): HTMLElement {
    const button = h('button', 'btn quiet back', h('i', 'i i-left'), t('Back to list'));
    button.addEventListener('click', parts.backToList);
    return button;
  }

  function aspects({ fun_asp: shares }: FinderTour): HTMLElement | null {
    if (!shares) return null;
    const words = t(
      'Aspects of the fun descent. A brighter petal is a bigger share of the skiing.',
    );
    return h('div', 'aspects', miniRoseSvg(shares, { size: 84 }), h('p', 'fine', words));
  }

  function setOpening(tour: FinderTour | null): void {
    opening = tour;
    paintButton();
  }

  function paintButton(): void {
    const isOpening = opening !== null && opening === current;
    showButton.disabled = isOpening;
    showButton.textContent = t(isOpening ? 'Opening…' : SHOW);
  }

  async function showOnMap(): Promise<void> {
    const tour = current;
    if (!tour || tour === opening) return;
    setOpening(tour);
    let isShown = false;
    try {
      isShown = await parts.show(shown(tour));
    } catch (error) {
      console.warn('tour finder show', error);
      if (tour === opening) parts.toast(t('could not open that tour'));
    }
    if (tour !== opening) return;
    setOpening(null);
    if (isShown) parts.close();
  }
  showButton.addEventListener('click', () => void showOnMap());

  function render(tour: FinderTour | null): void {
    const isOther = tour !== current;
    current = tour;
    paintButton();
    if (!tour) {
      drawn = '';
      const hint = t("Pick a tour to see its numbers, sources and the day's conditions.");
      host.replaceChildren(h('p', 'empty', hint));
      parts.resized();
      return;
    }
    const date = parts.date();
    const record = date ? parts.dayOf(tour) : null;
    const place = [tour.sname, parts.travelWords(tour)].filter(Boolean).join(' · ');
    const all = waysTo(tour);
    const danger = date ? parts.dangerOf(tour) : null;
    const twin = listedTwin(tour, record);
    const conditions = date && sections.conditions(date, record, danger, twin && twinLink(twin));
    const said = JSON.stringify([
      place,
      all.length,
      twin?.key,
      conditions ? conditions.outerHTML : '',
    ]);
    if (!isOther && said === drawn) return;
    drawn = said;
    host.replaceChildren(
      ...[
        backButton(),
        h('h2', '', tour.title),
        place && h('p', 'fine', place),
        sections.numbers(tour),
        aspects(tour),
        h('div', 'actions', showButton, sections.routeLinks(tour)),
        conditions,
        sections.season(tour),
        waysUp(tour, all),
        ways,
        told,
        h(
          'section',
          '',
          h('h3', '', t('Sources')),
          h(
            'p',
            'fine',
            credit,
            ' ',
            t(
              "The line on the map is the source's; Velmora adds the terrain and the day's numbers.",
            ),
          ),
        ),
      ].filter((part) => part instanceof Node),
    );
    fill(tour);
    if (isOther) host.scrollTop = 0;
  }

  return { render, showOnMap, closed: () => setOpening(null) };
}
