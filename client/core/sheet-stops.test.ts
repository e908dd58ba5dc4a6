import { expect, test } from 'vitest';
import { dragLeft, settleHeight, sheetHeights, snapHeight } from './sheet-stops.ts';

test.each([
  ['one and a half rows', { top: 40, rowH: 100, contentH: 2000 }, [190, 624]],
  ['low rows', { top: 10, rowH: 20, contentH: 2000 }, [96, 624]],
  ['little content', { top: 10, rowH: 60, contentH: 80 }, [80, 80]],
  ['content that is not measured yet', { top: 40, rowH: 100, contentH: 0 }, [190, 624]],
])('a sheet with %s peeks and opens', (_, measured, [peek, full]) => {
  expect(sheetHeights({ ...measured, vh: 800 })).toEqual({ peek, full });
});

test.each([
  [200, 600, 144, 'close', 144],
  [200, 600, 145, null, 145],
  [200, 600, 210, 'peek', 200],
  [200, 600, 400, null, 400],
  [200, 600, 590, 'full', 600],
  [200, 600, 700, null, 600],
  [300, 301, 500, 'peek', 300],
])('between %d and %d, a sheet released at %d goes to %s', (peek, full, released, stop, h) => {
  expect(settleHeight({ peek, full, h: released })).toEqual({ stop, h });
});

test('a sheet that must end on a stop takes the nearer one', () => {
  const stops = [144, 399, 400].map((h) => snapHeight({ peek: 200, full: 600, h }));
  expect(stops).toEqual(['close', 'peek', 'full']);
});

test('a drawer follows to the left, and closes from 60 px on', () => {
  expect([25, -59, -60].map((dx) => dragLeft(dx))).toEqual([
    { offset: 0, close: false },
    { offset: -59, close: false },
    { offset: -60, close: true },
  ]);
});
