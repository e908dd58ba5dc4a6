import { expect, test } from '../harness.ts';

declare global {
  /** Frames that the page asked for, and when the map drew. */
  var loopSeen: { asked: number; drawnMs: number[] };
  /** The browser's own, which counts nothing. */
  var askFrame: typeof requestAnimationFrame;
}

test('an untouched map asks for no frame, and data that comes is drawn four times a second', async ({
  site,
}) => {
  const page = await site('?overview=0&snow=0');
  await page.locator('#splash').waitFor({ state: 'hidden', timeout: 100_000 });
  await page.evaluate(async () => {
    await brelkan.view.settled();
    // Frames without ground take no time, so that only the loop decides how many there are.
    brelkan.scene.visible = false;
    globalThis.askFrame = requestAnimationFrame.bind(window);
    globalThis.loopSeen = { asked: 0, drawnMs: [] };
    globalThis.requestAnimationFrame = (run) => {
      loopSeen.asked++;
      return askFrame(run);
    };
    brelkan.view.onFrame(({ t }) => loopSeen.drawnMs.push(t));
  });
  const seenIn = (ms: number) =>
    page.evaluate(async (forMs) => {
      loopSeen = { asked: 0, drawnMs: [] };
      // A frame that is asked for already can take seconds to come while the last one is drawn.
      await new Promise(askFrame);
      await new Promise((resolve) => setTimeout(resolve, forMs));
      return loopSeen;
    }, ms);
  const comesToRest = () =>
    expect.poll(() => seenIn(2000), { timeout: 30_000 }).toEqual({ asked: 0, drawnMs: [] });
  await comesToRest();

  // However slow the machine is, the waits between two draws are long enough. What the page looks after now and then
  // may ask for one frame besides.
  const drawnMs = await page.evaluate(async () => {
    loopSeen.drawnMs = [];
    for (let file = 0; loopSeen.drawnMs.length < 8; file++) {
      brelkan.net.begin(file, 1000, 'snow');
      await new Promise((resolve) => setTimeout(resolve, 25));
      brelkan.net.end(file);
    }
    return loopSeen.drawnMs;
  });
  const waits = drawnMs.slice(1).map((t, at) => t - drawnMs[at]);
  expect(waits.filter((ms) => ms <= 230).length).toBeLessThan(2);

  await comesToRest();
}, 200_000);
