/*
 * Checks how long `getFix` goes on asking a device that gives no position, on a clock that the
 * tests move. The device's answer and the page's visibility can change during a search, as when a
 * phone is pocketed and taken out again.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { getFix } from './position-fix.ts';

const [REFUSED, UNAVAILABLE, LATE] = [1, 2, 3];
const HERE = { coords: { longitude: 11, latitude: 47, accuracy: 8 } } as GeolocationPosition;

/** A device that answers what it `knows`, and a page that asks it; `told` is the longitude or why there is none. */
function search(knows: GeolocationPosition | number) {
  const page = Object.assign(new EventTarget(), { hidden: false });
  vi.stubGlobal('document', page);
  // Looked up at each request, so a new answer counts from the next one on.
  const device = { knows };
  const getCurrentPosition: Geolocation['getCurrentPosition'] = (heard, failed) => {
    const { knows } = device;
    if (typeof knows !== 'number') heard(knows);
    else failed?.({ code: knows, PERMISSION_DENIED: REFUSED } as GeolocationPositionError);
  };
  const clock = fakeRuntime();
  // Longitude 11 cannot be mistaken for an error code from 1 to 3.
  const told: number[] = [];
  getFix(undefined, { getCurrentPosition } as Geolocation, clock).then(
    ({ lon }) => told.push(lon),
    ({ code }) => told.push(code),
  );
  return { device, page, clock, told };
}

test.each([
  ['refuses', REFUSED, 0],
  ['does not know', UNAVAILABLE, 10_000],
])('a device that %s is asked no longer than that can change', async (_, code, waitMs) => {
  const { clock, told } = search(code);
  // One millisecond short of the limit the search must still be open; a refusal has ended it by
  // now.
  await clock.advance(waitMs - 1);
  expect(told).toEqual(waitMs ? [] : [code]);
  await clock.advance(1);
  expect(told).toEqual([code]);
});

test('a device that has just been woken finds its user a moment later', async () => {
  const { device, page, clock, told } = search(UNAVAILABLE);
  await clock.advance(3000);
  // It was put into the pocket meanwhile.
  page.hidden = true;
  device.knows = LATE;
  await clock.advance(60_000);
  page.hidden = false;
  page.dispatchEvent(new Event('visibilitychange'));
  // The first moment after waking still brings no position, and that must not end the search.
  await clock.advance(500);
  device.knows = HERE;
  await clock.advance(1000);
  // A single entry also shows that the hidden minute, far beyond the 10 seconds above, was not
  // told as a failure.
  expect(told).toEqual([11]);
});
