// What is pressed while the map shows and the code that answers is still on its way. It is answered once that code
// is there, in the same order.
import type { MapHandle } from '../../map/map-handle.ts';

/** Nobody waits for an answer longer than this. */
const PATIENCE_MS = 10_000;

/** Buttons that only that code hears. */
const BUTTONS = '#mDumps, #mStations, #mGpx';

export interface LateAnswers {
  /** A press on the map, its release and the wish for a menu each come by themselves. */
  hearPress(event: PointerEvent): void;
  hearKey(event: KeyboardEvent): void;
}

/** The answer ends the listening and has all of it answered. */
export function hearEarlyPresses(
  map: Pick<MapHandle, 'isMapTarget' | 'touchCount'>,
): (answers: LateAnswers) => void {
  const life = new AbortController();
  const early = { signal: life.signal, capture: true };
  const kept: { readonly at: Event; answer(answers: LateAnswers): void }[] = [];
  /** The last one on the map: a drag after it would put other ground under its place. */
  let press: PointerEvent[] | null = null;

  function keepPress(event: PointerEvent): void {
    if (!map.isMapTarget(event.target)) return;
    if (event.type === 'contextmenu') event.preventDefault();
    if (event.type !== 'pointerdown') {
      press?.push(event);
      return;
    }
    const hasFingerDown = map.touchCount() > 0;
    const own = [event];
    press = hasFingerDown ? null : own;
    kept.push({
      at: event,
      answer({ hearPress }) {
        if (press === own) own.forEach(hearPress);
      },
    });
  }

  for (const type of ['pointerdown', 'pointerup', 'contextmenu'] as const) {
    window.addEventListener(type, (event) => keepPress(event as PointerEvent), early);
  }
  // Whoever has answered a key by now says so in its event.
  window.addEventListener(
    'keydown',
    (at) => {
      if (!at.repeat) kept.push({ at, answer: ({ hearKey }) => hearKey(at) });
    },
    { signal: life.signal },
  );
  window.addEventListener(
    'click',
    (at) => {
      const button = (at.target as Element).closest<HTMLElement>(BUTTONS);
      if (button) kept.push({ at, answer: () => button.click() });
    },
    early,
  );
  return (answers) => {
    life.abort();
    const now = performance.now();
    for (const { at, answer } of kept) if (now - at.timeStamp < PATIENCE_MS) answer(answers);
  };
}
