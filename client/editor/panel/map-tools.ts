// The palette over the map: the brushes, the tool for notes, a step back and a new beginning. On touch screens there
// is also the button with which one finger paints.
import './map-tools.css';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { BRUSHES, type Brush } from '../../route/document/types.ts';
import { followVolumeKeys } from '../hand/volume-brush.ts';
import type { EditorContext } from '../rooms.ts';
import { type Brushes, brushColour } from './brushes.ts';
import { iconButton, textButton, withId } from './panel-frame.ts';

export interface MapTools {
  render(): void;
}

export interface MapToolActs {
  undo(): void;
  clear(): void;
  /** There is nothing to clear. */
  isEmpty(): boolean;
}

function brushButton(letter: Brush, title: string, label: string): HTMLButtonElement {
  const made = textButton(letter, title, 'te-brush');
  made.ariaLabel = label;
  made.style.setProperty('--c', brushColour(letter));
  return made;
}

export function createMapTools(
  { rooms, state }: EditorContext,
  brushes: Brushes,
  acts: MapToolActs,
): MapTools {
  const buttons: Readonly<Record<Brush, HTMLButtonElement | null>> = {
    A: brushButton(
      'A',
      t('Brush A: the plan, its strokes make the route (hold A). Drag the route itself to bend it'),
      t('brush A'),
    ),
    B: brushButton(
      'B',
      t(
        'Brush B: a variant of the plan (hold B). Paint where it differs from A: an alternative descent, or an alternative ascent',
      ),
      t('brush B, a variant'),
    ),
    C: null, // tours that come as files may have it
  };
  const add = textButton('+B', t('New variant {letter}', { letter: 'B' }), 'te-brush te-add');
  add.ariaLabel = t('add variant {letter}', { letter: 'B' });
  add.style.setProperty('--c', brushColour('B'));
  const note = textButton('', '', 'te-wide te-annotate');
  note.append(h('i', 'i i-alert'), t('Note'));
  note.ariaLabel = t('annotate: draw a note on the map');
  note.title = t(
    'Annotate: draw on the map around or along something, then write a note that floats over it',
  );
  const undo = textButton(t('Undo'), 'Ctrl+Z', 'te-wide te-undo');
  const clear = textButton(t('Clear'), '', 'te-wide te-clear');
  const palette = withId(
    'teMapTools',
    h('section', 'g-act', ...Object.values(buttons), add, note, undo, clear),
  );
  palette.ariaLabel = t('drawing tools');
  palette.hidden = true;
  const finger = withId('teFab', iconButton('brush', t('paint with one finger'), 'g-ctl'));
  finger.title = t('Brush: one finger paints (two fingers still move the map)');
  finger.hidden = true;
  document.body.append(palette, finger);

  function setFinger(isOn: boolean): void {
    rooms.hand.setBrushOn(isOn);
    if (isOn) rooms.panel.setTool('paint');
    else render();
  }
  function choose(brush: Brush): void {
    rooms.panel.selectBrush(brush);
    if (state.touchSeen && !state.penSeen) setFinger(true);
  }
  for (const brush of BRUSHES) buttons[brush]?.addEventListener('click', () => choose(brush));
  add.addEventListener('click', () => choose('B'));
  note.addEventListener('click', () =>
    rooms.panel.setTool(state.tool === 'note' ? 'paint' : 'note'),
  );
  undo.addEventListener('click', acts.undo);
  clear.addEventListener('click', acts.clear);
  finger.addEventListener('click', () => setFinger(!rooms.hand.isBrushOn));
  followVolumeKeys({
    isActive: () => state.active,
    isOn: () => rooms.hand.isBrushOn,
    setOn: setFinger,
    select: (brush) => rooms.panel.selectBrush(brush),
  });

  function render(): void {
    const isShown = state.active && !state.viewing;
    palette.hidden = !isShown;
    finger.hidden = !isShown || !state.touchSeen || state.penSeen;
    for (const brush of BRUSHES) {
      const button = buttons[brush];
      if (!button) continue;
      button.hidden = !brushes.isShown(brush);
      button.ariaPressed = String(state.tool === 'paint' && state.brush === brush);
    }
    add.hidden = brushes.isShown('B');
    note.ariaPressed = String(state.tool === 'note');
    undo.disabled = !rooms.history.undoSteps;
    clear.disabled = acts.isEmpty();
    finger.ariaPressed = String(rooms.hand.isBrushOn);
    finger.style.setProperty('--teBrush', brushColour(state.brush));
  }

  return { render };
}
