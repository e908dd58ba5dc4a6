// The kinds of windows that the page has a layout for. Styles ask for them by name, as in `@media (--phone)`; desktops
// are all that is `(not (--phone))`.
const NARROW = '(max-width: 559.98px)';
const LOW = '(max-height: 500px)';
const PHONE = `(max-width: 700px) or ${LOW}`;
const SIDEWAYS = `${LOW} and (not ${NARROW})`;

export const WINDOWS = {
  /** Narrow or low, and so are half a laptop's screen and a page that somebody with weak eyes has zoomed in. */
  phone: PHONE,
  /** Low, with room for a panel beside the map: a phone on its side, but not one in split screen. */
  sideways: SIDEWAYS,
  /** All other phones. */
  upright: `(${PHONE}) and (not (${SIDEWAYS}))`,
  /** No room for two things side by side, such as the day and the layers. */
  narrow: NARROW,
  low: LOW,
  /** The bar has room for every group of layers. */
  wide: '(min-width: 1200px)',
} as const;

const isKind = (name: string): name is keyof typeof WINDOWS => Object.hasOwn(WINDOWS, name);

/** Puts the rules in place of their names. */
export const withWindows = (query: string): string =>
  query.replace(/\(--([\w-]+)\)/g, (_, name: string) => {
    if (!isKind(name)) throw new Error(`No window is called "${name}".`);
    return `(${WINDOWS[name]})`;
  });
