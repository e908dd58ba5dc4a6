/*
 * Checks the ring's scale, its track and the hour in the address against worked numbers. Places on
 * the ring are fractions of a turn, with noon at 0, sunset at 0.25, midnight at 0.5 and sunrise at
 * 0.75, whatever the season. The last test joins the real shadows and address writer through a
 * fake runtime, so time passes just when the test advances it.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { CastShadowsOptions } from '../../map/ports/cast-shadows.ts';
import { createCastShadows } from '../../sky/cast-shadows.ts';
import type { ShellContext } from '../shell-context.ts';
import {
  ringFraction,
  ringMinutes,
  startWinding,
  sunWindow,
  twilightNear,
  wind,
} from './ring-scale.ts';
import { ringTrack } from './ring-track.ts';
import { createSunAddress } from './sun-address.ts';

/**
 * Minutes of the day: 7:45 and 16:20.
 */
const WINTER = { rise: 465, set: 980 };

test('noon, sunset, midnight and sunrise stand at the quarters, and each minute comes back', () => {
  const places = [720, 980, 0, 1440, 465, -5].map((m) => ringFraction(m, WINTER));
  expect(places).toEqual([0, 0.25, 0.5, 0.5, 0.75, 0.5]);
  // Just short of midnight must give 1439, since a minute rounded up to 1440 would belong to the
  // next day.
  expect([0.5, 0.4999999, 1, -0.25].map((s) => ringMinutes(s, WINTER))).toEqual([
    0, 1439, 720, 465,
  ]);
  // Also without a sunrise, and with times that are no whole minutes: rounding there and back must
  // not lose a minute.
  for (const sun of [WINTER, null, { rise: 300.4, set: 1260.7 }]) {
    for (let m = 0; m < 1440; m++) expect(ringMinutes(ringFraction(m, sun), sun)).toBe(m);
  }
});

// Of the sun's centre without refraction, which is some five minutes inside an almanac's times.
test.each([
  ['2026-12-21', [47.27, 11.39], [484.4, 980.6]],
  ['2027-03-21', [46.42, 9.85], [387.3, 1109.2]],
  ['2027-06-21', [47.27, 11.39], [324.2, 1268.2]],
  ['2026-12-21', [42.65, 1.55], [505.9, 1037.8]],
  ['2027-06-21', [42.65, 1.55], [381.4, 1289.8]],
] as const)('on %s the sun rises and sets over %j as an ephemeris has it', (day, place, times) => {
  const sun = sunWindow(day, place[0], place[1]);
  expect(Math.abs((sun?.rise ?? 0) - times[0])).toBeLessThan(0.5);
  expect(Math.abs((sun?.set ?? 0) - times[1])).toBeLessThan(0.5);
});

test('in the far north the winter sun does not rise', () => {
  expect(sunWindow('2026-12-21', 75, 11)).toBeNull();
});

test('a drag past midnight leads into the next day, and back again', () => {
  let winding = startWinding(ringFraction(1410, WINTER));
  // Starts at 23:30, a little before 0.5. The day changes at 0.5 and not at 0, so passing noon
  // leaves it at 1. From 0.51 back to 0.49 takes a day off, and the leap from 0.2 to 0.51 goes
  // forward through midnight again.
  const days = [0.52, 0.75, 0, 0.49, 0.51, 0.49, 0.2, 0.51].map((s) => {
    const next = wind(winding, s);
    winding = next;
    return next.days;
  });
  expect(days).toEqual([1, 1, 1, 1, 2, 1, 1, 2]);
  // From noon to 0.9 the shorter way leads back through the morning, which crosses no midnight.
  expect(wind(startWinding(0), 0.9).days).toBe(0);
});

test('the track is a stadium where the corners are round, and the nearest point lies on it', () => {
  const track = ringTrack(0, 0, 200, 40, 999);
  // Adding 0 turns a rounded -0 into 0, which toEqual tells apart.
  const at = (s: number) => track.at(s).map((px) => Math.round(1000 * px) / 1000 + 0);
  expect([0, 0.25, 0.5, 0.75, 1].map(at)).toEqual([
    [100, 0],
    [200, 20],
    [100, 40],
    [0, 20],
    [100, 0],
  ]);
  const { s, d } = track.nearest(230, 20);
  expect([s, d].map((x) => Math.round(100 * x) / 100)).toEqual([0.25, 30]);
});

test('dusk and dawn warm the ring near them', () => {
  expect(twilightNear(0.25)).toEqual({ w: 1, s: 0.25 });
  expect(twilightNear(0.75)).toEqual({ w: 1, s: 0.75 });
  expect(twilightNear(0.285).w).toBeCloseTo(0.5, 6);
  expect(twilightNear(0.5).w).toBe(0);
});

test('whoever sets the hour, the address takes the first at once, the last for sure, and few between', async () => {
  const runtime = fakeRuntime();
  const address = new URL('http://map.test/?sun=0700');
  const written: string[] = [];
  // Stands in for the page: createSunAddress asks for a new address, and the page calls writeHour
  // on it. That function is assigned further down, before the first call.
  const write = () => {
    writeHour(address);
    written.push(address.search);
  };
  const shadows = createCastShadows({
    clock: runtime,
    time: 420,
    date: () => null,
    poke() {},
  } as Partial<CastShadowsOptions> as CastShadowsOptions);
  const wxPreview = { before: null as { override: number | null } | null };
  const ctx = { runtime, map: { castShadows: shadows }, neighbours: { wxPreview } };
  const { writeHour } = createSunAddress(ctx as unknown as ShellContext, write);
  write(); // for another layer
  // A hundred steps of 10 ms make one second without a pause of 400 ms. The first step writes at
  // once, the others wait for the quiet, and the last minute, 699, is 11:39.
  for (let minute = 600; minute < 700; minute++) {
    shadows.setTime(minute);
    await runtime.advance(10);
  }
  await runtime.advance(1000);
  expect([written[0], written[1], written.at(-1)]).toEqual(['?sun=0700', '?sun=1000', '?sun=1139']);
  expect(written.length).toBeLessThan(8);

  // A step back leads to an older address, which is written anew.
  address.search = '';
  write();
  expect(address.search).toBe('?sun=1139');
  // While a preview holds the earlier hour, that one counts: moving the shadows to 900 leaves
  // 11:39 in the address.
  wxPreview.before = { override: 699 };
  shadows.setTime(900);
  await runtime.advance(1000);
  expect(address.search).toBe('?sun=1139');
  wxPreview.before = null;
  // Nothing is waiting by now, so the hour leaves the address without any time passing.
  shadows.setTime(null);
  expect(address.search).toBe('');
  address.search = '?sun=1139';
  write();
  expect(address.search).toBe('');
  await runtime.advance(1000);
  expect(runtime.waiting()).toBe(0);
});
