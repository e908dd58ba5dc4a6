// Runs in the page: names on made-up mountains, while the camera pans over them.
import { PerspectiveCamera } from 'three';
import { browserRuntime } from '../client/core/runtime.ts';
import { steppedLabels } from '../client/places/labels/fake-labels.ts';
import { pageSheet } from '../client/places/labels/label-sheet.ts';
import { createRangePainter } from '../client/places/labels/range-painter.ts';
import '../client/styles/look.css';
import '../client/places/labels/labels.css';
import { fractal, grain } from '../sample/ground/noise.ts';

const FRAMES = 300;
const FRAME_MS = 16;
const VIEW_D = 12_000;
const STEP_M = 20;
/** Of the trapezoid of ground in view, so that nearly all names there are seen in a pan. */
const NEAR_M = 16_000;
const RANGE_M = 400_000;

const heightAt = (x: number, z: number) => 1500 + 1500 * fractal(x / 9000, z / 9000, 3, 4);

/**
 * Sorts the given array in place. Of an even count it takes the upper of the two middle values:
 * for 300 frames, index 150.
 */
const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

export interface LabelTimes {
  drawn: number;
  movingMs: number;
}

/** `near` names around the view, and `all` of a whole range. */
export function panOver(near: number, all: number): LabelTimes {
  const layer = document.createElement('div');
  layer.style.cssText = 'position:fixed;inset:0';
  const canvas = document.createElement('canvas');
  document.body.replaceChildren(canvas, layer);
  const painter = createRangePainter({ canvas });
  const camera = new PerspectiveCamera(46, innerWidth / innerHeight, 10, 1e6);
  const { labels, step } = steppedLabels(pageSheet(layer, browserRuntime), camera, heightAt);
  for (let i = 0; i < all; i++) {
    // The first `near` names fall within 16 km around the origin, the others within 400 km. With
    // 500 and 20,000, that leaves 19,500 names for the wide square; with 500 and 500 there are
    // none.
    const side = i < near ? NEAR_M : RANGE_M;
    const [x, z] = [grain(i, 0, 1), grain(i, 1, 1)].map((share) => (share - 0.5) * side);
    const label = labels.add(
      x,
      z,
      `<i></i>Name ${i}`,
      'lbl k-peak',
      20_000,
      25,
      grain(i, 2, 1) * 400,
    );
    label.kind = 'peak';
  }
  const frame = (i: number): number => {
    // The pan runs from x = -3000 m at frame 0 to 2980 m at frame 299. The camera looks at a point
    // 7500 m below it and 9000 m ahead, about 11.7 km away, which is close to VIEW_D.
    camera.position.set(i * STEP_M - (FRAMES * STEP_M) / 2, 9000, 9000);
    camera.lookAt(camera.position.x, 1500, 0);
    // Moving the camera stays outside the measured time: only placing the names and painting them
    // count.
    const startMs = performance.now();
    step(FRAME_MS);
    painter.draw(labels.curves, innerWidth, innerHeight, false, labels);
    return performance.now() - startMs;
  };
  Object.assign(labels, { moving: true, viewD: VIEW_D });
  // An untimed pass over the whole path comes first, so that the timed one does not include
  // first-call costs.
  for (let i = 0; i < FRAMES; i++) frame(i);
  const movingMs = median(Array.from({ length: FRAMES }, (_, i) => frame(i)));
  return { drawn: labels.vis.length, movingMs };
}
