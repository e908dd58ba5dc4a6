// What 3,000 lines on the screen cost: when their tiles come, when the pointer looks for one of them, and when
// the view turns.

import { fakeLineApi } from '../client/extras/lines/fake-line-api.ts';
import { PisteLayer } from '../client/extras/lines/piste-layer.ts';
import { groundAround } from './lab/humped-ground.ts';
import { madeUpPistes } from './lab/made-up-pistes.ts';
import { figuresOf, type Slice, timeSlice, withPauses } from './lab/slices.ts';
import type { Bench, Figure } from './lab/take.ts';
import { LOOK, openTurned, settle } from './lab/turned-site.ts';
import { START_DEG, turn } from './lab/turning.ts';
import { withTwoSites } from './lab/two-sites.ts';

const MIDDLE = [11.25, 47.25] as const;
const TILES = 4;
const LINES = 3000;
const RUNS = 10;
const PICKS = 1000;
const VIEW = { w: 1024, h: 700 };

/** With the page's own clock, whose every task is timed. */
function layerOn({ merc, camera }: Awaited<ReturnType<typeof groundAround>>, slices: Slice[]) {
  const api = fakeLineApi(MIDDLE, 8000);
  // Replaces the fake's own heights with those of the made-up ground, and must come before the
  // spread below copies `api` into the layer's options.
  api.heightAt = merc.finestHeightAt;
  const texts = new Map(
    madeUpPistes(MIDDLE, LINES, TILES).map(([path, file]) => [`./${path}`, file]),
  );
  return new PisteLayer({
    ...api,
    camera,
    clock: {
      // Real time instead of the fake clock's. Each task the layer puts off through `after` runs
      // inside `timeSlice` and lands in `slices`; the function returned cancels one that has not
      // run yet.
      ticksMs: () => performance.now(),
      nextFrame: api.clock.nextFrame,
      after(waitMs, run) {
        const timer = setTimeout(() => slices.push(timeSlice(run)), waitMs);
        return () => clearTimeout(timer);
      },
    },
    async read(url) {
      // The short wait stands in for a download and lets each tile arrive in a task of its own.
      // Parsing is timed too, as it also holds up the thread. An unknown address reads as an empty
      // object.
      await new Promise((next) => setTimeout(next, 5));
      let json: unknown;
      slices.push(
        timeSlice(() => {
          json = JSON.parse(texts.get(url) ?? '{}');
        }),
      );
      return json;
    },
  });
}

/**
 * Brings a layer to the state in which lines can be picked. The order matters: features must all
 * have arrived before the frame is set, and only then are they cut, with a pause between slices so
 * that other tasks get their turn. It waits until LINES features are there, so the made-up tiles
 * must hold at least that many.
 */
async function drawn(layer: PisteLayer): Promise<void> {
  layer.setOn(true);
  while (layer.feats.length < LINES) await new Promise((next) => setTimeout(next, 20));
  layer.frame(VIEW.w, VIEW.h, 1, 1);
  while (!layer.cutSlice(5).done) await new Promise((next) => setTimeout(next));
}

async function layLines(): Promise<Figure[]> {
  const ground = await groundAround(MIDDLE);
  const [{ slices, layer }, pauses] = await withPauses(async () => {
    const all: Slice[] = [];
    // Ten layers are laid one after another over the same ground, all adding to one list of
    // slices. The first nine are disposed of as soon as they are drawn; the tenth is kept for the
    // picks below. This is why the number of tasks is divided by RUNS later.
    for (let run = 1; ; run++) {
      const made = layerOn(ground, all);
      await drawn(made);
      if (run === RUNS) return { slices: all, layer: made };
      made.dispose();
    }
  });
  const { cpuMs } = timeSlice(() => {
    // The strides share no factor with the width or height, so the points scatter over the view:
    // pick 11 asks at (43, 671). With fewer picks than pixels across, no two have the same x.
    for (let i = 0; i < PICKS; i++) layer.pick((i * 97) % VIEW.w, (i * 61) % VIEW.h, 14);
  });
  return [
    { name: `Laying ${LINES} lines of ${TILES} new tiles`, value: `${slices.length / RUNS} tasks` },
    ...figuresOf(slices, pauses),
    { name: 'Finding the line under the pointer', value: `${(cpuMs / PICKS).toFixed(2)} ms` },
  ];
}

export const benchTurnOverLines: Bench = (take) =>
  withTwoSites('dist', async ({ browser, own }) => {
    const files = new Map(madeUpPistes([LOOK.lon, LOOK.lat], LINES, TILES));
    const page = await openTurned(browser, `${own}?overview=0`, (opened) =>
      opened.route('**/places/overlays/pistes/**', (route) => {
        // Without its leading slash the path matches the keys of `files`. Tiles that were not made
        // up are answered with an empty object instead of going to the site.
        const path = new URL(route.request().url()).pathname.slice(1);
        return route.fulfill({ contentType: 'application/json', body: files.get(path) ?? '{}' });
      }),
    );
    // Settling at START_DEG after the switch gives both cases the same starting view, and keeps
    // the work of switching out of the turn that is measured.
    const turnWith = async (hasLines: boolean) => {
      await page.evaluate((on) => brelkan.mapOv.set('pistes', on), hasLines);
      await settle(page, START_DEG);
      return (await turn(page)).scriptMs;
    };
    for (const hasLines of [false, true]) await turnWith(hasLines); // warms up
    // In turns, so that a busy machine slows both.
    await take(async () => {
      const figures: Figure[] = [];
      for (const hasLines of [false, true]) {
        figures.push({
          name: `Script a frame of a view that turns with${hasLines ? '' : 'out'} ${LINES} lines`,
          value: `${(await turnWith(hasLines)).toFixed(2)} ms`,
        });
      }
      return figures;
    });
  });

export const benchLines: Bench = (take) => take(layLines);
