import { expect, test, vi } from 'vitest';
import type { SnowLayer } from '../../map/app-state.ts';
import type { ShellContext } from '../shell-context.ts';
import { createForecastGap } from './forecast-gap.ts';

vi.stubGlobal('innerWidth', 800);
vi.stubGlobal('innerHeight', 600);

interface Scene {
  readonly layer?: SnowLayer;
  /** What the forecast's plan wishes for in the cell under the whole window. */
  readonly wish?: readonly [string, string | null] | null;
  /** Metres from the camera to all ground in view, which is looked at from 10 km. */
  readonly awayM?: number;
  readonly hasPicture?: boolean;
}

const LISTED = ['day', 'day before'] as const;

test.each<readonly [string, boolean, Scene]>([
  ['a cell that no index of the day lists', true, { wish: null }],
  ['snow that is there or on its way', false, {}],
  ['a change whose first day lacks the cell', true, { layer: 'powder', wish: ['day', null] }],
  ['its depth', false, { wish: ['day', null] }],
  [
    'far ground, where the picture of the range shows',
    false,
    { wish: null, awayM: 3e4, hasPicture: true },
  ],
  ['near ground, for which that is too coarse', true, { wish: null, hasPicture: true }],
  ['ground behind the haze', false, { wish: null, awayM: 2e5 }],
  ['no layer of snow', false, { layer: 'off', wish: null }],
])('dark ground in view: %s', (_, isDark, scene) => {
  const { layer = 'snow', wish = LISTED, awayM = 1e4, hasPicture = false } = scene;
  const ovOn = { value: Number(hasPicture) };
  const shared = { ovOn, ovOnB: ovOn, topoMpp: { value: 10 }, fogFar: { value: 1e5 } };
  const ctx = {
    S: { layer, exag: 1, ts: { shared, tileAt: () => ({ fieldWish: wish }) } },
    map: {
      ovShowing: () => false,
      camMoving: () => false,
      cameraPose: () => ({}),
      viewDistance: () => 1e4,
      distanceTo: () => awayM,
      // The upper half is sky.
      hitAt: (x: number, y: number) => (y < 300 ? null : { x, z: y, h: 0 }),
    },
  } as unknown as ShellContext;
  expect(createForecastGap(ctx)()).toBe(isDark);
});
