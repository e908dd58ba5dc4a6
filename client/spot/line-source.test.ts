/*
 * Drives the line reader with forecast files answered by hand and a clock moved by hand, so the
 * tests decide when a read lands, fails or may be repeated. The first ask for a point starts the
 * read of its cell, and the requests then follow one another: the day's index, its cell, and the
 * same pair for the base day if there is one. Requests and landings are counted, because a
 * needless read would leave the returned snow unchanged.
 */
import { expect, test } from 'vitest';
import { dayRow, fakeForecast } from '../app/days/fake-forecast.ts';
import { cellId } from '../geo/frame.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';
import { createLineReader } from './line-source.ts';

const CELL = 'E0111_N0469';
const [DAY, BASE] = ['2027-01-21', '2027-01-18'];

function fake({ cells = [CELL], isPhone = false } = {}) {
  const forecast = fakeForecast(cells);
  const { S, ctx } = forecast;
  S.rows = [18, 19, 20, 21].map((day) => dayRow(`2027-01-${day}`));
  const state = { landed: 0 };
  // The reader takes its limit of cells when it is created, so the phone flag has to be set before
  // that.
  Object.assign(forecast.env.QUALITY, { phone: isPhone });
  const reader = createLineReader(ctx);
  reader.onLineLanded(() => {
    state.landed++;
  });
  const ask = () => reader.lineSnowAt(11.15, 46.95);
  return { ...forecast, reader, state, ask };
}

const index = dayIndex('dezorozer_30m', [CELL], 100);

test('a line reads its cells once, keeps what the cache lets go, and tells all who show it', async () => {
  const { S, ask, answer, asked, reader, state } = fake();
  expect([ask(), ask(), reader.linePending('snow')]).toEqual([null, null, true]);
  // 0x4000 and 0x3c00 are the half floats 2 and 1, so the change is 2 - 1 = 1 m. The single
  // landing comes after both days are in.
  for (const [date, depth] of [
    [DAY, 0x4000],
    [BASE, 0x3c00],
  ]) {
    await answer(`${date}/index.json`, { ...index, date });
    await answer(`${CELL}.nq`, depth);
  }
  S.fields.clear();
  expect([ask(), reader.linePending('snow')]).toEqual([{ depth: 2, change: 1 }, false]);
  expect([asked.length, state.landed]).toEqual([4, 1]);
});

test('a line has the heights that have loaded: from afar, the drawn triangles cut across gorges', () => {
  const { ts, reader } = fake();
  const [at, loadedM, drawnM] = [[11.15, 46.95] as const, 1500, 1740];
  ts.surface = {
    sightHeightAt: () => loadedM,
    finestHeightAt: () => drawnM,
    slopeAspectAt: () => null,
  } as unknown as typeof ts.surface;
  const source = reader.lineSource();
  expect([source.heightAt(...at), source.sampleAt(...at).h]).toEqual([loadedM, loadedM]);
});

test('after a failure it is told when to ask again, and not asked for each point meanwhile', async () => {
  const { ask, answer, asked, reader, state, runtime } = fake();
  ask();
  await answer('index.json', new Error('503'));
  ask();
  // The failed key stays pending through the wait, which is what holds back the second ask. The
  // first landing tells of the failure, the next one of the wait's end.
  expect([asked.length, state.landed, reader.linePending('snow')]).toEqual([1, 1, true]);
  await runtime.advance(15_100);
  expect([state.landed, reader.linePending('snow')]).toEqual([2, false]);
  ask();
  expect(asked.length).toBe(2);
});

test('snow that was missing is read once it may be there', async () => {
  const { S, ask, answer, reader, state, runtime } = fake();
  S.since = 9; // no base day
  ask();
  await answer('index.json', { ...index, date: DAY });
  await answer(`${CELL}.nq`, new Error('404 a.nq.gz'));
  expect([ask(), reader.linePending('snow'), state.landed]).toEqual([null, false, 1]);
  // A read with a missing file is not noted in readMs, so REREAD_MS does not hold it back once
  // this shorter wait is over.
  await runtime.advance(60_100);
  expect([ask(), state.landed]).toEqual([null, 2]);
  // Lets the new read get as far as its request for the cell; the index is not answered a second
  // time.
  await runtime.advance(0);
  await answer(`${CELL}.nq`, 0x4000);
  expect(ask()?.depth).toBe(2);
});

test('the depth stands while the missing day before it is asked for again', async () => {
  const { ask, answer, runtime } = fake();
  ask();
  await answer(`${DAY}/index.json`, { ...index, date: DAY });
  await answer(`${CELL}.nq`, 0x4000);
  await answer(`${BASE}/index.json`, { ...index, date: BASE });
  await answer(`${CELL}.nq`, new Error('404 b.nq.gz'));
  expect(ask()?.depth).toBe(2);
  await runtime.advance(60_100);
  // This ask starts the new read, yet still gets the old entry, which has the day's field and null
  // for the base.
  expect(ask()?.depth).toBe(2);
});

test('a line with more cells than are kept has each read once', async () => {
  const cells = Array.from({ length: 60 }, (_, column) => cellId(60 + column, 469));
  const { S, answer, asked, reader } = fake({ cells, isPhone: true });
  S.since = 9; // no base day
  // Cells are a tenth of a degree wide: 6.05 is the middle of column 60, and each step lands in
  // the next one.
  const sample = () => cells.map((_, at) => reader.lineSnowAt(6.05 + at / 10, 46.95));
  let landings = 0;
  reader.onLineLanded(() => {
    // Sampling at each landing would go round for ever if evicted cells were read again; 500
    // bounds that.
    if (++landings < 500) sample();
  });
  sample();
  await answer('index.json', { ...dayIndex('dezorozer_30m', cells, 100), date: DAY });
  while (reader.linePending('snow') && landings < 500) await answer('.nq', 0x4000);
  // One index and 60 cells. The phone limit keeps 48, and REREAD_MS bars the 12 evicted ones, as
  // the clock stands still.
  expect([landings, asked.length]).toEqual([60, 61]);
  expect(sample().filter((snow) => snow?.depth === 2)).toHaveLength(48);
});
