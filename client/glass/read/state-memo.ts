// Remembers what was read of an element for as long as nothing has changed that its styles depend on here:
// classes and hidden flags, its own and those around it, and the pointer on it. Pure.
interface Stated {
  readonly hidden?: boolean | string;
  readonly parentElement: Stated | null;
  getAttribute(name: 'class'): string | null;
}

/** Classes that the glass itself writes. */
const OWN = new Set(['mg', 'mg-p', 'mg-bg']);

function ownState(el: Stated): string {
  const classes = (el.getAttribute('class') ?? '').split(/\s+/).filter((name) => !OWN.has(name));
  return `${classes.join(' ')}${el.hidden ? '#h' : ''}`;
}

export function stateOf(el: Stated, isHovered = false): string {
  const states = [isHovered ? 'H' : ''];
  for (let each: Stated | null = el; each; each = each.parentElement) states.push(ownState(each));
  return states.join('|');
}

export class StateMemo<Value> {
  #entries = new WeakMap<object, { readonly key: string; readonly value: Value }>();

  /** The latest entry, if it was read in this state. */
  lookup(el: object, key: string): { readonly value: Value } | undefined {
    const entry = this.#entries.get(el);
    return entry?.key === key ? entry : undefined;
  }

  set(el: object, key: string, value: Value): void {
    this.#entries.set(el, { key, value });
  }

  clear(): void {
    this.#entries = new WeakMap();
  }
}
