import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { createWxPreview } from './wx-preview.ts';

const DAYS = ['mon', 'tue', 'wed'];

function fake({ on = false, override = null as number | null, snow = true, reduced = false } = {}) {
  const clock = fakeRuntime();
  const state = { day: 0, seen: [] as number[] };
  const shadows = {
    on,
    override,
    minutes: () => shadows.override ?? 600,
    setTime(minutes: number | null) {
      shadows.override = minutes;
    },
  };
  const preview = createWxPreview({
    clock,
    shadows,
    enabled: () => true,
    dayIndex: (iso) => DAYS.indexOf(iso),
    shown: () => state.day,
    showDay(index) {
      state.day = index;
      state.seen.push(index);
    },
    snowShown: () => snow,
    reduced: () => reduced,
  });
  return { clock, state, shadows, preview };
}

test('a sweep loads no day, a rest shows one, and leaving brings the chosen day back', async () => {
  const { clock, state, preview } = fake();
  for (const day of ['tue', 'wed', 'tue']) {
    preview.hover(day, 0);
    await clock.advance(100);
  }
  preview.hover('no data', 0);
  await clock.advance(500);
  expect(state.seen).toEqual([]);
  preview.hover('wed', 0);
  await clock.advance(150);
  expect([preview.committed, state.day]).toEqual([0, 2]);
  preview.hover('no data', 0);
  await clock.advance(150);
  expect(state.day).toBe(0);
  preview.hover('wed', 0);
  await clock.advance(150);
  preview.hover(null);
  expect([preview.active, state.day]).toEqual([false, 0]);
});

test('a day chosen meanwhile stays, and so does one with another place in a new calendar', async () => {
  const { clock, state, preview } = fake();
  preview.hover('tue', 0);
  await clock.advance(150);
  preview.commit(1);
  preview.hover(null);
  expect(state.day).toBe(1);

  preview.hover('wed', 0);
  preview.rebase(0);
  await clock.advance(500);
  preview.hover(null);
  expect(state.seen).toEqual([1, 0]);
});

test.each([null, 480])('the hour glides there and back to %s', async (override) => {
  const { clock, shadows, preview } = fake({ on: true, override });
  preview.hover('mon', 1440);
  await clock.advance(50);
  expect(shadows.override).toBeGreaterThan(override ?? 600);
  expect(shadows.override).toBeLessThan(1439);
  await clock.advance(2000);
  expect(shadows.override).toBe(1439);
  preview.hover(null);
  await clock.advance(50);
  // Back over the chart before the way home has ended.
  preview.hover('mon', 700);
  preview.hover(null);
  expect(preview.before?.override).toBe(override);
  await clock.advance(2000);
  expect([shadows.override, preview.before]).toEqual([override, null]);
  expect(clock.waiting()).toBe(0);
});

test('with nothing on the map that has a time, a hover does nothing', async () => {
  const { clock, state, preview } = fake({ snow: false });
  preview.hover('wed', 0);
  await clock.advance(500);
  expect([preview.active, state.seen]).toEqual([false, []]);
});
