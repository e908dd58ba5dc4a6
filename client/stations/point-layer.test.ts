/*
 * Checks which marker a tap takes and when a layer is drawn, without a renderer. Each test builds
 * a small layer before a fixed camera and taps at screen pixels; the layer projects its markers
 * and answers with the index of the one it hit, or null. The expected values hang on the limits in
 * the layer and on the tap radius of 20 pixels used here.
 */
import { PerspectiveCamera, Scene } from 'three';
import { expect, test } from 'vitest';
import type { StationMark } from '../map/ports/stations.ts';
import { PointLayer } from './point-layer.ts';

const [W, H] = [800, 600];

/**
 * The camera stands at the origin and looks along negative z, so a marker at x = 0 and y = 0 ahead
 * of it falls on the middle of the screen.
 */
function layerOf(positions: readonly number[]) {
  const n = positions.length / 3;
  const camera = new PerspectiveCamera(45, W / H, 10, 1e6);
  camera.updateMatrixWorld();
  const scene = new Scene();
  const layer = new PointLayer(scene);
  const marks = Array.from({ length: n }, (_, i) => ({ i }) as StationMark);
  layer.set(positions, Array(n).fill(10), Array(4 * n).fill(1), Array(n).fill(1), marks);
  const pickAt = (x: number, y: number) => layer.pick(camera, x, y, W, H, 20)?.i ?? null;
  return { layer, scene, pickAt };
}

test('a tap takes the nearest marker before the camera', () => {
  // 20 km ahead a pixel is 27.6 m; the third lies behind.
  const { pickAt } = layerOf([0, 0, -20_000, 700, 0, -20_000, 0, 0, 20_000]);
  // The second marker lies 700 / 27.6, about 25 pixels, right of the middle. A tap at 14 is 11
  // from it and 14 from the first. At 47 it is 22 away, too far, and at -20 the first is exactly
  // at the radius, which no longer counts.
  expect([W / 2, W / 2 + 14, W / 2 + 47, W / 2 - 20].map((x) => pickAt(x, H / 2))).toEqual([
    0,
    1,
    null,
    null,
  ]);
});

test('markers beyond the haze take no taps', () => {
  // Markers are gone at 0.9 of the reach: 18 km for the first haze, short of the marker at 20 km,
  // and 54 km for the second.
  const { layer, pickAt } = layerOf([0, 0, -20_000]);
  layer.setHaze(20_000);
  expect(pickAt(W / 2, H / 2)).toBeNull();
  layer.setHaze(60_000);
  expect(pickAt(W / 2, H / 2)).toBe(0);
});

test('markers nobody sees take no taps', () => {
  const { layer, scene, pickAt } = layerOf([0, 0, -1000]);
  const isDrawn = () => scene.children[0].visible;
  // The rows run on one layer in turn. 1.5 is held to 1, 0.04 is drawn but too faint to tap, and
  // 0.003 is not even drawn. The last two are faded in enough but not wanted.
  for (const [fade, wanted, drawn, picked] of [
    [1.5, true, true, 0],
    [0.04, true, true, null],
    [0.003, true, false, null],
    [0.01, false, false, null],
    [1, false, false, null],
  ] as const) {
    layer.setFade(fade);
    layer.setVisible(wanted);
    expect([isDrawn(), pickAt(W / 2, H / 2)], `${fade} ${wanted}`).toEqual([drawn, picked]);
  }
  layer.dispose();
  expect(scene.children).toEqual([]);
});
