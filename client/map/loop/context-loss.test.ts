import { afterEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MapContext } from '../map-context.ts';
import { watchContext } from './context-loss.ts';

vi.mock('../../core/address/urlstate.ts', () => ({ commitUrl() {} }));

afterEach(() => vi.unstubAllGlobals());

test('only who sees no map for 3 seconds gets the page anew', async () => {
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  const page = Object.assign(new EventTarget(), { hidden: true });
  vi.stubGlobal('document', page);
  const look = (isSeen: boolean) => {
    page.hidden = !isSeen;
    page.dispatchEvent(new Event('visibilitychange'));
  };
  const runtime = fakeRuntime();
  const canvas = new EventTarget();
  const lose = () => canvas.dispatchEvent(new Event('webglcontextlost'));
  watchContext({
    env: {
      runtime,
      q: new URLSearchParams(),
      S: { frame: {} },
      viewUrl: () => new URL('https://map.example/'),
    },
    canvas,
    castShadows: { resetGL() {} },
    poke() {},
    updateLOD() {},
  } as unknown as MapContext);

  lose();
  await runtime.advance(60_000);
  look(true);
  await runtime.advance(1000);
  canvas.dispatchEvent(new Event('webglcontextrestored'));
  look(false);
  look(true);
  await runtime.advance(60_000);
  expect(reload).not.toHaveBeenCalled();

  lose();
  await runtime.advance(1000);
  look(false);
  await runtime.advance(60_000);
  look(true);
  await runtime.advance(2900);
  expect(reload).not.toHaveBeenCalled();
  await runtime.advance(200);
  expect(reload).toHaveBeenCalledTimes(1);
});
