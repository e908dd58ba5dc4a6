// The page "How to use the map": mouse, touch and what works offline in words, the keys from the table of shortcuts.
import { language, t } from '../../core/language/i18n.ts';
import { escHtml } from '../../core/markup.ts';
import { GROUPS, HOTKEYS, type Hotkey } from './hotkeys.ts';
import { labelsOf } from './key-labels.ts';

const LEAD =
  'Most keys are on the left half, so your right hand can stay on the mouse. Hover over any button to see its key.';

/**
 * These sentences are handed to t as they stand, so a changed word changes the text that t is
 * asked for.
 */
const MOUSE_LINES = [
  'Drag with the left mouse button to pan the map. The ground under the pointer stays under it.',
  'Drag with the right mouse button to orbit: turn and tilt the view around the point under the pointer. Holding Shift or Ctrl while you drag with the left button does the same.',
  'Roll the wheel to zoom towards the pointer.',
  'On a Mac trackpad, pinch to zoom and twist two fingers to turn the view.',
];
const TOUCH_LINES = [
  'On a phone, one finger pans the map. Two fingers pinch to zoom and twist to turn the view. Drag both fingers up or down to tilt it.',
  'On a phone, double-tap and then drag up or down to zoom in or out.',
];
const SPOT_LINE =
  'Right-click the terrain, or tap it on a phone, to open the spot card with the numbers for that spot.';
const MEASURE_LINE =
  'Right-click the terrain, or tap it on a phone, to open the spot card. It has the numbers for that spot and two buttons: Open Morvane opens the details panel, Measure from here opens the measure panel (distance, height difference and slope to the point you click next, or to the crosshair on a phone).';

const WITHOUT_SIGNAL = [
  'The page opens without a signal, too, and shows what this device has loaded lately: the map, snow, danger levels and tours.',
  'So before you set out, open your tour here and choose its day.',
];

/**
 * Either kind of device gets the same three blocks, with the one for the device at hand in front.
 * The line about measuring replaces the plain spot line only when the page can measure and the
 * device is no touch screen.
 */
function pointerLines(canMeasure: boolean, isTouch: boolean): string[] {
  const both = [
    'Double-click, or double-tap on a phone, to zoom in on that spot.',
    'Left-click a station diamond to see its details.',
    canMeasure && !isTouch ? MEASURE_LINE : SPOT_LINE,
  ];
  return isTouch
    ? [...TOUCH_LINES, ...both, ...MOUSE_LINES]
    : [...MOUSE_LINES, ...both, ...TOUCH_LINES];
}

/**
 * Joins keys into a list with "or" before the last: W, X and Y read "W, X or Y", one key stands
 * alone, and no keys give an empty string.
 */
function keysHTML(keys: readonly string[]): string {
  const shown = keys.map((key) => `<kbd>${escHtml(key)}</kbd>`);
  // pop shortens the list, so the length tested next is that of the keys before the last.
  const last = shown.pop() ?? '';
  return shown.length ? `${shown.join(', ')} ${escHtml(t('or'))} ${last}` : last;
}

function lineHTML(row: Hotkey): string {
  const keys = keysHTML(row.helpKeys ?? labelsOf(row.keys));
  if (language === 'en') {
    const sentence = row.sentence ?? `Press {keys} to ${row.desc}.`;
    // The sentence is escaped while {keys} is still plain text, and the markup goes in afterwards.
    // The replacement is a function because replace would read dollar signs in a string as
    // patterns.
    return escHtml(sentence).replace('{keys}', () => keys);
  }
  // Having helpKeys picks the wording for 1 to 5 days, as only the first Zuvere row has them.
  // Another row with helpKeys would need a wording of its own here.
  const action = row.helpKeys ? t('Zuvere from the last {n} days', { n: '1–5' }) : t(row.name);
  // The keys are markup, and take their place after all else has been escaped.
  return escHtml(t('{keys} · {action}', { keys: '{keys}', action })).replace('{keys}', () => keys);
}

/**
 * Escapes the title but takes the lines as markup, so callers must escape those first.
 */
const section = (title: string, lines: readonly string[]) =>
  `<h3>${escHtml(title)}</h3><ul>${lines.map((line) => `<li>${line}</li>`).join('')}</ul>`;

/** On touch screens the fingers come first, and there are no keys. */
export function helpHTML(rows: readonly Hotkey[] = HOTKEYS, isTouch = false): string {
  // The rows passed in decide what the page tells: without a measure row, the text about the spot
  // card leaves out its measure button.
  const canMeasure = rows.some(({ id }) => id === 'measure');
  const lines = pointerLines(canMeasure, isTouch).map((line) => escHtml(t(line)));
  const pointer = section(t('Mouse, trackpad and touch'), lines);
  const away = section(
    t('Without a signal'),
    WITHOUT_SIGNAL.map((line) => escHtml(t(line))),
  );
  // The lead speaks of keys and mouse, so it is left out here along with the keyboard groups.
  if (isTouch) return away + pointer;
  const groups = GROUPS.map((group) => {
    // Rows with help set to false are skipped, such as Zuvere for 2 to 5 days, which the line of
    // the first day covers. A group left empty gets no heading.
    const ofGroup = rows.filter((row) => row.group === group && row.help !== false);
    if (!ofGroup.length) return '';
    return section(t('Keyboard · {group}', { group: t(group) }), ofGroup.map(lineHTML));
  });
  return `<p>${escHtml(t(LEAD))}</p>${away}${pointer}${groups.join('')}`;
}
