// Shows how right the forecast was, as a chip or as a card. It brings its own style sheet, so that
// any page can host it.
import { innsbruckToday } from '../../core/days/dates.ts';
import { fill } from '../../core/fill.ts';
import { t } from '../../core/language/i18n.ts';
import css from './accuracy.css?inline';
import { card, cell } from './card.ts';
import { chip } from './chip.ts';
import { type Fields, fieldsOf, gradePeriod } from './summary.ts';

const STYLE_ID = 'qdacc-css';

export interface AccuracyOptions {
  readonly variant?: 'card' | 'chip';
  /** Why the file could not be read, in the reader's language. */
  readonly reason?: string;
  /** Where a click on the chip leads. */
  readonly href?: string;
  readonly now?: Date | number;
  /** The page also shows depths that stations have corrected. */
  readonly isCorrected?: boolean;
}

function installStyle(page: Document): void {
  if (page.getElementById(STYLE_ID)) return;
  const style = page.createElement('style');
  style.id = STYLE_ID;
  style.textContent = css;
  page.head.append(style);
}

/** `summary` is the file's content, null for no file. */
export function renderAccuracy(
  element: HTMLElement,
  summary: unknown,
  {
    variant = 'card',
    reason = '',
    href,
    now = Date.now(),
    isCorrected = false,
  }: AccuracyOptions = {},
): void {
  installStyle(element.ownerDocument);
  element.classList.add('qdacc', variant);
  const file: Fields | null = summary ? fieldsOf(summary) : null;
  const period = gradePeriod(fieldsOf(file?.today).date, innsbruckToday(now));
  if (variant === 'card') {
    fill(element, ...card(file, period, isCorrected, reason));
    return;
  }
  const { parts, label } = chip(file, period, reason);
  element.replaceChildren(...parts);
  element.ariaDescription =
    href || !file ? label : `${label} ${t('Opens the freshness and trust sheet.')}`;
  element.style.cursor = href ? 'pointer' : '';
  element.onclick = href ? () => element.ownerDocument.location.assign(href) : null;
}
renderAccuracy.cell = cell;
