// The page "How to use the map": mouse and touch in words, the keys from the table of shortcuts.
import { language, t } from '../../core/language/i18n.ts';
import { GROUPS, HOTKEYS, type Hotkey } from './hotkeys.ts';
import { labelsOf } from './key-labels.ts';

const LEAD =
  'Everything on the keyboard is on the left half, so your right hand can stay on the mouse. Hover over any button to see its key.';

const POINTER_LINES = [
  'Drag with the left mouse button to pan the map. The ground under the pointer stays under it.',
  'Drag with the right mouse button to orbit: turn and tilt the view around the point under the pointer. Holding Shift or Ctrl while you drag with the left button does the same.',
  'Roll the wheel to zoom towards the pointer.',
  'On a Mac trackpad, pinch to zoom and twist two fingers to turn the view.',
  'Double-click, or double-tap on a phone, to zoom in on that spot.',
  'Left-click a station diamond to see its details.',
  'Right-click the terrain, or tap it on a phone, to open the spot card. It has the numbers for that spot and two buttons: Open Morvane opens the details panel, Measure from here opens the measure panel (distance, height difference and slope to the point you click next, or to the crosshair on a phone).',
  'On a phone, one finger pans the map. Two fingers pinch to zoom and twist to turn the view. Drag both fingers up or down to tilt it.',
  'On a phone, double-tap and then drag up or down to zoom in or out.',
];

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
};
const escapeHtml = (text: string) => text.replace(/[&<>"]/g, (sign) => ENTITIES[sign]);

function keysHTML(keys: readonly string[]): string {
  const shown = keys.map((key) => `<kbd>${escapeHtml(key)}</kbd>`);
  const last = shown.pop() ?? '';
  return shown.length ? `${shown.join(', ')} ${escapeHtml(t('or'))} ${last}` : last;
}

function lineHTML(row: Hotkey): string {
  const keys = keysHTML(row.helpKeys ?? labelsOf(row.keys));
  if (language === 'en') {
    const sentence = row.sentence ?? `Press {keys} to ${row.desc}.`;
    return escapeHtml(sentence).replace('{keys}', () => keys);
  }
  const action = row.helpKeys ? t('Zuvere from the last {n} days', { n: '1–5' }) : t(row.name);
  // The keys are markup, and take their place after all else has been escaped.
  return escapeHtml(t('{keys} · {action}', { keys: '{keys}', action })).replace(
    '{keys}',
    () => keys,
  );
}

const section = (title: string, lines: readonly string[]) =>
  `<h3>${escapeHtml(title)}</h3><ul>${lines.map((line) => `<li>${line}</li>`).join('')}</ul>`;

export function helpHTML(): string {
  const groups = GROUPS.map((group) => {
    const rows = HOTKEYS.filter((row) => row.group === group && row.help !== false);
    return section(t('Keyboard · {group}', { group: t(group) }), rows.map(lineHTML));
  });
  const pointer = POINTER_LINES.map((line) => escapeHtml(t(line)));
  return `<p>${escapeHtml(t(LEAD))}</p>${section(t('Mouse, trackpad and touch'), pointer)}${groups.join('')}`;
}
