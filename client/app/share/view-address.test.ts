// Somebody looks up a summit, goes on with the map and shares the view: friends see just that, whatever their windows.
// SEEDS=1500 tries more ways to go on.
import { MathUtils } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { compactHref, urlState } from '../../core/address/urlstate.ts';
import { decodeHash } from '../../core/address/viewhash.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { REGIONS } from '../../geo/regions.ts';
import { fakeCameraMap, fakeMapInHand } from '../../map/camera/fake-camera-map.ts';
import type { ShellContext } from '../shell-context.ts';
import { isBesideWindow } from './place-in-window.ts';
import { createViewAddress } from './view-address.ts';

/**
 * Hoisted so that the factory of `vi.mock`, which runs before the rest of this module, can use it.
 * Tests change its `pathname` to choose what the address names.
 */
const address = vi.hoisted(() => new URL('https://map.example'));
vi.mock('../../core/address/urlstate.ts', async () => {
  const { createAddressState } = await import('../../core/address/address-state.ts');
  vi.stubGlobal('location', address);
  const history = { state: {}, replaceState() {}, pushState() {} };
  const page = Object.assign(new EventTarget(), { location: address, history, performance });
  return { BASE: '/', ...createAddressState(page as unknown as Window, '/') };
});

const { lerp, seededRandom } = MathUtils;
/**
 * Draws on from the seed set last, so a failing seed gives the same view and the same drag when it
 * is run again.
 */
const random = (from: number, to: number) => lerp(from, to, seededRandom());
const SEEDS = Number(process.env.SEEDS ?? 50);
type Size = readonly [width: number, height: number];
const PHONE: Size = [390, 700];
const DESK: Size = [1280, 800];
const HABICHT = { lon: 11.2914, lat: 47.0412 };
const SEARCHED = { ...HABICHT, d: 7000, az: 0, tilt: 50 };
/**
 * Smooth ground between 1100 and 2500 m, so that the look point changes its height as the map is
 * dragged.
 */
const hills = (x: number, z: number) => 1800 + 700 * Math.sin(x / 2300) * Math.cos(z / 1900);

// The last test leaves another path in the shared `address`.
beforeEach(() => {
  address.pathname = '/habicht';
});

/** Whose map has come to `view` before the summit was opened. */
function mapOf(size: Size, { lon, lat, d, az, tilt }: typeof SEARCHED) {
  const [width, height] = size;
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('navigator', { platform: '' });
  vi.stubGlobal('innerWidth', width);
  vi.stubGlobal('innerHeight', height);
  const map = fakeMapInHand(fakeRuntime(), hills);
  const { ctx, S } = map;
  map.resize(width, height);
  // Handed to the view address as its open overlays; tests add a sheet to it to have a panel open.
  const open = new Set<string>();
  const onCameraChange = (moved: () => void) => ctx.controls.addEventListener('change', moved);
  const { viewUrl } = createViewAddress({
    S,
    map: Object.assign(ctx, { onCameraChange }),
    runtime: ctx.env.runtime,
    overlays: { open },
    env: { season: {} },
    neighbours: { mapOv: { shareState: () => ({}) } },
    setLayerParams() {},
  } as unknown as ShellContext);
  ctx.homeCamera(REGIONS.alps, lon, lat, d, az, tilt);
  // Set after `homeCamera`, so the camera stands at its view when the summit becomes the anchor.
  // `urlState` is shared by all maps of these tests, and each new map sets it afresh.
  urlState.anchor = HABICHT;
  return {
    ...map,
    open,
    // Six moves with a frame after each, as a hand would make them. The hundred frames after
    // letting go give the map time to come to rest before anything is shared.
    async drag(from: Size, to: Size) {
      map.point('pointerdown', ...from);
      for (let move = 1; move <= 6; move++) {
        map.point('pointermove', lerp(from[0], to[0], move / 6), lerp(from[1], to[1], move / 6));
        await map.frames(1);
      }
      map.point('pointerup', ...to);
      await map.frames(100);
    },
    share() {
      ctx.camera.updateMatrixWorld(); // as each drawn frame does
      return compactHref(viewUrl());
    },
  };
}

/** Where the page of somebody who opens the link comes to rest. */
function restOf(link: string, [width, height]: Size) {
  const { ctx, S } = fakeCameraMap(fakeRuntime(), hills);
  ctx.camera.aspect = width / height;
  ctx.camera.updateProjectionMatrix();
  // The numbers in the hash win over the summit's position. A link without `lon` and `lat`
  // therefore starts at the summit itself.
  const view = [...decodeHash(link.split('#')[1] ?? '')].map(([key, value]) => [key, +value]);
  const { lon, lat, d, az, tilt } = { ...HABICHT, ...Object.fromEntries(view) };
  ctx.homeCamera(REGIONS.alps, lon, lat, d, az, tilt);
  ctx.camera.updateMatrixWorld();
  // A page flies to the summit only if the link names it and it lies beside this window. The
  // aspect set above matters here: the same link may fly on a narrow phone and stay on a wide
  // desk.
  const isFlying = link.startsWith('/habicht') && isBesideWindow({ S, map: ctx }, HABICHT);
  return isFlying ? HABICHT : { lon, lat };
}

test.each([
  ['a phone', PHONE],
  ['a desk', DESK],
])('a link from %s stays on the slope that the map was dragged to', async (_, size) => {
  for (let seed = 0; seed < SEEDS; seed++) {
    seededRandom(seed + 1);
    // The distance is drawn by its exponent, from about 500 m to 20 km, so that near views come up
    // as often as far ones.
    const [d, az, tilt] = [10 ** random(2.7, 4.3), random(-180, 180), random(5, 80)];
    const { ctx, frame, open, drag, share } = mapOf(size, { ...HABICHT, d, az, tilt });
    // Every other seed has the summit's panel open, since an open panel can keep the name in the
    // link.
    if (seed % 2) open.add('sheetPlace');
    const [x0, y0] = [random(0, size[0]), random(0, size[1])];
    // Drawn first as a limit for both directions, which makes short drags common. None goes
    // further than half the window.
    const reach = random(0, 0.5);
    const [right, down] = [random(-reach, reach) * size[0], random(-reach, reach) * size[1]];
    await drag([x0, y0], [x0 + right, y0 + down]);
    const link = share();
    const look = ctx.target();
    for (const window of [PHONE, DESK]) {
      const { lon, lat } = restOf(link, window);
      const [x, z] = frame.toWorld(lon, lat);
      const offM = Math.hypot(x - look.x, z - look.z);
      const story = `seed ${seed}, ${link} in ${window}`;
      // The slack grows with the distance: 90 m for a camera 1000 m away, 810 m for one at 10 km.
      expect(offM, story).toBeLessThan(0.08 * ctx.viewDistance() + 10);
    }
  }
});

test('a link names the summit right after the search, and while its panel is open until the map goes on', async () => {
  const searched = mapOf(DESK, SEARCHED);
  expect(searched.share()).toMatch(/^\/habicht#/);
  // A panel slides the picture aside.
  searched.open.add('sheetPlace');
  searched.ctx.setViewOffset(...DESK, -400, 0);
  expect(searched.share()).toMatch(/^\/habicht#/);

  // Looks about 3 km west of the summit, from 7 km away. That is too far off for the link to name
  // it, until its panel is open.
  const tapped = mapOf(DESK, { ...SEARCHED, lon: HABICHT.lon - 0.04 });
  expect(tapped.share()).toMatch(/^\/#/);
  tapped.open.add('sheetPlace');
  expect(tapped.share()).toMatch(/^\/habicht#/);
  await tapped.drag([600, 400], [580, 420]); // as hands do while they look
  expect(tapped.share()).toMatch(/^\/habicht#/);
  // 200 pixels sideways count as going on with the map, where the 20 before did not. The name goes
  // although the panel is still open.
  await tapped.drag([600, 400], [400, 400]);
  expect(tapped.share()).toMatch(/^\/#/);
});

test('whatever else the path names stays in it', () => {
  address.pathname = '/tour/habicht-9k2';
  // The view is some 15 km south of the summit, where `/habicht` would be dropped. A path that
  // names something else is kept however far the map has gone.
  expect(mapOf(PHONE, { ...SEARCHED, lat: 46.9 }).share()).toMatch(/^\/tour\/habicht-9k2#/);
});
