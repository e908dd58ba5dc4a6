/*
 * Runs the phone's sensor code against a fake shell instead of a real phone. `start` puts that
 * shell on `globalThis` and answers the plugins that the code under test is built from; a test
 * then emits native events into the shell, or counts the calls that reached it. All of them share
 * the one `shell` variable, so `start` has to come before `called` and `shell.emit`. What must
 * outlast a start goes through a fake local store, which a second instance then reads.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { PositionFix } from '../../map/follow/position-fix.ts';
import { createPlugins } from '../bridge/plugins.ts';
import { createFakeShell, type FakePhone, type FakeShell } from '../fake/fake-shell.ts';
import { createFakeFiles } from '../index/fake-files.ts';
import { createBackButton } from './back-button.ts';
import { cachedDeviceProfile, readDeviceProfile } from './device-profile.ts';
import { createPhonePosition, geoError } from './geolocation.ts';
import { phoneHeadings } from './heading.ts';
import { createPhoneHeat } from './heat.ts';
import { createLastView } from './last-view.ts';
import { brushEvent } from './volume-brush.ts';

const FIX = { timestamp: 5, coords: { latitude: 47.2, longitude: 11.3, accuracy: 8 } };
/**
 * A timer fires after the promise callbacks that are already waiting, so by then the fake plugins
 * have answered and their listeners are attached.
 */
const settled = () => new Promise((done) => setTimeout(done));

let shell: FakeShell;
/**
 * Replaces the shared shell, so `called` counts from zero again after each start.
 */
function start(phone: Partial<FakePhone> = {}) {
  shell = createFakeShell({ disk: createFakeFiles(), phone });
  globalThis.phoneShell = shell;
  return createPlugins();
}
const called = (name: string) => shell.calls.filter(([each]) => each === name).length;

beforeEach(() => {
  // A bare event target and an empty navigator offer no sensors of their own, so whatever a test
  // hears comes from the fake shell.
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('navigator', {});
});
afterEach(() => {
  globalThis.phoneShell = undefined;
  vi.unstubAllGlobals();
});

// The codes are those of the web's GeolocationPositionError: 1 for denied, 2 for unavailable, 3
// for timed out. A message that speaks of neither a refusal nor a timeout ends as 2.
test.each([
  ['Location permission was denied', 1],
  ['Not authorised', 1],
  ['The request timed out', 3],
  ['no satellites', 2],
])('a position that fails with %j has the code %i', (message, code) => {
  expect(geoError(new Error(message))).toMatchObject({ code, message, TIMEOUT: 3 });
});

test('the page asks the phone for its position, which the next start remembers', async () => {
  const plugin = start({ position: FIX });
  const { local } = fakeRuntime();
  const note = vi.fn();
  const parts = { local, note, isAndroid: true };
  const position = createPhonePosition(plugin, parts);
  const page = { geolocation: undefined } as unknown as Navigator;
  expect(position.installGeolocation(page)).toBe(true);

  const heard = vi.fn();
  const watch = page.geolocation.watchPosition(heard);
  await settled();
  shell.emit('Geolocation', 'watchPosition', FIX);
  // Only one position was emitted here; the other call comes of the position that the fake phone
  // started with.
  expect(heard).toHaveBeenCalledTimes(2);
  expect(heard.mock.lastCall?.[0]).toMatchObject({ coords: { latitude: 47.2, altitude: null } });
  // Two equal fixes were heard, yet the declination is set and the position noted just once.
  expect(called('VelmoraNative.setDeclinationAt')).toBe(1);
  expect(note.mock.calls).toEqual([['fix', '47.20000, 11.30000 ±8 m']]);

  page.geolocation.clearWatch(watch);
  // Cleared before the phone has told its id.
  page.geolocation.clearWatch(page.geolocation.watchPosition(heard));
  await settled();
  // The second watch was cleared at once, while its native id was still on the way. The phone must
  // be told all the same when the id arrives, or it would go on measuring for nobody.
  expect(called('Geolocation.clearWatch')).toBe(2);
  shell.emit('Geolocation', 'watchPosition', FIX);
  expect(heard).toHaveBeenCalledTimes(2);
  expect(createPhonePosition(plugin, parts).savedFix()).toMatchObject({ lat: 47.2, t: 5 });
});

test('the compass runs until nobody listens any more', async () => {
  const headings = phoneHeadings(start());
  const [first, second] = [vi.fn(), vi.fn()];
  const options = { fromTap: false, note: vi.fn() };
  const stops = [headings(first, options), headings(second, options)];
  await settled();
  // Both listeners share one native compass. The first to leave only stops hearing; the phone's
  // sensor is stopped with the last.
  stops[0]();
  shell.emit('VelmoraNative', 'heading', { heading: 12, source: 'x' });
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1]);
  expect(called('VelmoraNative.stopHeading')).toBe(0);
  stops[1]();
  expect(called('VelmoraNative.stopHeading')).toBe(1);
});

test('a phone without a compass says so, and the web view is asked', async () => {
  const note = vi.fn();
  // The notes come in the order of the attempts: first the phone's compass, then the web's own
  // orientation events, which the stubbed window lacks.
  phoneHeadings(start({ hasCompass: false }))(vi.fn(), { fromTap: false, note });
  await settled();
  expect(note.mock.calls).toEqual([
    ['no compass on this device'],
    ['no DeviceOrientation in this browser'],
  ]);
});

test('only a change of heat is told, and who comes later hears it at once', async () => {
  const heat = createPhoneHeat(start({ heat: 'fair' }), vi.fn());
  const heard = vi.fn();
  heat.onThermal(heard);
  heat.installThermal();
  await settled();
  for (const state of ['serious', 'severe', 'what?']) {
    shell.emit('VelmoraNative', 'thermal', { state });
  }
  heat.onThermal(heard);
  // 'fair' at the start is told as 'light'. 'serious' and 'severe' together make one call, since
  // the second changes nothing, and the unknown state makes none. The last call is the late
  // listener's, who gets the present state without an event.
  expect(heard.mock.calls).toEqual([['light'], ['severe'], ['severe']]);
});

test('a volume key holds its brush from its press to its release', () => {
  const press = { key: 'down', action: 'down' };
  const keys = [
    press,
    { ...press, repeat: 1 },
    { key: 'down', action: 'up' },
    { key: 'mute', action: 'down' },
  ];
  // Key 'down' holds brush A. Its repeat of 1 gives null, so a key held on does not press again,
  // and 'mute' has no brush.
  expect(keys.map(brushEvent)).toEqual([
    { brush: 'A', on: true },
    null,
    { brush: 'A', on: false },
    null,
  ]);
});

test('back undoes first, then goes through the history, then leaves', async () => {
  const history = { back: vi.fn() };
  const button = createBackButton(start(), history);
  button.installBackButton();
  // A handler that answers true has used up the press, so neither the history nor the exit may
  // follow. After false, `canGoBack` decides between those two.
  button.setBackHandler(() => true);
  shell.emit('App', 'backButton', { canGoBack: true });
  expect(history.back).not.toHaveBeenCalled();
  button.setBackHandler(() => false);
  shell.emit('App', 'backButton', { canGoBack: true });
  expect([history.back.mock.calls.length, called('App.exit')]).toEqual([1, 0]);
  shell.emit('App', 'backButton', { canGoBack: false });
  expect(called('App.exit')).toBe(1);
});

test('the next start knows the phone, and what no phone tells is null', async () => {
  const { local } = fakeRuntime();
  const gpu = () => ({ webgl: 'none', renderer: null, vendor: null, maxTexture: null });
  expect(cachedDeviceProfile(local)).toBeNull();
  await readDeviceProfile(start({ info: { physicalMemory: 4e9 } }), local, gpu);
  expect(cachedDeviceProfile(local)).toMatchObject({
    memory: { total: 4e9, avail: null },
    model: null,
  });
});

const HUT = { lon: 11, lat: 47 };
const HOME = { lon: 11.57, lat: 48.14 };
const TRAILHEAD = { lon: 10.4, lat: 46.9 };
/**
 * The distance, direction and tilt of this view must survive wherever the phone turns out to be;
 * only `lon` and `lat` are replaced.
 */
const LEFT = { lon: 0.5, lat: 42.7, d: 5000, az: 30, tilt: 60 };

// Each row gives the saved fix, the phone's fresh answer (null when it stays silent) and the view
// expected. In the third, 0.01 degrees of longitude at latitude 47 are about 760 m, less than the
// 1500 m accuracy of the answer, so the saved place stands.
test.each([
  ['where the phone is, as near as it was left', HUT, HUT, { ...LEFT, ...HUT }],
  ['where the phone has got to', HUT, TRAILHEAD, { ...LEFT, ...TRAILHEAD }],
  [
    'where the phone was, when it only roughly knows',
    HUT,
    { lon: 11.01, lat: 47 },
    { ...LEFT, ...HUT },
  ],
  ['where the phone was, when it does not answer', HUT, null, { ...LEFT, ...HUT }],
  ['where it was left, away from the map', HUT, HOME, LEFT],
  ['where it was left, when the phone was never asked', null, HUT, LEFT],
])('the app opens %s', async (_, known, now, opened) => {
  const { local } = fakeRuntime();
  const ask = async () => {
    // A promise that never settles leaves the race in `findPhone` to `start`, which ends it with
    // null, and so with the saved fix.
    if (!now) return new Promise<never>(() => {});
    return { ...now, acc: 1500 } as PositionFix;
  };
  const fix = known && { ...known, acc: 9, alt: null, t: 1 };
  const view = createLastView(local, () => fix, ask);
  view.keepView(LEFT);
  const start = new Promise((end) => setTimeout(end));
  // The map of this test ends at latitude 48, so HOME at 48.14 lies off it.
  expect(await view.startView(async ({ lat }) => lat < 48, start)).toEqual(opened);
  // A write that was cut short, as in an app that is killed.
  local.write('velmora.lastPose', '{"lon":');
  // Without a saved fix the phone is not asked at all, and the broken text gives no pose, so
  // nothing is left to open at.
  const next = createLastView(local, () => null);
  expect(await next.startView(async () => true, start)).toBeNull();
});
