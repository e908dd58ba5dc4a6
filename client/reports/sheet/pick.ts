// The first screens: the person puts the cross on the spot, and sees what the report will be compared with.
import { fmtDate } from '../../core/days/dates.ts';
import { button, h } from '../../core/dom.ts';
import { number } from '../../core/language/i18n.ts';
import { cm, signedCm } from '../../core/language/units.ts';
import { createChooser, facingText } from '../avalanche/chooser.ts';
import { pointText } from '../point.ts';
import { NAME_MAX } from '../record/words.ts';
import { createSnowForm } from '../snow/snow-form.ts';
import { hint, line, note } from './pieces.ts';
import { testChip } from './test-chip.ts';
import type { Desk, Ground, View } from './view.ts';

/**
 * Both screens are made once a visit and lead to each other. `pick` names `card` before it is
 * declared, which works because its button reads `card` only at a press, after this function has
 * returned.
 */
export function createPick(desk: Desk): View {
  const coords = h('p', 'rp-coords');
  const write = () => {
    const text = pointText(desk.point());
    // It runs from `onFrame` too, so the text is written only when it differs. The same `coords`
    // element goes into each painted page, which lets it change without a repaint.
    if (coords.textContent !== text) coords.textContent = text;
  };
  // There is no `groundRead` here: ground read anew under the cross repaints nothing on this
  // screen, and only the coordinates follow the map.
  const pick: View = {
    build() {
      write();
      const select = button('Select spot', 'btn main', () => {
        // The sheet's class changes before `show`, since painting measures the page at once to fit
        // its scale.
        desk.setBig(true);
        desk.show(card);
      });
      return {
        title: 'Select the spot',
        page: [
          coords,
          note(
            'The model predicts a 30 m square. Put the cross exactly where you measured: the precise spot inside the square is saved too.',
          ),
        ],
        foot: [select],
      };
    },
    onFrame: write,
  };
  const card = createCard(desk, () => {
    desk.setBig(false);
    desk.show(pick);
  });
  return pick;
}

/** What the number will be compared with, where that is not today's fine forecast. */
function notice({ day, model }: Ground, showToday: () => void): HTMLElement | null {
  // One notice at most, and the day goes first: with another day shown and a 120 m model, only the
  // day is told.
  if (!day.shownIsToday) {
    const shown = day.shown ? fmtDate(day.shown) : 'another day';
    return h(
      'p',
      'warnbox',
      `You're not reporting for today: the map is on ${shown}. `,
      button('Show today', 'link', showToday),
    );
  }
  // With today published and any `res` but 120 m this is `false`, and no box is made.
  const text = !day.todayPublished
    ? 'No forecast for today yet: your report is saved without a model number to compare.'
    : model.res === '120 m' &&
      'Here the forecast is the 120 m field, so the starting number is coarse.';
  return text ? h('p', 'warnbox', text) : null;
}

function modelBlock({ model, day }: Ground): HTMLElement {
  // Stands in where the model has no `res`; blank when today is not published, as nothing is on
  // its way.
  const coming = day.todayPublished ? 'loading the model' : '';
  const side = h('small', '', model.res ? `${model.res} student` : coming);
  // Null leaves the line out, while a change of 0 is still told.
  if (model.changeCm !== null) {
    side.append(h('br'), `${signedCm(model.changeCm)} since last night`);
  }
  const label = `Model depth · ${day.shown ? fmtDate(day.shown) : '–'}`;
  return h(
    'div',
    'rp-model',
    h('div', '', h('small', '', label), h('b', '', cm(model.depthCm))),
    side,
  );
}

function nameField(desk: Desk): HTMLElement {
  const field = h('input', 'field');
  Object.assign(field, {
    type: 'text',
    maxLength: NAME_MAX,
    placeholder: 'Your name (optional)',
    ariaLabel: 'your name, optional',
    autocomplete: 'name',
    value: desk.observerName,
  });
  // Each keystroke goes through the desk's setter, which cuts the name to NAME_MAX and stores it.
  // A card built again then starts from the latest text.
  field.addEventListener('input', () => {
    desk.observerName = field.value;
  });
  return field;
}

function createCard(desk: Desk, repick: () => void): View {
  // The way back from both forms. It shows this same card, and `build` reads the desk's ground and
  // point afresh.
  const here = () => desk.show(card);
  const card: View = {
    build() {
      const { dem } = desk.ground;
      const { source, acc_m } = desk.point();
      const told = notice(desk.ground, desk.showToday);
      return {
        title: 'At your spot',
        aside: source === 'gps' ? `GPS ±${Math.round(acc_m ?? 0)} m` : 'Picked on the map',
        back: { label: 'Move the spot', go: repick },
        page: [
          ...(told ? [told] : []),
          modelBlock(desk.ground),
          line('Elevation', dem ? `${number(dem.elev_m)} m` : '–'),
          line('Slope under you (DEM)', dem ? facingText(dem) : '–'),
          hint('Not this square? Drag the map under the cross.'),
          nameField(desk),
          testChip(desk),
        ],
        foot: [
          button('Snow depth', 'btn main', () => desk.show(createSnowForm(desk, here))),
          button('Avalanche', 'btn', () => desk.show(createChooser(desk, here))),
        ],
      };
    },
    // True asks for a repaint, since the notice, the model block and the terrain lines all come
    // from `desk.ground`. The desk's delayed read waits while the name is being typed, so that
    // repaint does not take the field away.
    groundRead: () => true,
  };
  return card;
}
