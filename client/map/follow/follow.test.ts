import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { fakeMapInHand } from '../camera/fake-camera-map.ts';
import { createFollow } from './follow.ts';

const HERE = [11, 47] as const;

/** A map that has flown to its user and follows them, from 9 km. */
async function followingMap(isReduced: boolean) {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', new EventTarget());
  vi.stubGlobal('navigator', { platform: '' });
  const runtime = fakeRuntime();
  const { ctx, S, frame, ...map } = fakeMapInHand(runtime, () => 1800);
  Object.assign(ctx.env, { REDUCED: isReduced });
  map.resize(390, 844);
  ctx.homeCamera(S.region!, 11.2, 47, 9000, 40, 50);
  const [x, z] = frame.toWorld(...HERE);
  const follow = createFollow({
    camera: ctx.camera,
    target: ctx.controls.target,
    locate() {
      ctx.flyTo(...HERE, { dist: 9000 });
      return true;
    },
    meWorld: () => ({ x, z }),
    groundY: () => 1800 * S.exag,
    flight: () => ctx.fly,
    departures: ctx.departures,
    now: runtime.ticksMs,
  });
  const seconds = (count: number) => map.frames(60 * count, () => follow.step(runtime.ticksMs()));
  follow.press();
  await seconds(3);
  expect([follow.state, ctx.cameraPose().lon]).toEqual(['follow', expect.closeTo(11, 5)]);
  return { ctx, follow, seconds };
}

test.each([
  ['flown to', false],
  ['flown to', true],
  ['shown at once', false],
])('who asks for a place that is %s stays there, with less motion: %s', async (way, isReduced) => {
  const { ctx, follow, seconds } = await followingMap(isReduced);
  const place = { lon: 11.03, lat: 47.01 };
  if (way === 'flown to') ctx.flyTo(place.lon, place.lat, { dist: 4500 });
  else ctx.setCameraPose({ ...place, dist: 4500 });
  await seconds(5);
  const { lon, lat } = ctx.cameraPose();
  expect([lon, lat]).toEqual([expect.closeTo(place.lon, 5), expect.closeTo(place.lat, 5)]);
  expect(follow.state).toBe('off');
});
