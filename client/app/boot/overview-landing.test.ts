/*
 * Checks where the camera stands when the overview loads and where it ends up, for links that name
 * a view, slow links and overviews that fail or never come. Each case sets the address and the
 * file timings, then runs `openOnOverview` on a fake map whose camera is just a word, 'named' or
 * 'range'.
 */
import { expect, test, vi } from 'vitest';
import { REGIONS } from '../../geo/regions.ts';
import type { ShellContext } from '../shell-context.ts';
import { openOnOverview } from './overview-landing.ts';

let address = '';
// `address` is read at each call and not when the module loads, so every case can set its own.
vi.mock('../../core/address/urlstate.ts', () => ({
  BASE: '/',
  viewQuery: () => new URLSearchParams(address),
}));
vi.stubGlobal('location', { pathname: '/' });

type Answer = () => Promise<boolean>;
const transfer = (
  name: string,
  transferSize: number,
  requestStart: number,
  responseEnd: number,
) => ({
  name,
  transferSize,
  requestStart,
  responseEnd,
});
/**
 * Both lists span the same forty seconds. The first needs them for 300,000 bytes, about 7.5 kB/s;
 * in the second the large file took 0.4 s and a small one was merely asked for late.
 */
const FILES = {
  slow: [transfer('index.js', 300_000, 1000, 41_000)],
  busy: [transfer('index.js', 300_000, 1000, 1400), transfer('worker.js', 3000, 40_000, 41_000)],
};
const comes: Answer = async () => true;
const fails: Answer = async () => false;
const hangs: Answer = () => new Promise(() => {});

test.each([
  ['a range on a slow link', 'slow', comes, { loads: '', stays: 'named' }],
  ['a range on a busy device', 'busy', comes, { loads: 'range', stays: 'range' }],
  ['a range that is there', '', comes, { loads: 'range', stays: 'range' }],
  ['a range that cannot be read', '', fails, { loads: 'range', stays: 'named' }],
  ['a range that does not come', '', hangs, { loads: 'range', stays: 'named' }],
  ['a link to the globe', 'd=2000000', comes, { loads: 'named', stays: 'named' }],
  ['a link to a slope', 'd=9000', comes, { loads: '', stays: 'named' }],
] as const)('%s is seen from the right place', async (_, query, answer, { loads, stays }) => {
  address = query;
  const files = query === 'slow' || query === 'busy' ? FILES[query] : [];
  vi.spyOn(performance, 'getEntriesByType').mockReturnValue(files as never);
  let camera = 'named';
  let loadedFrom = '';
  const ctx = {
    S: { ov: {}, region: REGIONS.alps, rows: [{ overview: 'day' }] },
    env: {
      showRow: () => {},
      ovEnabled: () => true,
      ovLoad() {
        // Notes the camera at the moment of loading, so a camera moved only afterwards would fail
        // the case.
        loadedFrom = camera;
        return answer();
      },
    },
    map: {
      viewDistance: () => Number(new URLSearchParams(query).get('d')),
      captureView: () => camera,
      restoreView: (view: string) => void (camera = view),
      placeOverviewCamera: () => void (camera = 'range'),
    },
    QUALITY: { phone: false },
    neighbours: { phone: { nativeOn: () => false } },
  } as unknown as ShellContext;
  // Settles after five milliseconds, which ends the wait for an overview that hangs.
  const silence = () => new Promise<void>((mute) => setTimeout(mute, 5));
  const isOverRange = await openOnOverview(ctx, { step() {} }, 0, silence);
  expect([loadedFrom, camera, isOverRange]).toEqual([loads, stays, stays === 'range']);
});
