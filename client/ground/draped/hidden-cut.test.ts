import { type Mesh, Scene } from 'three';
import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import { Draped } from './draped.ts';

const frame = new Frame({ lon0: 0, lat0: 0, latRef: 0 });
const deg = (m: number) => m / frame.ky;

const corners = (mesh: Mesh) =>
  [mesh, ...(mesh.children as Mesh[])].reduce(
    (sum, { geometry }) => sum + (geometry.index ? geometry.drawRange.count : 0),
    0,
  );

test('lines that were being cut while nobody saw them are there as soon as the view comes back', () => {
  const layer = new Draped(new Scene(), { askFrame() {} });
  const from = Array.from({ length: 400 }, (_, i) => 1000 * i);
  layer.setData(from.map((m) => ({ lon: [deg(m), deg(m + 90)], lat: [0, 0] })));
  const heightAt = (x: number) => 700 + 9 * Math.sin(x / 4);
  layer.place(frame, heightAt);
  while (layer.showMore());
  const all = corners(layer.core);
  layer.setAlpha(0);
  for (let slice = 0; slice < 9; slice++) layer.cutStep({ heightAt, tol: 0.5, epoch: 1 }, null, 0);
  layer.setAlpha(1);
  while (layer.showMore());
  expect(corners(layer.core)).toBeGreaterThanOrEqual(all);
});
