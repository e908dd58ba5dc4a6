/** A panel that tells of one thing has its name in the head, which stays while the rest scrolls. */
export function namePanel(panel: Element, name: HTMLElement): void {
  panel.querySelector('.sheet-head')?.firstElementChild?.replaceWith(name);
}
