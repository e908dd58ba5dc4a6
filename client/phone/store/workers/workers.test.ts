import { afterEach, expect, test, vi } from 'vitest';
import { fakeStore, keptFiles, MANIFEST } from '../fake-store.ts';
import { CHANNEL, settle } from '../fake-store-env.ts';
import { createWorkerFetch } from './worker-fetch.ts';
import { createWorkerAnswers, serveWorker, wrapWorker } from './worker-ports.ts';

const HOME = 'https://localhost';
/**
 * Does nothing until `start` replaces it, so the clean-up also works after tests that open no port
 * this way.
 */
let close = () => {};

afterEach(() => {
  close();
  globalThis.phoneShell = undefined;
});

/** A worker whose own requests meet the same site as the page's. */
async function start(site: Parameters<typeof fakeStore>[1] = {}) {
  const page = await fakeStore(keptFiles(), site);
  const { port1, port2 } = new MessageChannel();
  close = () => port1.close();
  serveWorker(port1, createWorkerAnswers(page.store, page.env));
  const fetch = createWorkerFetch(port2, page.env.fetch, `${HOME}/js/worker.js`);
  // Gives the text and the mark: '1' when the phone's copy answered, null when the answer came
  // over a network.
  const read = async (url: string) => {
    const answer = await fetch(url);
    return [await answer.text(), answer.headers.get('x-velmora-offline')];
  };
  return { ...page, fetch, read };
}

test('a worker reads what is saved, and the network for the rest, which is saved then', async () => {
  const { read, asked } = await start({ [`${CHANNEL}/terrain/b.bin`]: 'b' });
  expect(await read('/terrain/a.bin')).toEqual(['old', '1']);
  expect(await read('/terrain/b.bin')).toEqual(['b', null]);
  // The worker has its answer before the report with the body reaches the page. Without this wait
  // the next read could go to the network again.
  await settle();
  expect(await read('/terrain/b.bin')).toEqual(['b', '1']);
  // One request for three reads: the first and the last were answered by copies.
  expect(asked()).toEqual(['/terrain/b.bin']);
});

test("when its request fails, a worker gets the phone's answer, else an older copy, else the failure", async () => {
  const failure = new TypeError('Failed to fetch');
  const closed = {
    [`${CHANNEL}/terrain/b.bin`]: failure,
    [`${CHANNEL}/terrain/a.bin?v=2`]: failure,
  };
  // `a.bin` is kept, but not under `?v=2`. That copy is therefore no answer to the first question
  // and serves only as a rescue after the failure.
  const { read, phone } = await start(closed);
  await expect(read('/terrain/b.bin')).rejects.toThrow('Failed to fetch');
  expect(await read('/terrain/a.bin?v=2')).toEqual(['old', '1']);
  // From here the phone's own request succeeds, and `rescue` tries that before any older copy. Its
  // answer carries no mark, but is kept, so the later read shows '1'.
  phone.answer = async () => new Response('by phone');
  expect(await read('/terrain/b.bin')).toEqual(['by phone', null]);
  await settle();
  expect(await read('/terrain/b.bin')).toEqual(['by phone', '1']);

  // The host now counts as one that only the phone can ask, and the phone fails too.
  phone.answer = () => Promise.reject(failure);
  expect(await read('/terrain/a.bin?v=2')).toEqual(['old', '1']);
  await expect(read('/terrain/c.bin')).rejects.toThrow('Failed to fetch');
});

test('on a dead link a worker waits for nothing that the phone lacks, until the link is back', async () => {
  const site: Parameters<typeof start>[0] = {
    [CHANNEL + MANIFEST]: new TypeError('Failed to fetch'),
    [`${CHANNEL}/terrain/b.bin`]: 'b',
  };
  const { read, asked } = await start(site);
  // The manifest has a copy, so this read succeeds. The look for a newer one behind it fails, and
  // that is what proves the link dead.
  await read(MANIFEST);
  await settle();
  await expect(read('/terrain/b.bin')).rejects.toThrow('Failed to fetch');
  // `b.bin` is on the site and would have been found: the refusal came from the page, without a
  // request.
  expect(asked()).toEqual([MANIFEST]);
  // The fake site reads this object at each request, so the change brings the link back. The next
  // look at the manifest succeeds and lifts the refusal.
  site[CHANNEL + MANIFEST] = 'old';
  await read(MANIFEST);
  await settle();
  expect(await read('/terrain/b.bin')).toEqual(['b', null]);
});

test('a worker gets corrected snow at once, and as it was corrected last from then on', async () => {
  const cell = '/data-stations/dezorozer_30m/2027-01-19/2027011912/cells/E0110_N0469.nq.gz';
  const { read, site, events } = await start({ [CHANNEL + cell]: 'first' });
  await read(cell);
  await settle();
  site[CHANNEL + cell] = 'second';
  // The copy answers with the old text while the page fetches the new one behind it. Only the read
  // after `settle` sees 'second'.
  expect(await read(cell)).toEqual(['first', '1']);
  await settle();
  expect(events[0]).toEqual(['fresh', expect.objectContaining({ key: `~${cell}` })]);
  expect(await read(cell)).toEqual(['second', '1']);
});

test('a worker keeps to the test mode, and gives up when it is told to', async () => {
  const { store, fetch, asked } = await start();
  const life = new AbortController();
  const given = fetch('/terrain/a.bin', { signal: life.signal });
  // Aborted while the question is under way, so it is the check after the page's answer that
  // rejects.
  life.abort();
  await expect(given).rejects.toThrow('aborted');
  store.setForced(true);
  // The page's refusal crosses the port as a message text and is thrown anew in the worker.
  await expect(fetch('/data/x.json')).rejects.toThrow('offline test mode');
  expect(asked()).toEqual([]);
});

test('a worker sends what is no question straight on', async () => {
  const { fetch, web, store } = await start();
  // A copy of the counts, since the store changes its own object in place.
  const before = { ...store.copies.stats };
  await fetch(`${HOME}/api/tour`, { method: 'post', body: 'x' });
  expect(vi.mocked(web).mock.calls[0][0]).toBe(`${HOME}/api/tour`);
  expect(store.copies.stats).toEqual(before);
});

test('a worker hears what came before its code was there, but not how it was started', async () => {
  const self = Object.assign(new EventTarget(), { fetch, heard: [] as unknown[] });
  vi.stubGlobal('self', self);
  await import('./offline-worker.ts');
  const tell = (data: unknown) => self.dispatchEvent(new MessageEvent('message', { data }));
  const { port1 } = new MessageChannel();
  // A `data:` address makes this text a module that can be imported without a file.
  const code = 'self.addEventListener("message", ({ data }) => self.heard.push(data));';
  tell({ main: `data:text/javascript,${encodeURIComponent(code)}`, port: port1 });
  // Both are sent while the code is still being imported, so they are held and then replayed in
  // order. 'third' comes after the replay and reaches the listener directly.
  tell('first');
  tell('second');
  await vi.waitFor(() => expect(self.heard).toEqual(['first', 'second']));
  tell('third');
  // The exact list also shows that the start message was not passed on.
  expect(self.heard).toEqual(['first', 'second', 'third']);
  expect(self.fetch).not.toBe(fetch);
  port1.close();
  vi.unstubAllGlobals();
});

test("the page's workers start with the common code, and their port ends with them", () => {
  const made: { address: unknown; told: unknown[]; isOver: boolean }[] = [];
  class Own {
    readonly address: unknown;
    readonly told: unknown[] = [];
    isOver = false;
    constructor(address: unknown) {
      this.address = address;
      // The instance itself is noted, so what happens to it later, such as `isOver`, shows in
      // `made`.
      made.push(this);
    }
    postMessage(message: unknown) {
      this.told.push(message);
    }
    terminate() {
      this.isOver = true;
    }
  }
  vi.stubGlobal('document', { baseURI: `${HOME}/` });
  const Wrapped = wrapWorker(Own as unknown as typeof Worker, '/js/door.js', async () => null);
  new Wrapped(new URL(`${HOME}/js/own.js`), { type: 'module' }).terminate();
  // `toMatchObject` passes over the port in the start message, which is not compared here.
  expect(made).toMatchObject([
    { address: '/js/door.js', told: [{ main: `${HOME}/js/own.js` }], isOver: true },
  ]);
  vi.unstubAllGlobals();
});
