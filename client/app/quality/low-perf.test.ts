import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { ShellContext } from '../shell-context.ts';
import { createLowPerf } from './low-perf.ts';

function start(runtime = fakeRuntime()) {
  const asked: string[] = [];
  const note = (name: string) => (value?: unknown) =>
    void asked.push(`${name} ${value ?? ''}`.trim());
  const button = { ariaChecked: '' };
  const QUALITY = { tier: 'fine', pixelRatio: 2 };
  const ctx = {
    runtime,
    QUALITY,
    $: () => button,
    env: { toast: note('toast') },
    map: { applyLowPerf: note('picture'), updateLOD: note('plan'), poke: () => {} },
    neighbours: { avalanche: { syncAvyIdleState: () => {} } },
  } as unknown as ShellContext;
  const page = {
    devicePixelRatio: 2,
    innerWidth: 1000,
    innerHeight: 800,
    dispatchEvent: ({ type }: Event) => asked.push(type) > 0,
    document: { visibilityState: 'visible', addEventListener: () => {} } as unknown as Document,
  };
  const mode = createLowPerf(ctx, page);
  /** Within a frame nothing may happen: it would wipe the picture just drawn. */
  const struggle = async () => {
    const before = asked.length;
    for (let drawn = 1; drawn < 200; drawn++) mode.frameWatch.frame(50 * drawn, 50);
    expect(asked).toHaveLength(before);
    await runtime.advance(0);
  };
  return { ...mode, asked, button, QUALITY, page, runtime, struggle };
}

test('a map that struggles draws cheaply from then on, and says so once', async () => {
  const first = start();
  await first.struggle();
  expect(first.asked).toEqual([
    'picture true',
    'lg-degrade',
    'plan',
    'toast Low performance mode on. Undo it in the Menu.',
  ]);
  expect([first.lowPerf(), first.QUALITY.pixelRatio, first.button.ariaChecked]).toEqual([
    true,
    1,
    'true',
  ]);

  const second = start(first.runtime);
  expect([second.lowPerf(), second.frameWatch.armed]).toEqual([true, false]);
  second.setLowPerf(false);
  const third = start(first.runtime);
  await third.struggle();
  expect([third.lowPerf(), third.asked.join()]).toEqual([
    true,
    expect.not.stringContaining('toast'),
  ]);
});

test('who switches it off is left alone, and gets the pixels of the screen at hand', async () => {
  const { setLowPerf, struggle, frameWatch, lowPerf, QUALITY, page } = start();
  await struggle();
  page.devicePixelRatio = 1.5;
  setLowPerf(false);
  expect(QUALITY.pixelRatio).toBe(1.5);
  frameWatch.rearm();
  await struggle();
  expect(lowPerf()).toBe(false);
});
