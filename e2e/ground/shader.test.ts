/*
 * Has the page module draw ground with chosen layers and settings, and compares the colours that
 * come back with ones computed here from the same ramps, bands and risk classes that the client
 * code exports. Each test loads the module through `lab`, so inputs and answers cross into the
 * page and back. Most tests are tables: a name, an input for `colourOf` or `coloursOf`, and the
 * expected result. Layer colours run from 0 to 1 with an alpha; `over` lays them on the bare tint
 * of the ground and scales them to 255, because an answer is the finished pixel. The remaining
 * tests check sampler counts, distances and heights instead.
 */
import {
  LAYER_ASPECT,
  LAYER_AVALANCHE,
  LAYER_LANDCOVER,
  LAYER_NONE,
  LAYER_POWDER,
  LAYER_SLOPE,
  LAYER_SNOW,
} from '../../client/ground/shader/layer-codes.ts';
import { AVY_CLASSES, lnRR, riskClass } from '../../client/shading/avy-classes.ts';
import type { Rgb, Rgba } from '../../client/shading/colour.ts';
import { rgb } from '../../client/shading/colour.ts';
import { coverIn } from '../../client/shading/covers.ts';
import { NOT_KNOWN } from '../../client/shading/not-known.ts';
import { ASPECT_WHEEL, CMAPS, LANDCOVER, powderT } from '../../client/shading/ramps.ts';
import { SLOPE_BANDS } from '../../client/shading/slope.ts';
import { expect, test } from '../harness.ts';

/**
 * Path from the root of the repository, which the page resolves at run time. The type imports
 * below name the same module relative to this folder; the compiler doesn't compare the two, so
 * they must be changed together.
 */
const MODULE = 'e2e/ground/shader.page.ts';

/**
 * Settings of the shader by name, single numbers or vectors. A case lists just those it wants to
 * set.
 */
type Values = Record<string, number | number[]>;

test('every set of optional parts compiles, on devices with 16 samplers', async ({ lab }) => {
  const { samplers } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  const counts = await samplers();
  // Without this count an empty answer would pass: the maximum of no numbers is -Infinity, which
  // is below 16.
  expect(Object.keys(counts)).toHaveLength(8);
  expect(Math.max(...Object.values(counts))).toBeLessThanOrEqual(16);
});

/** The summer tint at 2,003 m, between two contour lines. */
const GROUND: Rgb = [0.4605, 0.4186, 0.3453];

/**
 * Blends a colour whose channels are not multiplied by its alpha onto the ground. An alpha of 0
 * gives the ground itself, about 117, 107, 88. The dark veil of 0.07, 0.08, 0.11 at 0.42 gives
 * 0.07 * 0.42 + 0.4605 * 0.58 = 0.296 in red, which is 76 of 255.
 */
function over([r, g, b, a]: Rgba, ground = GROUND): number[] {
  return [r, g, b].map((channel, i) => 255 * (channel * a + ground[i] * (1 - a)));
}

/** A colour of the terrain on level ground. */
const cover = ([r, g, b, a]: Rgba): Rgba => [...coverIn(1, [r, g, b]), a];

/** Of 255, in the channel that differs most. */
const offBy = (found: number[], wanted: number[]) =>
  Math.max(...found.map((channel, i) => Math.abs(channel - wanted[i])));

/**
 * Allows 2 of 255 in the worst channel, room for rounding on the way through the GPU. The channels
 * are not averaged, so a shift in a single one is enough to fail.
 */
function expectColour(name: string, found: number[], wanted: number[]): void {
  expect(
    offBy(found, wanted),
    `${name}: ${found} instead of ${wanted.map(Math.round)}`,
  ).toBeLessThanOrEqual(2);
}

/**
 * Factors for each channel of the bare ground, not colours to blend: above 1 they brighten. Low
 * sun takes red from 0.4605 to 0.534. The moon's factors are expected with `csNight` set as well.
 */
const TONES: [string, Values, Rgb][] = [
  ['a dark night', { csNight: 1 }, [0.26, 0.3, 0.42]],
  ['full moon', { csNight: 1, csMoon: 1 }, [0.74, 0.88, 1.14]],
  ['low sun', { csGold: 1 }, [1.16, 0.88, 0.66]],
];

const BORDER: Values = { borderOn: 1 };
/**
 * The veil expected wherever there is no forecast: for a depth of -1, for a depth left out and at
 * the forecast's border.
 */
const NO_FORECAST = over([0.07, 0.08, 0.11, 0.42]);

test('ground shows in the colours of the legends', async ({ lab }) => {
  const { colourOf } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  // The rise for each metre along the ground, which is the tangent of the angle: 45° gives 1, 37°
  // about 0.754.
  const steep = (deg: number) => Math.tan((deg * Math.PI) / 180);
  // Takes the first band that ends above the angle, so an angle equal to `to` belongs to the next
  // band. This holds only while the bands are sorted upwards.
  const band = (deg: number) => SLOPE_BANDS.find(({ to }) => deg < to)!;
  // The snow ramp is read at half the depth in metres, so 1 m is looked up at 0.5. The change is
  // the depth minus the earlier one: 1 m less 0.5 m is 50 cm, which `powderT` turns into a place
  // on the ramp. Where a layer should draw nothing, the case expects an alpha of 0, which leaves
  // the plain ground.
  const cases: [string, Parameters<typeof colourOf>[0], number[]][] = [
    ['no layer', { layer: LAYER_NONE }, over([0, 0, 0, 0])],
    ['1 m of snow', { layer: LAYER_SNOW, depthM: 1 }, over(CMAPS.snow(0.5))],
    ['no data', { layer: LAYER_SNOW, depthM: -1 }, NO_FORECAST],
    ['no field', { layer: LAYER_SNOW }, NO_FORECAST],
    ['the border of the forecast', { layer: LAYER_SNOW, depthM: 1, values: BORDER }, NO_FORECAST],
    [
      'ground far from there',
      { layer: LAYER_SNOW, depthM: 1, values: { ...BORDER, insideM: 3000 } },
      over(CMAPS.snow(0.5)),
    ],
    [
      '50 cm more',
      { layer: LAYER_POWDER, depthM: 1, depthBM: 0.5 },
      over(CMAPS.powder(powderT(50))),
    ],
    ...[33, 37, 42, 47, 55].map((deg): (typeof cases)[0] => [
      `a slope of ${deg}°`,
      { layer: LAYER_SLOPE, rise: steep(deg) },
      over(cover([...rgb(band(deg).hex!), 1])),
    ]),
    ...[0, 33].map((deg): (typeof cases)[0] => [
      `${deg}° of the overview's relief, where nobody knows`,
      { layer: LAYER_SLOPE, isOverview: true, rise: steep(deg) },
      over(cover([0.07, 0.08, 0.11, 0.6])),
    ]),
    [
      'ground that faces west',
      { layer: LAYER_ASPECT, rise: steep(20) },
      over(cover([...rgb(ASPECT_WHEEL[6].hex), 1])),
    ],
    ['flat ground without aspect', { layer: LAYER_ASPECT }, over([0, 0, 0, 0])],
    ...TONES.map(([name, values, tone]): (typeof cases)[0] => [
      name,
      { layer: LAYER_NONE, values },
      GROUND.map((channel, i) => 255 * channel * tone[i]),
    ]),
    [
      'forest at night, as by day',
      { layer: LAYER_LANDCOVER, landcover: 10, values: { csNight: 1 } },
      over(cover([...rgb(LANDCOVER[10].hex), 1])),
    ],
    ['haze', { layer: LAYER_NONE, values: { fogNear: 0, fogFar: 100 } }, [0x4b, 0x58, 0x69]],
    [
      'forest',
      { layer: LAYER_LANDCOVER, landcover: 10 },
      over(cover([...rgb(LANDCOVER[10].hex), 1])),
    ],
  ];
  // One drawing after another. The first mismatch throws and ends the test, so later cases are not
  // tried then.
  for (const [name, input, wanted] of cases) expectColour(name, await colourOf(input), wanted);
});

test('light and shade move the brightness of snow colours, and leave their hue and strength', async ({
  lab,
}) => {
  const { colourOf } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  // Snow of 1 m without relief or picture is the measure for every brightness below.
  const level = over(CMAPS.snow(0.5));
  const slope = (rise: number) => ({ rise, values: { shadeMix: 1 } });
  // One grey texel covers the ground. Its three channels are equal, so it brings no hue of its own
  // and any shift of hue would come from the blending.
  const picture = (linear: number) => ({
    values: { hasOrtho: 1 },
    textures: { ortho: { width: 1, texels: [[linear, linear, linear, 255]] } },
  });
  // The last two numbers bound the brightness relative to level snow, both exclusive. A negative
  // rise is expected darker and a small positive one brighter.
  for (const [name, ground, from, to] of [
    ['level', slope(0), 0.98, 1.02],
    ['steep shade', slope(-1.5), 0.4, 0.55],
    ['shade', slope(-0.7), 0.55, 0.75],
    ['sun', slope(0.2), 1.04, 1.15],
    ['a picture of snow', picture(155), 0.95, 1.05],
    ['a picture of rock', picture(15), 0.5, 0.75],
  ] as const) {
    const found = await colourOf({ layer: LAYER_SNOW, depthM: 1, ...ground });
    // Blue alone measures the light. The whole level colour is then scaled by that factor, so red
    // and green must have changed in the same proportion; a change of hue or of the layer's
    // strength would break this.
    const light = found[2] / level[2];
    expect(light, name).toBeGreaterThan(from);
    expect(light, name).toBeLessThan(to);
    const sameTone = level.map((channel) => light * channel);
    expectColour(name, found, sameTone);
  }
});

test('covers keep the hue and strength of their colours in any light, and nearly all of its brightness', async ({
  lab,
}) => {
  const { colourOf } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  const shrubs = rgb(LANDCOVER[20].hex);
  // The same slopes and rock picture as for snow, with far narrower bounds: a rise of -1.5 may
  // take snow down to 0.4, but a cover to no less than 0.84.
  const relief = { shadeMix: 1 };
  const rock = { ortho: { width: 1, texels: [[15, 15, 15, 255]] } };
  for (const [name, ground, from, to] of [
    ['a slope in the sun', { rise: 0.2, values: relief }, 0.97, 1],
    ['steep shade', { rise: -1.5, values: relief }, 0.84, 0.88],
    ['a picture of rock', { values: { hasOrtho: 1 }, textures: rock }, 0.84, 0.95],
    ['a dark night', { values: { csNight: 1 } }, 0.95, 1],
    ['low sun', { values: { csGold: 1 } }, 0.95, 1],
  ] as const) {
    const found = await colourOf({ layer: LAYER_LANDCOVER, landcover: 20, ...ground });
    // Red alone gives the light here. The expected cover has an alpha of 1, so nothing of the
    // ground is mixed in and the factor can be read straight from the colour.
    const light = found[0] / 255 / shrubs[0];
    expect(light, name).toBeGreaterThan(from);
    // Inclusive, unlike the snow test: a cover may keep its full brightness but never exceed it.
    expect(light, name).toBeLessThanOrEqual(to);
    expectColour(name, found, over([...shrubs.map((channel) => light * channel), 1] as never));
  }
});

test('layers, days and the overview image give way to one another', async ({ lab }) => {
  const { colourOf } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  // Halves only the alpha. The colour stays as it is because `over` multiplies by the alpha
  // itself.
  const half = ([r, g, b, a]: Rgba): Rgba => [r, g, b, a / 2];
  // Stacks layers from the bottom up: the first one given lies on the ground and the last one on
  // top. `over` answers in 255ths, so each step divides by 255 before the next. Order matters: of
  // two layers with half strength, the upper one keeps 0.5 and the lower one just 0.25.
  const overAll = (...layers: Rgba[]) =>
    layers.reduce(
      (ground, layer) => over(layer, ground).map((c) => c / 255) as unknown as Rgb,
      GROUND,
    );
  // Brings the result of `overAll` back to the 255 that pixels are compared in.
  const scaled = (colour: Rgb) => colour.map((channel) => 255 * channel);
  // A single row of texels, as wide as the number of texels given.
  const picture = (...texels: number[][]) => ({ width: texels.length, texels });
  const overview = { ovRect: [0, 0, 1280, 1280], ovOn: 1, ovOnB: 1 };
  /** The depth of a code of the image. */
  const depthM = (code: number) => 8 * (code / 255) ** 2;
  // Days mix by depth, not by colour: half way from 0 to 2 m is 1 m. A day with -1 stays out of
  // the mean, so 2 m remain. In the overview image, codes 110 and 107 stand for 1.489 and 1.409 m,
  // a change of 8 cm that shows, while 110 and 108 differ by 5.4 cm and must stay clear. In the
  // precise pair, red counts 256 cm: the mean of 255 and 256 less 200 is 55.5 cm.
  const cases: [string, Parameters<typeof colourOf>[0], number[]][] = [
    [
      'half way from slope to snow',
      {
        layer: LAYER_SNOW,
        depthM: 1,
        rise: Math.tan((37 * Math.PI) / 180),
        values: { prevMode: LAYER_SLOPE, prevMix: 0.5 },
      },
      scaled(overAll(half(CMAPS.snow(0.5)), cover([...rgb(SLOPE_BANDS[2].hex!), 0.5]))),
    ],
    [
      'half way from snow to its change',
      {
        layer: LAYER_POWDER,
        depthM: 1,
        depthBM: 0.5,
        values: { prevMode: LAYER_SNOW, prevMix: 0.5 },
      },
      scaled(overAll(half(CMAPS.snow(0.5)), half(CMAPS.powder(powderT(50))))),
    ],
    [
      'half way from one day to the next',
      { layer: LAYER_SNOW, depthM: 2, depthBeforeM: 0, values: { fmix: 0.5 } },
      over(CMAPS.snow(0.5)),
    ],
    [
      'a day before without data',
      { layer: LAYER_SNOW, depthM: 2, depthBeforeM: -1, values: { fmix: 0.5 } },
      over(CMAPS.snow(1)),
    ],
    [
      'half way from no snow yet',
      { layer: LAYER_SNOW, depthM: 2, values: { fmix: 0.5 } },
      scaled(overAll(half(CMAPS.snow(1)), [0.07, 0.08, 0.11, 0.21])),
    ],
    [
      'the overview image',
      { layer: LAYER_SNOW, values: overview, textures: { ovTex: picture([90, 0, 0, 255]) } },
      over(CMAPS.snow(depthM(90) / 2)),
    ],
    [
      'the overview image beside its rectangle',
      {
        layer: LAYER_SNOW,
        values: { ...overview, ovRect: [0, 0, 100, 100] },
        textures: { ovTex: picture([90, 0, 0, 255]) },
      },
      over([0, 0, 0, 0]),
    ],
    [
      'a closer overview image',
      {
        layer: LAYER_SNOW,
        values: { ...overview, ov1Rect: [0, 0, 1280, 1280], ov1On: 1 },
        textures: { ovTex: picture([90, 0, 0, 255]), ov1Tex: picture([60, 0, 0, 255]) },
      },
      over(CMAPS.snow(depthM(60) / 2)),
    ],
    ...[
      { base: 108, change: [0, 0, 0, 0] as Rgba }, // 5 cm at 1.5 m: noise
      { base: 107, change: CMAPS.powder(powderT(100 * (depthM(110) - depthM(107)))) },
    ].map(({ base, change }): (typeof cases)[0] => [
      `a change of ${110 - base} codes`,
      {
        layer: LAYER_POWDER,
        values: overview,
        textures: { ovTex: picture([110, 0, 0, 255]), ovTexB: picture([base, 0, 0, 255]) },
      },
      over(change),
    ]),
    [
      'a change to the centimetre, between 255 and 256 cm',
      {
        layer: LAYER_POWDER,
        values: { ...overview, ovPrec: 1 },
        textures: {
          ovTexPA: picture([0, 255, 0, 255], [1, 0, 0, 255]),
          ovTexB: picture([0, 200, 0, 255]),
        },
      },
      over(CMAPS.powder(powderT(55.5))),
    ],
  ];
  for (const [name, input, wanted] of cases) expectColour(name, await colourOf(input), wanted);
});

test('a change ends without a false snowfall where the earlier day is still to come', async ({
  lab,
}) => {
  const { coloursOf } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  // Half of the earlier depths are missing. Were -1 blended as a depth, the mean with 0.5 would be
  // -0.25 m, and the change would read as 125 cm instead of 50.
  const found = await coloursOf({ layer: LAYER_POWDER, depthM: 1, depthBM: [0.5, 0.5, -1, -1] });
  const [red] = over(CMAPS.powder(powderT(50)));
  // The largest red anywhere has to be that of a 50 cm change. The check works in both directions:
  // it also fails if the true change is not drawn at all.
  const reddest = Math.max(...found.map(({ colour }) => colour[0]));
  expect(Math.abs(reddest - red)).toBeLessThanOrEqual(2);
});

/** Degrees as the avalanche terrain holds them; 0 is no data, 255 a rock wall. */
const slopeByte = (deg: number) => 1 + 4 * deg;
/**
 * One bit for each of eight octants, with bit 0 for north. The case that faces away sets the
 * danger's octants to 1, so they share no bit with this one.
 */
const SOUTH = 1 << 4;
/**
 * A flag in the last number of a danger row. Ground rated that way is expected hatched, half of it
 * at 0.4 of its strength.
 */
const ESTIMATE = 64;
/**
 * Turns the critical elevation round: the danger lies below it instead of above.
 */
const CRITICAL_BELOW = 2;

/**
 * What a case changes about the sample ground. Fields left out take the defaults of
 * `avalancheGround`: 38° facing south, danger level 3 above 1,800 m, no wall and no signal.
 */
interface AvalancheGround {
  /** Bytes of two columns, west and east. */
  slopes?: [number, number];
  /**
   * Marks a wall in the flags and leaves the slopes alone, for walls too narrow to fill a slope
   * byte with 255.
   */
  isWall?: boolean;
  /** The region's rows: danger level, critical elevation, critical octants, flags. */
  danger?: number[][];
  /** The danger is that of region 1. */
  region?: number;
  /** Who covers the ground with a mobile signal. */
  signal?: number;
  values?: Values;
}

/**
 * Builds the input for `coloursOf`, with all textures of the avalanche layer. The bulletin is two
 * regions wide and has a line for each danger row; region 0 gets a filler, so a case's rows belong
 * to region 1.
 */
function avalancheGround({
  slopes = [slopeByte(38), slopeByte(38)],
  isWall = false,
  danger = [[3, 1800, SOUTH, 0]],
  region = 1,
  signal = 0,
  values,
}: AvalancheGround) {
  // Slope byte first, then the octant that the ground faces. Both columns face south, so cases
  // vary exposure through the danger's octants.
  const [west, east] = slopes.map((slope) => [slope, SOUTH, 0, 0]);
  const flags = [isWall ? 1 : 0, 0, 0, 0];
  // A case's `values` are spread last and win over these, as with `hasAvy: 0`. The terrain texture
  // has four rows: two of slopes, then two of flags.
  return {
    layer: LAYER_AVALANCHE,
    values: { hasAvy: 1, avyNow: 10, avyDim: [2, 2, 2, 0], ...values },
    textures: {
      avyTer: { width: 2, texels: [west, east, west, east, flags, flags, flags, flags] },
      avyReg: { width: 1, texels: [[region, 0, signal, 0]] },
      avyBul: { width: 2, texels: danger.flatMap((row) => [[1, 0, 0, 128], row]), isFloat: true },
      // One region; its colour is green from 2,000 to 2,020 m, blue from 5,100 m and red elsewhere. The
      // ground outside is purple.
      avyFar: {
        width: 2,
        texels: [
          [1, 0, 0, 255],
          [0, 0, 0, 0],
          ...Array.from({ length: 256 }, (_, row) => [
            [255, 0, 255, 255],
            row === 100 ? [0, 255, 0, 255] : row === 255 ? [0, 0, 255, 255] : [255, 0, 0, 255],
          ]).flat(),
        ],
      },
    },
  };
}

test('avalanche terrain shows the risk that readouts name', async ({ lab }) => {
  const { coloursOf } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  // Takes the slope, the danger level, the metres into the dangerous heights and whether the
  // octant matches. On ground at 2,003 m, danger above 1,800 m gives 203, and danger below 3,003 m
  // gives 1,000. A class without a colour is expected to draw nothing.
  const risk = (...input: Parameters<typeof lnRR>): Rgba => {
    const { hex } = AVY_CLASSES[riskClass(lnRR(...input))];
    return hex ? [...rgb(hex), 1] : [0, 0, 0, 0];
  };
  const CLEAR: Rgba = [0, 0, 0, 0];
  const dark = (alpha: number): Rgba => [...rgb(NOT_KNOWN), alpha];
  const high = risk(38, 3, 203, 1);
  const faint = ([r, g, b, a]: Rgba): Rgba => [r, g, b, 0.4 * a];
  const flat = (deg: number): [number, number] => [slopeByte(deg), slopeByte(deg)];
  // Settings for the coarse table of far ground, whose rows are 20 m apart. The sample height of
  // 2,003 m falls into row 100, the green one; 5,200 m would be row 260 and has to stop at the
  // last, blue one.
  const far = {
    avyFarK: [1, 1e6, 2e6],
    avyFarDim: [2, 1, 2, 0],
    avyFarRect: [0, 0, 2560, 1280],
  };
  // Each case lists colours with the share of the picture that they should fill. Shares need not
  // add up to 1: the region's border accounts for 56 of 64 parts and leaves its half-strength
  // pixels out. The clock stands at 10, so terrain asked for at 7.9 has waited 2.1 s and shows the
  // dark tone, while 8.1, after 1.9 s, still shows nothing.
  const cases: [string, AvalancheGround, [Rgba, share: number][]][] = [
    ['high risk', {}, [[high, 1]]],
    ['gentle ground', { slopes: flat(29) }, [[risk(29, 3, 203, 1), 1]]],
    [
      'ground that faces away from the danger',
      { slopes: flat(33), danger: [[3, 1800, 1, 0]] },
      [[risk(33, 3, 203, 0), 1]],
    ],
    [
      'danger below a height',
      { slopes: flat(31), danger: [[3, 3003, SOUTH, CRITICAL_BELOW]] },
      [[risk(31, 3, 1000, 1), 1]],
    ],
    [
      'the riskier of two problems',
      {
        danger: [
          [1, 1800, SOUTH, ESTIMATE],
          [3, 1800, SOUTH, 0],
        ],
      },
      [[high, 1]],
    ],
    [
      'an estimate, hatched',
      {
        danger: [
          [3, 1800, SOUTH, ESTIMATE],
          [3, 1800, SOUTH, 0],
        ],
      },
      [
        [high, 0.5],
        [faint(high), 0.5],
      ],
    ],
    [
      'no mobile signal',
      { signal: 1 << 4 },
      [
        [high, 7 / 9],
        [[0.47, 0, 0.04, 0.95], 2 / 9],
      ],
    ],
    ['a signal', { signal: (1 << 4) | 1 }, [[high, 1]]],
    [
      'half a rock wall',
      { slopes: [slopeByte(38), 255] },
      [
        [high, 0.5],
        [CLEAR, 0.5],
      ],
    ],
    ['a narrow rock wall', { isWall: true }, [[CLEAR, 1]]],
    ...(
      [
        [29.75, dark(0.6)],
        [30, dark(0.68)],
        [35, dark(0.76)],
        [40, dark(0.84)],
      ] as const
    ).map(([deg, colour]): (typeof cases)[0] => [
      `${deg}° without a rating`,
      { slopes: flat(deg), danger: [[1, 0, 0, 128]] },
      [[colour, 1]],
    ]),
    ['steep ground in no region that is known', { slopes: flat(40), region: 9 }, [[dark(0.84), 1]]],
    [
      'far ground outside',
      { values: { ...far, hasAvy: 0, avyFarRect: [1e6, 0, 1, 1] } },
      [[[1, 0, 1, 1], 1]],
    ],
    ['far ground', { values: { ...far, hasAvy: 0 } }, [[[0, 1, 0, 1], 1]]],
    [
      'far ground above the table',
      { values: { ...far, avyFarK: [1, 0, 1], heightM: 5200 } },
      [[[0, 0, 1, 1], 1]],
    ],
    [
      'a region and its border from afar, and nothing outside',
      {
        values: {
          ...far,
          hasAvy: 0,
          topoMpp: 600,
          uAvydpr: 8,
          avyFarRect: [-640, -640, 2560, 2560],
        },
      },
      [
        // A pixel at either side of it has half of its strength.
        [[0, 1, 0, 1], 26 / 64],
        [[20 / 255, 24 / 255, 32 / 255, 1], 4 / 64],
        [CLEAR, 26 / 64],
      ],
    ],
    ['a rock wall without a rating', { isWall: true, danger: [[0, 0, 0, 0]] }, [[dark(0.84), 1]]],
    ['a gap in the terrain', { slopes: [0, 0], values: far }, [[[0, 1, 0, 1], 1]]],
    ['ground without anything', { values: { hasAvy: 0, avyT0: 7.9 } }, [[dark(0.6), 1]]],
    [
      'the same, a moment after it was asked for',
      { values: { hasAvy: 0, avyT0: 8.1 } },
      [[CLEAR, 1]],
    ],
    [
      'ground without a rating, just after the day was chosen',
      { danger: [[0, 0, 0, 0]], values: { avyChosen: 8.1 } },
      [[CLEAR, 1]],
    ],
  ];
  for (const [name, ground, wanted] of cases) {
    const found = await coloursOf(avalancheGround(ground));
    for (const [colour, share] of wanted) {
      // Gathers all drawn colours within the tolerance, since rounding can split one tone into
      // several entries; their shares are added up next.
      const like = found.filter((each) => offBy(each.colour, over(cover(colour))) <= 2);
      const drawn = like.reduce((sum, each) => sum + each.share, 0);
      // Two hundredths of the picture may be off. Colours that a case doesn't list go unchecked,
      // but the message prints everything found.
      expect(Math.abs(drawn - share), `${name}: ${JSON.stringify(found)}`).toBeLessThan(0.02);
    }
  }
  // New terrain fades in: 0.2 of 0.45 s.
  const [fading] = await coloursOf(avalancheGround({ values: { ...far, avyT0: 9.8 } }));
  // After 0.2 of 0.45 s the near terrain counts for 0.444 of its alpha, and the green far colour
  // fills the remaining 0.556.
  const near = (high[3] * 0.2) / 0.45;
  const rest = 0.25 / 0.45;
  // Weighted by these shares and divided by their sum, because `over` multiplies by the total
  // alpha again.
  const mixed = [0, 1, 2].map((i) => (high[i] * near + [0, 1, 0][i] * rest) / (near + rest));
  expectColour(
    'fading in',
    fading.colour,
    over(cover([...(mixed as unknown as Rgb), near + rest])),
  );
});

test('the shader bends the map as labels and picks do', async ({ lab }) => {
  const { bendMissKm } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  const place = { east: 900_000, up: 100_000, south: 1_500_000 };
  // The same place at both ends of `k` and between them, so formulas that agree only at 0 and 1
  // would be noticed.
  const misses = await bendMissKm([0, 0.5, 1].map((k) => ({ ...place, k })));
  // Some devices' sines are so coarse that a place this far off is a few hundred metres astray.
  expect(Math.max(...misses), `${misses}`).toBeLessThanOrEqual(1);
});

test('the overview stands at its heights, sunk below the nodes, on a skirt', async ({ lab }) => {
  const { overviewFromTheSide } = lab.load<typeof import('./shader.page.ts')>(MODULE);
  // The skirt is 200 m deep: one of the 45 intervals of 9 km.
  expect(await overviewFromTheSide(2000, { exag: 2 })).toEqual({ top: 4000, foot: 3600 });
  // Without exaggeration the drop of 500 and the skirt of 200 count once: 2000 - 500 = 1500, and
  // 1300 at the foot. Above, an `exag` of 2 doubles both height and skirt.
  const sunk = await overviewFromTheSide(2000, { ovTerr: 1, ovDrop: 500 });
  expect(sunk).toEqual({ top: 1500, foot: 1300 });
});
