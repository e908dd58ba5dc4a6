// Whether the user steers the map right now.
import { TEXT_FIELDS } from '../../core/text-fields.ts';
import { ACTIVE_MS } from './follow-rules.ts';

const isNoTyping = ({ target }: Event) =>
  !(target instanceof HTMLElement && target.matches(TEXT_FIELDS));

/** A press or a turn of the wheel counts on a `surface`, a key anywhere. `begun` hears of each first finger. */
export function watchSteering(
  surfaces: readonly Node[],
  now: () => number,
  begun: () => void,
): () => boolean {
  const held = new Set<number>();
  let untilMs = Number.NEGATIVE_INFINITY;
  const mark = () => {
    untilMs = now() + ACTIVE_MS;
  };
  const isOnMap = ({ target }: Event) =>
    target instanceof Node && surfaces.some((surface) => surface.contains(target));
  const early = { capture: true, passive: true };

  window.addEventListener(
    'pointerdown',
    (event) => {
      if (!isOnMap(event)) return;
      if (held.size === 0) begun();
      held.add(event.pointerId);
      mark();
    },
    early,
  );
  for (const type of ['pointerup', 'pointercancel'] as const) {
    window.addEventListener(
      type,
      ({ pointerId }) => {
        if (held.delete(pointerId)) mark(); // the view still swings out
      },
      early,
    );
  }
  const markIf = (counts: (event: Event) => boolean) => (event: Event) => {
    if (counts(event)) mark();
  };
  window.addEventListener('wheel', markIf(isOnMap), early);
  window.addEventListener('keydown', markIf(isNoTyping), early);
  window.addEventListener('gesturechange', mark, { passive: true });

  return () => held.size > 0 || now() < untilMs;
}
