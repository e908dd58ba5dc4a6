// Lays out the one avalanche card: a small bold label and a line for each warning, always in one
// order. Its texts come translated.
import './avalanche-card.css';
import { escHtml } from '../../core/markup.ts';
import type { AvalancheCardFold, AvalancheCardModel, AvalancheCardRow } from '../card-model.ts';

export const COARSE_PLACEHOLDER = 'No avalanche bulletin information is available at this point.';

export interface CardLayout {
  /** The pointer's bubble has no fold: nobody can open it. */
  readonly mode?: 'hover' | 'card';
  /** Whether an address leads to the very thing, and not to a front page. */
  isSpecificSourceUrl(url: string): boolean;
}

export function cardHTML(model: AvalancheCardModel, layout: CardLayout): string {
  const { bulletin, vuror, cliff, coverage } = model;
  const mode = layout.mode ?? 'card';
  return [
    `<div class="avc avc-${mode}">`,
    bulletin && bulletinRows(bulletin, model),
    vuror && row(`avc-g${vuror.wall ? ' avc-wall' : ''}`, vuror.label, escHtml(vuror.text)),
    cliff && row('avc-c', cliff.label, escHtml(cliff.text)),
    coverage && `<div class="avc-cov">${escHtml(coverage)}</div>`,
    mode === 'card' && model.more && foldHTML(model.more, model, layout),
    '</div>',
  ]
    .filter(Boolean)
    .join('');
}

const row = (classes: string, label: string, lineHtml: string) =>
  `<div class="avc-w ${classes}"><b class="avc-l">${escHtml(label)}</b><span class="avc-s">${lineHtml}</span></div>`;

function bulletinRows(
  { label, rows, fallback }: NonNullable<AvalancheCardModel['bulletin']>,
  { alsoLabel, conditionalLabel }: AvalancheCardModel,
): string {
  if (!rows.length) return row('avc-b', label, escHtml(fallback));
  return rows
    .map((each, i) => {
      const condition = each.conditional ? ` <em>· ${escHtml(conditionalLabel)}</em>` : '';
      const classes = `avc-b ${kindClass(each)}${each.check ? ' avc-check' : ''}`;
      return row(classes, each.label || (i ? alsoLabel : label), escHtml(each.text) + condition);
    })
    .join('');
}

const kindClass = ({ kind }: AvalancheCardRow) =>
  kind === 'avoid' || kind === 'info' ? `k-${kind}` : 'k-caution';

const line = (text: string) => `<p class="avc-n">${escHtml(text)}</p>`;

function quoted(text: string, from = ''): string {
  const source = from && `<span class="avc-from">${escHtml(from)}</span>`;
  return `<p class="avc-q"><q>${escHtml(text)}</q>${source}</p>`;
}

function foldHTML(
  { quotes, region, source, extra }: AvalancheCardFold,
  { bulletin, cliff, moreLabel, openMore }: AvalancheCardModel,
  { isSpecificSourceUrl }: CardLayout,
): string {
  const checks = (bulletin?.rows ?? []).flatMap((each) => each.checks ?? []);
  const paragraphs = [
    ...quotes.filter(({ text }) => text).map(({ text, from }) => quoted(text, from)),
    ...[...checks, ...(cliff?.detail ?? [])].map(line),
    ...(region ? [`<p class="avc-h"><b>${escHtml(region.title)}</b></p>`] : []),
    ...(region?.lines ?? []).map(line),
    ...(region?.notes ?? []).map(({ text, quote }) => quoted(quote || text)),
    ...extra.map(line),
    ...(source ? [sourceHTML(source, isSpecificSourceUrl(source.href))] : []),
  ];
  if (!paragraphs.length) return '';
  const summary = `<summary>${escHtml(moreLabel)}</summary>`;
  return `<details class="avc-more"${openMore ? ' open' : ''}>${summary}${paragraphs.join('')}</details>`;
}

function sourceHTML({ name, href }: { name: string; href: string }, isSpecific: boolean): string {
  const text = escHtml(name);
  const link = `<a href="${escHtml(href)}" target="_blank" rel="noopener">${text}</a>`;
  return `<p class="avc-src">${isSpecific ? link : text}</p>`;
}
