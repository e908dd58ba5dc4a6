import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { aimBeside, cardPlace } from './spot-places.ts';

const around = { window: { w: 1280, h: 800 }, topPx: 60, barPx: 722, layers: null };
const card = { w: 312, h: 400 };

test.each([
  ['right below the point', [300, 200], {}, { x: 314, y: 214 }],
  ['at its left, away from the controls', [1000, 200], {}, { x: 674, y: 214 }],
  ['above the bar', [300, 700], {}, { x: 314, y: 312 }],
  ['above the layers box', [20, 500], { layers: { right: 120, top: 500 } }, { x: 34, y: 90 }],
  ['below what stands at the top', [300, 5], { barPx: 440 }, { x: 314, y: 68 }],
] as const)('the card stands %s', (_, at, more, place) => {
  expect(cardPlace(at, card, { ...around, ...more })).toEqual(place);
});

test.each([
  ['a low sheet', { left: 20, top: 130, right: 370, bottom: 420 }, { w: 390, h: 844 }, 0.9],
  ['a drawer', { left: 430, top: 130, right: 1260, bottom: 780 }, { w: 1280, h: 800 }, 0.3],
])(
  'a flight beside %s ends with the place in the middle of the free map',
  (_, strip, window, phi) => {
    const [dist, fov] = [6000, 45];
    const view = { window, dist, phi, fov: (fov * Math.PI) / 180 };
    const { right, ahead } = aimBeside(strip, view);
    // Looking north: x to the right, -z ahead.
    const camera = new PerspectiveCamera(fov, window.w / window.h, 1, 1e5);
    const target = new Vector3(right, 0, -ahead);
    camera.position.set(right, dist * Math.cos(phi), -ahead + dist * Math.sin(phi));
    camera.lookAt(target);
    camera.updateMatrixWorld();
    const seen = new Vector3(0, 0, 0).project(camera);
    expect(((seen.x + 1) / 2) * window.w).toBeCloseTo((strip.left + strip.right) / 2, 3);
    expect(((1 - seen.y) / 2) * window.h).toBeCloseTo((strip.top + strip.bottom) / 2, 3);
  },
);
