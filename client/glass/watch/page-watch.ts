// Notices what moves the page's panels, opens or closes them, or changes their look.
import type { PanelFinder } from '../read/panel-finder.ts';

/** Names and signs follow the map, and hold no panel. */
const FOLLOWS_MAP = '#overMap';
/** Attributes by which the page opens, moves and paints its panels. */
const STATES = ['class', 'style', 'hidden', 'open'];

export interface PanelNews {
  /** There may be other panels, or they may look otherwise. */
  changed(): void;
  /** They may lie elsewhere, for this frame. */
  moved(): void;
}

/** Many write anew what stands there already, some in every frame. */
function isRepeated(write: MutationRecord): boolean {
  const { target, attributeName, oldValue, addedNodes, removedNodes } = write;
  if (attributeName) return (target as Element).getAttribute(attributeName) === oldValue;
  const [added, removed] = [addedNodes[0], removedNodes[0]];
  const areWords = added instanceof Text && removed instanceof Text;
  return areWords && addedNodes.length === removedNodes.length && added.data === removed.data;
}

export class PageWatch {
  readonly #finder: PanelFinder;
  readonly #news: PanelNews;
  readonly #writes = new MutationObserver((writes) => this.#judge(writes));
  readonly #sizes = new ResizeObserver(() => this.#news.moved());
  readonly #sized = new Set<Element>();
  #hovered: Element | null = null;
  #hasMotion = false;

  /** `isOwn`: a style sheet that the glass itself writes. */
  constructor(finder: PanelFinder, news: PanelNews, isOwn: (node: Node) => boolean) {
    this.#finder = finder;
    this.#news = news;
    this.#observeBody();
    new MutationObserver((writes) => {
      const isStyle = (node: Node) => node instanceof Element && node.matches('style, link');
      const nodes = writes.flatMap(({ addedNodes, removedNodes }) => [
        ...addedNodes,
        ...removedNodes,
      ]);
      if (nodes.some((node) => isStyle(node) && !isOwn(node))) this.#restyled();
    }).observe(document.head, { childList: true });
    this.#listen();
  }

  get hovered(): Element | null {
    return this.#hovered;
  }

  /** Some panel, or what it lies in, is on its way by a transition or an animation. */
  isMoving(): boolean {
    if (!this.#hasMotion) return false;
    this.#hasMotion = document.getAnimations().some(({ effect, playState }) => {
      if (!(effect instanceof KeyframeEffect) || !effect.target) return false;
      const isEndless = effect.getComputedTiming().endTime === Number.POSITIVE_INFINITY;
      return playState === 'running' && !isEndless && this.#finder.isWatched(effect.target);
    });
    return this.#hasMotion;
  }

  /** Hears of writes made so far, which else `ignoreOwn` would take for the glass' own. */
  hear(): void {
    this.#judge(this.#writes.takeRecords());
  }

  /** The glass has written classes and clip paths. */
  ignoreOwn(): void {
    this.#writes.takeRecords();
  }

  /** Tells when one of these panels grows or shrinks. */
  follow(panels: ReadonlySet<Element>): void {
    for (const el of this.#sized) {
      if (panels.has(el)) continue;
      this.#sizes.unobserve(el);
      this.#sized.delete(el);
    }
    for (const el of panels) {
      if (this.#sized.has(el)) continue;
      this.#sizes.observe(el);
      this.#sized.add(el);
    }
  }

  /** Names move with every frame of the map: they are not even listened to. */
  #observeBody(): void {
    const attributes = { attributeFilter: STATES, attributeOldValue: true };
    this.#writes.observe(document.documentElement, attributes);
    this.#writes.observe(document.body, { ...attributes, childList: true });
    for (const child of document.body.children) this.#observeChild(child);
  }

  #observeChild(child: Element): void {
    if (child.matches(FOLLOWS_MAP)) return;
    const attributes = { attributeFilter: STATES, attributeOldValue: true };
    this.#writes.observe(child, { ...attributes, childList: true, subtree: true });
  }

  #judge(writes: readonly MutationRecord[]): void {
    const finder = this.#finder;
    let hasChanged = false;
    let hasMoved = false;
    for (const write of writes) {
      const { type, target, attributeName, addedNodes, removedNodes } = write;
      if (!(target instanceof Element) || isRepeated(write)) continue;
      if (type === 'childList') {
        const elements = [...addedNodes, ...removedNodes].filter((node) => node instanceof Element);
        if (target === document.body) {
          for (const el of elements) if (el.isConnected) this.#observeChild(el);
        }
        hasChanged ||= elements.some((el) => finder.hasGlass(el));
        // Its size is told only when the frame with the new words has been drawn.
        hasMoved ||= finder.around(target) !== null;
      } else if (finder.isWatched(target) || finder.isGlass(target)) {
        if (attributeName === 'style') hasMoved = true;
        else hasChanged = true;
      }
    }
    if (hasChanged) this.#news.changed();
    else if (hasMoved) this.#news.moved();
  }

  #restyled(): void {
    this.#finder.forgetSheets();
    this.#news.changed();
  }

  #hover(el: Element | null): void {
    const hovered = this.#finder.around(el);
    if (hovered === this.#hovered) return;
    this.#hovered = hovered;
    this.#news.changed();
  }

  #listen(): void {
    const early = { capture: true, passive: true };
    const onWatched = (run: () => void) => (event: Event) => {
      if (event.target instanceof Element && this.#finder.isWatched(event.target)) run();
    };
    const starts = onWatched(() => {
      this.#hasMotion = true;
      this.#news.moved();
    });
    for (const type of ['transitionrun', 'animationstart']) {
      document.addEventListener(type, starts, early);
    }
    const ends = onWatched(() => this.#news.moved());
    for (const type of [
      'transitionend',
      'transitioncancel',
      'animationend',
      'animationcancel',
      'scroll',
    ]) {
      document.addEventListener(type, ends, early);
    }
    document.addEventListener('pointerover', ({ target }) => this.#hover(target as Element), early);
    document.documentElement.addEventListener('pointerleave', () => this.#hover(null));
    window.addEventListener('resize', () => {
      this.#finder.forgetReadings();
      this.#news.changed();
    });
  }
}
