import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { ShellContext } from '../shell-context.ts';
import { keepToGround } from './keep-to-ground.ts';

const cov = { rects: [{ w: 10.5, s: 46.5, e: 11.75, n: 47.45 }] };

test.each<[string, LonLat, object | null, boolean, boolean, LonLat?]>([
  ['on the ground of its range', [11.7, 47.4], {}, false, false],
  ['north of it', [11, 47.8], {}, true, false],
  ['north of it, where the overview does not load', [11, 47.8], {}, false, true],
  ['north of it, without a globe', [11, 47.8], null, true, true],
  ['north of it, left for the ground before that fails', [11, 47.8], {}, false, false, [11, 47]],
])('an address %s', async (_, at, globe, hasOverview, isLeft, then = at) => {
  const runtime = fakeRuntime();
  const frame = new Frame(REGIONS.alps.frame);
  let [x, z] = frame.toWorld(...at);
  const S = { frame, region: REGIONS.alps, globe, merc: { cov: null as typeof cov | null } };
  const map = {
    target: () => ({ x, y: 0, z }),
    homeCamera: vi.fn(),
    updateLOD: async () => {},
  };
  const env = {
    async ovLoad() {
      [x, z] = frame.toWorld(...then);
      return hasOverview;
    },
  };
  const answer = keepToGround({ S, env, map, runtime } as unknown as ShellContext);
  await runtime.advance(500);
  expect(map.homeCamera).not.toHaveBeenCalled();
  S.merc.cov = cov;
  await runtime.advance(50);
  expect(await answer).toBe(isLeft);
  expect(map.homeCamera).toHaveBeenCalledTimes(Number(isLeft));
});
