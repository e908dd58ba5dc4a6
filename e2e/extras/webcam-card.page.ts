// Runs in the page: the card of a webcam over an empty map, at 13:20 on a day in January.
import '../../client/styles/look.css';
import '../../client/styles/map.css';
import '../../client/styles/cards.css';
import '../../client/places/card/place-card.css';
import { browserRuntime } from '../../client/core/runtime.ts';
import { webcamCard } from '../../client/extras/webcams/webcam-card.ts';

let nowMs = Date.UTC(2027, 0, 20, 12, 20);

export async function open(): Promise<void> {
  const card = document.createElement('section');
  card.id = 'ovCard';
  card.className = 'g-read open';
  const { head, more, opened } = webcamCard(
    {
      slug: 'eisgrat',
      title: 'Eisgrat',
      _k: 'eisgrat',
      sc: 0,
      url: '',
      lon: 11.12,
      lat: 47,
      x: 0,
      z: 0,
      elevation: 2912,
      azimuth: 40,
      thumb: `${location.origin}/webcam/eisgrat/current/400.jpg`,
    },
    {
      clock: { ...browserRuntime, nowMs: () => nowMs },
      network: { root: location.origin, label: 'Cams' },
      matchView: () => {},
      close: () => card.remove(),
      isOffline: () => !navigator.onLine,
    },
  );
  const [body, rest] = ['div', 'div'].map((tag) => document.createElement(tag));
  body.id = 'ovBody';
  rest.className = 'ovc-more';
  rest.append(...more);
  body.append(head, rest);
  card.append(body);
  document.body.replaceChildren(card);
  opened?.();
}

/** Somebody comes back to the page after so long. */
export function comeBack(minutes: number): void {
  nowMs += 60_000 * minutes;
  document.dispatchEvent(new Event('visibilitychange'));
}
