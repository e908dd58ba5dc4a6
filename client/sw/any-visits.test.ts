// People may look at anything, on any device, whose browser ends the worker whenever it likes.
import { expect, test, vi } from 'vitest';
import { randomFrom } from '../core/fake-runtime.ts';
import { fakeCaches } from './fake-caches.ts';
import { POINTER, release, releaseFolder } from './fake-release.ts';
import type { KeepMessage } from './messages.ts';
import { createSiteKeeper } from './site-keeper.ts';

/** All files and budgets are a thousandth of their size. */
vi.mock('./stored-kinds.ts', async (load) => {
  const { SHARES, ...rest } = await load<typeof import('./stored-kinds.ts')>();
  const small = SHARES.map(({ limitBytes, leastBytes = 0, kinds }) => ({
    limitBytes: limitBytes / 1000,
    leastBytes: leastBytes / 1000,
    kinds,
  }));
  return { ...rest, SHARES: small };
});

const SEEDS = Number(process.env.SEEDS ?? 5);
const STEPS = 25;
const SITE = 'https://map.example/';
const DAY_MS = 86_400_000;
const FILE = 'x'.repeat(500);
/** So many turns of the event loop are enough for whatever needs no clock. */
const TURNS = 12;

const pageOf = (build: string) => `<meta name="build" content="${build}">`;
const codeOf = (build: string) => `js/index-${build}.js`;
const editorOf = (build: string) => `js/editor-${build}.js`;
/** Its code names the editor's, which comes when somebody opens that. */
const pageFiles = (build: string): Record<string, string> => ({
  '': pageOf(build),
  [codeOf(build)]: `import(globalThis.movedModules?.[\`\`]??\`./editor-${build}.js\`)`,
  [editorOf(build)]: 'editor',
});

const isoDay = (ms: number) => new Date(ms).toISOString().slice(0, 10);

/** The ground that every view shows, and that of a place */
const groundOf = (place: number, digit: string): string[] =>
  ['6/1/1', '8/1/1', ...Array.from({ length: 6 }, (_, i) => `13/${place}/${i}`)].map(
    (tile) => `${releaseFolder(digit)}/${tile}.nq.gz`,
  );

/** By a day's folder, which has its run's name */
const snowOf = (place: number, path: string): string[] =>
  Array.from({ length: 6 }, (_, i) => `data/${path}/cells/${place}-${i}.nq.gz`);

const pathOf = (day: string, hour = 0) =>
  `coarse_120m/${day}/${day.replaceAll('-', '')}${String(hour).padStart(2, '0')}`;

const LIST = 'data/current.json';
type DayPaths = Readonly<Record<string, { readonly coarse_120m: { readonly path: string } }>>;

async function walk(seed: number): Promise<void> {
  const random = randomFrom(seed);
  const upTo = (count: number) => Math.floor(random() * count);
  const device = { heldBytes: 0, roomBytes: Number.POSITIVE_INFINITY };
  const caches = fakeCaches((bytes) => {
    const isFull = bytes > device.roomBytes;
    if (!isFull) device.heldBytes = bytes;
    return isFull;
  });
  const site = {
    /** "silent": it takes each request, and never answers. */
    link: 'up' as 'up' | 'down' | 'silent',
    build: 10_000_000,
    digit: '1',
    hour: 0,
    nowMs: Date.UTC(2027, 0, 20, 9),
  };
  const waits = new Map<() => void, number>();
  let waitedMs = 0;
  const pause = (waitMs: number) =>
    new Promise<void>((go) => void waits.set(go, waitedMs + waitMs));
  /** Lets come whatever needs no clock, and then the next thing that does. */
  async function pass(): Promise<void> {
    for (let turn = 0; turn < TURNS; turn++) await new Promise(setImmediate);
    const next = Math.min(...waits.values());
    if (waits.size) waitedMs = Math.max(waitedMs, next);
    for (const [go, atMs] of waits) if (atMs <= next && waits.delete(go)) go();
  }
  const done: string[] = [];
  const story = () => `seed ${seed}: ${done.join(', ')}`;

  async function read(request: { url: string } | string): Promise<Response> {
    if (site.link === 'silent') await pause(30_000);
    if (site.link !== 'up') throw new TypeError('Failed to fetch');
    const path = (typeof request === 'string' ? request : request.url).slice(SITE.length);
    if (path.endsWith('.gz')) return new Response(FILE);
    const today = isoDay(site.nowMs);
    const dates = { [today]: { coarse_120m: { path: pathOf(today, site.hour) } } };
    const list = JSON.stringify({ today, dates });
    const text = { ...release(site.digit), ...pageFiles(String(site.build)), [LIST]: list }[path];
    return new Response(text ?? '', { status: text === undefined ? 404 : 200 });
  }

  let end = () => {};
  /** The browser ends a worker in the middle of what it does, or once it has done all. */
  function begin() {
    end();
    const works: Promise<unknown>[] = [];
    let stepsLeft = Number.POSITIVE_INFINITY;
    let tellEnd = () => {};
    const ended = new Promise<void>((tell) => {
      tellEnd = tell;
    });
    const alive = async () => {
      if (stepsLeft-- > 0) return;
      tellEnd();
      await new Promise(() => {});
    };
    end = () => void (stepsLeft = 0);
    const keeper = createSiteKeeper({
      scope: SITE,
      caches: {
        ...caches,
        async open(name) {
          const { match, put, keys, delete: remove } = await caches.open(name);
          return {
            match: (url) => alive().then(() => match(url)),
            put: (url, answer) => alive().then(() => put(url, answer)),
            delete: (url) => alive().then(() => remove(url)),
            keys: () => alive().then(() => keys()),
          } as Cache;
        },
      },
      read,
      nowMs: () => site.nowMs + waitedMs,
      pause,
      hold: (work) => void works.push(work),
    });
    async function untilOver(work?: Promise<unknown>): Promise<void> {
      let isOver = false;
      const over = () => void (isOver = true);
      work?.then(over, over);
      await new Promise(setImmediate);
      while (work && !isOver && stepsLeft > 0) await pass();
    }
    return {
      ended,
      tell: (message: KeepMessage) => keeper.receive(message),
      killAfter: (steps: number) => void (stepsLeft = steps),
      async ask(path: string): Promise<string> {
        const mode = path === '' ? 'navigate' : 'cors';
        const asked = { method: 'GET', mode, cache: 'default', url: SITE + path } as const;
        const answering = keeper.answer(asked)?.catch(() => null);
        await untilOver(answering);
        const answer = stepsLeft > 0 ? await answering : null;
        return answer?.ok ? answer.text() : 'nothing';
      },
      /** All that goes on has ended, unless the worker has. */
      async rest(): Promise<void> {
        while (works.length && stepsLeft > 0) await untilOver(works.shift());
      },
    };
  }
  let worker = begin();

  /** Of the open page. */
  let build = '';
  /** What that page has read, and does not ask for again. */
  let read0 = new Set<string>();
  let view: { place: number; path: string } | null = null;
  /** Looked at before a newer run, release or build. */
  let before: number | null = null;
  let usesEditor = false;
  /** Snow may have gone for ground. */
  let wasFull = false;

  async function show(files: readonly string[]): Promise<void> {
    for (const path of files) {
      if (!read0.has(path)) await Promise.race([worker.ask(path), worker.ended]);
      read0.add(path);
    }
    await worker.rest();
  }
  /** A newer release, or an older one put back. */
  const otherDigit = () => String((Number(site.digit) + 1 + upTo(9)) % 10);
  const today = () => isoDay(site.nowMs);
  const filesOf = ({ place, path }: NonNullable<typeof view>) => [
    ...groundOf(place, site.digit),
    ...snowOf(place, path),
  ];
  const stands = async () => {
    const files = [codeOf(build), ...(view ? filesOf(view) : [])].map((path) => SITE + path);
    const ground = `v-${site.digit.repeat(64)}`;
    await worker.tell({ cmd: 'keep', build, ground, page: SITE, files });
    await worker.rest();
  };

  async function open(): Promise<void> {
    read0 = new Set();
    build = String(site.build);
    view = { place: upTo(40), path: pathOf(today(), site.hour) };
    wasFull = device.roomBytes < Number.POSITIVE_INFINITY;
    await show(['', LIST, POINTER, `${releaseFolder(site.digit)}/coverage.json`]);
    await show(filesOf(view));
    await stands();
  }

  const actions: Readonly<Record<string, () => Promise<void>>> = {
    open,
    async lookAround() {
      for (let i = upTo(12); i >= 0 && view; i--) {
        view = { ...view, place: upTo(40) };
        await show(filesOf(view));
      }
      await stands();
    },
    async stepThroughDays() {
      const { place } = view!;
      for (let back = 34; back >= 0; back--) {
        await show(snowOf(place, pathOf(isoDay(site.nowMs - back * DAY_MS))));
      }
      await stands();
    },
    async kill() {
      worker.killAfter(upTo(30));
      const lost = view!;
      await show(snowOf(lost.place, pathOf(isoDay(site.nowMs - upTo(30) * DAY_MS))));
      worker = begin();
      await stands();
    },
    async drawTour() {
      await show([editorOf(build)]);
      usesEditor = true;
    },
    async elsewhereAfterNews() {
      before = wasFull ? null : view!.place;
      if (upTo(3) === 0) site.digit = otherDigit();
      else if (upTo(2)) site.hour++;
      else site.build++;
      await open();
    },
    async endWorker() {
      worker = begin();
    },
    async nextDay() {
      site.nowMs += DAY_MS;
      await open();
    },
    async newForecast() {
      site.hour++;
      await open();
    },
    async newForecastOnDyingLink() {
      site.hour++;
      read0 = new Set();
      await show(['', LIST]);
      site.hour--;
    },
    async newGround() {
      site.digit = otherDigit();
      await open();
    },
    /** It names the new ground, brings some of it at most, and dies. Another page still shows the old one. */
    async newGroundOnDyingLink() {
      const old = site.digit;
      site.digit = otherDigit();
      read0 = new Set();
      await show(['', POINTER, `${releaseFolder(site.digit)}/coverage.json`]);
      await show(groundOf(view!.place, site.digit).slice(0, upTo(3)));
      site.digit = old;
      await stands();
    },
    async fill() {
      device.roomBytes = Math.max(20_000, device.heldBytes + upTo(3000));
      wasFull = true;
    },
    async empty() {
      device.roomBytes = Number.POSITIVE_INFINITY;
      await open();
    },
    /** Browsers leave the device some room for itself, whatever goes. */
    async lookAroundWithoutRoom() {
      const { roomBytes } = device;
      device.roomBytes = 0;
      wasFull = true;
      for (let i = 0; i < 5; i++) await show(groundOf(upTo(40), site.digit));
      device.roomBytes = roomBytes;
    },
  };

  async function check(): Promise<void> {
    site.link = upTo(2) ? 'down' : 'silent';
    done.push(site.link);
    worker = begin();
    const [, opened = ''] = (await worker.ask('')).match(/content="(\d+)"/) ?? [];
    const code = [codeOf(opened), ...(usesEditor ? [editorOf(opened)] : [])];
    for (const path of code) expect(await worker.ask(path), story()).toBe(pageFiles(opened)[path]);
    const { version } = JSON.parse(await worker.ask(POINTER)) as { version: string };
    expect(await worker.ask(`terrain/merc/${version}/coverage.json`), story()).toContain('regions');
    const lacks = [];
    const places = before === null || wasFull ? [view!.place] : [view!.place, before];
    before = null;
    const wanted = places.flatMap((place) => groundOf(place, version.slice(-1)));
    const list = JSON.parse(await worker.ask(LIST)) as { today: string; dates: DayPaths };
    const { path: folder } = list.dates[list.today]!.coarse_120m;
    if (!wasFull) wanted.push(...places.flatMap((place) => snowOf(place, folder)));
    for (const path of wanted) if ((await worker.ask(path)) === 'nothing') lacks.push(path);
    expect(lacks, story()).toEqual([]);
    await worker.rest();
    site.link = 'up';
  }

  await open();
  for (let step = 0; step < STEPS; step++) {
    const [name, act] = Object.entries(actions)[upTo(Object.keys(actions).length)]!;
    done.push(name);
    await act();
    await check();
  }
}

test('the last view opens without a network, whatever was looked at before', {
  timeout: 10_000 * SEEDS,
}, async () => {
  for (let seed = 0; seed < SEEDS; seed++) await walk(seed);
});
