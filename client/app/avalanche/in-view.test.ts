import { expect, test } from 'vitest';
import { scalesInView } from './in-view.ts';

test('a scale comes and goes with what the ground wears, but with no small move of the camera', () => {
  let shown = scalesInView(0, ['regions']);
  const seen = [0.1, 0.13, 0.1, 0.5, 0.9, 0.95, 0.97, 0.9, 0.05, 0.03].map((slopeShare) => {
    shown = scalesInView(slopeShare, shown);
    return shown.join(' ');
  });
  expect(seen).toEqual([
    'regions',
    ...Array(5).fill('slopes regions'),
    'slopes',
    'slopes',
    'slopes regions',
    'regions',
  ]);
});
