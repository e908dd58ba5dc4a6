import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Tile } from '../client/geo/mercator.ts';
import { writeBytes } from '../sample/files.ts';
import { USUAL_SIZE } from '../sample/made-up/size.ts';
import type { World } from '../sample/stage.ts';
import { findRasters } from './missing-rasters.ts';

const folder = mkdtempSync(join(tmpdir(), 'rasters-'));
const world: World = { folder, today: '2027-01-20', nowMs: 0, size: USUAL_SIZE };
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a cell of the sample answers for a made-up one, and ground is drawn once', async () => {
  const drawn: Tile[] = [];
  const find = findRasters(world, async (tile) => {
    drawn.push(tile);
    return Buffer.from('ground');
  });
  const answering = async (path: string) =>
    new URL((await find(new Request(`http://site${path}`))).url).pathname;

  writeBytes(world, 'terrain/coarse/E0120_N0475.nq.gz', Buffer.from('its own'));
  const snow = '/data/dezorozer_30m/2027-01-20/2027012000/cells';
  const cases = {
    '/terrain/coarse/E0120_N0475.nq.gz': '/terrain/coarse/E0120_N0475.nq.gz',
    [`${snow}/E0121_N0471.nq.gz`]: `${snow}/E0112_N0469.nq.gz`,
    '/terrain/tree/d15/W0005_N0426_q2_31.nq.gz': '/terrain/tree/d15/E0112_N0470_q2_31.nq.gz',
    '/places/overlays/huts/alps/E0120_N0475.json': '/places/overlays/huts/alps/E0120_N0475.json',
  };
  for (const [asked, answer] of Object.entries(cases)) expect(await answering(asked)).toBe(answer);

  const tile = '/terrain/merc/v-0a/13/4300/2900.nq.gz';
  expect([await answering(tile), await answering(tile)]).toEqual([tile, tile]);
  expect(drawn).toEqual([[13, 4300, 2900]]);
  expect(readFileSync(join(folder, tile), 'utf8')).toBe('ground');
});
