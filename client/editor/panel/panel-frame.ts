// The editor's panel, built once: one column, in which the day's numbers follow the legs.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { TOUR_FILES } from '../../route/document/types.ts';

const MOST_LETTERS = 80;

export const withId = <Made extends HTMLElement>(id: string, made: Made): Made =>
  Object.assign(made, { id });

export function textButton(text: string, title = '', cls = 'btn'): HTMLButtonElement {
  const made = h('button', cls, text);
  if (title) made.title = title;
  return made;
}

export function iconButton(icon: string, label: string, cls = 'round'): HTMLButtonElement {
  const made = h('button', cls, h('i', `i i-${icon}`));
  made.ariaLabel = label;
  return made;
}

/** Answers what fits the field to its text, for browsers that leave that to the page. */
function growing(field: HTMLTextAreaElement): () => void {
  if (CSS.supports('field-sizing', 'content')) return () => {};
  const fit = () => {
    field.style.height = 'auto';
    field.style.height = field.scrollHeight ? `${field.scrollHeight}px` : '';
  };
  new ResizeObserver(fit).observe(field);
  return fit;
}

export type PanelFrame = ReturnType<typeof createPanelFrame>;

export function createPanelFrame(
  panel: HTMLElement,
  variantRow: HTMLElement,
  hazards: HTMLElement,
) {
  const close = iconButton('close', t('close the tour editor'), 'x');
  const undo = iconButton('undo', t('undo'));
  undo.title = t('Undo (or tap with two fingers)');
  const line = h('span', 'te-line-sum');
  const head = h('div', 'sheet-head', h('h2', '', t('Tour editor')), line, undo, close);
  head.tabIndex = -1;

  const title = withId('teTitle', h('textarea'));
  title.rows = 1;
  title.maxLength = MOST_LETTERS;
  title.placeholder = t('Untitled tour');
  title.ariaLabel = t('tour name');
  title.spellcheck = false;
  title.autocomplete = 'off';
  const busyText = h('span');
  const busy = h('span', 'te-busy', h('i', 'spinner'), busyText);
  busy.role = 'status';
  busy.hidden = true;
  const legs = withId('teLegs', h('div'));
  const hint = h('p', 'hint');
  const notes = h('section', 'te-notes');
  const slot = h('div', 'te-strip');
  const lack = h('div');
  const totals = withId('teTot', h('div'));
  const day = h('h3', '', t('The day'));
  const tickets = h('p', 'te-tickets');
  const credit = h(
    'p',
    'hint',
    t(
      'Avalanche bar and lines: experimental, never a substitute for the bulletin or your own judgement. © OpenStreetMap contributors',
    ),
  );
  const open = textButton(t('Open…'), t('open a .tour, or upload a GPX to convert it'));
  const gpx = textButton(t('Export as GPX'));
  const save = textButton(t('Download .tour'));
  const publish = textButton(
    t('Publish tour'),
    t('everybody can find it on Velmora, and you get a link to it'),
    'btn main',
  );
  const file = h('input');
  file.type = 'file';
  file.accept = TOUR_FILES;
  file.hidden = true;
  const files = h('div', 'te-files', open, gpx, save, publish, file);
  const summary = withId('tourSum', h('section', '', day, lack, totals, tickets, hazards, credit));
  summary.ariaLabel = t('summary of the tour');
  const route = h('h3', '', t('Route'), busy);
  const scroll = h(
    'div',
    'te-scroll scrolls',
    h('div', 'sheet-body', title, variantRow, route, legs, hint, notes),
    summary,
  );

  panel.replaceChildren(head, slot, scroll, files);

  return {
    fitTitle: growing(title),
    panel,
    head,
    close,
    undo,
    line,
    title,
    busy,
    busyText,
    legs,
    hint,
    notes,
    slot,
    scroll,
    day,
    lack,
    totals,
    tickets,
    credit,
    open,
    gpx,
    save,
    publish,
    file,
    files,
  };
}
