// The legend: a colour bar with its title, tags, labels and note, and the tick that follows the pointer.
import { h } from '../core/dom.ts';
import { cssGradient, type Ramp } from '../shading/colour.ts';
import { fmt } from './format.ts';

export interface NamedBar {
  readonly name: string;
  readonly bands: readonly { readonly label: string }[];
  readonly barBg: string;
  /** The pointer's value has a place on it. */
  readonly hasTick: boolean;
}

export interface LegendChoice {
  readonly text: string;
  /** A dot of this colour leads to what is to be found there. */
  readonly dot?: string;
  readonly isOn: boolean;
  choose(): void;
}

/** Texts are shown as they are, never as markup. */
export interface LegendSpec {
  readonly title: string;
  /** For phones; the page's styles choose. */
  readonly short?: string;
  readonly tags?: readonly (readonly [text: string, cls: string])[];
  /** Classes side by side, each labelled at its middle. */
  readonly bands?: readonly { readonly label: string }[];
  /** The bar's colours, a CSS image, in place of the ramp's. */
  readonly barBg?: string;
  /** In place of one bar, for ground that is coloured in more than one way. */
  readonly bars?: readonly NamedBar[];
  /** What the bar does not show. */
  readonly besides?: string;
  /** Presses that take the map to other colours; one of them is on. */
  readonly choices?: readonly LegendChoice[];
  readonly cmap?: Ramp;
  /** Values at the bar's ends. */
  readonly vmin?: number;
  readonly vmax?: number;
  /** Where a value lies, 0 to 1, on a bar whose axis is not even. */
  tickX?(value: number): number;
  readonly ticks?: readonly (readonly [value: number, text: string])[];
  labelFn?(value: number): string;
  readonly dec?: number;
  readonly note?: string;
}

/** So many bands have room for their names beside each other. */
const ONE_LINE = 8;

export type LegendScale = Pick<LegendSpec, 'vmin' | 'vmax' | 'tickX'>;

function at(element: HTMLElement, share: number): HTMLElement {
  element.style.left = `${100 * share}%`;
  return element;
}

function placeOf({ vmin = 0, vmax = 1, tickX }: LegendScale, value: number): number {
  return tickX ? tickX(value) : (value - vmin) / (vmax - vmin);
}

function choiceButton({ text, dot, isOn, choose }: LegendChoice): HTMLElement {
  const button = h('button', isOn ? 'chip on' : 'chip', text);
  if (dot) {
    const mark = h('i', 'dot');
    mark.style.background = dot;
    button.prepend(mark);
  }
  button.ariaPressed = `${isOn}`;
  button.addEventListener('click', choose);
  return button;
}

function head({ title, short, tags = [], choices = [] }: LegendSpec): HTMLElement {
  const name =
    short === undefined ? [title] : [h('span', 'lg-short', short), h('span', 'lg-long', title)];
  const line = h('div', 'lg-head', h('div', 'lg-title', ...name));
  if (choices.length) {
    const group = h('div', 'lg-choices', ...choices.map(choiceButton));
    group.role = 'group';
    group.ariaLabel = title;
    line.append(group);
  }
  line.append(...tags.map(([text, cls]) => h('span', `tag ${cls}`.trim(), text)));
  return line;
}

function bandBar(
  { bands = [], barBg }: Pick<LegendSpec, 'bands' | 'barBg'>,
  cls = 'lg-bar',
): HTMLElement[] {
  const bar = h('div', cls);
  bar.style.backgroundImage = barBg ?? '';
  const labels = h('div', 'lg-labels ticks lg-bandlab');
  labels.classList.toggle('crowded', bands.length > ONE_LINE);
  labels.append(
    ...bands.map(({ label }, i) => at(h('span', 'lg-tk', label), (i + 0.5) / bands.length)),
  );
  return [bar, labels];
}

function namedBar({ name, hasTick, ...bar }: NamedBar): HTMLElement {
  const bars = bandBar(bar, hasTick ? 'lg-bar' : 'lg-bar untold');
  return h('div', 'lg-scale', h('div', 'lg-name', name), ...bars);
}

function rampBar(spec: LegendSpec, cmap: Ramp): HTMLElement[] {
  const { barBg, vmin = 0, vmax = 1, ticks, labelFn, dec = 1 } = spec;
  const bar = h('div', 'lg-bar');
  bar.style.backgroundImage = barBg ?? cssGradient(cmap);
  const labels = h('div', ticks ? 'lg-labels ticks' : 'lg-labels');
  const plain = (value: number) => labelFn?.(value) ?? fmt(value, dec);
  const texts = ticks
    ? ticks.map(([value, text]) => at(h('span', 'lg-tk', text), placeOf(spec, value)))
    : [vmin, (vmin + vmax) / 2, vmax].map((value) => h('span', '', plain(value)));
  labels.append(...texts);
  const hasZero = vmin < 0 && vmax > 0 && (!ticks || ticks.some(([value]) => value === 0));
  if (hasZero) {
    bar.append(at(h('i', 'lg-zero'), placeOf(spec, 0)));
    if (!ticks) labels.append(at(h('span', 'lg-zero-lab', '0'), placeOf(spec, 0)));
  }
  return [bar, labels];
}

/** A press draws the legend anew, as does a move of the map: what had the focus keeps it. */
function keepFocus(node: HTMLElement, draw: () => void): void {
  const stops = () => [...node.querySelectorAll<HTMLElement>('button, .lg-note')];
  const focused = stops().indexOf(document.activeElement as HTMLElement);
  draw();
  stops()[focused]?.focus();
}

/** Null hides the legend. Its glass stays, and the buttons of layers. */
export function renderLegend(node: HTMLElement, spec: LegendSpec | null): void {
  for (const child of [...node.childNodes]) {
    const stays = child instanceof HTMLElement && child.matches('.lg-under, .lg-plate, .lg-layers');
    if (!stays) child.remove();
  }
  node.hidden = !spec;
  if (!spec) return;
  node.append(head(spec));
  if (spec.bands) node.append(...bandBar(spec));
  else if (spec.cmap) node.append(...rampBar(spec, spec.cmap));
  if (spec.bars) node.append(h('div', 'lg-bars', ...spec.bars.map(namedBar)));
  if (spec.besides) node.append(h('div', 'lg-besides', spec.besides));
  if (!spec.note) return;
  const note = h('div', 'lg-note', spec.note);
  note.tabIndex = 0; // it may be cut, and is shown whole while it has the focus
  node.append(note);
}

/** In a box of its own, so that the snow's tick finds no bar. */
export function renderCoverLegend(node: HTMLElement, spec: LegendSpec): void {
  keepFocus(node, () => {
    renderLegend(node, null);
    node.hidden = false;
    const cover = h('div', 'lg-terrain');
    node.append(cover);
    renderLegend(cover, spec);
  });
}

/** Marks a value on the bar; null takes the mark away. */
export function legendTick(
  node: HTMLElement,
  scale: LegendScale | null,
  value: number | null,
): void {
  const bar = node.querySelector(':scope > .lg-bar, :scope > .lg-bars .lg-bar:not(.untold)');
  if (!bar) return;
  let tick = bar.querySelector<HTMLElement>('.lg-tick');
  if (!tick) {
    tick = h('i', 'lg-tick');
    bar.append(tick);
  }
  const isShown =
    scale !== null && value !== null && Number.isFinite(value) && scale.vmax !== scale.vmin;
  tick.classList.toggle('on', isShown);
  if (isShown) at(tick, Math.min(1, Math.max(0, placeOf(scale, value))));
}
