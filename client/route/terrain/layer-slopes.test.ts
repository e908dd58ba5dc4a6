/*
 * Checks slopes read for a line against those of the drawn map, both on one made-up terrain. Every
 * raster request is answered from the height formula, except one tile that fails with 404. The
 * slopes are loaded first, then a camera visits each point, and only afterwards are the two lists
 * compared, index by index.
 */
import { expect, test } from 'vitest';
import { SAMPLES, sampleLonLat, tileOf } from '../../geo/mercator.ts';
import type { SlopeAspect } from '../../ground/ground-questions.ts';
import { levelAlps, levelTile } from '../../merc/fake-scene.ts';
import { MercCoverage } from '../../merc/release/merc-coverage.ts';
import { densify } from '../line/densify.ts';
import { createLayerSlopes } from './layer-slopes.ts';

/** Ridges and hollows of all sizes: metres. */
function heightAt(lon: number, lat: number): number {
  const [x, y] = [lon * 76_000, lat * 111_320];
  return 2000 + 250 * Math.sin(x / 500) * Math.cos(y / 700) + 40 * Math.sin((x + y) / 90);
}

/** The release lists it, but it is not there. */
const MISSING = ['15', ...tileOf(11.015, 46.968, 15)].join('/');

async function readRaster(url: string) {
  if (url.includes(MISSING)) throw Object.assign(new Error(), { status: 404 });
  // Takes the first three numbers in the address as level, column and row.
  const [z, x, y] = url.match(/\d+/g)!.map(Number);
  const { frames, ...tile } = levelTile(0);
  const codes = Uint16Array.from({ length: SAMPLES ** 2 }, (_, at) => {
    const place = sampleLonLat(z!, x!, y!, at % SAMPLES, Math.floor(at / SAMPLES));
    // Tenths of a metre plus one: 2000 m becomes 20001.
    return Math.round(10 * heightAt(...place)) + 1;
  });
  return { ...tile, frames: [codes, frames[1]!] };
}

test('along a line, people read the slopes that the layer paints there from close by', async () => {
  const { camera, draw, frame, merc, runtime } = levelAlps({
    readRaster,
    // The line begins on finer ground.
    cov: new MercCoverage({
      regions: { alps: [10.5, 46.5, 11.8, 47.5] },
      coverage: { z: 13, fine_maxz: 16, tiles: [], fine: { '4346_2882': 15 } },
    }),
  });
  const line = densify([11.003, 11.06], [46.977, 46.936], 700);
  const slopes = createLayerSlopes(() => merc.finest);
  // Nothing is read before `ensure`, so the answer is undefined rather than null.
  expect(slopes.slopeAt(11.003, 46.977)).toBeUndefined();
  await slopes.ensure([line]);

  const painted: SlopeAspect[] = [];
  const levels = new Set<number>();
  for (const [i, lon] of line.lon.entries()) {
    const [x, z] = frame.toWorld(lon, line.lat[i]!);
    camera.position.set(x, heightAt(lon, line.lat[i]!) + 300, z);
    camera.lookAt(x, 0, z - 100);
    // Drawing and waiting alternate, so that finer tiles can arrive before the slope is read.
    for (let pass = 0; pass < 12; pass++) {
      draw(false);
      await runtime.advance(300);
    }
    levels.add(merc.nodeAt(x, z)!.srcZ);
    painted.push(merc.slopeAspectAt(x, z)!);
  }
  // A set keeps first-seen order: level 15 at the start, 14 where the missing tile's parent stands
  // in, 13 beyond the finer ground.
  expect([...levels]).toEqual([15, 14, 13]);
  const told = Array.from(line.lon, (lon, i) => slopes.slopeAt(lon, line.lat[i]!));
  // With 0 digits, `closeTo` accepts less than half a degree of difference.
  expect(told).toEqual(
    painted.map(({ slope_deg, aspect_deg }) => ({
      slope_deg: expect.closeTo(slope_deg, 0),
      aspect_deg: expect.closeTo(aspect_deg, 0),
    })),
  );
});
