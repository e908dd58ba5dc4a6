// Whether the map's colours can be read by its legend. Snow: in views near and far, places in sun and in shade
// are looked up in the picture by hue and strength of colour, since light and shade move its brightness, and
// compared with the published squares under them. Classes of the terrain are told apart by brightness too.
import type { Page } from 'playwright-core';
import { DANGER_COLORS } from '../client/bulletins/danger/danger-scale.ts';
import { AVY_CLASSES } from '../client/shading/avy-classes.ts';
import { SLOPE_BANDS } from '../client/shading/slope.ts';
import { startClockAt, TEST_NOW_MS } from '../e2e/test-world.ts';
import { type DrawnOnDemand, drawOnDemand } from './lab/draw-on-demand.ts';
import { type Asked, type Cover, misreadCovers } from './lab/misread-covers.ts';
import type { Bench, Figure } from './lab/take.ts';
import { type TwoSites, withTwoSites } from './lab/two-sites.ts';

const POSES = [
  { lon: 11.1195, lat: 46.9963, dist: 15_000, az: 252, tilt: 66 },
  { lon: 11.12, lat: 46.97, dist: 3500, az: 180, tilt: 60 },
  { lon: 11.02, lat: 46.93, dist: 8000, az: 45, tilt: 55 },
  { lon: 11.05, lat: 46.98, dist: 20_000, az: 300, tilt: 60 },
  { lon: 11.1, lat: 46.95, dist: 40_000, az: 0, tilt: 6 },
  { lon: 11.1, lat: 46.95, dist: 120_000, az: 0, tilt: 6 },
] as const;
const PLACES_A_VIEW = 10;
const MOST_OFF_CM = 30;
/** From so far away on, a pixel shows the mean of the squares under it. */
const FAR_M = 40_000;
/** Toward the forecast's end its colours fade out over up to so many metres: nothing is to be read there. */
const FADE_M = 3000;

type SnowLayer = 'snow' | 'powder';

/** Runs in the page. How far the depth read from each place's pixel lies from the published ones, in cm. */
function misreadings({
  layer,
  places,
  fadeM,
  isFar,
}: {
  layer: SnowLayer;
  places: number;
  fadeM: number;
  isFar: boolean;
}): number[] {
  const { S, view, renderer, scene, camera } = brelkan;
  const store = S.ts!;
  const u = store.shared;
  /** No more than rounding each channel makes; the legend's colours lie up to 0.5 apart. */
  const SAME_COLOUR = 0.01;
  const gl = renderer.getContext();
  const look = window as unknown as DrawnOnDemand;
  const [width, height] = [gl.drawingBufferWidth, gl.drawingBufferHeight];

  function picture(mode: number): Uint8Array {
    u.layerMode.value = mode;
    renderer.setRenderTarget(null);
    look.isLookedAt = true;
    renderer.render(scene, camera);
    look.isLookedAt = false;
    const pixels = new Uint8Array(4 * width * height);
    gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    return pixels;
  }
  const shown = u.layerMode.value;
  const bare = picture(0);
  const snowy = picture(shown);

  const { x: low, y: high } = u.vrange.value;
  const table = u.cmap.value.image as { data: Uint8Array; width: number; height: number };
  const legendRow = (table.height - 1) / 2;
  const legend = Array.from({ length: Math.round(100 * (high - low)) + 1 }, (_, i) => {
    const texel = Math.round((i / (100 * (high - low))) * (table.width - 1));
    const at = 4 * (legendRow * table.width + texel);
    return { cm: Math.round(100 * low) + i, colour: table.data.subarray(at, at + 4) };
  });
  /**
   * A place by hue and strength: the two colour axes of Björn Ottosson's Oklab as shares of its lightness, which
   * stay the same under any amount of light.
   */
  function tone(colour: ArrayLike<number>): [number, number] {
    const [r, g, b] = [colour[0], colour[1], colour[2]].map((byte) => {
      const channel = byte / 255;
      return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
    });
    const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
    const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
    const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
    const lightness = 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s || 1;
    return [
      (1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s) / lightness,
      (0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s) / lightness,
    ];
  }
  const apart = (a: [number, number], b: [number, number]) => Math.hypot(a[0] - b[0], a[1] - b[1]);

  /** The depths of the legend's colour that is nearest to the pixel: it shows one colour from 3.6 m of 5 on. */
  function read(at: number): number[] {
    const colours = legend.map(({ colour }) => {
      const k = (colour[3] / 255) * u.layerOpacity.value;
      return tone([0, 1, 2].map((c) => bare[at + c] * (1 - k) + colour[c] * k));
    });
    const seen = tone(snowy.subarray(at, at + 3));
    const distances = colours.map((each) => apart(each, seen));
    const nearest = colours[distances.indexOf(Math.min(...distances))];
    return legend.filter((_, i) => apart(colours[i], nearest) < SAME_COLOUR).map(({ cm }) => cm);
  }

  function half(bits: number): number {
    const [exponent, mantissa] = [(bits >> 10) & 31, bits & 1023];
    const size = exponent ? 2 ** (exponent - 15) * (1 + mantissa / 1024) : mantissa / 2 ** 24;
    return bits & 0x8000 ? -size : size;
  }
  /** The published square there, in cm; NaN without data. */
  function published(x: number, z: number): number {
    const tile = store.tileAt(x, z);
    const { fieldA, fieldB } = (layer === 'powder' && tile?.change) || tile || {};
    const depth = (field: typeof fieldA) => {
      if (!tile || !field) return Number.NaN;
      const [x0, z0, w, d] = tile.rect;
      const column = Math.floor(((x - x0) / w) * field.w);
      const value = half(field.u16[Math.floor(((z - z0) / d) * field.h) * field.w + column]);
      return value >= 0 ? 100 * value : Number.NaN;
    };
    return layer === 'powder' ? depth(fieldA) - depth(fieldB) : depth(fieldA);
  }

  /** The mean of the published squares under a pixel; near the ground it lies within one. */
  function publishedUnder(x: number, z: number): number {
    if (!isFar) return published(x, z);
    const steps = [-0.4, -0.2, 0, 0.2, 0.4].map((share) => share * u.topoMpp.value);
    const depths = steps
      .flatMap((east) => steps.map((south) => published(x + east, z + south)))
      .filter((depth) => !Number.isNaN(depth));
    return depths.reduce((sum, depth) => sum + depth, 0) / depths.length;
  }

  const hasForecast = (x: number, z: number) => Boolean(store.tileAt(x, z)?.fieldA);
  const isFading = (x: number, z: number) =>
    [-fadeM, fadeM].some((by) => !hasForecast(x + by, z) || !hasForecast(x, z + by));

  let seed = 12_345;
  const chance = () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
  const off: number[] = [];
  const left = [places / 2, places / 2];
  for (let tries = 0; off.length < places && tries < 5000; tries++) {
    const [x, y] = [chance() * innerWidth, chance() * innerHeight];
    const hit = view.pickScreen(x, y);
    if (!hit) continue;
    const [wx, wz] = store.frame.toWorld(hit.lon, hit.lat);
    const cm = publishedUnder(wx, wz);
    const ground = store.slopeAspectAt(wx, wz);
    if (!(cm >= (layer === 'snow' ? 5 : -50) && cm <= 100 * high) || !ground || isFading(wx, wz))
      continue;
    const [slope, aspect] = [ground.slope_deg, ground.aspect_deg].map(
      (deg) => (deg * Math.PI) / 180,
    );
    const sun = u.sunDir.value;
    const lit =
      Math.sin(slope) * (Math.sin(aspect) * sun.x - Math.cos(aspect) * sun.z) +
      Math.cos(slope) * sun.y;
    const isShaded = Number(lit < 0.5);
    if (!left[isShaded]) continue;
    left[isShaded]--;
    const row = height - 1 - Math.floor((y * height) / innerHeight);
    const found = read(4 * (row * width + Math.floor((x * width) / innerWidth)));
    off.push(Math.min(...found.map((each) => Math.abs(each - cm))));
  }
  return off;
}

async function show(page: Page, layer: SnowLayer, pose: (typeof POSES)[number]): Promise<void> {
  await page.evaluate(
    async ([wanted, camera]) => {
      const { S, view } = brelkan;
      view.setCamera(camera);
      const name = wanted === 'snow' ? 'Depth' : 'Zuvere';
      const buttons = [...document.querySelectorAll<HTMLElement>('#layerSeg button')];
      if (S.layer !== wanted) buttons.find((each) => each.textContent?.includes(name))?.click();
      await view.settled({ timeoutMs: 40_000 });
    },
    [layer, pose] as const,
  );
}

/** Runs in the page. Smoothed edges take the software renderer three times as long, and ground is read, not edges. */
function withoutSmoothing(): void {
  const { getContext } = HTMLCanvasElement.prototype;
  const plain = function (this: HTMLCanvasElement, kind: 'webgl2', settings?: object) {
    return getContext.call(this, kind, { ...settings, antialias: false });
  };
  HTMLCanvasElement.prototype.getContext = plain as typeof getContext;
}

const misread = (name: string, off: readonly number[]): Figure => ({
  name: `${name} over ${MOST_OFF_CM} cm off`,
  value: `${off.filter((cm) => cm > MOST_OFF_CM).length} of ${off.length}`,
});

async function open({ browser, own }: TwoSites, layers: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1000, height: 640 } });
  await page.addInitScript(startClockAt, TEST_NOW_MS);
  await page.addInitScript(drawOnDemand);
  await page.addInitScript(withoutSmoothing);
  await page.goto(`${own}?overview=0&snow=0&${layers}`);
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 120_000 });
  return page;
}

export const benchLegend: Bench = (take) =>
  withTwoSites('dist', async (sites) => {
    const page = await open(sites, 'layer=snow');
    for (const layer of ['snow', 'powder'] as const) {
      const what = layer === 'snow' ? 'depth' : 'change';
      const off: number[] = [];
      for (const pose of POSES) {
        await show(page, layer, pose);
        // Once is enough: the same view reads the same each time.
        const found = await page.evaluate(misreadings, {
          layer,
          places: PLACES_A_VIEW,
          fadeM: FADE_M,
          isFar: pose.dist >= FAR_M,
        });
        off.push(...found);
        await take(() => [
          misread(`From ${pose.dist / 1000} km, places whose ${what} reads`, found),
        ]);
      }
      await take(() => [misread(`All places whose ${what} reads`, off)]);
    }
  });

interface CoverView extends Omit<Asked, 'cover' | 'places'> {
  readonly layer: string;
  /** Metres from the camera. */
  readonly awayM: readonly number[];
}

const bands = SLOPE_BANDS.flatMap(({ from, hex }) => (hex ? { from, hex } : []));
const COVERS: Readonly<Record<Cover, CoverView>> = {
  danger: {
    layer: 'avalanche',
    colours: DANGER_COLORS.slice(1),
    awayM: [12_000, 18_000, 120_000],
  },
  risk: {
    layer: 'avalanche',
    colours: AVY_CLASSES.flatMap(({ hex }) => hex ?? []),
    awayM: [2500, 3500, 6000],
  },
  slope: {
    layer: 'slope',
    colours: bands.map(({ hex }) => hex),
    fromDeg: bands.map(({ from }) => from),
    awayM: [2500, 6000, 15_000],
  },
};
const AZIMUTHS = [0, 120];
/** Minutes of the test's day. */
const HOURS = { 'by day': 720, 'at dawn': 490, 'under the moon': 1300 };

export const benchCovers: Bench = (take) =>
  withTwoSites('dist', async (sites) => {
    for (const [cover, { layer, awayM, ...legend }] of Object.entries(COVERS)) {
      for (const ground of ['satellite', 'topo']) {
        const page = await open(sites, `layer=off&terr=${layer}&bg=${ground}&pistes=0&tours=0`);
        const found = Object.entries(HOURS).map(([hour, minutes]) => ({
          hour,
          minutes,
          misread: [] as boolean[],
        }));
        for (const [dist, az] of awayM.flatMap((away) => AZIMUTHS.map((az) => [away, az]))) {
          const pose = { lon: 11.12, lat: 46.97, dist, az, tilt: 55 };
          for (const { minutes, misread } of found) {
            await page.evaluate(showAt, [pose, minutes] as const);
            const asked = { ...legend, cover: cover as Cover, places: PLACES_A_VIEW };
            misread.push(...(await page.evaluate(misreadCovers, asked)));
          }
        }
        await page.close();
        await take(() =>
          found.map(({ hour, misread }) => ({
            name: `Places whose ${cover} is misread over ${ground} ground ${hour}`,
            value: `${misread.filter(Boolean).length} of ${misread.length}`,
          })),
        );
      }
    }
  });

/** Runs in the page. */
async function showAt([pose, minutes]: readonly [
  Parameters<typeof brelkan.view.setCamera>[0],
  number,
]): Promise<void> {
  const { view, castShadows } = brelkan;
  view.setCamera(pose);
  castShadows.setOn(true);
  castShadows.setTime(minutes);
  await view.settled({ timeoutMs: 60_000 });
}
