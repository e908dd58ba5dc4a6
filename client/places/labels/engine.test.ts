/*
 * Checks which names the label engine lets onto the map, and how opaque, in a tilted and a flat
 * view. `world` joins an engine, a three.js camera and a sheet that draws nothing; a test adds
 * names, changes the camera or the engine's fields, and has `after` step the updates and read what
 * is drawn. Fades, rooms held and the names in reach carry over between steps, so the order of
 * changes and steps matters.
 */
import { PerspectiveCamera } from 'three';
import { expect, test } from 'vitest';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { Labels } from './engine.ts';
import { steppedLabels } from './fake-labels.ts';
import { hitTest } from './hit-test.ts';
import type { Label } from './label.ts';
import type { LabelSheet } from './label-sheet.ts';

const [W, H] = [1000, 800];
const FRAME_MS = 100;

/** Labels of 80 x 20 pixels in place of a page. */
const sheet: LabelSheet = {
  measure: (label) => void Object.assign(label, { w: 80, h: 20, isMeasured: true }),
  show: () => {},
  remove: () => {},
};

interface World {
  readonly labels: Labels;
  readonly camera: PerspectiveCamera;
  /** Names of kind "town" on the ground, of endless reach. */
  town(name: string, x: number, z: number, prio?: number): Label;
  /** The names shown with their opacities, after so many updates. */
  after(frames: number, w?: number, h?: number): Record<string, number>;
  readonly pokes: () => number;
}

/** A camera 10 km south of the middle and as high above it looks there; `flat` looks straight down. */
function world({
  flat = 0,
  heightAt = () => 0 as number,
}: {
  flat?: number;
  heightAt?: HeightFunction;
} = {}): World {
  const camera = new PerspectiveCamera(45, W / H, 10, 1e6);
  if (flat) {
    // Looking straight down is parallel to the usual up axis, which gives `lookAt` no heading.
    // This puts north at the top, and must be set before `lookAt` runs.
    camera.up.set(0, 0, -1);
    camera.position.set(0, 14_000, 0);
  } else camera.position.set(0, 10_000, 10_000);
  camera.lookAt(0, 0, 0);
  let pokes = 0;
  const { labels, step } = steppedLabels(sheet, camera, heightAt);
  labels.poke = () => pokes++;
  Object.assign(labels, { flat, viewD: 14_000 });
  return {
    labels,
    camera,
    pokes: () => pokes,
    town(name, x, z, prio = 0) {
      const label = labels.add(x, z, name, 'lbl', 1e6, 0, prio);
      label.kind = 'town';
      return label;
    },
    after(frames, w = W, h = H) {
      for (let i = 0; i < frames; i++) {
        // Set back before each step, so `pokes()` tells only whether the last one asked for
        // another.
        pokes = 0;
        step(FRAME_MS, 1 - flat, w, h);
      }
      const opacities = labels.drawn.map(({ html, alpha }) => [html, Number(alpha.toFixed(2))]);
      return Object.fromEntries(opacities);
    },
  };
}

test('the more important of two names gets the room, and keeps it until one is far more so', () => {
  const { town, after, pokes } = world();
  const winner = town('winner', 0, 0, 50);
  // A pixel is about 15 m here: 100 m are some 7 pixels, so two boxes 80 wide cannot both stand.
  const rival = town('rival', 100, 0, 40);
  expect(after(5)).toEqual({ winner: 1 });
  expect(pokes()).toBe(0);
  // A lead of 25 over the winner's 50 is not enough; 26 is.
  rival.prio3 = 75;
  expect(after(5)).toEqual({ winner: 1 });
  rival.prio3 = 76;
  // They change places within 0.3 s.
  expect(after(1)).toEqual({ winner: 0.67, rival: 0.33 });
  expect(after(4)).toEqual({ rival: 1 });
  expect(winner.won).toBe(false);
});

test('a name beside the screen has its room before it slides in', () => {
  const { labels, camera, town, after } = world();
  // The screen's edge is about 7,320 m from the middle here, so 8,000 m are 1.09 times the
  // half-width: off the screen, yet within the 1.35 that the tilted view admits.
  town('beside', 8000, 0, 50);
  town('later', 7900, 0, 10);
  expect(after(5)).toEqual({});
  // One box of four numbers: `later` found the room taken.
  expect(labels.placed).toHaveLength(4);
  camera.position.x += 2500;
  expect(after(1)).toEqual({ beside: 1 });
});

test('names behind a ridge fade out, and come back from above', () => {
  // The crest is 2,800 m high at z = 3000, and its slope ends 53 m short of the valley. The line
  // of sight from 12,000 m passes the crest at 3,600 m; from 6,000 m it would be at 1,800 m,
  // inside the ridge.
  const ridge: HeightFunction = (_, z) => Math.max(0, 2800 - 0.95 * Math.abs(z - 3000));
  const { camera, town, after, labels } = world({ heightAt: ridge });
  town('valley', 0, 0);
  camera.position.y = 12_000;
  expect(after(5)).toEqual({ valley: 1 });
  camera.position.y = 6000;
  camera.lookAt(0, 0, 0);
  expect(after(1)).toEqual({ valley: 0.6 });
  expect(after(5)).toEqual({});
  const read = labels.sightSamples;
  after(5);
  expect(labels.sightSamples).toBe(read);
  camera.position.y = 12_000;
  expect(after(9)).toEqual({ valley: 1 });
});

test('a name ends with its reach, smaller and fainter, and without ground there is none', () => {
  const { town, after } = world({ heightAt: (x) => (x < 0 ? Number.NaN : 0) });
  const far = town('far', 0, 0);
  // The eye is 10,000 m away over the ground, 1.1 times this reach: halfway through the fade from
  // 1 to 1.2, hence 0.5.
  far.maxDist = 10_000 / 1.1;
  town('nowhere', -3000, 0);
  expect(after(5)).toEqual({ far: 0.5 });
  expect(far.scl).toBe(0.86);
  far.maxDist = 10_000 / 1.21;
  expect(after(5)).toEqual({});
});

test('a searched place shows over panels, beyond its reach, and faintly behind ridges', () => {
  const { labels, town, after } = world({
    heightAt: (_, z) => (Math.abs(z - 5000) < 600 ? 9000 : 0),
  });
  labels.avoid = [[0, 0, W, H]];
  const place = town('place', 0, 0);
  place.maxDist = 1;
  place.kindOff = true;
  // Its axis would spread its letters too far to be read.
  Object.assign(place, {
    axis: [
      [-1e5, 0],
      [1e5, 0],
    ],
    axisLen: 2e5,
    text: 'PLACE',
    curvePx: 12,
  });
  // Five letters of 9 pixels make a name of some 50, while 0.8 of the 200 km axis takes about
  // 11,000 pixels. That is far beyond 12 times its width, where `curveFor` gives an alpha of 0.
  labels.measure = (text) => Array(text.length).fill(9);
  expect(after(5)).toEqual({});
  place.force = true;
  // The names near the eye were gathered while this one, with its reach of 1 m, was left out.
  // `force` alone does not add it to them; `restyle` does, and only if the class changes.
  labels.restyle(place, 'lbl hl');
  expect(after(1)).toEqual({ place: 0.5 });
});

test('panning the flat map of a phone lets the same names through, and a switch counts anew', () => {
  const { camera, labels, town, after } = world({ flat: 1 });
  const [w, h] = [390, 844];
  camera.aspect = w / h;
  camera.updateProjectionMatrix();
  for (let i = 0; i < 40; i++)
    town(`${i}`, ((i % 4) - 1.5) * 1200, (Math.floor(i / 4) - 4.5) * 1000, 100 - i);
  const shown = () =>
    Object.keys(after(1, w, h))
      .map(Number)
      .sort((a, b) => a - b);
  // 390 x 844 pixels at 24,000 a name give 13.7, rounded to 14.
  const first = Array.from({ length: 14 }, (_, i) => i);
  expect(shown()).toEqual(first);
  // The most important ones leave the screen, and none moves up in their stead.
  camera.position.z += 2000;
  // The row at z = -4500 is now beyond the upper edge. Zoom, window size and switched-off names
  // are the same, so the choice of 14 stands.
  expect(shown()).toEqual(first.slice(4));
  camera.position.z -= 2000;
  expect(shown()).toEqual(first);
  // Switching names off changes the sum of their sequence numbers, which is part of the key that
  // the choice is kept under.
  for (const label of labels.items.slice(0, 10)) label.kindOff = true;
  expect(shown()).toEqual(Array.from({ length: 14 }, (_, i) => i + 10));
});

test('far out only names chosen by hand are left', () => {
  const { labels, town, after } = world({ flat: 1 });
  town('chosen', 0, 0).cur = 1;
  town('second', 2000, 0).cur = 2;
  town('other', -2000, 0).cur = 0;
  town('unranked', 0, 2000).kind = 'ski';
  town('only far', 0, -2000).curOnly = true;
  expect(Object.keys(after(1))).toEqual(['chosen', 'second', 'other', 'unranked']);
  Object.assign(labels, { curated: true, curT2: 260_000, viewD: 70_000 });
  expect(Object.keys(after(1))).toEqual(['chosen', 'second']);
  labels.viewD = 261_000;
  expect(Object.keys(after(1))).toEqual(['chosen']);
});

test('where the chosen ski pass holds is named first and from anywhere, in full before in part', () => {
  const { labels, town, after } = world({ flat: 1 });
  const towns = [...'abcdefg'];
  for (const [i, name] of towns.entries()) town(name, 0, (i - 3) * 1500, 400 - i);
  // There is room for one of them, and for six names in such a low window.
  const areas = [town('small', 4000, 0, 200), town('large', 4000, 0, 350)];
  // A reach of 1 m keeps them out until a pass gives them a lead, which makes them seen from
  // anywhere.
  for (const area of areas) Object.assign(area, { kind: 'ski', maxDist: 1 });
  const shownWith = (...accesses: readonly string[]) => {
    for (const [i, access] of accesses.entries()) {
      areas[i].pass = { access, text: '' };
      // `restyle` counts the lead and does nothing for an unchanged class, so `pass` must be set
      // first and the class must differ with the access.
      labels.restyle(areas[i], `lbl pa-${access}`);
    }
    return Object.keys(after(1, 700, 200));
  };
  expect(shownWith('not_included', 'not_included')).toEqual(towns.slice(0, 6));
  // Holding in part adds 400: 350 + 400 = 750 beats the first town's 400.
  expect(shownWith('not_included', 'limited')).toEqual(['large', ...towns.slice(0, 5)]);
  // Holding in full adds 800, so `small` has 1,000 against 750 and takes the room that both want.
  expect(shownWith('included', 'limited')).toEqual(['small', ...towns.slice(0, 5)]);
  Object.assign(labels, { curated: true, viewD: 70_000 });
  expect(shownWith('included', 'limited')).toEqual(['small']);
  labels.overview = true;
  expect(shownWith('not_included', 'limited')).toEqual(['large']);
  expect(shownWith('not_included', 'not_included')).toEqual([]);
});

test('the pointer finds the nearest name that answers it', () => {
  const { labels, town, after } = world({ flat: 1 });
  town('mute', 0, 0);
  const answers = town('answers', 0, 1000);
  answers.hoverable = true;
  after(1);
  const { bx0, by0 } = answers;
  expect(labels.hitTest(bx0 - 5, by0 - 5)).toBe(answers);
  expect(labels.hitTest(bx0 - 5.1, by0)).toBeNull();
  expect(labels.hitTest(W / 2, H / 2)).toBeNull();
  labels.remove(answers);
  expect(labels.hitTest(bx0, by0)).toBeNull();
});

test('of two names it means the one that it is on, and of a name along a valley the letters', () => {
  const box = (bx0: number, bx1: number) => ({ bx0, bx1, by0: 0, by1: 20, hoverable: true });
  const long = { ...box(0, 200), letters: null } as Label;
  const short = { ...box(203, 220), letters: null } as Label;
  const at = (labels: readonly Label[], x: number) => hitTest(labels, x, 10, 9);
  // 198 is on the long name, though 5 pixels from the short one; 202 is 2 from the long and 1 from
  // the short.
  expect([at([long, short], 198), at([long, short], 202)]).toEqual([long, short]);
  const valley = {
    ...box(0, 200),
    letters: [
      [0, 0, 20, 20],
      [180, 0, 200, 20],
    ],
  } as unknown as Label;
  // 100 is inside the box but 80 pixels from either letter; 28 is 8 from the first, within the
  // margin of 9.
  expect([at([valley], 100), at([valley], 28), at([valley], 190)]).toEqual([null, valley, valley]);
});
