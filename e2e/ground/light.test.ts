import { expect, test } from '../harness.ts';
import type { Ground } from './light.page.ts';

const MODULE = 'e2e/ground/light.page.ts';

type Pixel = [number, number];
const MIDDLE: Pixel = [32, 32];
const SNOW: Ground['picture'] = [230, 232, 235];
const LAKE: Ground = { isNode: true, heightM: 2003, picture: [60, 90, 110], hasWater: true };
const BLACK: Ground['picture'] = [10, 10, 10];

/** Late sun from the north-east under thin cloud. */
const SKY = {
  skyK: 0.9,
  skyLowA: [0.4, 0.5, 0.6],
  skyCover: 0.3,
  skySun: [0.857143, 0.428571, -0.285714],
  skyGlow: 0.5,
};
const DUSK = { ...SKY, skySun: [0.705346, -0.070535, -0.705346] };
const HAZE = { ...SKY, fogNear: 100, fogFar: 1500, fogColor: [0.3, 0.35, 0.4] };

test('snow and water answer the sky, slopes the light, and distance hazes', async ({ lab }) => {
  const { coloursAt } = lab.load<typeof import('./light.page.ts')>(MODULE);
  const slope = (rise: number, picture = SNOW): Ground => ({
    isNode: true,
    heightM: 2003,
    rise,
    picture,
  });
  const overview = (values: Ground['values']): Ground => ({
    heightM: 2600,
    values: { orthoOpacity: 0, ovTerr: 1, winterOn: 1, ...values },
  });
  const contour = (values: Ground['values']): Ground => ({
    isNode: true,
    heightM: 2300,
    rise: 0.1,
    values: { shadeMix: 0, topoMpp: 8, ...values },
  });
  // Worked out apart from the shader, from the rules of light.
  const cases: [string, Ground, Pixel, number[]][] = [
    ['snow toward the light', { ...slope(0.5), values: SKY }, [60, 10], [217, 220, 225]],
    ['snow in its own shade', { ...slope(-1), values: SKY }, [3, 40], [157, 164, 175]],
    ['a shaded meadow', { ...slope(-1, [90, 100, 60]), values: SKY }, MIDDLE, [72, 82, 53]],
    ['a lake from above', { ...LAKE, values: SKY }, [60, 10], [64, 97, 120]],
    [
      'the sun in a lake',
      { ...LAKE, camera: [1081.33, 517.6, 218.67], values: SKY },
      MIDDLE,
      [174, 201, 212],
    ],
    [
      'a lake from its shore',
      { ...LAKE, camera: [-700, 100, 1500], values: SKY },
      MIDDLE,
      [113, 145, 178],
    ],
    [
      'a lake at dusk',
      { ...LAKE, rise: 0.2, camera: [-700, 300, 1500], values: DUSK },
      [60, 10],
      [85, 119, 154],
    ],
    ['haze', { ...slope(0.5), values: HAZE }, [3, 40], [182, 191, 201]],
    // 2,300 m runs along the middle.
    ['a contour line', contour({ orthoOpacity: 0 }), MIDDLE, [94, 84, 70]],
    ['none where a picture will be', contour({}), MIDDLE, [120, 108, 90]],
    ['one on the topographic map', contour({ topoMix: 1 }), MIDDLE, [86, 77, 64]],
    // Edges have neighbours on one side only.
    ...[0, 32, 63].flatMap((column): typeof cases => [
      [`a node's column ${column}`, slope(-1, [255, 255, 255]), [column, 32], [172, 172, 172]],
      [
        `the overview's column ${column}`,
        { ...slope(-1, [255, 255, 255]), isNode: false },
        [column, 32],
        [172, 172, 172],
      ],
    ]),
    ["a picture's own shadow", slope(-1, BLACK), MIDDLE, BLACK!],
    ['level ground in winter', overview({}), MIDDLE, [183, 194, 205]],
    ['the same from far out', overview({ topoMpp: 64 }), MIDDLE, [183, 194, 205]],
  ];
  for (const [name, ground, pixel, wanted] of cases) {
    const [found] = await coloursAt(ground, [pixel]);
    const off = Math.max(...wanted.map((channel, i) => Math.abs(channel - found[i])));
    expect(off, `${name}: ${found} instead of ${wanted}`).toBeLessThanOrEqual(2);
  }
});

test('in winter all ground lies under snow, but for lakes, steep rock and what winter itself has shown', async ({
  lab,
}) => {
  const { coloursAt } = lab.load<typeof import('./light.page.ts')>(MODULE);
  const colour = async (ground: Ground, winterOn = 1) => {
    const values = { shadeMix: 0, winterOn };
    const [[r, g, b]] = await coloursAt({ isNode: true, ...ground, values }, [MIDDLE]);
    return { r, g, b, brightness: (r + g + b) / 3 };
  };
  const MEADOW: Ground['picture'] = [132, 126, 92];
  const summer = await colour({ heightM: 2200, picture: MEADOW }, 0);
  expect(summer.r).toBeGreaterThan(summer.b + 30);
  const meadow = await colour({ heightM: 2200, picture: MEADOW });
  expect(meadow.brightness).toBeGreaterThan(190);
  expect(meadow.b).toBeGreaterThan(meadow.r);
  const rock = await colour({ heightM: 2200, rise: 1.6, picture: [142, 136, 127] });
  expect(rock.brightness).toBeLessThan(140);
  const forest = await colour({ heightM: 1300, picture: [52, 72, 48] });
  expect(forest.brightness).toBeLessThan(130);

  const keeps: Ground[] = [
    { heightM: 2200, picture: [212, 217, 226] },
    { heightM: 1300, picture: [96, 108, 106] },
    { heightM: 2200, picture: [70, 90, 60], hasWater: true },
  ];
  for (const ground of keeps) expect(await colour(ground)).toEqual(await colour(ground, 0));
});

test('a far shore runs straight over the steps of its samples', async ({ lab }) => {
  const { coloursAt } = lab.load<typeof import('./light.page.ts')>(MODULE);
  const SAMPLE_PX = 4;
  const FALL = 1 / 5;
  const all = Array.from({ length: 64 * 64 }, (_, at): Pixel => [at % 64, Math.floor(at / 64)]);
  const shoreOff = async (texelM: number) => {
    const values = {
      orthoOpacity: 0,
      shadeMix: 0,
      hRect: [0, 0, 1 / 8, 1 / 8],
      texelM: [texelM, texelM],
    };
    const ground: Ground = { isNode: true, heightM: 500, shoreFall: FALL, values };
    const found = await coloursAt(ground, all);
    // The tint of land is green, that of water blue. The rim knows no samples beyond it.
    const off = Array.from({ length: 40 }, (_, i) => i + 12).map((column) => {
      const land = found.filter(([r, , b], at) => at % 64 === column && r > b).length;
      return land / SAMPLE_PX - FALL * ((column + 0.5) / SAMPLE_PX);
    });
    return Math.max(...off) - Math.min(...off);
  };
  expect(await shoreOff(10)).toBeGreaterThan(0.6);
  expect(await shoreOff(500)).toBeLessThan(0.45);
});

test('a square is marked by a line of a few pixels, and the user’s place by a disc', async ({
  lab,
}) => {
  const { coloursAt } = lab.load<typeof import('./light.page.ts')>(MODULE);
  const ground: Ground = { isNode: true, heightM: 2003, picture: [120, 130, 140] };
  const [[plain]] = await coloursAt({ ...ground, values: { shadeMix: 0 } }, [MIDDLE]);
  // A pixel covers 20 m.
  const marks = { shadeMix: 0, pixelRad: 0.02, hlOn: 1, hlRect: [320, 320, 960, 960] };
  const red = async (values: Ground['values'], columns: number[]) => {
    const found = await coloursAt(
      { ...ground, values },
      columns.map((column) => [column, 32]),
    );
    return found.map(([r]) => r);
  };
  const [dark, light, amber] = [0.72 * plain, 1.25 * plain + 5.1, 251].map(Math.round);
  // The square's west edge lies between the columns 15 and 16.
  const columns = [13, 15, 16, 18, 32];
  expect(await red(marks, columns)).toEqual([dark, amber, amber, light, light]);
  expect(await red({ ...marks, hlDim: 0 }, [13, 18])).toEqual([plain, plain]);
  // The user's place: a pale disc from column 27 to 37, with a stronger rim.
  const over = (share: number) => Math.round(plain + share * (0.259 * 255 - plain));
  const disc = { shadeMix: 0, pixelRad: 0.02, mePos: [650, 650, 100] };
  expect(await red(disc, [25, 27, 32, 40])).toEqual([plain, over(0.5), over(0.16), plain]);
});

test("the overview's edge fades, and finer ground is left out", async ({ lab }) => {
  const { coloursAt } = lab.load<typeof import('./light.page.ts')>(MODULE);
  const values = { ovTerr: 1, ovEdge: [0, 0, 1280, 1280], ovFeather: 640 };
  const alphas = async (more: Ground['values']) =>
    (
      await coloursAt({ heightM: 2003, values: { ...values, ...more } }, [
        [0, 32],
        [15, 32],
        MIDDLE,
      ])
    ).map(([, , , alpha]) => alpha);
  expect(await alphas({})).toEqual([0, 122, 255]);
  expect(await alphas({ ovFeather: 0 })).toEqual([255, 255, 255]);
  expect(await alphas({ ovFeather: 0, ovHole: [-10, -10, 400, 1300] })).toEqual([0, 0, 255]);
});

test('the slope that is read is the one that is coloured', async ({ lab }) => {
  const { slopesApart } = lab.load<typeof import('./light.page.ts')>(MODULE);
  // The node's share of its tile, and both reaches in metres.
  for (const [part, reachM, skiReachM] of [
    [1, 40, 0],
    [0.25, 60, 150],
  ]) {
    expect(await slopesApart(part, reachM, skiReachM)).toBeLessThan(0.05);
  }
});
