// The page's one profile strip. Whoever has a line claims it; when the last one lets go, the one before is shown
// again with its line.
import { browserRuntime } from '../../core/runtime.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import type { PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import type { ProfileSection, StripMark, StripOptions } from './strip-options.ts';
import { createStripView, type StripContent, type StripView } from './strip-view.ts';

export interface ProfileStrip {
  readonly el: HTMLElement;
  /** `isUnder`: others keep it until they let go. */
  claim(owner: unknown, options?: StripOptions, isUnder?: boolean): void;
  set(
    owner: unknown,
    sections: readonly ProfileSection[],
    flags?: ReadonlyMap<number, string>,
    marks?: readonly StripMark[],
  ): void;
  /** The forecast along the owner's line. */
  setTemp(owner: unknown, snapshot?: PisteTempSnapshot | null): void;
  /** The owner knows more of mobile coverage. */
  refresh(owner: unknown): void;
  /** The map's pointer, in metres along the line. */
  cursor(owner: unknown, s?: number | null): void;
  /** Picks a section out. */
  highlight(owner: unknown, leg?: number | null): void;
  /** The owner's line stays on the map, where the profile of one before would pass for its own. */
  forgetOthers(owner: unknown): void;
  release(owner: unknown): void;
  holds(owner: unknown): boolean;
}

interface Holder extends StripContent {
  readonly owner: unknown;
}

const NOTHING: StripContent = {
  options: {},
  sections: [],
  flags: new Map(),
  marks: [],
  temp: null,
};

export function createProfileStrip(view: StripView, body: HTMLElement): ProfileStrip {
  let stack: Holder[] = [];
  const top = () => stack.at(-1);
  const isTop = (owner: unknown) => stack.length > 0 && top()!.owner === owner;

  function show(): void {
    const holder = top();
    body.classList.toggle('pstrip-on', holder !== undefined);
    body.classList.toggle('pstrip-solo', holder?.options.solo === true);
    if (holder) view.el.classList.toggle('dk', holder.options.dock === true);
    view.show(holder ?? NOTHING);
  }

  /** Null for an owner that holds nothing. */
  function change(owner: unknown, next: Partial<StripContent>): Holder | null {
    const at = stack.findIndex((holder) => holder.owner === owner);
    if (at < 0) return null;
    const holder = { ...stack[at]!, ...next };
    stack = stack.with(at, holder);
    return holder;
  }

  return {
    el: view.el,
    holds: (owner) => stack.some((holder) => holder.owner === owner),

    claim(owner, options = {}, isUnder = false) {
      const held = stack.find((holder) => holder.owner === owner) ?? { ...NOTHING, owner };
      const own = { ...held, options };
      const others = stack.filter((holder) => holder.owner !== owner);
      stack = isUnder ? [own, ...others] : [...others, own];
      show();
    },

    set(owner, sections, flags = NOTHING.flags, marks = []) {
      const holder = change(owner, { sections, flags, marks });
      if (holder && isTop(owner)) view.setLine(holder);
    },

    setTemp(owner, snapshot = null) {
      if (change(owner, { temp: snapshot }) && isTop(owner)) view.setTemp(snapshot);
    },

    refresh(owner) {
      if (isTop(owner)) view.refreshCover();
    },
    cursor(owner, s) {
      if (isTop(owner)) view.setBar(s);
    },
    highlight(owner, leg) {
      if (isTop(owner)) view.setPicked(leg);
    },

    forgetOthers(owner) {
      stack = stack.filter((holder) => holder.owner === owner);
    },

    release(owner) {
      const shown = top();
      stack = stack.filter((holder) => holder.owner !== owner);
      if (!shown || shown.owner !== owner) return;
      for (const { options } of [shown, top() ?? NOTHING]) options.onHover?.(null);
      show();
    },
  };
}

let strip: ProfileStrip | null = null;

/** Built when it is first asked for. */
export function profileStrip(): ProfileStrip {
  if (!strip) {
    const view = createStripView({ clock: browserRuntime, yieldTick });
    document.body.append(view.el);
    strip = createProfileStrip(view, document.body);
  }
  return strip;
}
