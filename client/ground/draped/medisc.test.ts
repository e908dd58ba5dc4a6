import { Scene } from 'three';
import { expect, test } from 'vitest';
import { MeDisc } from './medisc.ts';

test.each([Number.NaN, -5])('a fix with an accuracy of %f shows no disc', (radiusM) => {
  const disc = new MeDisc(new Scene());
  disc.place(0, 0, radiusM, () => 1);
  disc.setVisible(true);
  expect([disc.radius, disc.mesh.visible]).toEqual([0, false]);
});

test('lies on the ground, and at the height of the fix where there is none', () => {
  const disc = new MeDisc(new Scene());
  let rise = 1;
  disc.place(1000, 0, 50, (x) => (x < 999 ? Number.NaN : rise * x));
  disc.setVisible(true);
  const heights = () => {
    const points = disc.mesh.geometry.getAttribute('position');
    return [0, 1, 37].map((vertex) => points.getY(vertex));
  };
  expect(disc.mesh.visible).toBe(true);
  expect(heights()).toEqual([1000, 1050, 1000]);
  rise = 2;
  disc.redrape();
  expect(heights()).toEqual([2000, 2100, 2000]);
});
