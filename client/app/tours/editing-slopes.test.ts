import { expect, test } from 'vitest';
import type { AppState } from '../../map/app-state.ts';
import { createEditingSlopes } from './editing-slopes.ts';

test('slopes show while a tour is drawn near by, and the layer from before far out and afterwards', () => {
  const S: Pick<AppState, 'primary' | 'layer' | 'terrain'> = {
    ...{ primary: 'snow', layer: 'snow', terrain: 'off' },
  };
  let isFar = true;
  const slopes = createEditingSlopes({
    S,
    map: { ovShowing: () => isFar },
    setDataLayer: (primary, layer, terrain) => void Object.assign(S, { primary, layer, terrain }),
  });
  const go = (far: boolean) => {
    isFar = far;
    // The map itself takes slopes away where it has none.
    if (far && S.terrain === 'slope')
      Object.assign(S, { primary: 'snow', layer: 'off', terrain: 'off' });
    slopes.follow();
    return [S.layer, S.terrain];
  };
  slopes.show();
  expect([S.layer, S.terrain]).toEqual(['snow', 'off']);
  expect(go(false)).toEqual(['off', 'slope']);
  expect(go(true)).toEqual(['snow', 'off']);
  expect(go(false)).toEqual(['off', 'slope']);
  slopes.end();
  expect([S.layer, S.terrain]).toEqual(['snow', 'off']);

  slopes.show();
  Object.assign(S, { layer: 'off', terrain: 'aspect' });
  slopes.follow();
  slopes.end();
  expect(S.terrain).toBe('aspect');
});
