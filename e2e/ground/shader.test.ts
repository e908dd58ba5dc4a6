import {
  LAYER_ASPECT,
  LAYER_LANDCOVER,
  LAYER_NONE,
  LAYER_POWDER,
  LAYER_SLOPE,
  LAYER_SNOW,
} from '../../client/ground/layer-codes.ts';
import type { Rgb, Rgba } from '../../client/shading/colour.ts';
import { rgb } from '../../client/shading/colour.ts';
import { ASPECT_WHEEL, CMAPS, LANDCOVER, powderT } from '../../client/shading/ramps.ts';
import { SLOPE_BANDS } from '../../client/shading/slope.ts';
import { expect, test } from '../harness.ts';

const MODULE = 'e2e/ground/shader.page.ts';

test('every set of optional parts compiles, on devices with 16 samplers', async ({ lab }) => {
  const { samplers } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  const counts = await samplers();
  expect(Object.keys(counts)).toHaveLength(8);
  expect(Math.max(...Object.values(counts))).toBeLessThanOrEqual(16);
});

/** The summer tint at 2,003 m, between two contour lines. */
const GROUND: Rgb = [0.4605, 0.4186, 0.3453];

function over([r, g, b, a]: Rgba, ground = GROUND): number[] {
  return [r, g, b].map((channel, i) => 255 * (channel * a + ground[i] * (1 - a)));
}

test('ground shows in the colours of the legends', async ({ lab }) => {
  const { colourOf } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  const steep = (deg: number) => Math.tan((deg * Math.PI) / 180);
  const band = (deg: number) => SLOPE_BANDS.find(({ to }) => deg < to)!;
  const cases: [string, Parameters<typeof colourOf>[0], number[]][] = [
    ['no layer', { layer: LAYER_NONE }, over([0, 0, 0, 0])],
    ['1 m of snow', { layer: LAYER_SNOW, depthM: 1 }, over(CMAPS.snow(0.5))],
    ['no data', { layer: LAYER_SNOW, depthM: -1 }, over([0, 0, 0, 0])],
    ['no field', { layer: LAYER_SNOW }, over([0.07, 0.08, 0.11, 0.42])],
    [
      '50 cm more',
      { layer: LAYER_POWDER, depthM: 1, depthBM: 0.5 },
      over(CMAPS.powder(powderT(50))),
    ],
    ...[33, 37, 42, 47, 55].map((deg): (typeof cases)[0] => [
      `a slope of ${deg}°`,
      { layer: LAYER_SLOPE, rise: steep(deg) },
      over([...rgb(band(deg).hex!), 1]),
    ]),
    [
      'ground that faces west',
      { layer: LAYER_ASPECT, rise: steep(20) },
      over([...rgb(ASPECT_WHEEL[6].hex), 1]),
    ],
    ['flat ground without aspect', { layer: LAYER_ASPECT }, over([0, 0, 0, 0])],
    ...Object.entries({
      csNight: [0.26, 0.3, 0.42],
      csGold: [1.16, 0.88, 0.66],
    }).map(([name, tone]): (typeof cases)[0] => [
      name,
      { layer: LAYER_NONE, values: { [name]: 1 } },
      GROUND.map((channel, i) => 255 * channel * tone[i]),
    ]),
    ['haze', { layer: LAYER_NONE, values: { fogNear: 0, fogFar: 100 } }, [0x4b, 0x58, 0x69]],
    ['forest', { layer: LAYER_LANDCOVER, landcover: 10 }, over([...rgb(LANDCOVER[10].hex), 1])],
  ];
  for (const [name, input, wanted] of cases) {
    const found = await colourOf(input);
    const off = Math.max(...found.map((channel, i) => Math.abs(channel - wanted[i])));
    expect(off, `${name}: ${found} instead of ${wanted.map(Math.round)}`).toBeLessThanOrEqual(2);
  }
});

test('the overview stands at its heights, sunk below the nodes, on a skirt', async ({ lab }) => {
  const { overviewFromTheSide } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  // The skirt is 200 m deep: one of the 45 intervals of 9 km.
  expect(await overviewFromTheSide(2000, { exag: 2 })).toEqual({ top: 4000, foot: 3600 });
  const sunk = await overviewFromTheSide(2000, { ovTerr: 1, ovDrop: 500 });
  expect(sunk).toEqual({ top: 1500, foot: 1300 });
});
