/*
 * Checks when the legend has to explain dark ground, by asking createForecastGap once for each
 * described scene. A scene names what differs from a plain view of snow 10 km away, and the test
 * builds from it the few parts of the shell that the answer reads. A new gap is made for each row,
 * so no earlier answer carries over; where something is still on its way, the expected false is
 * that starting answer.
 */
import { expect, test, vi } from 'vitest';
import type { SnowLayer } from '../../core/map-layers.ts';
import { Frame } from '../../geo/frame.ts';
import type { ShellContext } from '../shell-context.ts';
import { createForecastGap } from './forecast-gap.ts';

// The ground of the faked hitAt starts at y = 300, half the height set here.
vi.stubGlobal('innerWidth', 800);
vi.stubGlobal('innerHeight', 600);

/**
 * Each field left out falls back to the plain case: snow layer, cell listed for both days,
 * everything read and planned, no picture.
 */
interface Scene {
  readonly layer?: SnowLayer;
  /** The indexes that list the cell under the whole window. */
  readonly listed?: readonly ('fine' | 'coarse' | 'pfine' | 'pcoarse')[];
  /** Nobody has read the day's indexes. */
  readonly isUnread?: boolean;
  /** Ground and snow are on their way. */
  readonly isPlanning?: boolean;
  /** Metres from the camera to all ground in view, which is looked at from 10 km. */
  readonly awayM?: number;
  /** The range's picture: drawn, or on its way. */
  readonly picture?: 'drawn' | 'coming';
}

test.each<readonly [string, boolean, Scene]>([
  ['a cell that no index of the day lists', true, { listed: [] }],
  ['snow that no plan of the map has asked for yet', false, {}],
  ['nobody knows the day yet', false, { listed: [], isUnread: true }],
  ['a view whose ground has not all come', false, { listed: [], isPlanning: true }],
  ['a change whose first day lacks the cell', true, { layer: 'powder', listed: ['fine'] }],
  ['a change between two days that have it', false, { layer: 'powder' }],
  [
    'far ground, where the picture of the range shows',
    false,
    { listed: [], awayM: 3e4, picture: 'drawn' },
  ],
  ['far ground, before that has come', false, { listed: [], awayM: 3e4, picture: 'coming' }],
  ['near ground, for which it is too coarse', true, { listed: [], picture: 'drawn' }],
  ['ground behind the haze', false, { listed: [], awayM: 2e5 }],
  ['no layer of snow', false, { layer: 'off', listed: [] }],
])('dark ground in view: %s', (_, isDark, scene) => {
  const { layer = 'snow', listed = ['coarse', 'pcoarse'], awayM = 1e4, picture } = scene;
  // With 10 m per pixel at a view distance of 10 km, ground 30 km away has 30 m per pixel, above
  // the 23 from which the picture stands in. At 10 km it has 10 and needs its own snow. The haze
  // ends at 100 km, so ground at 200 km is not counted.
  const shared = { topoMpp: { value: 10 }, fogFar: { value: 1e5 } };
  const frame = new Frame({ lon0: 11, lat0: 47, latRef: 47 });
  // Each index is its own name here, so that hasField can look it up in the scene's list.
  const ix = { fine: 'fine', coarse: 'coarse', pfine: 'pfine', pcoarse: 'pcoarse' };
  const ctx = {
    S: {
      layer,
      exag: 1,
      ts: { shared, frame },
      lodBusy: Number(scene.isPlanning ?? false),
      ix: scene.isUnread ? null : ix,
      ov: { coming: Number(picture === 'coming'), image: { hasDay: picture !== undefined } },
    },
    env: { hasField: (index: never) => listed.includes(index) },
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
