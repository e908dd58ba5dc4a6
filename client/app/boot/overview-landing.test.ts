import { expect, test, vi } from 'vitest';
import { REGIONS } from '../../geo/regions.ts';
import type { ShellContext } from '../shell-context.ts';
import { openOnOverview } from './overview-landing.ts';

vi.mock('../../core/address/urlstate.ts', () => ({
  BASE: '/',
  viewQuery: () => new URLSearchParams(),
}));
vi.stubGlobal('location', { pathname: '/' });

test.each([
  ['is there', async () => true, 'range'],
  ['cannot be read', async () => false, 'near'],
  ['does not come', () => new Promise<boolean>(() => {}), 'near'],
] as const)('a range that %s is seen from the right place', async (_, ovLoad, seenFrom) => {
  let camera = 'near';
  const load = vi.fn(() => {
    // Or the ground near by would be read first.
    expect(camera).toBe('range');
    return ovLoad();
  });
  const ctx = {
    S: { ov: {}, region: REGIONS.alps, rows: [{ overview: 'day' }] },
    env: { ovEnabled: () => true, ovLoad: load },
    map: {
      captureView: () => camera,
      restoreView: (view: string) => void (camera = view),
      placeOverviewCamera: () => void (camera = 'range'),
    },
    mqPhone: { matches: false },
    neighbours: { phone: { nativeOn: () => false } },
    syncOverviewTerrain() {},
  } as unknown as ShellContext;
  const isThere = await openOnOverview(ctx, { step() {} }, 0, async () => {
    await new Promise((mute) => setTimeout(mute, 5));
  });
  expect([isThere, camera]).toEqual([seenFrom === 'range', seenFrom]);
  expect(load).toHaveBeenCalled();
});
