// A tour on show: the panel that tells of it at the map's foot, and the ways into the editor and back.
import type { OpenName } from '../../core/address/open-name.ts';
import { t } from '../../core/language/i18n.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { TourView } from '../../map/ports/tours.ts';
import { profileStrip } from '../../tour/strip/profile-strip.ts';
import { createTourPanel } from '../../tour/view/tour-panel.ts';
import type { TourSource, TourViewRecord } from '../../tour/view/tour-record.ts';
import type { ShellContext } from '../shell-context.ts';
import type { TourDoor } from './tour-door.ts';

/** A tour as whoever shows it knows it. The panel asks anew at each `renderTourView`. */
export interface TourOnShow {
  /** While the tour itself is still on its way. */
  readonly title: string;
  /** How the address names it, if it can. */
  readonly name?: OpenName;
  readonly source?: TourSource | null;
  /** It is on show already, and only takes another way. */
  readonly isKnown?: boolean;
  /** What is told of a published tour beside its route. */
  readonly about?: Pick<
    TourViewRecord,
    'published' | 'photos' | 'hazards' | 'areHazardsUnread' | 'hasGaps' | 'ways' | 'summary'
  >;
  /** Another way down was chosen. */
  way?(key: string): void;
  /** The highest danger level along it on a day, YYYY-MM-DD. */
  rated?(day: string, level: number): void;
  /** No longer on show, or edited from now on. */
  ended?(): void;
}

/** Whoever opens a tour learns more of it as it is read. */
export type OpenTour = { -readonly [Member in keyof TourOnShow]: TourOnShow[Member] };

export interface OpenTourView extends TourView {
  /** In place of any other. The answer tells whether it is still the one that is wanted. */
  awaitTour(tour: TourOnShow): () => boolean;
  /** Why the awaited tour does not come yet. */
  tellUnread(why: string): void;
  /** The editor holds it by now. */
  showTourView(): void;
}

const onItsWay = ({ title, source }: TourOnShow, unread?: string): TourViewRecord => ({
  ...{ title, source, empty: true, waiting: true, unread },
  ...{ timeText: '', avyEstimated: false, notes: [] },
});

export function createTourView(ctx: ShellContext, door: TourDoor): OpenTourView {
  const { $, mqPhone, neighbours } = ctx;
  const tv = { on: false, link: false, switching: false };
  let shown: TourOnShow | null = null;
  let isAwaited = false;
  let unread: string | undefined;
  /** Id of the tour that went from its panel into the editor. */
  let edited = '';
  const head = $('measureHead').querySelector<HTMLElement>('.ttl')!;
  const closeButton = $('measureHead').querySelector<HTMLElement>('.x')!;
  const panel = createTourPanel($('measureBody'), head, {
    edit: editTour,
    download: (kind) => void door.editor?.files[kind === 'gpx' ? 'exportGpx' : 'save'](),
    note(id) {
      if (door.editor?.showNote(id)) renderTourView();
    },
    way: (key) => shown?.way?.(key),
  });

  function set(next: Partial<typeof tv>): void {
    Object.assign(tv, next);
    document.body.classList.toggle('tourview', tv.on);
    const edit = shown?.source ? 'Edit a copy' : 'Edit this tour';
    $('spotTour').textContent = t(tv.link ? edit : 'Draw a tour');
    $('sheetMeasure').ariaLabel = t(tv.on ? 'Tour' : 'Measure distance');
    closeButton.ariaLabel = t(tv.on ? 'close' : 'end measuring');
  }

  /** A phone's sheet has no room for the profile. */
  function dockStrip(isWanted: boolean): void {
    const slot = $('measureProfile');
    const { el } = profileStrip();
    if (isWanted && !mqPhone.matches) {
      if (el.parentElement !== slot) slot.append(el);
    } else if (el.parentElement === slot) document.body.append(el);
  }

  /** A measurement has the panel for itself. */
  function renderTourView(): void {
    if (!tv.on || neighbours.measure.state !== 'idle') return;
    if (shown && isAwaited) panel.renderTour(onItsWay(shown, unread));
    else if (door.editor) {
      const summary = door.editor.summary();
      panel.renderTour({ ...summary, ...shown?.about });
      const { day, levels } = summary;
      if (day && levels) shown?.rated?.(day, levels.danger.level);
    }
    dockStrip(true);
  }

  function openPanel(): void {
    set({ on: true, link: true });
    if (!isOpen($('sheetMeasure'))) ctx.openSheet('sheetMeasure');
    renderTourView();
  }

  function showTourView(): void {
    isAwaited = false;
    door.editor?.viewMode(true);
    openPanel();
  }

  function leaveTour(): void {
    const left = shown;
    shown = null;
    isAwaited = false;
    left?.ended?.();
  }

  function endView(): void {
    leaveTour();
    set({ on: false });
    door.editor?.viewMode(false);
    dockStrip(false);
  }

  /** The panels change places, and neither's closing is the tour's end. */
  function swap(run: () => void): void {
    tv.switching = true;
    try {
      run();
    } finally {
      tv.switching = false;
    }
  }

  function editTour(): void {
    if (!door.editor || isAwaited) return;
    // The copy of a mapped tour is the reader's own.
    if (shown?.source) neighbours.openNames.rename(null);
    edited = door.editor.doc.velmora.id;
    swap(() => {
      endView();
      ctx.openSheet('sheetTour');
    });
    void door.open();
  }

  // What stood there last would be read until a measurement has numbers of its own.
  ctx.onSheetOpening('sheetMeasure', () => {
    if (!tv.on) $('measureBody').replaceChildren();
  });

  return {
    tv,
    renderTourView,
    showTourView,
    editTour,

    tellUnread(why) {
      unread = why;
      renderTourView();
    },

    awaitTour(tour) {
      leaveTour();
      shown = tour;
      unread = undefined;
      isAwaited = !tour.isKnown || !tv.on;
      const { name = null } = tour;
      if (!isAwaited) neighbours.openNames.rename(name); // another way down is no step of its own
      neighbours.openNames.open(name, openPanel);
      return () => shown === tour && !door.active;
    },

    editDone() {
      // Another one may have been opened there since, or a step back has led to the one before.
      if (door.editor?.doc.velmora.id === edited) swap(showTourView);
      else ctx.closeSheet('sheetTour');
    },

    endTourView() {
      if (!tv.on && !tv.link) return;
      endView();
      door.editor?.clearView();
      set({ link: false });
      neighbours.openNames.closed();
    },
  };
}
