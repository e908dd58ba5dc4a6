/*
 * Runs the line cursor and the draping of lines against a fake camera map and a real three.js
 * scene, with a renderer that only knows its pixel ratio. The tests change one shared ground
 * height, where NaN means that there is no ground yet. The dot takes on a new height when
 * redrapeLines is called, and camera moves finish by calling step until it returns false. Overlays
 * are caught by id as they register, so a test can hand them a place as the map would.
 */
import { type Points, Scene, type WebGLRenderer } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { fakeCameraMap } from '../../map/camera/fake-camera-map.ts';
import { createLinesInPlace } from '../../map/scene/lines-in-place.ts';
import { createLineCursor } from '../../spot/line-cursor.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import type { ShellContext } from '../shell-context.ts';
import { shellNews } from '../shell-news.ts';
import { createLinesOnGround } from './lines-on-ground.ts';

// The pin's test expects its box around the middle of this window, at 400 and 300.
vi.stubGlobal('innerWidth', 800);
vi.stubGlobal('innerHeight', 600);

function setUp() {
  const runtime = fakeRuntime();
  // An object and not a number, so that the map's height function sees what a test sets later.
  const ground = { heightM: Number.NaN };
  const { ctx: map, S, step } = fakeCameraMap(runtime, () => ground.heightM);
  const scene = new Scene();
  const overlays = new Map<string, (data: unknown) => void>();
  const renderer = { getPixelRatio: () => 2 } as WebGLRenderer;
  const { makeDraped, redrapeLines } = createLinesInPlace({ env: { S }, scene, renderer });
  // Done before the cursor is made, since that is built on this same map object.
  Object.assign(map, {
    makeDraped,
    registerOverlay: (id: string, take: (data: unknown) => void) => overlays.set(id, take),
    pixelRatio: () => 2,
  });
  const env = { labels: { pin: null } };
  const ctx = { S, map, env, news: shellNews(), neighbours: fakeNeighbours() };
  const cursor = createLineCursor(ctx);
  createLinesOnGround(ctx as unknown as ShellContext, cursor, []);

  /** Where the dot is drawn, in metres; null while it is not. */
  function dot() {
    // Hidden objects stay in the scene's children, so visibility decides whether there is a dot.
    const drawn = scene.children.filter(({ visible }) => visible) as Points[];
    return (
      drawn.map(({ geometry }) => Array.from(geometry.getAttribute('position').array))[0] ?? null
    );
  }
  const show = (data: unknown) => overlays.get('cursor')?.(data);
  return { ...ctx, ...cursor, redrapeLines, overlays, ground, scene, dot, show, step, runtime };
}

test('the dot waits for ground, lies on finer ground, and is gone with null and with its range', () => {
  const { S, news, ground, dot, show, redrapeLines } = setUp();
  const place = [11.15, 46.95] as const;
  // Rounded to 32-bit floats as the geometry stores them; the exact comparisons below would fail
  // on plain doubles.
  const [x, z] = S.frame!.toWorld(...place).map(Math.fround);
  show(place);
  expect(dot()).toBeNull();
  ground.heightM = 2000;
  // The place was given while there was no ground; redraping alone must bring the dot out, without
  // a second show.
  redrapeLines();
  expect(dot()).toEqual([x, 2000, z]);
  ground.heightM = 2040;
  redrapeLines();
  expect(dot()).toEqual([x, 2040, z]);
  show(null);
  expect(dot()).toBeNull();

  show(place);
  S.frame = new Frame(REGIONS.pyrenees.frame);
  // The dot is taken away by the listener that createLinesOnGround sets on this news. The frame is
  // exchanged first, so the next place is laid out in the new range.
  news.range.tell(REGIONS.pyrenees);
  expect(dot()).toBeNull();
  show([0.5, 42.7]);
  expect(dot()?.[0]).toBeCloseTo(S.frame.toWorld(0.5, 42.7)[0], 1);
});

test('the map walks along a line at the height of the drawn ground, and looks at it as before', () => {
  const { S, map, ground, followPoint, step } = setUp();
  ground.heightM = 1000;
  map.homeCamera(REGIONS.alps, 11, 47, 4000, 30, 50, 1000);
  S.exagUser = 1.5;
  while (step());
  const seen = () => {
    const { lon, lat, d, az, tilt } = map.cameraPose();
    return [lon, lat, d, az, tilt, map.target().y].map((value) => Number(value.toFixed(5)));
  };
  // Leaves out longitude and latitude and keeps distance, azimuth, tilt and target height;
  // slice(0, 3) below then drops that height, which is meant to change.
  const [, , ...view] = seen();
  ground.heightM = 2000;
  followPoint(11.02, 47.01);
  while (step());
  // 2000 m of ground times the exaggeration of 1.5 puts the target at 3000.
  expect(seen()).toEqual([11.02, 47.01, ...view.slice(0, 3), 3000]);
  ground.heightM = Number.NaN;
  followPoint(11.04, 47.02);
  // Without ground to read, the walk goes on and the target keeps its last height of 3000. No step
  // is run here: the move shows at once.
  expect(seen()).toEqual([11.04, 47.02, ...view.slice(0, 3), 3000]);
});

test('names keep off the pin while it stands there', () => {
  const { S, env, map, ground, overlays, framePin, step } = setUp();
  ground.heightM = 1000;
  Object.assign(S.ts!, { sightHeightAt: () => 0 });
  map.homeCamera(REGIONS.alps, 11, 47, 4000, 30, 50, 1000);
  while (step());
  const roomOf = (at: unknown) => {
    overlays.get('pin')?.(at);
    // The room for the pin is worked out per frame, so it is read only after this call.
    framePin(800, 600);
    return env.labels.pin;
  };
  // The camera looks at the very place of the pin, so the box must be centred in the window, to
  // within half a pixel.
  const [left, top, right, bottom] = roomOf([11, 47]) ?? [];
  expect([(left + right) / 2, (top + bottom) / 2]).toEqual([
    expect.closeTo(400, 0),
    expect.closeTo(300, 0),
  ]);
  expect(roomOf(null)).toBeNull();
});
