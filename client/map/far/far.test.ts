/*
 * Checks how the view from far out behaves by calling the frame functions on a hand-built map
 * context, with no renderer. Most tests take a fresh context from farMap, move the camera with
 * look, run one function and read what it wrote to the shared uniforms, S or a mock. The frame
 * functions read the camera when they are called, so look must come first. Waits pass only when a
 * test advances the fake runtime. The fog reach and the danger colours are tested on plain values,
 * without a map.
 */
import { Color, Scene, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { DayRow } from '../../forecast/records.ts';
import { nodeBounds, worldRect } from '../../geo/overview-geo.ts';
import { REGIONS } from '../../geo/regions.ts';
import { HAZE } from '../../ground/shader/terrain-uniforms.ts';
import { fakeCameraMap } from '../camera/fake-camera-map.ts';
import type { Globe, Overview } from '../ports/overview.ts';
import { type SkyBg, skyUniforms } from '../ports/sky.ts';
import { skyDome } from '../scene/sky-dome.ts';
import { createAtmosphere, SKY } from './atmosphere.ts';
import { avyFarFrame } from './avalanche-frame.ts';
import { createFarFrame } from './far-frame.ts';
import { fogReach } from './horizon.ts';
import { createOverviewCamera } from './overview-camera.ts';
import { createOverviewDetail } from './overview-detail.ts';
import { createReliefFade } from './relief-fade.ts';
import { createSkyClock } from './sky-clock.ts';

// ovPose divides these two for the window's aspect. With the pixel ratio of 2 below, 900 also
// agrees with the canvas height of 1800.
vi.stubGlobal('innerHeight', 900);
vi.stubGlobal('innerWidth', 1600);

/**
 * Distance is in metres and tilt in degrees from straight down. Each call builds its own context,
 * so a test may overwrite any part of it without touching the others.
 */
function farMap(dist: number, tilt: number) {
  const runtime = fakeRuntime();
  const map = fakeCameraMap(runtime, () => 1500);
  const { ctx, S } = map;
  const skyBg: SkyBg = {
    uniforms: skyUniforms({ haze: new Color(), zenith: new Color() }),
    defines: { SKY_OCT: 0 },
    bodies: null,
    setLevel: () => false,
    set: () => {},
    setK: () => false,
    setPixel: () => false,
    update: () => false,
  };
  const snow = {
    wanted: true,
    disabled: false,
    strength: 0,
    time: 0,
    // Follows strength at every read. The context and the returned object share this one snow, so
    // a test sees the strength that atmosphere sets.
    get active() {
      return this.strength > 0;
    },
    release: vi.fn(),
  };
  Object.assign(ctx, {
    canvas: { height: 1800 },
    renderer: { getPixelRatio: () => 2 },
    scene: Object.assign(new Scene(), { background: new Color() }),
    skyBg,
    sky: skyDome(skyBg),
    snow,
    castShadows: { override: null, minutes: () => 720 },
    // The loaded ground's radius for fogReach. Looking level from 10 km at 70 degrees, the haze is
    // full at 0.97 of about 54.5 km, near 53 km.
    lodFor: () => ({ meshR: 45_000 }),
    farDetailFor: () => true,
  });
  // The creators take camera, controls and env out of the context when they are called, so they
  // run after it has been filled.
  for (const create of [createAtmosphere, createFarFrame, createReliefFade]) {
    Object.assign(ctx, create(ctx));
  }
  const look = (toDist: number, toTilt: number) => {
    if (S.region) ctx.homeCamera(S.region, 11, 47, toDist, 0, toTilt, 1500);
    // No renderer refreshes the matrices here, so a moved camera needs this before a frustum is
    // taken from it.
    ctx.camera.updateMatrixWorld();
  };
  look(dist, tilt);
  return { ...map, runtime, look, snow };
}

type FarMap = ReturnType<typeof farMap>;

test('haze closes where the loaded ground ends, as seen from the camera', () => {
  const [camera, target] = [new Vector3(0, 3000, 4000), new Vector3(0, 0, 0)];
  const reach = (x: number, y: number, z: number) =>
    fogReach(10_000, new Vector3(x, y, z).normalize(), camera, target);
  // The camera stands 4 km behind the look point, so b is -4000 and the disc ends 4000 + 10,000 m
  // ahead. The height of 3000 m makes it a slant distance.
  expect(reach(0, -0.2, -1)).toBeCloseTo(Math.hypot(14_000, 3000), 6);
  // Facing away from the look point, the edge is 6000 m ahead, about 6700 m on the slant, so the
  // radius wins.
  expect(reach(0, -0.2, 1)).toBe(10_000);
  // A straight look down has no horizontal part to divide by, and returns the radius early.
  expect(reach(0, -1, 0)).toBe(10_000);
});

test('a landscape has haze and pictures, a look down no haze, the flat map neither', () => {
  const { ctx, S, look } = farMap(10_000, 70);
  const shown: boolean[] = [];
  // reliefFade calls this once a frame, so shown gets one entry for each fade below.
  const setAuto = (on: boolean) => void shown.push(on);
  Object.assign(ctx.env.season, { setAuto });
  const fade = () => {
    ctx.reliefFade(ctx.viewDistance());
    const { fogFar, orthoOpacity } = S.ts!.shared;
    // Without haze fogFar is 0.97e9, far above this limit; with it, even the widest reach here
    // stays far below.
    return { hazy: fogFar.value < 1e7, pictures: orthoOpacity.value };
  };
  expect(fade()).toEqual({ hazy: true, pictures: 1 });
  // At 6 degrees the sine is 0.995, past the upper bound of 0.94, so the haze goes although the
  // ground is not flat yet.
  look(10_000, 6);
  expect(fade()).toEqual({ hazy: false, pictures: 1 });
  look(40_000, 6);
  expect(fade()).toEqual({ hazy: false, pictures: 0 });
  expect(shown).toEqual([false, false, true]);
});

test('snow falls before a low camera alone, and gives its memory back', async () => {
  const { ctx, look, snow, runtime } = farMap(10_000, 60);
  const strengthAt = (dist: number, tilt: number) => {
    look(dist, tilt);
    ctx.atmosphere();
    return snow.strength;
  };
  expect(strengthAt(10_000, 60)).toBe(1);
  expect(strengthAt(20_000, 60)).toBe(0);
  expect(strengthAt(10_000, 47)).toBeCloseTo(0.5, 6);
  // The strength was 0 for a moment at 20 km, but snow came back before time passed, so that pause
  // must not lead to a release.
  await runtime.advance(6000);
  expect(snow.release).not.toHaveBeenCalled();
  expect(strengthAt(10_000, 30)).toBe(0);
  await runtime.advance(5000);
  expect(snow.release).toHaveBeenCalledOnce();
});

test('the dome takes the colours of the view, and is hidden where nobody can see it', () => {
  const { ctx, look, S } = farMap(10_000, 80);
  const { haze } = ctx.skyBg.uniforms;
  expect([ctx.atmosphere(), ctx.atmosphere()]).toEqual([true, false]);
  // HAZE is one packed number, and the shift leaves its red byte, 0 to 255.
  expect(haze.value.r * 255).toBeCloseTo(HAZE >> 16, 6);
  ctx.skyCull();
  expect(ctx.sky.visible).toBe(true);
  // No corner looks up, but beyond the haze that ends the ground.
  S.ts!.shared.fogFar.value = 60_000;
  look(10_000, 63);
  ctx.skyCull();
  expect(ctx.sky.visible).toBe(true);
  look(40_000, 6);
  expect(ctx.atmosphere()).toBe(true);
  expect(haze.value.r).toBeCloseTo(SKY.mapHaze.r, 9);
  ctx.skyCull();
  expect(ctx.sky.visible).toBe(false);
  expect((ctx.scene.background as Color).r).toBeCloseTo(SKY.mapHaze.r, 4);
});

test('the sky follows the day at once and the clock every few seconds', async () => {
  const { ctx, runtime, S } = farMap(10_000, 70);
  let date = '2027-01-20';
  ctx.env.row = () => ({ date }) as DayRow;
  const days: string[] = [];
  const files: unknown[] = [];
  // push returns the new length, so every update counts as a change. As setK and setPixel return
  // false, skyFrame's answer is that of update alone.
  ctx.skyBg.update = (at) => days.push(at.date) > 0;
  ctx.skyBg.set = (file) => void files.push(file);
  // Keeps the resolvers, so that the test decides when each file arrives.
  const answers: ((file: unknown) => void)[] = [];
  const { skyFrame, loadSky } = createSkyClock(
    ctx,
    () => new Promise((read) => answers.push(read)),
  );
  expect([skyFrame(1), skyFrame(1)]).toEqual([true, false]);
  date = '2027-01-21';
  skyFrame(1);
  // Exactly the interval of 3000 ms, which already counts as due; the date is the same, so only
  // the clock causes the third update.
  await runtime.advance(3000);
  skyFrame(1);
  expect(days).toEqual(['2027-01-20', '2027-01-21', '2027-01-21']);

  S.dataRoot = 'old';
  loadSky();
  S.dataRoot = 'new';
  loadSky();
  // Both files arrive after the root has become 'new'. The first was asked for under 'old' and is
  // dropped, so only file 1 is set.
  for (const [i, read] of answers.entries()) read(i);
  await runtime.advance(0);
  expect(files).toEqual([1]);
});

test('the overview lies around the ground near by, under the far ground, and then in its place', () => {
  const { ctx, S, look } = farMap(9000, 60);
  const asked = vi.fn(async () => true);
  ctx.env.ovLoad = asked;
  ctx.ovL1Pass = vi.fn();
  const cov = { rects: [{ w: 10, s: 46, e: 12, n: 48 }] };
  const merc = { cov, group: { visible: true } };
  const nodes = new Map();
  const relief = { ready: true, visible: false, nodes, heightAt: () => 1500, bboxes: [] };
  const terrain = {
    ...relief,
    cull: () => {},
    // Writes to relief, not to the spread copy in terrain, so relief.visible is the one to read.
    setVisible: (on: boolean) => void (relief.visible = on),
  };
  S.merc = merc as unknown as typeof S.merc;
  S.ov = { exagMax: 3, terrain } as unknown as Overview;
  const seen = [9000, 50_000, 100_000, 400_000, 8000].map((d) => {
    look(d, 10);
    if (d === 8000) ctx.cameraGroundAt = () => Number.NaN; // still loading
    ctx.ovFrame(ctx.viewDistance());
    const { ovDrop, ovHole } = S.ts!.shared;
    const isWhole = ovHole.value.z === ovHole.value.x;
    return [merc.group.visible, relief.visible, isWhole, ovDrop.value, ctx.camera.far];
  });
  // The drop is 0.2 percent of the distance, 18 m at 9 km, until the overview stands alone and
  // needs none. The far plane there is six times the distance. The last row closes the hole again,
  // as the ground's height is not known.
  expect(seen).toEqual([
    [true, true, false, expect.closeTo(18, 6), 900_000],
    [true, true, true, expect.closeTo(100, 6), 900_000],
    [true, true, true, expect.closeTo(200, 6), 900_000],
    [false, true, true, 0, expect.closeTo(2_400_000, 3)],
    [true, true, true, expect.closeTo(16, 6), 900_000],
  ]);
  expect(asked).toHaveBeenCalled();
  expect(ctx.ovL1Pass).toHaveBeenCalledTimes(1);
});

test('what an opening view left out of the overview is asked for after the first picture', () => {
  const { ctx, S } = farMap(490_000, 14);
  const asked = vi.fn(async () => true);
  ctx.env.ovLoad = asked;
  ctx.ovL1Pass = vi.fn();
  const terrain = { ready: true, setVisible: () => {}, cull: () => {}, bboxes: [] };
  const calls = [
    { firstPass: true, loadP: null },
    { firstPass: false, loadP: null },
    { firstPass: false, loadP: Promise.resolve(true) },
    { firstPass: false, loadP: null, failed: true },
  ].map(({ firstPass, ...load }) => {
    // Clears the count, so each case reports its own requests: none in the first pass, one after
    // it, none while a load runs or after it failed.
    asked.mockClear();
    S.firstPass = firstPass;
    S.ov = { exagMax: 3, terrain, wanted: true, ...load } as unknown as Overview;
    ctx.ovFrame(ctx.viewDistance());
    return asked.mock.calls.length;
  });
  expect(calls).toEqual([0, 1, 0, 0]);
});

// The shift of 500 m is more than 2 percent of 9000 m, which is 180 m, and cancels the flight. A
// change in height is not measured, and the counter is not looked at.
test.each([
  ['another button is pressed', 1, ({ S }: FarMap) => void S.ovLandGen++],
  ['new ground lifts the view', 1, ({ ctx }: FarMap) => void (ctx.controls.target.y += 500)],
  ['somebody moves the map', 0, ({ ctx }: FarMap) => void (ctx.controls.target.x += 500)],
])('while the overview loads, %s: flights there %i', async (_, flights, meanwhile) => {
  const map = farMap(9000, 60);
  const { ctx, S } = map;
  S.ov = {} as Overview;
  S.region = REGIONS.alps;
  ctx.startFly = vi.fn();
  const { flyToOverview } = createOverviewCamera(ctx);
  ctx.env.ovLoad = async () => {
    // Runs inside the load, between the two looks at the target that flyToOverview compares.
    meanwhile(map);
    return true;
  };
  await flyToOverview();
  expect(ctx.startFly).toHaveBeenCalledTimes(flights);
});

test('sharper pictures are asked for where they show, no more than are kept', () => {
  const { ctx, S, frame } = farMap(150_000, 6);
  const nodes = ['E0112_N0464', 'E0104_N0464', 'E0112_N0472', 'E0120_N0464'].map((key) => {
    const rect = worldRect(frame, nodeBounds(key) ?? [0, 0, 0, 0]);
    // The key itself serves as the uniforms, so l1Use tells which node was asked for.
    return [key, { rect, mat: { uniforms: key }, mesh: { visible: true } }] as const;
  });
  S.merc = { nodes: new Map(nodes) } as unknown as typeof S.merc;
  const asked: string[] = [];
  const image = {
    l1: { nodes: { E0112_N0464: {}, E0112_N0472: {}, E0120_N0464: {} } },
    l1Cap: 2,
    texelM: 250,
    l1Use: (uniforms: unknown) => void asked.push(String(uniforms)),
    l1Pump: () => {},
  };
  S.ov = { image, terrain: { ready: false } } as unknown as Overview;
  Object.assign(ctx, createOverviewDetail(ctx));
  S.firstPass = true;
  ctx.ovL1Pass();
  expect(asked).toEqual([]);
  S.firstPass = false;
  ctx.ovL1Pass();
  expect(asked).toEqual(['E0112_N0464', 'E0112_N0472']);
  S.layer = 'powder';
  ctx.ovL1Pass();
  expect(asked).toHaveLength(2);
});

test('away from the ranges the map bends, nobody comes close, and the Earth is round', async () => {
  // At this distance the view alone does not bend the map, so the bend comes only from being away
  // from the ranges.
  const { ctx, S, frame, runtime } = farMap(450_000, 14);
  S.globe = {} as Globe;
  const visit = async (lon: number) => {
    const [x, z] = frame.toWorld(lon, 47);
    ctx.moveTargetTo(x, 0, z);
    // 200 steps of 16 ms make 3.2 seconds, enough for the bend to snap to exactly 0 or 1.
    // Longitude -185 then comes back as 175, one turn further on.
    for (let step = 0; step < 200; step++) {
      await runtime.advance(16);
      ctx.globeFrame(runtime.ticksMs());
    }
    return [S.gk, ctx.controls.minDistance, Math.round(frame.toGeo(ctx.target().x, 0)[0])];
  };
  expect(await visit(11)).toEqual([0, 30, 11]);
  expect(await visit(-185)).toEqual([1, 400_000, 175]);
  expect(await visit(11)).toEqual([0, 30, 11]);
  expect(S.bend).toBeNull();
});

test.each([16, 400])(
  'far danger colours are in place after a second of frames of %i ms',
  (frameMs) => {
    const shared = { avyNow: { value: 0 }, avyFarK: { value: new Vector3(1, 2000, 4000) } };
    const merc = { avyNearTiles: () => [{ d: 9300, size: 2000 }], heightAt: () => 0 };
    let nowMs = 0;
    // Time grows only while the fade asks for another frame. With 400 ms frames it must be done by
    // the third call, at 800 ms.
    while (avyFarFrame(shared, merc, new Vector3(), nowMs, frameMs)) nowMs += frameMs;
    expect(nowMs).toBeLessThan(1000);
    expect(shared.avyFarK.value.z).toBe(10_000);
  },
);
