// Liquid panels: each bends the map at its rims, by a filter of its own that fits its size. Only Chromium
// filters what lies behind an element that way.
import './liquid.css';
import { svg } from '../../core/dom.ts';
import { WINDOWS } from '../../core/windows.ts';
import { CATALOGUE, glassKind, INNER_GLASS, isToned } from '../kinds.ts';
import { displacementMap } from './displacement-map.ts';
import { type Frost, liquidFilter, pictureUrl } from './liquid-filter.ts';

const CLASS = 'lgf';
/** It shows the map in all its tones, bright snow too. */
const CLEAR_CLASS = 'lgf-clear';
const VALUE = '--lgbf';
const MOST_MAPS = 48;
/** Their width changes with every word: one map serves several, stretched. */
const WAVERING = '#pill, #toast';
const WAVER_PX = 16;

/** How the lenses on a panel are blurred: "streak:9" across more than down, "post:4" after the bend. */
interface LensBlur {
  readonly kind: string;
  readonly px: number;
}

function askedBlur(asked: string | null): LensBlur {
  const [kind, px = ''] = (asked ?? 'frost:6').split(':');
  return { kind, px: kind === 'none' ? 0 : Math.max(0, Number.parseFloat(px) || 0) };
}

function frostOf(el: Element, isPhone: boolean, { kind, px }: LensBlur): Frost {
  const even = (blurPx: number) => [blurPx, blurPx] as const;
  if (el.matches('#sheetReport')) return { blur: even(16), tone: [0.22, 0.08] };
  if (el.matches('.sheet')) return { blur: even(14), tone: [0.3, 0.1] };
  if (el.matches('#readout')) return { blur: even(10), tone: [0.4, 0.1] };
  if (isToned(el, isPhone)) return { blur: even(8), tone: [0.5, 0.1] };
  if (el.matches('#bubble')) return { blur: null, tone: [0.5, 0.1] };
  if (!el.matches(INNER_GLASS)) return { blur: null, tone: null };
  const isBefore = px > 0 && kind !== 'post';
  const down = kind === 'streak' ? Number((px / 3).toFixed(1)) : px;
  return { blur: isBefore ? [px, down] : null, tone: [0.5, 0.1] };
}

/** What a panel has been given. */
interface Built {
  readonly id: string;
  key: string;
  filter: SVGFilterElement | null;
}

class LiquidGlass {
  readonly #defs = svg('defs');
  readonly #phone = matchMedia(WINDOWS.phone);
  readonly #lensBlur: LensBlur;
  readonly #built = new Map<HTMLElement, Built>();
  readonly #sizes = new ResizeObserver((entries) => {
    for (const { target } of entries) this.#build(target as HTMLElement);
  });
  /** Pictures that bend, the latest used last. */
  readonly #maps = new Map<string, { readonly mapUrl: string; readonly scale: number }>();
  #ids = 0;
  #isPlain: boolean;

  constructor(lensBlur: LensBlur, isPlain: boolean) {
    this.#lensBlur = lensBlur;
    this.#isPlain = isPlain;
    const hidden = { width: 0, height: 0, 'aria-hidden': 'true' };
    const style = 'position:absolute;pointer-events:none';
    document.body.append(svg('svg', { ...hidden, style }, this.#defs));
    this.#scan();
    const soon = () => requestAnimationFrame(() => this.#scan());
    window.addEventListener('lg-rescan', soon);
    window.addEventListener('lg-degrade', () => {
      this.#isPlain = true;
      this.#drop();
    });
    window.addEventListener('lg-restore', () => {
      this.#isPlain = false;
      soon();
    });
    this.#phone.addEventListener('change', () => {
      this.#drop();
      soon();
    });
  }

  /** A panel that is watched tells its size at once, and is built for it. */
  #scan(): void {
    if (this.#isPlain) return;
    for (const el of document.querySelectorAll<HTMLElement>(CATALOGUE)) {
      if (glassKind(el, this.#phone.matches).refract) this.#sizes.observe(el);
    }
  }

  #drop(): void {
    this.#sizes.disconnect();
    for (const [el, built] of this.#built) {
      el.classList.remove(CLASS, CLEAR_CLASS);
      el.style.removeProperty(VALUE);
      built.filter?.remove();
      built.key = '';
    }
  }

  #build(el: HTMLElement): void {
    const isSheet = el.matches('.sheet');
    // A closed drawer waits scaled down.
    const box = isSheet
      ? { width: el.offsetWidth, height: el.offsetHeight }
      : el.getBoundingClientRect();
    const [w, h] = [Math.round(box.width), Math.round(box.height)];
    const style = getComputedStyle(el);
    if (w < 4 || h < 4 || (!isSheet && style.backdropFilter === 'none')) return;
    const corner = (text: string) => Math.min(Number.parseFloat(text) || 0, w / 2, h / 2);
    const r = Math.max(corner(style.borderTopLeftRadius), corner(style.borderTopRightRadius));
    const k = Math.min(3, Math.max(1, Math.ceil(devicePixelRatio)));
    const key = `${w}x${h}r${r.toFixed(1)}k${k}`;
    const built = this.#built.get(el) ?? { id: `lgf${this.#ids++}`, key: '', filter: null };
    this.#built.set(el, built);
    if (key === built.key) return;
    built.key = key;
    built.filter?.remove();

    const isPhone = this.#phone.matches;
    const { refract, disperse } = glassKind(el, isPhone);
    const mapW = el.matches(WAVERING) ? WAVER_PX * Math.ceil(w / WAVER_PX) : w;
    const map = this.#mapFor(mapW, h, r, refract, k);
    const frost = frostOf(el, isPhone, this.#lensBlur);
    built.filter = liquidFilter({ id: built.id, w, h, ...map, frost, disperse });
    this.#defs.append(built.filter);
    const { kind, px } = this.#lensBlur;
    const after = kind === 'post' && px && el.matches(INNER_GLASS) ? ` blur(${px}px)` : '';
    const colours = refract === 1 ? 'saturate(170%) brightness(1.2)' : 'saturate(150%)';
    el.style.setProperty(VALUE, `url(#${built.id})${after} ${colours}`);
    el.classList.add(CLASS);
    el.classList.toggle(CLEAR_CLASS, refract === 1);
  }

  #mapFor(w: number, h: number, r: number, s: number, k: number) {
    const key = [w, h, r.toFixed(1), k, s].join();
    let map = this.#maps.get(key);
    if (!map) {
      const made = displacementMap(w, h, r, s, k);
      map = { mapUrl: pictureUrl(made), scale: made.scale };
    }
    this.#maps.delete(key);
    this.#maps.set(key, map);
    const [oldest = ''] = this.#maps.keys();
    if (this.#maps.size > MOST_MAPS) this.#maps.delete(oldest);
    return map;
  }
}

/** `isPlain`: in low performance mode the panels keep their frost. */
export function initLiquidGlass(q: Pick<URLSearchParams, 'get'>, isPlain: boolean): void {
  if (navigator.userAgent.includes('Chrome/')) {
    new LiquidGlass(askedBlur(q.get('segblur')), isPlain);
  }
}
