/** Told of each font that comes from now on. Safari has an event for that, too, but never sends it. */
export function onFontLoad(heard: () => void): void {
  for (const face of document.fonts) {
    // One that can't be had changes no letter.
    if (face.status !== 'loaded') face.loaded.then(heard, () => {});
  }
}
