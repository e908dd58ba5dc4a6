/*
 * Runs the editing slopes against a small map that reports every change of layer back to them, as
 * they rely on telling their own changes from others. Each test moves near or far, chooses layers,
 * and compares what is on show.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../map/app-state.ts';
import { createEditingSlopes } from './editing-slopes.ts';

type Shown = Pick<AppState, 'primary' | 'layer' | 'terrain'>;

/** A map that takes slopes away far out, as the page's does. */
function opened(isFar: boolean) {
  const S: Shown = { primary: 'snow', layer: 'snow', terrain: 'off' };
  function choose(next: Shown): void {
    // Copied before the assignment, which overwrites S in place.
    const leaving = { layer: S.layer, terrain: S.terrain };
    Object.assign(S, next);
    slopes.changed({ leaving });
  }
  const slopes = createEditingSlopes({
    S,
    map: { ovShowing: () => isFar },
    setDataLayer: (primary, layer, terrain) => choose({ primary, layer, terrain }),
  });
  const now = () => (S.terrain === 'off' ? S.layer : S.terrain);
  slopes.show();
  return {
    now,
    cover(terrain: AppState['terrain']) {
      choose({ primary: 'terrain', layer: 'off', terrain });
    },
    go(far: boolean) {
      isFar = far;
      // The map acts before follow is called and leaves no layer on, so the snow seen afterwards
      // must come from the slopes' own memory.
      if (far && S.terrain === 'slope') choose({ primary: 'snow', layer: 'off', terrain: 'off' });
      slopes.follow();
      return now();
    },
    end() {
      slopes.end();
      return now();
    },
  };
}

test('slopes show while a tour is drawn near by, and the layer from before far out and afterwards', () => {
  const map = opened(true);
  expect([map.now(), map.go(false), map.go(true), map.go(false)]).toEqual([
    'snow',
    'slope',
    'snow',
    'slope',
  ]);
  expect(map.end()).toBe('snow');
});

test('a layer that was chosen while drawing stays', () => {
  const near = opened(false);
  near.cover('aspect');
  expect([near.go(false), near.go(true)]).toEqual(['aspect', 'aspect']);
  near.go(false);
  // Chosen by hand, slopes outlast the drawing too.
  near.cover('slope');
  expect(near.end()).toBe('slope');

  const far = opened(true);
  // A choice made far out also cancels the slopes still owed, so coming near does not bring them.
  far.cover('avalanche');
  expect([far.go(false), far.end()]).toEqual(['avalanche', 'avalanche']);
});
