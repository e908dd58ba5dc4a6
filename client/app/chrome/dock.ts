/** A length of the page's styles, such as what a docked panel takes; 0 when there is none. */
export const dockPx = (name: string): number =>
  Number.parseFloat(getComputedStyle(document.body).getPropertyValue(name)) || 0;
