// Makes elements from data: texts become text, never markup.

type Child = Node | string | null | false | undefined;

/**
 * Drops the empty string too, so `condition && node` can be passed as a child; the text "0" stays.
 */
const present = (child: Child): child is Node | string => Boolean(child);

export function h<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  cls = '',
  ...children: readonly Child[]
): HTMLElementTagNameMap[Tag] {
  const element = document.createElement(tag);
  // A button inside a form submits it unless its type says otherwise.
  if (tag === 'button') Object.assign(element, { type: 'button' });
  if (cls) element.className = cls;
  element.append(...children.filter(present));
  return element;
}

export function button(sign: Node | string, cls: string, press: () => void): HTMLButtonElement {
  const made = h('button', cls, sign);
  // The wrapper keeps the click event from reaching `press`.
  made.addEventListener('click', () => press());
  return made;
}

/** Opens beside the map. */
export function outsideLink(href: string, text: string, cls = ''): HTMLAnchorElement {
  const link = h('a', cls, text);
  link.href = href;
  link.target = '_blank';
  // The opened page gets no handle on this window and no referrer.
  link.rel = 'noopener noreferrer';
  return link;
}

type Attributes = Readonly<Record<string, string | number>>;

export function svg<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Attributes = {},
  ...children: readonly Child[]
): SVGElementTagNameMap[Tag] {
  // Without the SVG namespace the browser would make an unknown HTML element that draws nothing.
  const element = document.createElementNS('http://www.w3.org/2000/svg', tag);
  // Attributes are set by name, as SVG properties such as `className` cannot simply be assigned a
  // string.
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  element.append(...children.filter(present));
  return element;
}
