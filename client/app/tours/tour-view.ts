// A tour on show: the panel that tells of it at the map's foot, and the ways into the editor and back.
import type { OpenName } from '../../core/address/open-name.ts';
import { t } from '../../core/language/i18n.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourView } from '../../neighbours/tours.ts';
import { legs, pointsAlong } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { HighestLevel } from '../../tour/danger/tour-danger.ts';
import { profileStrip } from '../../tour/strip/profile-strip.ts';
import { createTourPanel } from '../../tour/view/tour-panel.ts';
import type { TourSource, TourViewRecord } from '../../tour/view/tour-record.ts';
import { tourRow } from '../../tour/view/tour-row.ts';
import type { ShellContext } from '../shell-context.ts';
import type { TourDoor } from './tour-door.ts';
import { drawWords, isOnShow, type TourViewState, tourOf } from './tour-view-state.ts';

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
  readonly about?: Pick<TourViewRecord, 'published' | 'photos' | 'hasGaps' | 'ways' | 'summary'>;
  /** Another way down was chosen. */
  way?(key: string): void;
  /** The highest danger level along it on a day, YYYY-MM-DD. */
  rated?(day: string, highest: HighestLevel): void;
}

/** Whoever opens a tour learns more of it as it is read. */
export type OpenTour = { -readonly [Member in keyof TourOnShow]: TourOnShow[Member] };

export interface OpenTourView extends TourView {
  /**
   * In place of any other. The answer tells whether it is still the one that is wanted. `reopen` brings it back as it
   * was when the editor is left without a change.
   */
  awaitTour(tour: TourOnShow, reopen: () => void): () => boolean;
  /** Why the awaited tour does not come yet. */
  tellUnread(why: string): void;
  /** The editor holds it by now. */
  showTourView(): void;
}

const onItsWay = ({ title, source }: TourOnShow, unread?: string): TourViewRecord => ({
  title,
  source,
  empty: true,
  waiting: true,
  unread,
  timeText: '',
  avyEstimated: false,
  notes: [],
});

export function createTourView(ctx: ShellContext, door: TourDoor): OpenTourView {
  const { $, S, map, mqPhone, neighbours } = ctx;
  let tv: TourViewState = { kind: 'none' };
  let reopen = () => {};
  const head = $('measureHead').querySelector<HTMLElement>('.ttl')!;
  const closeButton = $('measureHead').querySelector<HTMLElement>('.x')!;
  const panel = createTourPanel($('measureBody'), head, {
    edit: editTour,
    download: (kind) => void door.editor?.files[kind === 'gpx' ? 'exportGpx' : 'save'](),
    note(id) {
      if (door.editor?.showNote(id)) renderTourView();
    },
    way: (key) => tourOf(tv)?.way?.(key),
    variant: (letter) => door.editor?.chooseVariant(letter),
  });

  function become(next: TourViewState): void {
    tv = next;
    const isShown = isOnShow(tv);
    document.body.classList.toggle('tourview', isShown);
    $('spotTour').textContent = t(drawWords(tv));
    $('sheetMeasure').ariaLabel = t(isShown ? 'Tour' : 'Measure distance');
    closeButton.ariaLabel = t(isShown ? 'close' : 'end measuring');
  }

  /** A phone's sheet has no room for the profile. */
  function dockStrip(isWanted: boolean): void {
    const slot = $('measureProfile');
    const { el } = profileStrip();
    if (isWanted && !mqPhone.matches) {
      if (el.parentElement !== slot) slot.append(el);
    } else if (el.parentElement === slot) document.body.append(el);
  }

  function render(view: TourViewRecord): void {
    panel.renderTour(view);
    $('tourRow').replaceChildren(...tourRow(view));
  }

  /** A measurement has the panel for itself. */
  function renderTourView(): void {
    if (!isOnShow(tv) || neighbours.measure.state !== 'idle') return;
    if (tv.kind === 'awaited') render(onItsWay(tv.tour, tv.unread));
    else if (door.editor) {
      const tour = tourOf(tv);
      const summary = door.editor.summary();
      const { day, levels } = summary;
      render({ ...summary, ...tour?.about });
      if (day && levels) tour?.rated?.(day, levels.danger);
    }
    dockStrip(true);
  }

  /** A new one also takes the place of what was looked up beside the one before. */
  function openPanel(isNew = false): void {
    if (isNew || !isOpen($('sheetMeasure'))) ctx.openSheet('sheetMeasure');
    renderTourView();
  }

  function showTourView(): void {
    door.editor?.viewMode(true); // while it is edited: a note that this takes up makes it the reader's own
    become({ kind: 'shown', tour: tourOf(tv) });
    openPanel();
  }

  function isInWindow(tour: TourDocument): boolean {
    const { frame } = S;
    const heightAt = (at: LonLat) => frame && map.view.heightAt(...frame.toWorld(...at));
    const points = pointsAlong(legs(tour));
    const places = points.map(([lon, lat]) => [lon, lat, heightAt([lon, lat]) ?? 0] as const);
    return map.view.labelScreen(places).some(([, , isVisible]) => isVisible);
  }

  function leaveView(): void {
    door.editor?.viewMode(false);
    dockStrip(false);
  }

  function editTour(): boolean {
    if (tv.kind === 'none' || tv.kind === 'awaited') return false;
    if (!door.editor) return true;
    leaveView(); // while it is on show, so that the map keeps the hour of its strip
    become({ kind: 'edited', id: door.editor.doc.velmora.id });
    ctx.openSheet('sheetTour');
    void door.open();
    return true;
  }

  // What stood there last would be read until a measurement has numbers of its own.
  ctx.onSheetOpening('sheetMeasure', () => {
    if (!isOnShow(tv)) $('measureBody').replaceChildren();
  });

  return {
    get isOnShow() {
      return isOnShow(tv);
    },
    get isEdited() {
      return tv.kind === 'edited';
    },
    get name() {
      return (isOnShow(tv) && tourOf(tv)?.name) || null;
    },
    renderTourView,
    showTourView,
    editTour,

    bringBack() {
      const { editor } = door;
      if (tv.kind === 'shown' && editor && !isInWindow(editor.doc)) editor.files.fit();
    },

    tellUnread(unread) {
      if (tv.kind === 'awaited') tv = { ...tv, unread };
      renderTourView();
    },

    awaitTour(tour, showAgain) {
      reopen = showAgain;
      const { name = null, isKnown = false } = tour;
      become({ kind: isKnown ? 'shown' : 'awaited', tour });
      if (isKnown) neighbours.openNames.rename(name); // another way down is no step of its own
      neighbours.openNames.open(name, () => openPanel(!isKnown));
      return () => tourOf(tv) === tour;
    },

    editDone() {
      // Another one may have been opened there since, or a step back has led to the one before.
      const isSame = tv.kind === 'edited' && door.editor?.doc.velmora.id === tv.id;
      if (!isSame) {
        ctx.closeSheet('sheetTour');
        return;
      }
      showTourView(); // also closes the editor, beside which no tour opens
      if (door.editor?.isUntouched) reopen();
    },

    endTourView() {
      become({ kind: 'none' });
      leaveView();
      door.editor?.clearView();
      neighbours.openNames.closed();
    },
  };
}
