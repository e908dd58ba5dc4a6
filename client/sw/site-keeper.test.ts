/*
 * Plays visits, reads and messages against a site keeper whose network, caches and clock are
 * fakes. `setUp` holds the state that the worker and the tests share: files, the state of the
 * link, and the room on the device. A test changes these between calls and compares the short
 * strings that `ask` and `visit` make of answers. Writes to the stores run on after an answer, so
 * `stored` is awaited before a test relies on a copy. Waits take no real time: the clock jumps to
 * the end of the next one.
 */
import { expect, test } from 'vitest';
import { fakeCaches } from './fake-caches.ts';
import { COVERAGE, POINTER, release, releaseFolder } from './fake-release.ts';
import type { ToSiteKeeper } from './messages.ts';
import { type Asked, createSiteKeeper, type EarlyAnswer } from './site-keeper.ts';

const SITE = 'https://map.example/';

const pageOf = (build: string) => `<meta name="build" content="${build}">`;

/** A clock that goes on to the next wait's end whenever nothing else is left to do. */
function idleClock() {
  const waits: { endMs: number; end(): void }[] = [];
  let nowMs = 0;
  let isGoing = false;
  async function go(): Promise<void> {
    isGoing = true;
    while (waits.length) {
      // Promise chains need some turns of the event loop to run out. Were time to jump at once, a
      // limit would pass before an answer that is already there had been handled.
      for (let turn = 0; turn < 10; turn++) await new Promise(setImmediate);
      // The earliest end goes first, so time never runs backwards: of waits for 1000 and 300 begun
      // at 0, the clock stops at 300, then at 1000.
      waits.sort((a, b) => a.endMs - b.endMs);
      const { endMs, end } = waits.shift()!;
      nowMs = endMs;
      end();
    }
    isGoing = false;
  }
  return {
    nowMs: () => nowMs,
    pause: (waitMs: number) =>
      new Promise<void>((end) => {
        waits.push({ endMs: nowMs + waitMs, end });
        // One loop serves all waits. A pause begun while it runs is found by its next check of the
        // list; a second loop would move the time on while the first still lets promises settle.
        if (!isGoing) void go();
      }),
  };
}

/** A site whose files and link change under the worker. */
function setUp(files: Record<string, string>, scope = SITE) {
  const device = { roomBytes: Number.POSITIVE_INFINITY };
  // The limit is read again at each call, so a test can fill the device midway by lowering
  // `roomBytes`.
  const caches = fakeCaches((bytes) => bytes > device.roomBytes);
  const works: Promise<unknown>[] = [];
  const late: (() => void)[] = [];
  const site = {
    files,
    link: 'up' as 'up' | 'cut' | 'hanging' | 'dying' | 'broken' | 'sign-in',
    asked: [] as string[],
    /** How far the device's clock has been set. */
    clockMs: 0,
    /** The time that the last answer bears. */
    told: null as string | null,
  };
  const clock = idleClock();

  // Takes the place of `fetch`. The path is noted before the link has its say, so `asked` also
  // holds reads that fail or hang. The query is dropped, as the files are listed without one.
  async function read(request: Asked | string): Promise<Response> {
    const url = typeof request === 'string' ? request : request.url;
    const path = url.slice(SITE.length).replace(/\?.*/, '');
    site.asked.push(path);
    if (site.link === 'cut') throw new TypeError('Failed to fetch');
    // After this wait the link and the files are looked at anew: a read that hung gets what the
    // site has at its release, not what it had when the read began.
    if (site.link === 'hanging') await new Promise<void>((go) => void late.push(go));
    if (site.link === 'broken') return new Response('', { status: 502 });
    const html = { headers: { 'content-type': 'text/html; charset=utf-8' } };
    if (site.link === 'sign-in') return new Response('<h1>Room number?</h1>', html);
    if (site.link === 'dying') {
      // The stream gives one byte and is never closed. Headers and status look sound, and only
      // reading the body shows that nothing more comes.
      const start = (body: ReadableStreamDefaultController) => body.enqueue(Uint8Array.of(60));
      return new Response(new ReadableStream({ start }));
    }
    const text = site.files[path];
    if (text === undefined) return new Response('', { status: 404 });
    // The date follows the site's clock, without `clockMs`, since setting the device's clock does
    // not change what a server says. Pages get no date here.
    const json = { headers: { date: new Date(clock.nowMs()).toUTCString() } };
    return new Response(text, text.startsWith('<') ? html : json);
  }

  // A second call makes a keeper with empty memory over the same caches, site and clock, which is
  // all that a restarted worker finds.
  const begin = () =>
    createSiteKeeper({
      scope,
      caches,
      read,
      // Only the time that the keeper reads is shifted. Its pauses run on the plain clock, so
      // setting the time back makes no wait longer.
      nowMs: () => clock.nowMs() + site.clockMs,
      pause: clock.pause,
      hold: (work) => void works.push(work),
    });
  let keeper = begin();

  // Works may hand in further works while they run, so the list is looked at again after each one,
  // until it is empty.
  async function stored(): Promise<void> {
    while (works.length) await works.shift();
  }

  // Turns an answer into one string: `left alone` for null, `no network` for a rejection, the
  // status for an answer that is not ok, and else the text. `saved: ` stands in front only where
  // the answer bears the header of a copy. Files answered cache first come without that mark, so
  // for them a test has to cut the link to show that they were kept.
  async function ask(
    path: string,
    {
      page,
      opens,
      early,
      ...how
    }: Partial<Asked> & { page?: string; opens?: string; early?: EarlyAnswer } = {},
  ): Promise<string> {
    const asked: Asked = {
      method: 'GET',
      mode: 'cors',
      cache: 'default',
      ...how,
      url: SITE + path,
    };
    const answering = keeper.answer(asked, { clientId: page, resultingClientId: opens }, early);
    if (!answering) return 'left alone';
    const answer = await answering.catch(() => null);
    if (!answer) return 'no network';
    site.told = answer.headers.get('date');
    const mark = answer.headers.get('X-From-SW-Cache') === '1' ? 'saved: ' : '';
    return mark + (answer.ok ? await answer.text() : answer.status);
  }

  return {
    site,
    device,
    /** The browser has ended the worker, or a new one takes over. */
    restart: () => void (keeper = begin()),
    caches,
    stored,
    clear: () => keeper.clear(),
    ...clock,
    ask,
    visit: (path: string, opens?: string) => ask(path, { mode: 'navigate', opens }),
    tell: (message: ToSiteKeeper, page?: string) => keeper.receive(message, page),
    /** Somebody reads another file each second, until the answer's call. */
    readOthers(): () => void {
      // These answers show the keeper that the link is alive while another read hangs. The loop
      // must be stopped by the returned call, since it always leaves a new wait and the clock
      // would never come to rest.
      let isOver = false;
      void (async () => {
        while (!isOver) {
          await clock.pause(1000);
          await ask('data/sky.json');
        }
      })();
      return () => {
        isOver = true;
      };
    },
    /** What hung so far arrives. */
    async arrive(): Promise<void> {
      // The link has to be up before the reads are let go, as they check it once more when they
      // wake.
      site.link = 'up';
      for (const go of late.splice(0)) go();
      await stored();
    },
  };
}

const CODE = 'js/index-AAAAAAAA.js';
const FIELD = 'data/coarse_120m/2026-12-24/2026122400/cells/E0110_N0470.nq.gz';
const CORRECTED = 'data-stations/dezorozer_30m/2026-12-24/2026122400/cells/E0110_N0470.nq.gz';

test('a first visit, which began without the worker, opens again without a network', async () => {
  const { site, ask, visit, tell } = setUp({
    serles: pageOf('a'),
    [CODE]: 'new Worker(new URL(`nq-worker-AAAAAAAA.js`, import.meta.url))',
    'js/nq-worker-AAAAAAAA.js': 'thread',
    'data/current.json': '{}',
    [FIELD]: 'snow',
  });
  // The thread's file is missing from this list on purpose: a page does not know of it, and the
  // keeper has to find its name in the text of the code. `cdn-cgi/trace` has no source and is
  // passed over.
  const files = [CODE, 'data/current.json', FIELD, 'cdn-cgi/trace'].map((path) => SITE + path);
  await tell({ cmd: 'keep', build: 'a', page: `${SITE}serles`, files });
  site.link = 'cut';
  expect(await visit('patscherkofel')).toBe(`saved: ${pageOf('a')}`);
  // An early answer of type `error` does not reject, so `openPage` has to turn it into a failure
  // itself. Taken as an answer, it would be shown in place of the saved page.
  const early = Promise.resolve(Response.error());
  expect(await ask('', { mode: 'navigate', early })).toBe(`saved: ${pageOf('a')}`);
  expect(await ask(CODE)).toContain('nq-worker');
  expect(await ask('js/nq-worker-AAAAAAAA.js')).toBe('thread');
  expect(await ask(FIELD)).toBe('snow');
  expect(await ask('data/current.json', { cache: 'no-cache' })).toBe('saved: {}');
  expect(await ask('js/editor-BBBBBBBB.js')).toBe('no network');
  site.link = 'up';
  site.files['js/editor-BBBBBBBB.js'] = 'editor';
  expect(await ask('js/editor-BBBBBBBB.js')).toBe('editor');
});

test('a part of the page is kept only with all that it imports', async () => {
  // The page names only `part`. Its text imports `own`, which the keeper must read and store
  // before `part` itself.
  const [part, own] = ['js/pistes-AAAAAAAA.js', 'js/lines-AAAAAAAA.js'];
  const { site, ask, tell } = setUp({
    [part]: 'import{a}from"./lines-AAAAAAAA.js";',
    [own]: 'lines',
  });
  await tell({ cmd: 'keep', build: 'a', page: SITE, files: [SITE + part] });
  site.link = 'cut';
  expect(await ask(own)).toBe('lines');
});

test('a new build comes with the late parts that this device has used, or the old one stays', async () => {
  // Written in the form that `LATE_PARTS` looks for. It must not match `IMPORTS`, or both parts
  // would be needed from the start and it would not matter which one was used.
  const later = (part: string) => `import(globalThis.movedModules?.[\`${part}\`]??\`./${part}\`)`;
  const partsOf = (hash: string) =>
    ['index', 'editor', 'stations'].map((part) => `${part}-${hash}.js`);
  const filesOf = (hash: string) => {
    const [index, editor, stations] = partsOf(hash);
    return {
      '': pageOf(hash),
      [`js/${index}`]: later(editor!) + later(stations!),
      [`js/${editor}`]: `editor of ${hash}`,
      [`js/${stations}`]: `stations of ${hash}`,
    };
  };
  const { site, ask, visit, tell, stored } = setUp(filesOf('AAAAAAAA'));
  async function visitOnce(hash: string): Promise<void> {
    await visit('');
    await stored();
    await tell({ cmd: 'keep', build: hash, page: SITE, files: [`${SITE}js/index-${hash}.js`] });
  }
  await visitOnce('AAAAAAAA');
  await ask('js/editor-AAAAAAAA.js');
  await stored();

  // With `undefined` the site answers 404 for the new editor. The old one is among the stored
  // code, so `partOf` gives `editor` as a used part, and without its successor build B may not
  // take over.
  site.files = { ...filesOf('BBBBBBBB'), 'js/editor-BBBBBBBB.js': undefined! };
  await visitOnce('BBBBBBBB');
  site.link = 'cut';
  expect(await visit('')).toBe(`saved: ${pageOf('AAAAAAAA')}`);

  site.link = 'up';
  site.files = filesOf('BBBBBBBB');
  await visitOnce('BBBBBBBB');
  site.link = 'cut';
  expect(await visit('')).toBe(`saved: ${pageOf('BBBBBBBB')}`);
  expect(await ask('js/editor-BBBBBBBB.js')).toBe('editor of BBBBBBBB');
  // Stations were never opened under build A, so their absence did not hold up build B, and they
  // were not fetched either.
  expect(await ask('js/stations-BBBBBBBB.js')).toBe('no network');
});

test.each([FIELD, CORRECTED])(
  'a place that was seen in an earlier run is there when the link brings no newer one: %s',
  async (field) => {
    const later = field.replace('2026122400', '2026122406');
    // Here both the day and the run differ, while `later` changes the run alone. A copy may stand
    // in for another run in the same day's folder, but not for another day.
    const nextDay = field.replace('12-24', '12-25').replace('2026122400', '2026122500');
    const { site, ask, arrive, stored } = setUp({ [field]: 'older', [later]: 'newer' });
    await ask(field);
    await stored();
    for (const link of ['cut', 'broken', 'hanging'] as const) {
      site.link = link;
      expect(await ask(later)).toBe('saved: older');
    }
    site.link = 'cut';
    expect(await ask(nextDay)).toBe('no network');
    await arrive();
    expect(await ask(later)).toBe('newer');
    await stored();
    site.link = 'cut';
    // The mark is left open because the two kinds differ: a corrected field asks the network first
    // and comes back as `saved: newer`, a plain one is answered from its store without a mark.
    expect(await ask(later)).toMatch(/newer$/);
  },
);

test('a page takes the place of another once the files of its threads have come, too', async () => {
  const [other, thread] = ['js/index-BBBBBBBB.js', 'js/nq-worker-BBBBBBBB.js'];
  const { site, ask, visit, tell, stored } = setUp({
    '': pageOf('a'),
    [CODE]: 'new Worker("js/map-worker-AAAAAAAA.js")',
  });
  const stands = (build: string, code: string) =>
    tell({ cmd: 'keep', build, page: SITE, files: [SITE + code] });
  const opens = async () => {
    site.link = 'cut';
    const page = await visit('');
    site.link = 'up';
    return page;
  };
  // Its link has died before that thread began.
  await stands('a', CODE);
  // The site has no `map-worker-AAAAAAAA.js`, yet the page is kept: as long as no page stands on
  // the device, code may lack some of what it names.
  expect(await opens()).toBe(`saved: ${pageOf('a')}`);

  Object.assign(site.files, { '': pageOf('b'), [other]: `new Worker("${thread}")` });
  await visit('');
  await stored();
  await stands('b', other);
  expect(await opens()).toBe(`saved: ${pageOf('a')}`);
  site.files[thread] = 'thread';
  // The code of build B is put into its store only after the files it names. The failed attempt
  // thus left no copy of it, and this second message reads it again and comes to the thread.
  await stands('b', other);
  expect(await opens()).toBe(`saved: ${pageOf('b')}`);
  site.link = 'cut';
  expect(await ask(thread)).toBe('thread');
});

test('a new build opens without a network only once it has stood', async () => {
  const { site, ask, visit, tell, stored } = setUp({ '': pageOf('a'), [CODE]: 'old code' });
  const open = async (build: string) => {
    expect(await visit('')).toBe(pageOf(build));
    await stored();
  };
  const stands = (build: string) => tell({ cmd: 'keep', build, page: SITE, files: [] });
  await open('a');
  await ask(CODE);
  await stands('a');

  site.files = { '': pageOf('b'), 'js/index-BBBBBBBB.js': 'new code' };
  await open('b');
  // The site no longer has this file. An open page of the old build still gets it, because code is
  // answered from its store first.
  expect(await ask(CODE)).toBe('old code');
  site.link = 'cut';
  expect(await visit('')).toBe(`saved: ${pageOf('a')}`);
  // Another tab still shows the former build.
  await stands('a');
  expect(await visit('')).toBe(`saved: ${pageOf('a')}`);
  // The link is still cut, so the page of build B can only come from what its visit left on the
  // device. The message of the other tab must not have thrown that away.
  await stands('b');
  expect(await visit('')).toBe(`saved: ${pageOf('b')}`);
});

test('a dying link holds up a start once, and what it brings at last is shown next', async () => {
  const { site, ask, visit, stored, arrive, nowMs } = setUp({
    '': pageOf('a'),
    'data/current.json': '"yesterday"',
    'terrain/index.json': '{}',
  });
  await visit('');
  await ask('data/current.json');
  await ask('terrain/index.json');
  await stored();
  site.link = 'hanging';
  const startMs = nowMs();
  expect(await visit('')).toBe(`saved: ${pageOf('a')}`);
  expect(await ask('data/current.json')).toBe('saved: "yesterday"');
  expect(await ask('terrain/index.json')).toBe('saved: {}');
  // Three reads together stay below four seconds. If each waited out its own limit on the silent
  // link, a start would be held up again and again.
  expect(nowMs() - startMs).toBeLessThan(4000);
  // No copy exists, so the wait ends with an error answer, whose status is 0, instead of hanging
  // on. `ask` would give `no network` if the promise had been rejected.
  expect(await ask('js/editor-BBBBBBBB.js')).toBe('0');
  expect(nowMs() - startMs).toBeLessThan(8000);
  site.files['data/current.json'] = '"today"';
  await arrive();
  site.link = 'hanging';
  // The page tells its parts that the link is back, and they ask as well.
  for (let i = 0; i < 2; i++) expect(await ask('data/current.json')).toBe('"today"');
  expect(await visit('')).toBe(`saved: ${pageOf('a')}`);
  // The visit before this made the keeper forget its news. The late answer was handed out as fresh
  // until then; now it is an ordinary copy and bears the mark.
  expect(await ask('data/current.json')).toBe('saved: "today"');
});

test.each([
  ['a part of the page', 'js/editor-BBBBBBBB.js'],
  ['a corrected field, whose copy may be of another edition,', CORRECTED],
])('%s may come late on a slow link that answers others', async (_, path) => {
  const { site, ask, arrive, stored, pause, readOthers } = setUp({
    [path]: 'old',
    'data/sky.json': '{}',
  });
  // Only the corrected field gets a copy beforehand. Were the keeper to give up early, the older
  // edition would show as `saved: old`.
  if (path === CORRECTED) await ask(path);
  await stored();
  site.files[path] = 'new';
  site.link = 'hanging';
  const late = ask(path);
  site.link = 'up';
  const stopOthers = readOthers();
  // Longer than the eight seconds within which the test of the dying link has its error for the
  // same code. What differs is that other files keep arriving.
  await pause(9000);
  await arrive();
  stopOthers();
  expect(await late).toBe('new');
});

test('ground leaves the link to code that somebody waits for', async () => {
  const { site, ask, arrive, pause } = setUp({ [CODE]: 'code', [FIELD]: 'snow' });
  site.link = 'hanging';
  const code = ask(CODE);
  const field = ask(FIELD);
  await pause(1);
  // The field has been asked for but has not reached the link: `readGround` holds it back while a
  // read of code is open. It goes out 300 ms after that code has come, if no more code is wanted
  // by then.
  expect(site.asked).toEqual([CODE]);
  await arrive();
  expect([await code, await field]).toEqual(['code', 'snow']);
});

test('ground waits for such code no longer than its readers wait for ground', async () => {
  const { site, ask, arrive, nowMs, pause, readOthers } = setUp({
    [FIELD]: 'snow',
    'data/sky.json': '{}',
  });
  site.link = 'hanging';
  const code = ask(CODE);
  // Lets the read of the code reach the hanging link before the link comes up for the others.
  await pause(1);
  site.link = 'up';
  const stopOthers = readOthers();
  expect(await ask(FIELD)).toBe('snow');
  // The code never comes in this time, so the limit of 20 seconds ends the wait: 1 ms of pause and
  // 20,000 ms make about 20,001, below the thirty seconds after which pages give up.
  expect(nowMs()).toBeLessThan(30_000);
  stopOthers();
  await arrive();
  await code;
});

test('an answer that came too late is no news once the clock has been set back', async () => {
  const { site, ask, stored, arrive } = setUp({ 'data/current.json': '"one"' });
  await ask('data/current.json');
  await stored();
  site.link = 'hanging';
  await ask('data/current.json');
  await arrive();
  // One hour back, so the late answer now seems to have come in the future. An age reckoned from
  // that would be negative and pass any upper limit, and `"one"` would be served as news for an
  // hour.
  site.clockMs = -3_600_000;
  site.files['data/current.json'] = '"two"';
  expect(await ask('data/current.json')).toBe('"two"');
});

test('an answer that waited on the device does not tell the time', async () => {
  const { site, ask, stored, arrive } = setUp({ 'data/current.json': '{}' });
  await ask('data/current.json');
  expect(site.told).not.toBeNull();
  await stored();
  site.link = 'hanging';
  await ask('data/current.json');
  await arrive();
  // The time is read after the answer, as the list is evaluated from left to right. The text
  // counts as fresh, but its date is as old as its wait on the device, and a page that set its
  // clock by it would be wrong.
  expect([await ask('data/current.json'), site.told]).toEqual(['{}', null]);
});

test('an answer that stops after its first byte is one that did not come', async () => {
  const { site, ask, visit, stored, nowMs } = setUp({ '': pageOf('a'), 'data/current.json': '{}' });
  await visit('');
  await ask('data/current.json');
  await stored();
  site.link = 'dying';
  const startMs = nowMs();
  // One byte is far from the 8000 that a page's head needs, so status and headers alone do not
  // make this a page that has come.
  expect(await visit('')).toBe(`saved: ${pageOf('a')}`);
  expect(await ask('data/current.json')).toBe('saved: {}');
  expect(nowMs() - startMs).toBeLessThan(4000);
});

test.each([
  ['the worker that opened it', false],
  ['one that has begun since', true],
])(
  'a page whose code does not come gives way to the last one that stood, by %s',
  async (_, isNew) => {
    const { site, visit, tell, stored, restart } = setUp({ '': pageOf('a') });
    const isStuck = async (build: string, page: string) => {
      // A new keeper has an empty `starting` set and cannot know the page by its id. It then has
      // to tell by the build in the message whether another page is saved.
      if (isNew) restart();
      return (await tell({ cmd: 'stuck', build }, page)) !== null;
    };
    await visit('', 'first');
    await stored();
    // No page has stood yet, so there is nothing to give way to, and the stuck page is told so by
    // null.
    expect(await isStuck('a', 'first')).toBe(false);
    await tell({ cmd: 'keep', build: 'a', page: SITE, files: [] }, 'first');
    site.files[''] = pageOf('b');
    expect(await visit('', 'second')).toBe(pageOf('b'));
    expect(await isStuck('b', 'second')).toBe(true);
    expect(await visit('', 'third')).toBe(`saved: ${pageOf('a')}`);
    expect(await isStuck('a', 'third')).toBe(false);
    // Being stuck counts for one visit only. The third took the saved page and cleared the flag,
    // so the fourth tries the network again.
    expect(await visit('', 'fourth')).toBe(pageOf('b'));
  },
);

test('on a full device, the last page with all of its code stays', async () => {
  const [old, fresh] = [CODE, 'js/index-BBBBBBBB.js'];
  const { site, device, ask, visit, tell, stored } = setUp({
    '': pageOf('a'),
    [old]: 'a',
    [fresh]: 'b'.repeat(300),
  });
  const stands = (build: string, code: string) =>
    tell({ cmd: 'keep', build, page: SITE, files: [SITE + code] });
  await visit('');
  await stored();
  await stands('a', old);
  site.files[''] = pageOf('b');
  await visit('');
  await stored();
  // The new code alone has 300 bytes and cannot fit. Build B then lacks its code and is not
  // adopted, and the attempt must not cost the files of build A.
  device.roomBytes = 200;
  await stands('b', fresh);
  site.link = 'cut';
  expect(await visit('')).toBe(`saved: ${pageOf('a')}`);
  expect(await ask(old)).toBe('a');
});

test.each([
  ['snow', FIELD.replace('E0110', 'E0111')],
  ['code', CODE],
])(
  'on a full device, pictures make room for %s; snow and what routes need stay',
  async (_, fresh) => {
    const [heights, picture] = ['terrain/coarse/1.nq.gz', 'terrain/winter_flights/12/3/4.webp'];
    const text = 'x'.repeat(10_000);
    const { site, device, ask, stored } = setUp({
      [heights]: text,
      [FIELD]: text,
      [picture]: text + text,
      [fresh]: text,
    });
    // The first three files take 40,000 bytes of text, and the fourth would make it 50,000.
    // Letting the picture go leaves 30,000, so nothing else has to leave.
    device.roomBytes = 45_000;
    for (const path of [heights, FIELD, picture, fresh]) {
      await ask(path);
      await stored();
    }
    site.link = 'cut';
    for (const path of [heights, FIELD, fresh]) expect(await ask(path)).toBe(text);
    expect(await ask(picture)).toBe('no network');
  },
);

test.each([
  ['broken', '502', `saved: ${pageOf('a')}`],
  ['sign-in', 'no network', '<h1>Room number?</h1>'],
] as const)('behind a link that is %s, saved files answer and stay', async (link, other, page) => {
  const { site, ask, visit, tell, stored } = setUp({ '': pageOf('a'), 'terrain/index.json': '{}' });
  await visit('');
  await ask('terrain/index.json');
  await stored();
  await tell({ cmd: 'keep', build: 'a', page: SITE, files: [] });
  site.link = link;
  expect(await ask('terrain/index.json')).toBe('saved: {}');
  // A sign-in page is shown on a visit, since that is how somebody gets through to the network.
  // For files the same HTML counts as a failure.
  expect(await visit('')).toBe(page);
  for (const path of [FIELD, 'data/current.json']) expect(await ask(path)).toBe(other);
  await stored();
  site.link = 'cut';
  expect(await visit('')).toBe(`saved: ${pageOf('a')}`);
  expect(await ask('terrain/index.json')).toBe('saved: {}');
  // Neither the 502 nor the sign-in page may have been stored under the address of the field, or
  // it would come back here as snow.
  expect(await ask(FIELD)).toBe('no network');
});

test('a host that knows no places still opens them; other missing files are missing', async () => {
  const { site, ask, visit, stored } = setUp({ '': pageOf('a'), 'terrain/index.json': '{}' });
  await visit('');
  await ask('terrain/index.json');
  await stored();
  // For a visit a 404 only says that the host does not know the place, so the saved page answers.
  // For a file it is a true answer and goes ahead of the copy, as below.
  expect(await visit('serles')).toBe(`saved: ${pageOf('a')}`);
  site.files = {};
  expect(await ask('terrain/index.json')).toBe('404');
});

test('a forecast that comes late never replaces a newer one', async () => {
  const { site, ask, stored } = setUp({});
  const made = (hour: string) => `{"generated":"2026-12-24T${hour}:00:00Z"}`;
  // Each row has the hour that the site sends and the hour that the device holds afterwards. In
  // the second the reader still gets 06 from the network, but the copy stays at 08.
  for (const [hour, kept] of [
    ['08', '08'],
    ['06', '08'],
    ['10', '10'],
  ]) {
    site.link = 'up';
    site.files['data/current.json'] = made(hour);
    expect(await ask('data/current.json')).toBe(made(hour));
    await stored();
    site.link = 'cut';
    expect(await ask('data/current.json')).toBe(`saved: ${made(kept)}`);
  }
});

test('corrected fields are asked for anew, and saved ones answer without a network', async () => {
  const { site, ask, stored } = setUp({ [CORRECTED]: 'one' });
  await ask(CORRECTED);
  site.files[CORRECTED] = 'two';
  expect(await ask(CORRECTED)).toBe('two');
  await stored();
  site.link = 'cut';
  expect(await ask(CORRECTED)).toBe('saved: two');
});

test('a terrain release counts only with its whole coverage file', async () => {
  // The added space makes the coverage file differ from what the pointer vouches for. With no
  // earlier release to fall back on, the answer is a 503.
  const { site, ask, stored } = setUp(release('1', `${COVERAGE} `));
  expect(await ask(POINTER)).toBe('503');
  site.files = release('1');
  expect(await ask(POINTER)).toBe(site.files[POINTER]);
  await stored();
  const sound = site.files[POINTER];
  // Three ways to fail: a coverage file cut short, a pointer that names no release, and a site
  // without any files. The release adopted before answers in all of them.
  for (const files of [release('2', '{'), { [POINTER]: '{}' }, {}]) {
    site.files = files;
    expect(await ask(POINTER)).toBe(`saved: ${sound}`);
  }
  site.link = 'cut';
  // Nobody has asked for this file. It was stored while the pointer was checked, so a release that
  // counts has its coverage without a network.
  expect(await ask(`${releaseFolder('1')}/coverage.json`)).toBe(COVERAGE);
});

test('a browser that refuses its stores still has ground', async () => {
  const { caches, ask } = setUp(release('1'));
  caches.open = async () => {
    throw new DOMException('not here', 'SecurityError');
  };
  expect(await ask(POINTER)).toContain('v-1111');
});

test('what the browser has cleared away is kept again from the next page on', async () => {
  const { site, caches, ask, visit, stored, restart } = setUp({ '': pageOf('a'), [FIELD]: 'snow' });
  const open = async () => {
    await visit('');
    await ask(FIELD);
    await stored();
  };
  await open();
  // In browsers a cache opened earlier still takes files after its deletion, but they are not
  // found by name again. A visit therefore reopens the stores, and the restart below shows that
  // the copies are really there.
  for (const name of await caches.keys()) await caches.delete(name);
  await open();
  restart();
  site.link = 'cut';
  expect([await visit(''), await ask(FIELD)]).toEqual([`saved: ${pageOf('a')}`, 'snow']);
});

test('builds beside the live one leave its files alone', async () => {
  // Caches belong to the whole origin, so a build in `beta2/` sees those of the live site. As a
  // retired one it may remove entries below its own folder only, and it answers nothing.
  const { caches, clear, ask } = setUp({}, `${SITE}beta2/`);
  const cache = await caches.open('brelkan-app-v2');
  for (const path of ['beta2/index.html', 'index.html']) {
    await cache.put(SITE + path, new Response('page'));
  }
  await clear();
  expect((await cache.keys()).map(({ url }) => url)).toEqual([`${SITE}index.html`]);
  expect(await ask('beta2/index.html')).toBe('left alone');
});

test('stores of former versions go; those of the page itself stay', async () => {
  const { caches, clear } = setUp({});
  for (const name of ['brelkan-app-v1', 'brelkan-app-v2', 'velmora-net-v1'])
    await caches.open(name);
  await clear();
  expect(await caches.keys()).toEqual(['brelkan-app-v2', 'velmora-net-v1']);
});

test('a page is told what has been counted', async () => {
  const { ask, tell, stored } = setUp({
    'terrain/winter_flights/a.webp': 'winter',
    [FIELD]: 'snow',
  });
  for (const path of ['terrain/winter_flights/a.webp', FIELD, FIELD, 'cdn-cgi/trace']) {
    await ask(path);
    await stored();
  }
  // The second read of the field is the hit, which needs its copy stored in between. Four bytes
  // round to 0 MB. Counters that are not listed are not compared.
  expect(await tell({ cmd: 'swlog' })).toMatchObject({
    counts: { staticNet: 1, fieldNet: 1, fieldHit: 1, pass: 1, fieldEntries: 1, fieldMB: 0 },
  });
});

test('the browser itself reads the code of a page from the network, until that page stands', async () => {
  const { site, stored, ask, tell } = setUp({ '': pageOf('a'), [CODE]: 'code' });
  await ask('', { mode: 'navigate', opens: 'first' });
  expect(await ask(CODE, { page: 'first' })).toBe('left alone');
  await tell({ cmd: 'keep', build: 'a', page: SITE, files: [SITE + CODE] }, 'first');
  await stored();
  site.link = 'cut';
  expect(await ask(CODE, { page: 'first' })).toBe('code');
  // This page comes from the device, so its id is not put among the starting ones, and its code is
  // answered at once without a `keep` message.
  await ask('', { mode: 'navigate', opens: 'second' });
  expect(await ask(CODE, { page: 'second' })).toBe('code');
});
