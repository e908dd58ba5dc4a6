/*
 * Checks where a dragged sheet comes to rest, and what the host tells a report about the shown
 * snow. The sheet's cases run through draggedHeight and restingSize in turn, as a real drag does,
 * in a window of 1000 px.
 */
import { expect, test } from 'vitest';
import { halfField } from '../../spot/fake-field.ts';
import { CELL, dayRow, fakeForecast } from '../days/fake-forecast.ts';
import { draggedHeight, restingSize } from './grab.ts';
import { createReportsHost } from './reports-host.ts';

test.each([
  [350, 200, 'closed'],
  [350, 0, 'short'],
  [350, -100, 'short'],
  [350, -250, 'tall'],
  [650, 0, 'tall'],
])('a sheet of %i px that is pulled down by %i px ends %s', (startPx, downPx, size) => {
  expect(restingSize(draggedHeight(startPx, downPx, 1000), 1000)).toBe(size);
});

test('a drag leaves the window room at both ends', () => {
  expect([-900, 900].map((downPx) => draggedHeight(350, downPx, 1000))).toEqual([850, 120]);
});

// The change is told only for today's row counted since last night, and the run only where
// stations have not corrected the field.
test.each([
  ['today', 0, 1, false, { changeCm: 50, run: '2027012000' }],
  ['today since three nights ago', 0, 3, false, { changeCm: null }],
  ['yesterday', -1, 1, false, { changeCm: null }],
  ['today as stations corrected it', 0, 1, true, { run: null }],
])('a report has the snow of %s as the forecast told it', (_, rel, since, isCorrected, told) => {
  const { ctx, S, ts } = fakeForecast([CELL]);
  S.rows = [dayRow('2027-01-20', { rel })];
  Object.assign(S, { dateIdx: 0, since });
  // Depths in metres, now and before: 2 m gives 200 cm, and 2 − 1.5 m gives the change of 50 cm.
  ts.tile(CELL).setFields(
    { ...halfField(1, 1, () => 2), isCorrected },
    halfField(1, 1, () => 1.5),
  );
  const host = createReportsHost(ctx, { stopFollowing: () => () => {} });
  expect(host.modelAt(...ts.centre(CELL))).toMatchObject({ depthCm: 200, ...told });
});
