// By chance: from far out, the legend has a scale exactly where the range is coloured, and else says what is true. Days,
// windows, layers, runs and ranges change while pictures come late or not at all. `SEEDS=5000` tries more of that than
// `npm test` does.
import { expect, test, vi } from 'vitest';
import { fakeRuntime, randomFrom } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import type { RegionId } from '../../geo/regions.ts';
import { fakePlanMap } from '../../map/plan/fake-plan-map.ts';
import type { Overview } from '../../map/ports/overview.ts';
import { RangeImage } from '../../overview/overview-image.ts';
import { dayRow } from '../days/fake-forecast.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import { createOverviewLoad } from '../ranges/overview-load.ts';
import type { ShellContext } from '../shell-context.ts';
import { createLayerLook } from './layer-look.ts';

/**
 * Each seed is one whole play, so a seed that fails can be played again by its number.
 */
const SEEDS = Number(process.env.SEEDS ?? 60);
const DAYS = 7;

/** `note` is what stands below the scale, or in place of one. */
function fakeLegend() {
  const createElement = () => ({
    style: {},
    classList: { toggle() {} },
    textContent: '',
    // Joins the parts to one text, so the words of a note can be compared without a real DOM.
    append(...parts: unknown[]) {
      this.textContent = parts.join('');
    },
  });
  vi.stubGlobal('document', { createElement });
  return {
    note: '',
    childNodes: [],
    // Keeps the note and drops the rest. `compare` learns from `S.legend`, not from here, whether
    // there is a scale.
    append(...parts: { className: string; textContent: string }[]) {
      const note = parts.find(({ className }) => className === 'lg-note');
      if (note) this.note = note.textContent;
    },
  };
}

/** Days differ in what they have, and a change needs two that cover the same ground. */
const boundsOf = (path: string) => [10, 46, 12, path.includes('/1/') ? 49 : 48];

/** Eight changes to the whole range, over a link that may lose three of ten files. */
async function play(seed: number) {
  // Every choice in a play draws from this one source, in order. One more draw anywhere shifts all
  // that follow, and a seed then stands for another play.
  const random = randomFrom(seed);
  // `below(7)` gives 0 to 6, so it can index a list of seven.
  const below = (end: number) => Math.floor(random() * end);
  const chance = (share: number) => random() < share;
  const runtime = fakeRuntime();
  const { S, env } = fakePlanMap(runtime, []);
  // An object, so that the test can mend the link after `play` has returned. Half of the plays
  // lose nothing from the start.
  const link = { lost: chance(0.5) ? 0.3 : 0 };

  const waitUpTo = (ms: number) => new Promise<void>((done) => void runtime.after(below(ms), done));
  // One file in five may take up to 2 seconds and the others up to 200 ms, so an answer asked for
  // earlier can arrive after a later one. Loss is drawn after the wait, so failures come late as
  // well.
  async function reach(url: string): Promise<void> {
    await waitUpTo(chance(0.2) ? 2000 : 200);
    if (chance(link.lost)) throw statusError(503, url);
  }
  const reads = {
    async json(url: string) {
      await reach(url);
      const range = { file: 'picture', bounds: boundsOf(url) };
      // Day 2 has no exact picture, and the Pyrenees never have one, so a play can pass between
      // days with and without it.
      const precise = url.includes('/2/') ? undefined : { file: 'exact' };
      return { date: '', regions: { alps: { ...range, precise }, pyrenees: range } };
    },
    async bitmap(url: string) {
      await reach(url);
      // The address stands in for the pixels: `compare` reads from it which run and day is drawn.
      return { url, close() {} } as unknown as ImageBitmap;
    },
  };
  const upload = () => waitUpTo(500).then(() => true);
  const images = (['alps', 'pyrenees'] as RegionId[]).map((region, at) => {
    const options = { region, own: at > 0, dataRoot: 'data', upload, clock: runtime, reads };
    return new RangeImage(S.ts, S.frame, options);
  });
  const terrain = { load: async () => {} };
  const ov = { terrain, image: images[0], images2: [images[1]], loadP: null };
  S.ov = ov as unknown as Overview;

  const legend = fakeLegend();
  const ctx = {
    S,
    env,
    runtime,
    map: {
      ovShowing: () => true,
      poke() {},
      setColorScale() {},
      target: () => ({ x: 0, z: 0 }),
      updateLOD: async () => env.updateLegend(),
    },
    $: () => legend,
    q: new URLSearchParams(),
    roots: { FOREIGN: {} },
    neighbours: fakeNeighbours(),
    syncOverviewTerrain() {},
  } as unknown as ShellContext;
  const look = createLayerLook(ctx, { modelNote: () => '', dataHost: () => '' });
  // Loading ends in `updateLOD`, which calls `env.updateLegend`, so `env` needs the look before
  // the first load starts.
  Object.assign(env, look);
  const { ovLoad, ovDay, ovBase } = createOverviewLoad(ctx);

  function publish(): void {
    const run = below(1000);
    S.rows = Array.from({ length: DAYS }, (_, at) => {
      const any = chance(0.85);
      // Three days in ten keep an address that stays the same from run to run, such as
      // "old/3/index.json". The others get the number of the run, such as "412/3/index.json".
      const path = `${chance(0.3) ? 'old' : run}/${at}/index.json`;
      const overview = any && chance(0.8) ? path : undefined;
      // `rel` runs from -7 for the first day to -1 for the last.
      return dayRow(`2027-01-1${at}`, { any, overview, rel: at - DAYS });
    });
  }
  const changes = [
    () => {
      S.dateIdx = below(DAYS);
      void ovDay();
    },
    () => {
      S.layer = S.layer === 'snow' ? 'powder' : 'snow';
      ovBase();
    },
    () => {
      S.since = 1 + below(5);
      ovBase();
    },
    () => {
      publish();
      for (const image of images) image.setDataRoot('data');
      void ovDay();
    },
    () => {
      // The ranges change places on a new surface. `reverse` works in place, so `images[0]` is the
      // other range from here on, and `ov` is changed in place because `S.ov` is the same object.
      S.ts = fakePlanMap(runtime, []).ts;
      images.reverse();
      Object.assign(ov, { image: images[0], images2: [images[1]] });
      for (const [at, image] of images.entries()) image.moveTo(S.ts, S.frame, at > 0);
      void ovDay();
    },
  ];

  const frameMs = [50, 200, 500][below(3)];
  // Reads `S.ts` afresh each time, so it goes on with the new surface after a swap. It asks for
  // its next turn for ever, but runs only as the fake clock is moved.
  (function frame(): void {
    S.ts.tick(runtime.ticksMs());
    runtime.after(frameMs, frame);
  })();
  // The load needs rows to choose a day from, so they are published first.
  publish();
  void ovLoad();
  for (let step = 0; step < 8; step++) {
    changes[below(changes.length)]();
    look.updateLegend();
    // Half of the waits stay below 50 ms, so the next change falls into loads still under way. The
    // others leave up to 1.5 seconds for some of them to end.
    await runtime.advance(below(chance(0.5) ? 50 : 1500));
  }

  /** Whether there is a scale, what is said, and which days are drawn: as it is, and as it should be. */
  function compare() {
    const { ovOn, ovOnB, ovTex, ovTexB, ovPrec, ovTexPA } = S.ts.shared;
    const isChange = S.layer === 'powder';
    // A change is drawn from two pictures, so with "powder" both must be on.
    const isDrawn = ovOn.value === 1 && (!isChange || ovOnB.value === 1);
    const [row, base] = [env.row(), env.prevRowOf()];
    const [ground, baseGround] = [row, base].map((day) => day?.overview && boundsOf(day.overview));
    // Bounds are compared as text. Day 1 ends at 49 and the others at 48, so "10,46,12,49" differs
    // from "10,46,12,48" and a change between day 1 and another day is not due.
    const isPublished = Boolean(ground && (!isChange || `${ground}` === `${baseGround}`));
    // While files may be lost, nobody can say which pictures arrived. Then what is drawn decides,
    // and the legend must agree with it. Over a whole link, what is published decides.
    const isDue = link.lost ? isDrawn : isPublished;
    let words = 'Zoom in to see';
    if (isDue) words = isChange ? 'From ' : 'Colours adjust';
    else if (!row?.any) words = 'No forecast for this day';
    else if (isChange && !base?.any) words = 'No data for';

    const worn = [ovPrec.value ? ovTexPA : ovTex, ...(isChange ? [ovTexB] : [])];
    // The first three parts, such as "data", "412" and "3", tell the run and the day. The file
    // name is left out, as the exact picture and the plain one are equally right.
    const drawn = worn.map(({ value }) => (value.image as { url?: string }).url?.split('/', 3));
    const asked = [row, ...(isChange ? [base] : [])].map((day) =>
      `data/${day?.overview}`.split('/', 3),
    );
    return {
      seen: `${[S.legend !== null, legend.note.slice(0, words.length), isDrawn && drawn]}`,
      right: `${[isDue, words, isDue && asked]}`,
    };
  }
  return { compare, runtime, link, readAgain: ovDay };
}

test('from far out, the legend has a scale where the range is coloured, and else says why not', async () => {
  const wrong: unknown[] = [];
  for (let seed = 0; seed < SEEDS; seed++) {
    const { compare, runtime, link, readAgain } = await play(seed);
    // The first look comes with the link as the play had it. Then nothing is lost any more and the
    // day is read again, so the second look, 70 seconds of fake time later, asks for all that is
    // published.
    for (const waitMs of [12_000, 70_000]) {
      await runtime.advance(waitMs);
      const { seen, right } = compare();
      if (seen !== right) wrong.push({ seed, waitMs, seen, right });
      link.lost = 0;
      void readAgain();
    }
  }
  // Failures are gathered over all seeds, so one run shows each with its seed, what was seen and
  // what was right.
  expect(wrong).toEqual([]);
});
