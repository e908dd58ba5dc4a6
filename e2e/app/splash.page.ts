/*
 * Builds a fresh loading screen for each call, over a button it may cover, and returns what it
 * shows as plain data. Byte counts and rate are fixed and the clock moves only when told to, so no
 * real download or waiting is involved. Both exports go through one builder that replaces the
 * whole body, which clears away the markup of an earlier call.
 */
import { elementFinder } from '../../client/app/page-elements.ts';
import '../../client/styles/look.css';
import '../../client/styles/splash.css';
import { createSplash } from '../../client/app/progress/splash.ts';
import { fakeRuntime } from '../../client/core/fake-runtime.ts';

function makeSplash(loaded = 0, expected = loaded) {
  document.body.innerHTML = `<button id="behind">Menu</button><div id="splash">
    <ul id="splashSteps"><li>Starting</li></ul><div id="splashBar"></div>
    <p id="splashBytes"></p><p id="splashRate"></p><p id="splashErr"></p></div>`;
  const clock = fakeRuntime();
  const net = { loadedEq: () => loaded, expectedEq: () => expected, bps: () => 12_340_000 };
  return { clock, splash: createSplash(elementFinder(document), net, clock) };
}

const text = (id: string) => document.getElementById(id)!.textContent;

export function progress(estimate: number, loaded: number, expected: number) {
  const { splash } = makeSplash(loaded, expected);
  splash.expectBytes(estimate);
  // The bar is shifted by a percentage: at -75 a quarter of it is in view, so 100 + -75 gives 25%.
  const left = Number.parseFloat(document.getElementById('splashBar')!.style.translate);
  return [`${100 + left}%`, text('splashBytes'), text('splashRate')];
}

/** What a person sees and can reach 700 ms after the start has ended. */
export async function ending(failsAfterMs?: number) {
  const { clock, splash } = makeSplash();
  splash.step('terrain', 'Terrain index');
  splash.step('terrain', null, 'ok', '2 MB');
  splash.hide();
  if (failsAfterMs !== undefined) {
    await clock.advance(failsAfterMs);
    splash.fail('No answer');
  }
  await clock.advance(700);
  document.getElementById('behind')!.focus();
  return {
    steps: text('splashSteps'),
    isCovered: document.getElementById('splash')!.checkVisibility(),
    error: text('splashErr'),
    reached: document.activeElement?.id,
  };
}
