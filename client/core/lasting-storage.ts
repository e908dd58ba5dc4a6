// What people make here lies in the browser's storage, which browsers clear by rules of their own.

let isAsked = false;

/**
 * Asks the browser to leave what is stored when the disk fills up. For the first thing that a person makes, not at the
 * start: some browsers ask the person in turn.
 */
export function keepStored(): void {
  if (isAsked) return;
  isAsked = true;
  globalThis.navigator?.storage?.persist?.().catch(() => {}); // refused: then it lasts as long as the browser likes
}

/** Some browsers delete what a site has stored after seven days without a visit, unless it is on the home screen. */
export const isForgetful = (): boolean =>
  'ongesturechange' in globalThis && !matchMedia('(display-mode: standalone)').matches;
