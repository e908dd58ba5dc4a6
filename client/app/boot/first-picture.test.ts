import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { ShellContext } from '../shell-context.ts';
import { createFirstPicture } from './first-picture.ts';

/** Snow lies after a second. Then programs are linked and the picture is drawn, which takes so long. */
function start(linkMs: number, gpuMs = 0, distanceM = 9000) {
  const runtime = fakeRuntime();
  const startMs = runtime.ticksMs();
  const sinceMs = () => runtime.ticksMs() - startMs;
  const node = {
    mesh: { visible: true },
    get _needsFieldSync() {
      return sinceMs() < 1000;
    },
  };
  const S = {
    isCovered: true,
    merc: { nodeAt: () => node, nodes: new Map([['5/1/1', node]]), tick() {} },
    ov: {
      get coming() {
        return Number(sinceMs() < 2000);
      },
    },
  };
  let drawnMs = Number.NaN;
  const map = {
    ovShowing: () => false,
    viewDistance: () => distanceM,
    target: () => ({ x: 0, z: 0 }),
    poke() {},
    view: {
      onFrame(tell: () => void) {
        drawnMs = sinceMs();
        void Promise.resolve().then(tell);
        return () => {};
      },
    },
    holdDrawing: vi.fn(),
    renderer: {
      getContext: () => ({
        SIGNALED: 1,
        fenceSync: () => ({}),
        flush() {},
        getSyncParameter: () => Number(sinceMs() >= drawnMs + gpuMs),
        deleteSync() {},
      }),
    },
    whenLinked: () => new Promise<void>((done) => linkMs < Infinity && runtime.after(linkMs, done)),
  };
  const isDone = createFirstPicture({ S, map, runtime } as unknown as ShellContext)();
  return { S, map, runtime, isDone, drawnMs: () => drawnMs };
}

test.each([
  ['once snow lies and the programs are linked', 1000, 2000],
  ['in the end also when a program never is', Infinity, 4000],
])('the map is drawn %s', async (_, linkMs, dueMs) => {
  const { S, runtime, isDone, drawnMs } = start(linkMs);
  await runtime.advance(dueMs - 100);
  expect([S.isCovered, drawnMs()]).toEqual([true, Number.NaN]);
  await runtime.advance(300);
  await isDone;
  expect(S.isCovered).toBe(false);
});

test.each([
  ['a wide view waits for the snow around its first cells', 60_000, [true, false]],
  ['a near one does not', 9000, [false, false]],
])('%s', async (_, distanceM, covered) => {
  const { S, runtime } = start(0, 0, distanceM);
  const isCovered = async (ms: number) => {
    await runtime.advance(ms);
    return S.isCovered;
  };
  expect([await isCovered(1500), await isCovered(700)]).toEqual(covered);
});

test.each([
  ['a fast GPU goes straight on', 0, 0],
  ['a slow one draws nothing else until the picture is on the screen', 2000, 1000],
])('%s', async (_, gpuMs, heldMs) => {
  const { map, runtime, isDone } = start(0, gpuMs);
  await runtime.advance(900 + gpuMs);
  expect(map.holdDrawing).not.toHaveBeenCalledWith(heldMs);
  await runtime.advance(300);
  await isDone;
  expect(map.holdDrawing).toHaveBeenLastCalledWith(heldMs);
});
