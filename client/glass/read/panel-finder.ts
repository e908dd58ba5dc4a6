// Finds the page's frosted panels. Its styles alone say what is one. To read them, the classes that the glass
// itself writes have to go for a moment, which makes the browser work out styles anew: each element is read
// once for every state that it is in.
import { glassKind } from '../kinds.ts';
import type { GlassPanel, GlassReading, GlassVeil } from '../panels.ts';
import { parseColor, parseFilter } from './css-readers.ts';
import { glassSelector } from './glass-selectors.ts';
import { StateMemo, stateOf } from './state-memo.ts';

/** A panel whose glass the map draws, and one whose colour the map draws too, since other glass lies on it. */
const PANEL_CLASS = 'mg-p';
export const COLOUR_CLASS = 'mg-bg';

/** Colours over the whole window that lie between the map and the panels above. */
const VEILS = '#scrim';
/** The finder covers the map and keeps the browser's own frost. */
const LEFT_OUT = '.finder, .finder *';

/** Of the outermost element around it that has a place in the order. */
function paintOrder(el: Element): number {
  let order = 0;
  for (let each: Element | null = el; each && each !== document.body; each = each.parentElement) {
    const { zIndex, position } = getComputedStyle(each);
    const z = Number.parseInt(zIndex, 10);
    if (!Number.isNaN(z) && position !== 'static') order = z;
  }
  return order;
}

function read(el: Element): GlassReading | null {
  const style = getComputedStyle(el);
  const f = parseFilter(
    style.getPropertyValue('backdrop-filter') || style.getPropertyValue('-webkit-backdrop-filter'),
  );
  return (
    f && {
      f,
      bg: parseColor(style.backgroundColor),
      radii: [
        style.borderTopLeftRadius,
        style.borderTopRightRadius,
        style.borderBottomRightRadius,
        style.borderBottomLeftRadius,
      ],
      kind: glassKind(el),
      z: paintOrder(el),
    }
  );
}

const asPanel = (el: HTMLElement, reading: GlassReading): GlassPanel => ({
  ...reading,
  el,
  rect: [0, 0, 0, 0],
  clip: [0, 0, 0, 0],
  rad: [0, 0, 0, 0],
  op: 0,
  shape: null,
  shapeRects: null,
  vis: false,
  box: null,
  under: null,
  isUnder: false,
});

export class PanelFinder {
  /** From the lowest up. */
  panels: readonly GlassPanel[] = [];
  veils: readonly GlassVeil[] = [];
  /** Elements that are glass in some state. */
  #candidates: ReadonlySet<HTMLElement> = new Set();
  /** They, and all that they lie in: what moves them. */
  #watched: ReadonlySet<Element> = new Set();
  #selector = '';
  #sheetCount = -1;
  readonly #readings = new StateMemo<GlassReading | null>();

  /** Answers whether other elements are panels than before. */
  find(hovered: Element | null): boolean {
    this.#followSheets();
    const found = document.querySelectorAll<HTMLElement>(this.#selector || ':not(*)');
    this.#candidates = new Set([...found].filter((el) => !el.matches(LEFT_OUT)));
    this.#readNew(hovered);
    this.veils = [...document.querySelectorAll<HTMLElement>(VEILS)].map((el) => ({
      el,
      z: paintOrder(el),
      bg: parseColor(getComputedStyle(el).backgroundColor),
    }));
    this.#watch();

    const before = new Set(this.panels.map(({ el }) => el));
    this.panels = [...this.#candidates]
      .flatMap((el) => {
        const reading = this.#readings.lookup(el, stateOf(el, el === hovered))?.value;
        return reading ? [asPanel(el, reading)] : [];
      })
      .sort((a, b) => a.z - b.z);
    const elements = new Set(this.panels.map(({ el }) => el));
    for (const el of before) if (!elements.has(el)) el.classList.remove(PANEL_CLASS, COLOUR_CLASS);
    for (const el of elements) el.classList.toggle(PANEL_CLASS, true);
    return before.size !== elements.size || [...elements].some((el) => !before.has(el));
  }

  /** What moves a panel when it moves. */
  isWatched(el: Element): boolean {
    return this.#watched.has(el);
  }

  /** In some state. */
  isGlass(el: Element): boolean {
    return this.#selector !== '' && el.matches(this.#selector);
  }

  hasGlass(el: Element): boolean {
    return this.isGlass(el) || (this.#selector !== '' && el.querySelector(this.#selector) !== null);
  }

  /** The candidate that an element lies in. */
  around(el: Element | null): Element | null {
    let each = el;
    while (each && !(this.#candidates as ReadonlySet<Element>).has(each)) each = each.parentElement;
    return each;
  }

  /** The page has other styles. */
  forgetSheets(): void {
    this.#sheetCount = -1;
  }

  /** The window has another size, for which other styles may hold. */
  forgetReadings(): void {
    this.#readings.clear();
  }

  #followSheets(): void {
    const { styleSheets } = document;
    if (styleSheets.length === this.#sheetCount) return;
    this.#sheetCount = styleSheets.length;
    this.#selector = glassSelector(styleSheets);
  }

  #readNew(hovered: Element | null): void {
    const states = [...this.#candidates].map((el) => ({ el, key: stateOf(el, el === hovered) }));
    const unread = states.filter(({ el, key }) => !this.#readings.lookup(el, key));
    for (const { el } of unread) el.classList.remove(PANEL_CLASS, COLOUR_CLASS);
    for (const { el, key } of unread) this.#readings.set(el, key, read(el));
  }

  #watch(): void {
    const watched = new Set<Element>();
    for (const start of [...this.#candidates, ...this.veils.map(({ el }) => el)]) {
      for (let el: Element | null = start; el && !watched.has(el); el = el.parentElement) {
        watched.add(el);
      }
    }
    this.#watched = watched;
  }
}
