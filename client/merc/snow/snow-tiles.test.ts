import { expect, test, vi } from 'vitest';
import { encodeNq1, gzipStill } from '../../../sample/formats/nq1.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { fetchPackedTile } from './packed-tile.ts';
import { extractSub, SnowTiles, snowSource } from './snow-tiles.ts';

const SIDE = 128;
const TILE = Uint16Array.from({ length: SIDE * SIDE }, (_, at) => at);
const DAY = { date: '2027-01-20', fine: { run: '2027012000' } };

test.each([
  [6, 0, 0, null],
  [13, 9, 7, { z: 13, x: 9, y: 7, ox: 0, oy: 0, n: 128 }],
  [14, 9, 6, { z: 13, x: 4, y: 3, ox: 64, oy: 0, n: 64 }],
  [20, 130, 127, { z: 13, x: 1, y: 0, ox: 2, oy: 127, n: 1 }],
  [21, 0, 0, null],
])('the snow of node %i/%i/%i', (z, x, y, source) => {
  expect(snowSource(z, x, y)).toEqual(source);
});

test('a part of a tile is shown at full size', () => {
  expect(extractSub(TILE, 0, 0, 128)).toBe(TILE);
  const part = extractSub(TILE, 64, 32, 32);
  expect([part[0], part[3], part[4], part[4 * SIDE]]).toEqual([
    32 * SIDE + 64,
    32 * SIDE + 64,
    32 * SIDE + 65,
    33 * SIDE + 64,
  ]);
});

test('tiles come when they are there; the cells draw until then, and after a failure', async () => {
  const clock = fakeRuntime();
  const loadTile = vi.fn(async (url: string) => {
    if (url.includes('/9/')) throw new Error('broken');
    return TILE;
  });
  const onChange = vi.fn();
  const fetchJSON = async () => ({ kind: 'merc-display', tiles: { '13/4/3': 1, '13/9/9': 1 } });
  const snow = new SnowTiles({ clock, loadTile, onChange, fetchJSON });
  const ask = async (x: number, y: number) => {
    const answer = snow.nodeField('A', 13, x, y);
    await clock.advance(0);
    return answer?.u16[1];
  };
  snow.showDays('data', DAY, { ...DAY, fine: undefined });
  expect(snow.days).toEqual({ A: null, B: null }); // a change needs both days
  snow.showDays('data', DAY, null);
  expect(await ask(4, 3)).toBeUndefined();
  expect(await ask(4, 3)).toBeUndefined();
  expect([await ask(4, 3), await ask(0, 0), snow.nodeField('B', 13, 4, 3)]).toEqual([
    1,
    0xbc00,
    null,
  ]);

  await ask(9, 9);
  await ask(9, 9);
  expect(loadTile).toHaveBeenCalledTimes(2);
  onChange.mockClear();
  const { rev } = snow;
  await clock.advance(15_005);
  expect([onChange.mock.calls.length, snow.rev]).toEqual([1, rev + 1]);
  await ask(9, 9);
  expect(loadTile).toHaveBeenCalledTimes(3);
  snow.dispose();
  expect(clock.waiting()).toBe(0);
});

const codes = new Uint16Array(SIDE * SIDE).fill(1001);
const raster = gzipStill(encodeNq1({ w: SIDE, h: SIDE, frames: [codes], scale: 0.001, offset: 0 }));

test.each<[string, number, Record<string, string>, string | null]>([
  ['a part', 206, { 'Content-Range': `bytes 5-${4 + raster.length}/9999` }, null],
  ['a part without its place', 206, {}, null],
  ['the whole file', 200, {}, 'range request returned 200, expected 206'],
  [
    'another part',
    206,
    { 'Content-Range': 'bytes 0-9/99' },
    'unexpected Content-Range: bytes 0-9/99',
  ],
])('a packed tile from a server that sends %s', async (_, status, headers, error) => {
  const answer = new Response(new Uint8Array(raster), { status, headers });
  const fetched = fetchPackedTile('pack', 5, raster.length, async () => answer);
  if (error) await expect(fetched).rejects.toThrow(error);
  else expect((await fetched)[7]).toBe(0x3c00); // one metre
});
