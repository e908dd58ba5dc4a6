// Does something before the next paint, once for all who ask for it until then.
import type { Clock } from './runtime.ts';

/** What reads sizes waits for that: between two changes of the page, the browser would lay it out for each of them. */
export function onceAFrame({ nextFrame }: Pick<Clock, 'nextFrame'>, run: () => void): () => void {
  let isAsked = false;
  return () => {
    if (isAsked) return;
    isAsked = true;
    nextFrame(() => {
      isAsked = false;
      run();
    });
  };
}
