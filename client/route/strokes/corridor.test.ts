import { expect, test } from 'vitest';
import { linkStrokes } from './corridor.ts';
import { at } from './made-up-strokes.ts';

test.each([
  { why: 'touching', start: 96.9, connectors: [] },
  { why: 'little more than a step apart', start: 126, connectors: [] },
  { why: 'two steps apart', start: 156, connectors: [126] },
  { why: 'far apart', start: 196, connectors: [121, 146, 171] },
])('strokes $why have $connectors between them', ({ start, connectors }) => {
  const { n, lat, s, rad, paint, seg, ranges } = linkStrokes([
    { path: [at(0), at(96)], radius: 40 },
    { path: [at(50)], radius: 40 },
    { path: [at(start), at(start + 48)], radius: 60 },
  ]);
  const metres = [0, 24, 48, 72, 96, ...connectors, start, start + 24, start + 48];
  expect(n).toBe(metres.length);
  for (const [i, each] of metres.entries()) {
    expect(s[i]).toBeCloseTo(each, 3);
    expect(lat[i]).toBeCloseTo(at(each)[1], 9);
  }
  const between = <Item>(value: Item) => connectors.map(() => value);
  expect([...rad]).toEqual([40, 40, 40, 40, 40, ...between(50), 60, 60, 60]);
  expect([...seg]).toEqual([0, 0, 0, 0, 0, ...between(-1), 2, 2, 2]);
  expect([...paint]).toEqual([1, 1, 1, 1, 1, ...between(0), 1, 1, 1]);
  expect(ranges).toEqual([{ i0: 0, i1: 4 }, null, { i0: n - 3, i1: n - 1 }]);
});

test('without a stroke to read the corridor is empty', () => {
  expect(linkStrokes([{ path: null, radius: 40 }])).toMatchObject({ n: 0, ranges: [null] });
});
