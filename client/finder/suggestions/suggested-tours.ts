// The suggested tours: the day's best around the view, in a small panel that follows it.
import '../../places/search/search.css';
import './suggestions.css';
import { fmtDate } from '../../core/days/dates.ts';
import { button, h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { Clock } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { WikiInfo } from '../../places/card/wiki-text.ts';
import type { DayTable } from '../core/day-records.ts';
import { dangerText, levelText } from '../core/day-texts.ts';
import type { SharedTour } from '../core/shared-tours.ts';
import type { GraphRows, GraphTourRow } from '../places/graph-rows.ts';
import {
  attachValleys,
  type GroupPlace,
  type GroupPlaces,
  groupPicture,
  groupSuggestions,
  type SuggestionGroup,
  type Valley,
} from '../places/suggestion-groups.ts';
import {
  dayTold,
  followView,
  nearShared,
  nearTours,
  type ProposedTour,
  proposedTours,
  RADIUS_KM,
  type SuggestedView,
} from './nearby.ts';
import { groupBlock, groupFigure, type SuggestionActs, sharedBlock } from './suggestions-list.ts';

/** A range's network on one day. */
export interface SuggestionSource {
  readonly rows: GraphRows | null;
  readonly day: DayTable | null;
  readonly valleys: readonly Valley[];
  /** Something could not be read, though it may be there. */
  readonly isPartial: boolean;
  /** As much of the day. */
  readonly isDayPartial: boolean;
  /** The day's tours were compared with the avalanche danger. */
  readonly isChecked: boolean;
}

export interface SuggestedToursHost {
  readonly panel: HTMLElement;
  readonly clock: Pick<Clock, 'ticksMs'>;
  /** The shown day, YYYY-MM-DD, and where the map looks; null before there are any. */
  date(): string | null;
  geo(): LonLat | null;
  source(at: LonLat, date: string): Promise<SuggestionSource>;
  publishedTours(): Promise<readonly SharedTour[]>;
  loadWiki?(wd: string): Promise<WikiInfo>;

  /** Opens the tour finder. */
  more(): void;
  onClose(): void;
  openPublishedTour(slug: string): void;
  /** `tours` are all near ones of the group's valley, also those that are not suggested. */
  openPlace(
    group: SuggestionGroup<ProposedTour>,
    place: GroupPlace,
    tours: readonly GraphTourRow[],
  ): void;
  openTour(tour: ProposedTour): void;
}

export interface SuggestedToursPanel {
  setOn(on: boolean): void;
  /** The view or the day may be another. */
  tick(): void;
  /** What could not be read may be there by now. */
  retry(): void;
  /** The day may have something else to tell of the tours. */
  renew(): void;
}

const HOLD_MS = 20_000;

/** Why no tour is suggested. Where the network has none, the finder may still list some, and good ones. */
function noneText(areSomeNear: boolean, areUnread: boolean): string {
  if (areSomeNear) {
    return t('No tour within {n} km of the view can be suggested for this day.', { n: RADIUS_KM });
  }
  return t(
    areUnread ? 'The tours could not be read right now.' : 'No tours are suggested for this area.',
  );
}

const message = (text: string) => h('p', 'sr-msg', text);

export function createSuggestedTours(host: SuggestedToursHost): SuggestedToursPanel {
  const { panel, clock } = host;
  let isOn = false;
  let heldUntilMs = 0;
  let last: SuggestedView | null = null;
  let isPartial = false;
  let gen = 0;
  /** Since the newest list was begun. */
  let hasNews = false;
  /** What the list tells of the day, and above it where and for when. */
  let told = '';
  let about = message('');

  /** The list stays while the map flies to what was picked; a phone then shows that row alone. */
  panel.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest('button.sr');
    if (!row) return;
    heldUntilMs = clock.ticksMs() + HOLD_MS;
    for (const other of panel.querySelectorAll('.sr')) other.classList.toggle('on', other === row);
    panel.classList.add('picked');
  });

  const actsOf = (places: GroupPlaces, near: readonly GraphTourRow[]): SuggestionActs => ({
    openPublished: host.openPublishedTour,
    openTour: host.openTour,
    openGroup(group) {
      const place = places.get(group.placeId ?? '');
      if (!place) return;
      const tours = near.filter(({ valley }) => valley === group.placeId);
      host.openPlace(group, place, tours);
    },
  });

  function show(title: string, line: string, ...blocks: readonly HTMLElement[]): void {
    const close = button('', 'x', host.onClose);
    close.ariaLabel = t('close');
    close.append(h('i', 'i i-close'));
    const all = button(t('All tours'), 'btn sg-all', () => panel.classList.remove('picked'));
    const head = h('div', 'sg-head', h('h2', '', title), all, close);
    about = message(line);
    const list = h('div', 'sg-list', about, ...blocks);
    list.append(button(t('Find more tours…'), 'btn sg-more', host.more));
    panel.classList.remove('picked');
    panel.replaceChildren(head, list);
  }

  async function addPicture(
    block: HTMLElement,
    group: SuggestionGroup<ProposedTour>,
    places: GroupPlaces,
  ): Promise<void> {
    const picture = groupPicture(group, places);
    if (picture?.type === 'wiki') {
      const article = await host.loadWiki?.(picture.wd).catch(() => null);
      if (!article || !('thumb' in article) || !article.thumb || !block.isConnected) return;
      block.prepend(groupFigure(article.thumb, t('Picture: Wikipedia'), article.title));
    } else if (picture) {
      const { src = '', url = src, author, source = '' } = picture.photo;
      block.prepend(groupFigure(url, `${t('Photo')}: ${author || source}`));
    }
  }

  async function render(asked: SuggestedView, isRenewal = false): Promise<void> {
    const { date, at } = asked;
    const own = ++gen;
    hasNews = false;
    panel.ariaBusy = 'true';
    const [source, shared] = await Promise.all([
      host.source(at, date).catch((error: unknown) => {
        console.warn('the suggested tours', error);
        return null;
      }),
      host.publishedTours().catch(() => []),
    ]);
    if (own !== gen) return;
    panel.ariaBusy = null;
    if (hasNews) void render(asked, true);
    const { rows, day = null, valleys = [], isDayPartial = true, isChecked = false } = source ?? {};
    const areToursPartial = source?.isPartial ?? true;
    isPartial = areToursPartial || isDayPartial;
    const { tours: near, places } = attachValleys(
      nearTours(rows?.tourRows ?? [], at),
      rows?.places ?? new Map(),
      valleys,
    );
    const proposed = proposedTours(near, day);
    const groups = groupSuggestions(proposed, places);
    const isUnchecked = day !== null && !isDayPartial && !isChecked;
    const line = [
      fmtDate(date),
      t('within {n} km of the view', { n: RADIUS_KM }),
      ...(isDayPartial ? [t('not all conditions of this day could be read')] : []),
      ...(day || isDayPartial ? [] : [t('no tour ranking for this day')]),
      ...(isUnchecked ? [t('no avalanche check for this day')] : []),
      ...(groups.length ? [t('Tours are grouped by the place they start from')] : []),
    ].join(' · ');
    const before = told;
    const none = noneText(near.length > 0, areToursPartial);
    told = proposed.length ? `${isUnchecked} ${dayTold(proposed)}` : none;
    if (isRenewal && told === before) {
      about.textContent = line;
      return;
    }
    const acts = actsOf(places, near);
    // Of a whole day without a check, the line above the list says so.
    const dangerOf = isUnchecked ? levelText : dangerText;
    const blocks = groups.map((group) => groupBlock(group, acts, dangerOf));
    const isPraised = proposed.length > 0 && proposed.every(({ day: { l } }) => l);
    show(
      t(isPraised ? 'Conditions look best on' : 'Suggested tours'),
      line,
      ...(blocks.length ? blocks : [message(none)]),
      // Nobody has compared them with the day.
      ...sharedBlock(nearShared(shared, at), acts),
    );
    for (const [i, group] of groups.entries()) void addPicture(blocks[i], group, places);
  }

  function tick(): void {
    const [date, at] = [host.date(), host.geo()];
    if (!isOn || !date || !at) return;
    const { view, isNew } = followView(last, { date, at }, clock.ticksMs() < heldUntilMs);
    last = view;
    if (isNew) void render(view);
  }

  return {
    tick,

    setOn(on) {
      if (on === isOn) return;
      isOn = on;
      panel.hidden = !on;
      if (on) {
        show(t('Suggested tours'), t('Loading the tour ranking...')); // also while there is no day yet
        tick();
        return;
      }
      gen++;
      last = null;
      panel.replaceChildren();
    },

    retry() {
      if (isOn && isPartial && last) void render(last);
    },

    renew() {
      hasNews = true;
      if (isOn && last && !panel.ariaBusy) void render(last, true);
    },
  };
}
