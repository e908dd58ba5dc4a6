// Lays out the one avalanche card: the danger level as a tag in its own colour, then a small bold label and a
// line for each warning, always in one order. Its texts come translated.
import './avalanche-card.css';
import { escHtml } from '../../core/markup.ts';
import type { AvalancheCardFold, AvalancheCardModel, AvalancheCardRow } from '../card-model.ts';
import { DANGER_COLORS } from '../danger/danger-scale.ts';

export const COARSE_PLACEHOLDER = 'No avalanche bulletin information is available at this point.';

export interface CardLayout {
  /** The pointer's bubble has no fold: nobody can open it. */
  readonly mode?: 'hover' | 'card';
  /** Whether an address leads to the very thing, and not to a front page. */
  isSpecificSourceUrl(url: string): boolean;
}

/** As two pieces, for whoever has words of his own to put between them. */
export interface CardParts {
  /** The danger level and whose it is, or why there is none. */
  readonly head: string;
  readonly body: string;
}

export function cardHTML(model: AvalancheCardModel, layout: CardLayout): string {
  const { mode = 'card' } = layout;
  return block(mode, headHTML(model) + bodyHTML(model, { ...layout, mode }));
}

export const cardParts = (model: AvalancheCardModel, layout: CardLayout): CardParts => ({
  head: block('card', headHTML(model)),
  body: block('card', bodyHTML(model, layout)),
});

/** A number stays on the line of its unit or month. No attribute here has a blank after a digit. */
const unbroken = (html: string) => html.replace(/(\d\.?) (?=\p{L})/gu, '$1\u00a0');

const block = (mode: string, html: string) =>
  html && `<div class="avc avc-${mode}">${unbroken(html)}</div>`;

function headHTML({ bulletin, levelLabel }: AvalancheCardModel): string {
  const { label, levels, rows, fallback } = bulletin;
  if (!levels.length) return row('avc-b k-caution', label, escHtml(rows.length ? '' : fallback));
  const tags = levels.map(
    ({ level, text, words }) =>
      `<span><b class="avc-tag" data-level="${escHtml(level)}" style="background:${DANGER_COLORS[level]}">${escHtml(text)}</b> ${escHtml(words)}</span>`,
  );
  const title = `<b>${escHtml(levelLabel)}</b> · ${escHtml(label)}`;
  return `<div class="avc-head"><p class="avc-day">${title}</p><p class="avc-lv">${tags.join(' ')}</p></div>`;
}

function bodyHTML(model: AvalancheCardModel, layout: CardLayout): string {
  const { bulletin, vuror, cliff, coverage, more } = model;
  return [
    (bulletin.levels.length > 0 || bulletin.rows.length > 0) && warningRows(model),
    vuror && slopeRow(vuror),
    cliff && row('avc-c', cliff.label, escHtml(cliff.text)),
    coverage && `<div class="avc-cov">${escHtml(coverage)}</div>`,
    layout.mode !== 'hover' && more && foldHTML(more, model, layout),
  ]
    .filter(Boolean)
    .join('');
}

function row(classes: string, label: string, lineHtml: string, lang = ''): string {
  const title = label && `<b class="avc-l">${escHtml(label)}</b>`;
  const spoken = lang && ` lang="${escHtml(lang)}"`;
  return `<div class="avc-w ${classes}">${title}<span class="avc-s"${spoken}>${lineHtml}</span></div>`;
}

function slopeRow({ label, text, wall, above }: NonNullable<AvalancheCardModel['vuror']>): string {
  const words = above && escHtml(above.text);
  const line = above?.isWarning ? `<b>${words}</b>` : words;
  const aboveHtml = line ? `<span class="avc-s">${line}</span>` : '';
  return row(`avc-g${wall ? ' avc-wall' : ''}`, label, escHtml(text) + aboveHtml);
}

function warningRows({ bulletin, conditionalLabel }: AvalancheCardModel): string {
  const { rows, fallback } = bulletin;
  if (!rows.length) return row('avc-b', '', escHtml(fallback));
  return rows
    .map((each) => {
      const condition = each.conditional ? ` <em>· ${escHtml(conditionalLabel)}</em>` : '';
      const classes = `avc-b ${kindClass(each)}${each.check ? ' avc-check' : ''}`;
      return row(classes, each.label ?? '', textHTML(each) + condition, each.lang);
    })
    .join('');
}

/** Where there is little room, the styles leave the aside out. */
function textHTML({ text, aside }: AvalancheCardRow): string {
  if (!aside || !text.includes(aside)) return escHtml(text);
  const [before, after] = text.split(aside);
  return `${escHtml(before)}<span class="avc-aside">${escHtml(aside)}</span>${escHtml(after)}`;
}

const kindClass = ({ kind }: AvalancheCardRow) =>
  kind === 'avoid' || kind === 'info' ? `k-${kind}` : 'k-caution';

const line = (text: string) => `<p class="avc-n">${escHtml(text)}</p>`;

function quoted(text: string, from: string): string {
  const source = from && `<span class="avc-from">${escHtml(from)}</span>`;
  return `<p class="avc-q"><q>${escHtml(text)}</q>${source}</p>`;
}

function foldHTML(
  { quotes, region, source, extra }: AvalancheCardFold,
  { bulletin, cliff, moreLabel }: AvalancheCardModel,
  { isSpecificSourceUrl }: CardLayout,
): string {
  const checks = bulletin.rows.flatMap((each) => each.checks ?? []);
  const paragraphs = [
    ...quotes.filter(({ text }) => text).map(({ text, from }) => quoted(text, from)),
    ...[...checks, ...(cliff?.detail ?? [])].map(line),
    ...(region?.title ? [`<p class="avc-h"><b>${escHtml(region.title)}</b></p>`] : []),
    ...(region?.lines ?? []).map(line),
    ...extra.map(line),
    ...(source ? [sourceHTML(source, isSpecificSourceUrl(source.href))] : []),
  ];
  if (!paragraphs.length) return '';
  const summary = `<summary>${escHtml(moreLabel)}</summary>`;
  return `<details class="avc-more">${summary}${paragraphs.join('')}</details>`;
}

function sourceHTML({ name, href }: { name: string; href: string }, isSpecific: boolean): string {
  const text = escHtml(name);
  const link = `<a href="${escHtml(href)}" target="_blank" rel="noopener">${text}</a>`;
  return `<p class="avc-src">${isSpecific ? link : text}</p>`;
}
