// Keeps the list of legs in the panel, and does what is pressed in it.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { Brush, TourLeg } from '../../route/document/types.ts';
import { legNoteMatches, type NoteDrawing } from '../../route/profile/notes-along.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { EditorContext } from '../rooms.ts';
import { brushColour } from './brushes.ts';
import { legList } from './leg-list.ts';
import type { LiftLines } from './lift-lines.ts';
import { OWNER } from './tour-strip.ts';

/**
 * The field that must not be drawn over: while it has the focus inside the list, drawing waits.
 */
const REASON = '.pg-fork-cond';
const PRESS_MS = 300;

export interface RouteListParts {
  readonly list: HTMLElement;
  readonly lifts: LiftLines;
  readonly colourOf: (leg: TourLeg) => string;
  setCondition(vid: string, text: string): void;
}

export type DrawList = (
  way: readonly TourLeg[],
  notes: readonly NoteDrawing[],
  sample: (leg: TourLeg) => SampledRoute,
) => void;

/**
 * All listeners sit on the list itself and read the pressed element's data attributes, so rows can
 * be replaced without wiring them again. The returned function draws, and also sets the legs that
 * the listeners look up.
 */
export function createRouteList(
  ctx: EditorContext,
  { list, lifts, colourOf, setCondition }: RouteListParts,
): DrawList {
  const { host, rooms, state } = ctx;
  let shown: readonly TourLeg[] = [];
  let hovered: TourLeg | undefined;
  /** Something was not drawn, since somebody wrote in the list. */
  let isOwed = false;

  // The leg of the row under the event, looked up by id in the legs of the latest call. A row that
  // has stayed while its leg went gives undefined.
  const legIn = ({ target }: Event): TourLeg | undefined => {
    const row = target instanceof Element && target.closest<HTMLElement>('[data-leg]');
    return row ? shown.find(({ id }) => id === row.dataset.leg) : undefined;
  };

  // Shows a leg on the profile by its place in the shown way, and on the map by its middle point:
  // of five points the third, of four also the third. Undefined takes both marks away.
  function mark(leg: TourLeg | undefined): void {
    const line = leg?.geometry.coordinates;
    host.strip.highlight(OWNER, leg ? shown.indexOf(leg) : null);
    host.cursor(line ? line[Math.floor(line.length / 2)] : null);
  }
  // Moving about within one row fires many events; only a change of leg goes on to the strip and
  // the map.
  function point(leg: TourLeg | undefined): void {
    if (leg === hovered) return;
    hovered = leg;
    mark(leg);
  }

  list.addEventListener('click', (event) => {
    const button = event.target instanceof Element && event.target.closest('button');
    if (!button) return;
    // The first attribute that is set decides, so a button that carries a leg besides a note opens
    // the note and leaves the selection alone.
    const { note, brush, beside, leg } = button.dataset;
    if (note) rooms.notes.show(note);
    else if (brush) rooms.panel.selectBrush(brush as Brush);
    else if (beside) lifts.skinBeside(beside);
    else if (leg) {
      // A second press on the selected leg deselects it. The mark is then looked up from the new
      // selection, so it goes as well.
      state.sel = state.sel === leg ? null : leg;
      ctx.changed();
      mark(shown.find(({ id }) => id === state.sel));
    }
  });
  list.addEventListener('pointerover', (event) => {
    if (event.pointerType === 'mouse') point(legIn(event));
  });
  list.addEventListener('pointerleave', () => point(undefined));
  list.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement) setCondition(target.dataset.var ?? '', target.value);
  });
  // Leaving the field fires focusout, which brings the owed drawing.
  list.addEventListener('keydown', ({ key, target }) => {
    if (key === 'Enter' && target instanceof HTMLInputElement) target.blur();
  });
  list.addEventListener('focusout', () => {
    // A press that has ended the writing finds its button still there.
    if (isOwed) host.runtime.after(PRESS_MS, rooms.panel.render);
  });

  function emptyWords(): string[] {
    if (state.vid !== 'main') return [t('This variant has no route yet.')];
    let first = 'Nothing drawn yet. Hold Space and paint from where you park.';
    if (state.start) first = 'Start set. Keep going.';
    else if (state.penSeen) first = 'Nothing drawn yet. Draw with the pen from where you park.';
    else if (state.touchSeen) {
      first = 'Nothing drawn yet. Long-press the map where you park, and paint.';
    }
    return [t(first), t('The profile of your route appears as you draw it.')];
  }

  return (way, notes, sample) => {
    // Set before the early return below, so that hovering and pressing go by the new way even
    // while the old rows stay.
    shown = way;
    const { activeElement } = document;
    const isWriting = activeElement?.matches(REASON) && list.contains(activeElement);
    isOwed = isWriting === true;
    if (isOwed) return;
    const rows = way.length
      ? legList({
          doc: state.doc,
          vid: state.vid,
          sel: state.sel,
          way,
          colourOf,
          brushColour,
          notes: legNoteMatches(way, notes),
          sample,
          resortLine: lifts.lineOf,
        })
      : emptyWords().map((words) => h('p', 'pg-none', words));
    // What reads the same stays, so that no button goes from under the pointer or the keyboard's focus.
    const isSame =
      rows.length === list.children.length &&
      rows.every((row, i) => row.isEqualNode(list.children[i]));
    // The listeners need nothing from the new rows, so these can be dropped.
    if (isSame) return;
    // Replacing the rows drops the focus. The leg's id is kept to find its new row, and the focus
    // returns there without scrolling; if that leg is gone, nothing is focused.
    const focused = list.contains(activeElement) && (activeElement as HTMLElement).dataset.leg;
    list.replaceChildren(...rows);
    if (!focused) return;
    const row = [...list.querySelectorAll<HTMLElement>('[data-leg]')].find(
      ({ dataset }) => dataset.leg === focused,
    );
    row?.focus({ preventScroll: true });
  };
}
