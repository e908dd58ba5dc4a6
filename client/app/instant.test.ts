/*
 * Checks how two clocks, one of the strip and one of a card, share a single day and hour. setUp
 * builds real cast shadows on a fake runtime and fakes the rest of the shell, with the overlay
 * switch passed straight on to the shadows. The tests cover choosing a day, lending the shadows'
 * switch to the strip and giving it back, and keeping the hour until the last hold is gone.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { createCastShadows } from '../sky/cast-shadows.ts';
import { dayRow } from './days/fake-forecast.ts';
import { fakeNeighbours } from './fake-neighbours.ts';
import { createSharedInstants } from './instant.ts';
import type { ShellContext } from './shell-context.ts';
import { shellNews } from './shell-news.ts';

function setUp(startsOn = false) {
  const clock = fakeRuntime();
  const castShadows = createCastShadows({ clock, date: () => null, poke() {} } as never);
  castShadows.setOn(startsOn);
  const neighbours = fakeNeighbours();
  const kept: unknown[] = [];
  neighbours.mapOv = {
    ...neighbours.mapOv,
    isOn: () => castShadows.on,
    set(_, on, options) {
      castShadows.setOn(on);
      // Notes the keep option of each switch, true when none is given, so a test can tell a
      // borrowed switch from a lasting one.
      kept.push(options?.keep ?? true);
    },
  };
  const rows = [dayRow('2027-01-20'), dayRow('2027-01-21', { any: false })];
  let shown = 0;
  const ctx = {
    S: { rows },
    env: { row: () => rows[shown] },
    map: { castShadows },
    neighbours,
    async setDate(index: number) {
      // A date without a row arrives as -1 and changes nothing, so the day shown stays.
      if (rows[index]) shown = index;
    },
  };
  const instants = createSharedInstants({ ...ctx, news: shellNews() } as unknown as ShellContext);
  const [strip, card] = ['strip', 'card'].map(instants.timeFor);
  return { castShadows, instants, strip, card, kept };
}

test('a clock goes to each day of the calendar, also to one without snow yet', () => {
  const { card } = setUp();
  const goTo = (iso: string) => {
    card.setDate(iso);
    return [card.hasDate(iso), card.when().date];
  };
  expect(goTo('2027-01-21')).toEqual([true, '2027-01-21']);
  expect(goTo('2027-01-22')).toEqual([false, '2027-01-21']);
});

test("the strip's hour shows on the map, and its switch goes back with it", () => {
  const { castShadows, strip, card, kept } = setUp();
  const heard: number[] = [];
  card.onWhen(() => heard.push(card.when().minutes));
  strip.hold();
  strip.setMinutes(725);
  // 725 minutes after midnight is 12:05. The shadows were off, so setting the hour had to switch
  // them on first.
  expect([castShadows.on, castShadows.override, heard.at(-1)]).toEqual([true, 725, 725]);
  strip.release();
  expect([castShadows.on, castShadows.override]).toEqual([false, null]);
  expect(kept).toEqual([false, false]);
});

test('shadows that were on before, or that the reader switched, stay as they are', () => {
  const before = setUp(true);
  before.strip.setMinutes(725);
  before.strip.release();
  // The strip found the shadows on, so its release has nothing to revert, and with the shadows on
  // the hour stays as well.
  expect([before.castShadows.on, before.castShadows.override]).toEqual([true, 725]);
  const since = setUp();
  since.strip.setMinutes(725);
  // Marks the borrowed switch as the reader's own, so the release leaves the shadows on though
  // they were off before.
  since.instants.shadowsSwitched();
  since.strip.release();
  expect(since.castShadows.on).toBe(true);
});

test('the hour stays until the last clock has closed', () => {
  const { castShadows, strip, card } = setUp();
  card.hold();
  strip.hold();
  card.setMinutes(600);
  strip.release();
  // The card's hour never borrowed the switch, so the shadows are off here, and the card's hold
  // alone keeps the 600.
  expect(castShadows.override).toBe(600);
  card.release();
  expect(castShadows.override).toBeNull();
});
