// What it costs to paint a tour: each event of the pointer, and the way from the end of the stroke to a route.
import type { Page } from 'playwright-core';
import type { Bench } from './lab/take.ts';
import { openSite } from './lab/turned-site.ts';
import { withTwoSites } from './lab/two-sites.ts';

const STROKES = 4;
const EVENTS = 60;
/** Pixels of the window: 3 km of the ground in this view. */
const STROKE_PX = 310;
const VIEW = { lon: 11.15, lat: 47, dist: 8000, tilt: 25, az: 0 };

interface Stroke {
  readonly eventsMs: readonly number[];
  /** From the lifted pointer on. */
  readonly routeMs: number;
}

const paint = (page: Page, row: number) =>
  page.evaluate(
    async ([top, events, lengthPx]): Promise<Stroke> => {
      const { canvas } = brelkan;
      const legs = () => document.querySelectorAll('#sheetTour .pg-leg').length;
      // As a hand's events do, each comes between two frames: within one, it would wait for the page's layout.
      const nextFrame = () => new Promise((next) => requestAnimationFrame(() => setTimeout(next)));
      const before = legs();
      const eventsMs: number[] = [];
      const point = (type: string, buttons: number, share: number) => {
        const clientX = (innerWidth - lengthPx) / 2 + lengthPx * share;
        const at = { clientX, clientY: innerHeight * top, button: 0, buttons, pointerId: 1 };
        const event = new PointerEvent(type, { ...at, pointerType: 'mouse', bubbles: true });
        const startMs = performance.now();
        canvas.dispatchEvent(event);
        eventsMs.push(performance.now() - startMs);
      };
      await nextFrame();
      point('pointerdown', 1, 0);
      for (let i = 1; i <= events; i++) {
        await nextFrame();
        point('pointermove', 1, i / events);
      }
      const startMs = performance.now();
      // Frames of a software renderer would be waited for longer than the route.
      const drawn = new Promise<void>((done) => {
        const watch = new MutationObserver(() => {
          if (legs() === before) return;
          watch.disconnect();
          done();
        });
        watch.observe(document.body, { childList: true, subtree: true });
      });
      point('pointerup', 0, 1);
      await drawn;
      return { eventsMs, routeMs: performance.now() - startMs };
    },
    [0.3 + 0.1 * row, EVENTS, STROKE_PX],
  );

/** Each run has a page of its own: its tour grows, and the first stroke loads the code. */
export const benchBrush: Bench = (take) =>
  withTwoSites('dist', ({ browser, own }) =>
    take(async () => {
      const page = await openSite(browser, `${own}?overview=0&snow=0`);
      await page.evaluate(async (pose) => {
        brelkan.view.setCamera(pose);
        await brelkan.view.settled();
        document.querySelector<HTMLElement>('#mTour')?.click();
      }, VIEW);
      await page.locator('#sheetTour').waitFor();
      await page.keyboard.down('a');
      const strokes: Stroke[] = [];
      for (let row = 0; row < STROKES; row++) strokes.push(await paint(page, row));
      await page.keyboard.up('a');
      const [, ...warm] = strokes; // the first loads the engine
      const eventsMs = warm.flatMap((stroke) => stroke.eventsMs).sort((a, b) => a - b);
      await page.close();
      const routesMs = strokes.map(({ routeMs }) => `${Math.round(routeMs)} ms`);
      return [
        {
          name: 'Script an event of the pointer that paints, middle and longest',
          value: `${eventsMs[eventsMs.length >> 1]?.toFixed(1)} and ${eventsMs.at(-1)?.toFixed(1)} ms`,
        },
        {
          name: 'From a stroke of 3 km to its route, each longer tour',
          value: routesMs.join(', '),
        },
      ];
    }),
  );
