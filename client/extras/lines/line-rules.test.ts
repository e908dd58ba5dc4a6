import { expect, test } from 'vitest';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import { groundStations } from '../lifts/ground-stations.ts';
import { groupRuns } from './run-groups.ts';

const north = (metres: number) => metres / METRES_PER_DEGREE;

/** To the north, from one place to another in metres. */
const piece = (from: number, to: number, more: object = {}) => ({
  type: 'run' as const,
  name: 'Talabfahrt',
  sid: 'abc',
  area: '',
  difficulty: 'easy',
  lift: '',
  lon: new Float64Array([0, 0]),
  lat: new Float64Array([north(from), north(to)]),
  ...more,
});

const atOnce = <Value>(steps: Generator<void, Value>) => steps.next().value as Value;

test('pieces whose ends lie near each other are one run or funicular, if they are called the same', () => {
  const feats = [
    piece(0, 400),
    piece(425, 700),
    piece(1000, 728), // mapped uphill
    piece(1031, 1400),
    piece(400, 500, { difficulty: 'advanced' }),
    piece(400, 500, { name: '' }),
    piece(400, 500, { type: 'lift', lift: 'gondola' }),
    piece(500, 600, { type: 'lift', lift: 'gondola' }),
    piece(400, 500, { type: 'lift', lift: 'funicular' }),
    piece(500, 600, { type: 'lift', lift: 'funicular' }),
  ];
  const groups = atOnce(groupRuns(feats, () => false));
  const [run, funicular] = [
    [0, 1, 2],
    [8, 9],
  ];
  expect(groups).toEqual([run, run, run, null, null, null, null, null, funicular, funicular]);
  expect(groups[0]).toBe(groups[2]);
});

test('a funicular in pieces has a station at each end, and a short one none', () => {
  const lift = (...x: number[]) => ({ lift: 1, x, z: x.map(() => 0), color: 1 });
  const signs = groundStations([lift(0, 100), lift(250, 120), lift(250, 400)], (x) => x);
  expect(signs.map(({ x, kind }) => [x, kind])).toEqual([
    [0, 'valley'],
    [400, 'mountain'],
  ]);
  expect(groundStations([lift(0, 120)], () => 0)).toEqual([]);
});
