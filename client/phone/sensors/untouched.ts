// Whether somebody has begun to use the page: until then it may still give way to a newer one.

/** Answers whether anybody has pressed or scrolled since. */
export function watchTouch(page: Window = window): () => boolean {
  let isTouched = false;
  for (const type of ['pointerdown', 'wheel']) {
    page.addEventListener(
      type,
      () => {
        isTouched = true;
      },
      { capture: true, passive: true, once: true },
    );
  }
  return () => isTouched;
}
