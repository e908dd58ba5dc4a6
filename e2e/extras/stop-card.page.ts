// Runs in the page: the card of a lift's station, whose resort closes it.
import { browserRuntime } from '../../client/core/runtime.ts';
import { stopCard } from '../../client/extras/stops/stop-card.ts';

let nowMs = Date.UTC(2027, 0, 20, 9);
let state = 'open';

export function open(): void {
  const { head, more, opened } = stopCard(
    {
      _k: '',
      k: 'C',
      t: 1,
      n: 'Talstation',
      r: '',
      o: '',
      sc: 0,
      lon: 11,
      lat: 47,
      x: 0,
      z: 0,
    },
    {
      clock: { ...browserRuntime, nowMs: () => nowMs },
      sites: undefined,
      groundM: 1720,
      built: '',
      liftNews: () => () => ({ row: ['status', state], credit: { text: `Status: ${state}` } }),
    },
  );
  document.body.replaceChildren(head, ...more);
  opened?.();
}

/** Somebody comes back to the page in the next hour, when the lift is closed. */
export function comeBack(): void {
  state = 'closed';
  nowMs += 3_600_000;
  document.dispatchEvent(new Event('visibilitychange'));
}
