import { expect, test } from 'vitest';
import { TileList } from './tile-list.ts';

const LIST =
  '{"levels":{"q60":{"keys":{"A_q0":{"b":5},"B_q0":{"b":6,"wf":1}}},"up1":{"keys":{"A":{"b":7}}}}}';

test.each([
  LIST,
  JSON.stringify(JSON.parse(LIST), null, 2),
  `${LIST.replaceAll('"keys"', '"side":91,"keys"').slice(0, -1)},"made":"2027"}`,
])('a list tells of its tiles: %#', (text) => {
  const list = new TileList(text);
  expect([list.bytesOf('A'), list.bytesOf('B_q0'), list.bytesOf('B')]).toEqual([7, 6, undefined]);
  expect(list.levelsIn(['B'])).toEqual({ q60: { B_q0: { b: 6, wf: 1 } }, up1: {} });
});

test.each(['', '<html></html>', LIST.slice(0, 30), LIST.slice(0, 41)])('%s is no list', (text) => {
  expect(() => new TileList(text)).toThrow(SyntaxError);
});
