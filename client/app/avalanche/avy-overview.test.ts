import { expect, test } from 'vitest';
import type { AvyLayer } from '../../avalanche/layer.ts';
import type { CardWords } from '../../neighbours/spot.ts';
import { AvyOverview } from './avy-overview.ts';

test('points at regions only while the whole range wears the danger colours', () => {
  const S = { terrain: 'avalanche' };
  let isFar = true;
  let card: CardWords | null = null;
  const ctx = {
    S,
    map: {
      ovShowing: () => isFar,
      hitAt: (x: number) => (x < 0 ? null : { x, z: 0, h: 0 }),
    },
    neighbours: {
      spot: {
        openCard: (_at: object, words: () => CardWords) => {
          card = words();
          return () => {
            card = null;
          };
        },
      },
    },
  } as unknown as ConstructorParameters<typeof AvyOverview>[0];
  const layer = {
    ids: [null, 'AT-1'],
    days: { state: { kind: 'official' }, olderView: () => null },
    regionOf: (k: number) => (k === 1 ? { id: 'AT-1', name: 'Sellrain' } : null),
    reader: { atCoarse: () => ({ mode: 'placeholder', aspect: null }) },
  } as unknown as AvyLayer;
  const overview = new AvyOverview(ctx, layer, { regionNumberAt: (x) => (x < 100 ? 1 : 0) });

  const region = overview.regionAt(50, 60);
  expect(region).toEqual({ id: 'AT-1', name: 'Sellrain', clientX: 50, clientY: 60 });
  expect([overview.regionAt(-1, 0), overview.regionAt(200, 0)]).toEqual([null, null]);
  if (region) overview.openCard(region);
  expect(card).toMatchObject({ title: 'Sellrain' });
  overview.closeCard();
  expect(card).toBeNull();

  isFar = false;
  expect([overview.visible, overview.regionAt(50, 60)]).toEqual([false, null]);
  isFar = true;
  S.terrain = 'off';
  expect(overview.visible).toBe(false);
});
