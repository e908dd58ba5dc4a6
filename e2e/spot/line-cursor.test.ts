/*
 * Puts an overlay point on a known slope, reads the middle of the drawn frame back from the GPU
 * and works out the width of the yellow dot from its area. The same measure is then taken with the
 * overlay cleared, so yellow in the scene itself would fail the test.
 */
import { answering, expect, test } from '../harness.ts';

const SLOPE: [lon: number, lat: number] = [11.24, 47.06];

test('the dot of a profile stands on the slope in the middle of the map, until it is taken off', async ({
  site,
}) => {
  const page = await site(`?lon=${SLOPE[0]}&lat=${SLOPE[1]}&d=1400&az=160&tilt=60`, {
    viewport: { width: 320, height: 220 },
    deviceScaleFactor: 2,
    isDrawn: true,
  });
  await answering(page);

  /** CSS pixels that the yellow in the middle is wide, in the frame drawn for it. */
  const yellowAfter = (place: typeof SLOPE | null) =>
    page.evaluate(async (data) => {
      const { renderer, view } = brelkan;
      const gl = renderer.getContext();
      const [w, h] = [gl.drawingBufferWidth, gl.drawingBufferHeight];
      const side = 80;
      const pixels = new Uint8Array(4 * side * side);
      await new Promise<void>((resolve) => {
        // The pixels are read inside the frame callback, because a WebGL drawing buffer may be
        // emptied once its frame is shown. The callback is hooked up before the overlay changes,
        // so the frame of that change is not missed.
        const stop = view.onFrame(() => {
          stop();
          const [x, y] = [(w - side) / 2, (h - side) / 2];
          gl.readPixels(x, y, side, side, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
          resolve();
        });
        view.setOverlay('cursor', data);
      });
      let count = 0;
      for (let i = 0; i < pixels.length; i += 4) {
        const [r = 0, g = 0, b = 0] = pixels.subarray(i, i + 3);
        if (r > 230 && g > 200 && b < 110) count++;
      }
      // Diameter of a circle with the counted area: some 380 device pixels give 22, which at a
      // pixel ratio of 2 is 11.
      return Math.round((2 * Math.sqrt(count / Math.PI)) / renderer.getPixelRatio());
    }, place);

  await expect.poll(() => yellowAfter(SLOPE), { timeout: 60_000 }).toBe(11);
  expect(await yellowAfter(null)).toBe(0);
}, 200_000);
