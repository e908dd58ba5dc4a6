/**
 * Canvases and pictures lie in graphics memory, which the browser may take away while the page is in the background.
 * Heard once there is some again: canvases are blank by then, and pictures that were kept draw nothing any more.
 */
export function onPicturesLost(heard: () => void): void {
  // Each canvas in the page gets its own event, which does not bubble.
  document.addEventListener('contextrestored', heard, { capture: true });
}
