/*
 * Plays code updates through between a fake site, a fake phone and a fake clock, with the real
 * plugin proxy in the middle. Builds are records of path and text; a test publishes one, makes an
 * app with `phone`, runs a check, and compares what was asked of the site, what the phone was told
 * and what lies on its disk. Handing the same files, and where stored values matter the same
 * runtime, to another `phone` stands for starting the app again. The app can also be killed in a
 * chosen call, to see what the next start would find.
 */
import { expect, test } from 'vitest';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { sha256Hex } from '../../core/sha256.ts';
import type { PhoneShell } from '../bridge/phone-shell.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import { headerProxy } from '../bridge/plugins.ts';
import { createFakeShell } from '../fake/fake-shell.ts';
import { createFakeFiles, type FakeFiles } from '../index/fake-files.ts';
import { createCodeUpdater, type StartFacts } from './code-updater.ts';

type Texts = Readonly<Record<string, string>>;

const CHANNEL = 'https://site.test';
/**
 * Against NEW, `js/same.js` is equal and can be copied from the running build, `index.html` has
 * the same path but another text, and the script has another name.
 */
const OLD: Texts = { 'index.html': 'old page', 'js/same.js': 'same', 'js/app-1.js': 'old code' };
const NEW: Texts = { 'index.html': 'new page', 'js/same.js': 'same', 'js/app-2.js': 'new code' };

const STAGED = 'next /snapshots/new';
/**
 * Taking over at once needs two calls in this order: the build is staged as armed, then the web
 * view is told to serve it.
 */
const SWITCHED = ['now /snapshots/new', 'serve /snapshots/new'];

/**
 * Gives each path its SHA-256 and its length in bytes, which is what a download is checked
 * against: `new code` is listed with 8.
 */
async function listOf(id: string, texts: Texts): Promise<string> {
  const files: Record<string, readonly [string, number]> = {};
  for (const [path, text] of Object.entries(texts)) {
    const bytes = new TextEncoder().encode(text);
    files[path] = [await sha256Hex(bytes), bytes.length];
  }
  return JSON.stringify({ id, files });
}

const published = async (id: string, texts: Texts): Promise<Record<string, string>> => ({
  ...texts,
  'build.json': JSON.stringify({ id, built: 'today' }),
  'app-files.json': await listOf(id, texts),
});

/**
 * The same build as it lies on the phone's disk: with its file list, but without `build.json`.
 */
const folderOf = async (id: string, texts: Texts) =>
  Object.entries({ ...texts, 'app-files.json': await listOf(id, texts) }).map(
    ([path, text]) => [`snapshots/${id}/${path}`, text] as const,
  );

/** The running build is "old". The app is killed in its last call to the phone, which is left half done. */
async function phone({
  site,
  own,
  files = createFakeFiles(),
  lastCall = Infinity,
  start,
  runtime = fakeRuntime(),
}: {
  site: Texts;
  own?: Texts;
  files?: FakeFiles;
  /**
   * The number of the call to the phone in which the app dies. Infinity stays Infinity when
   * counted down, so that app lives on.
   */
  lastCall?: number;
  start?: StartFacts;
  runtime?: FakeRuntime;
}) {
  const here = own ?? (await published('old', OLD));
  const shell = createFakeShell({ disk: files });
  let callsLeft = lastCall;
  let die = () => {};
  const killed = new Promise<void>((dead) => {
    die = dead;
  });
  const call: PhoneShell['call'] = async (plugin, method, options) => {
    // With `lastCall` 3, two calls go through, the third brings this to 0 and kills the app, and
    // later ones find it below 0.
    callsLeft--;
    if (!callsLeft) {
      files.killAfter(1);
      setTimeout(die); // once the half is done
    }
    // In the last call, file work still reaches the disk, to be cut off there, while a call to
    // another plugin is lost whole. A lost call stays pending instead of failing, since a dead app
    // can't run its error handling either.
    const isLost = callsLeft < 0 || (!callsLeft && plugin !== 'FileSystem');
    return isLost ? new Promise(() => {}) : shell.call?.(plugin, method, options);
  };
  const asked: string[] = [];
  const notes: string[] = [];
  const it = { reload: undefined as (() => Promise<unknown>) | undefined, stamp: '' };
  const answer = (texts: Texts, path: string) =>
    path in texts ? new Response(texts[path]) : new Response(null, { status: 404 });

  const updater = createCodeUpdater(
    {
      runtime,
      plugin: ((name) => headerProxy({ ...shell, call }, name)) as FindPlugin,
      runningId: 'old',
      channel: CHANNEL,
      async fetchNew(url) {
        const path = new URL(url).pathname.slice(1);
        asked.push(path);
        return answer(site, path);
      },
      // Reads from the running build are left out of `asked`, which so shows just what the site
      // had to deliver.
      fetchOwn: async (path) => answer(here, path),
      mustWait: () => false,
      note: (text) => void notes.push(text),
      stamp(text) {
        it.stamp = text;
      },
      offerReload(reload) {
        it.reload = reload;
      },
    },
    start,
  );
  return {
    it,
    runtime,
    files,
    asked,
    notes,
    checkIn: updater.checkIn,
    isKilled: () => callsLeft <= 0,
    /** What the phone app was told to serve, and when. */
    get did() {
      // Lost calls didn't reach the shell, so they are missing here, as they would be on the
      // phone.
      return shell.calls.flatMap(([name, options]) => {
        const { path, armed } = options as { path: string; armed?: boolean };
        if (name === 'WebView.serveFrom') return [`serve ${path}`];
        if (name !== 'VelmoraNative.stageSnapshot') return [];
        return [`${armed ? 'now' : 'next'} ${path}`];
      });
    },
    // After a kill the check hangs on a lost call, and `killed` lets the test go on.
    check: () => Promise.race([updater.check(), killed]),
  };
}

/**
 * Reads a folder back as a record like NEW. Paths on the disk lack the first slash, so
 * `snapshots/new/js/same.js` in `/snapshots/new` becomes `js/same.js`. The slash after the folder
 * keeps `/snapshots/newer` out, and a missing folder gives an empty record.
 */
const built = (files: FakeFiles, folder: string): Texts =>
  Object.fromEntries(
    [...files.content]
      .filter(([path]) => `/${path}`.startsWith(`${folder}/`))
      .map(([path, data]) => [
        `/${path}`.slice(folder.length + 1),
        typeof data === 'string' ? data : new TextDecoder().decode(data),
      ]),
  );

test('a newer build takes over at once in a page that nobody has touched', async () => {
  const files = createFakeFiles(new Map(await folderOf('older', OLD)));
  const app = await phone({ site: await published('new', NEW), files });
  await app.check();
  expect(app.notes[0]).toBe('downloading snapshot new: 2 fetch, 1 copy (0 KB)');
  expect(app.asked).toEqual(['build.json', 'app-files.json', 'index.html', 'js/app-2.js']);
  expect(built(files, '/snapshots/new')).toEqual({
    ...NEW,
    'app-files.json': await listOf('new', NEW),
  });
  expect(app.did).toEqual(SWITCHED);
  // The build left over from before is cleared away once the new one has taken over.
  expect(built(files, '/snapshots/older')).toEqual({});
});

test('it waits for the person, or for the next start, when the map is in use', async () => {
  const start = { userTouched: () => true };
  const app = await phone({ site: await published('new', NEW), start });
  await app.check();
  expect(app.did).toEqual([STAGED]);
  expect(app.it.stamp).toBe('app old · new ready (tap reload)');
  // Stands for the tap on reload: the build that waited for the next start is staged again, now
  // armed, and served.
  await app.it.reload?.();
  expect(app.did).toEqual([STAGED, ...SWITCHED]);

  // The page has been loaded again, and the site is out of order.
  const site = { 'build.json': '{"id":"new"}' };
  // This site has no file list and no files, so the build can come only from what the first run
  // left on the disk. It is staged again without a change to the files.
  const again = await phone({ site, files: app.files });
  const { changes } = app.files;
  await again.check();
  expect([again.did, app.files.changes]).toEqual([[STAGED], changes]);
});

test('a build that is withdrawn before it has started never starts', async () => {
  const start = { userTouched: () => true };
  const staged = await phone({ site: await published('new', NEW), start });
  const { files, runtime } = staged;
  await staged.check();
  expect(staged.did).toEqual([STAGED]);

  const site = await published('old', OLD);
  const next = await phone({ site, files, runtime });
  await next.check();
  // The running build is itself put on the disk and staged in place of the one that waits. No
  // reload is offered, as its code is already running.
  expect([next.did, next.it.reload]).toEqual([['next /snapshots/old'], undefined]);
  expect(built(files, '/snapshots/old')).toMatchObject(OLD);
  // With the withdrawal settled, a further start asks for `build.json` and leaves the phone alone.
  const last = await phone({ site, files, runtime });
  await last.check();
  expect([last.did, last.asked]).toEqual([[], ['build.json']]);
});

test.each<[fault: string, change: (site: Record<string, string>) => void, note: string]>([
  [
    'a file of another size',
    (site) => Object.assign(site, { 'js/app-2.js': 'new code!' }),
    'snapshot new aborted: js/app-2.js: size 9 != 8',
  ],
  [
    'another file of the same size',
    (site) => Object.assign(site, { 'js/app-2.js': 'bad code' }),
    'snapshot new aborted: js/app-2.js: sha256 ',
  ],
  [
    'a missing file',
    (site) => delete site['js/app-2.js'],
    'snapshot new aborted: remote js/app-2.js HTTP 404',
  ],
  [
    'a path that leads out of the folder',
    (site) => {
      // The fault is in the list and not in a file, so the note tells of a failed check instead of
      // an aborted snapshot.
      site['app-files.json'] = site['app-files.json']!.replace('js/app-2.js', '../app-2.js');
    },
    'update check failed: unsafe snapshot path: ../app-2.js',
  ],
])('%s is never installed', async (_, change, note) => {
  const site = await published('new', NEW);
  // Kept to repair the site further down. The fault goes into `site` itself, the object that the
  // fake site answers from.
  const whole = { ...site };
  change(site);
  const app = await phone({ site });
  await app.check();
  expect(app.notes.at(-1)).toContain(note);
  expect([app.did, [...app.files.content.keys()]]).toEqual([[], []]);

  Object.assign(site, whole);
  // The same updater tries again, so a failed attempt must not bar the build for good.
  await app.check();
  expect(app.did).toEqual(SWITCHED);
});

test('a file that the running build holds in another state is fetched', async () => {
  // The old build's list still gives the hash of `same`, so trusting that list would copy the torn
  // file.
  const own = { ...(await published('old', OLD)), 'js/same.js': 'torn' };
  const app = await phone({ site: await published('new', NEW), own });
  await app.check();
  // The first two requests are `build.json` and the list. Sorting leaves the order of the
  // downloads open.
  expect(app.asked.slice(2).sort()).toEqual(['index.html', 'js/app-2.js', 'js/same.js']);
  expect(app.did).toHaveLength(2);
});

test('a build that is still being uploaded is fetched once a minute', async () => {
  // The list still names the script, but the site answers 404 for it, as in the middle of an
  // upload.
  const { 'js/app-2.js': _, ...site } = await published('new', NEW);
  const app = await phone({ site });
  await app.check();
  const { length } = app.asked;
  // Asking for a check in 500 ms, even twice, must not shorten the wait: nothing goes out by
  // 59,000 ms, and the next request comes by 60,000.
  app.checkIn(500);
  app.checkIn(500);
  await app.runtime.advance(59_000);
  expect(app.asked).toHaveLength(length);
  await app.runtime.advance(1000);
  expect(app.asked[length]).toBe('build.json');
});

test.each([
  ['a newer build comes out', 'new', NEW],
  ['the one that waits is withdrawn', 'old', OLD],
])('an app killed at any moment while %s starts from a whole build', async (_, id, texts) => {
  const site = await published(id, texts);
  const earlier = { 'index.html': 'earlier page', 'js/app-0.js': 'earlier code' };
  let isKilled = true;
  // Each round lets the app live one call longer, until an update ends with calls to spare. So
  // every call of the update has its turn as the last.
  for (let lastCall = 1; isKilled; lastCall++) {
    const files = createFakeFiles(new Map(await folderOf('earlier', earlier)));
    const runtime = fakeRuntime();
    runtime.local.write('velmora.snapshot.next', 'earlier');
    const app = await phone({ site, files, runtime, lastCall });
    await app.check();
    isKilled = app.isKilled();
    // If a staging call got through, the phone would start the site's build, otherwise still
    // `earlier`. Whichever it is has to be complete on the disk.
    const [first, whole] = app.did.length ? [id, texts] : ['earlier', earlier];
    expect(built(files, `/snapshots/${first}`), `after ${lastCall} calls`).toMatchObject(whole);

    // A new disk with the same content, free of the kill set on the old one. The stored values
    // live on in `runtime`.
    const next = await phone({ site, files: createFakeFiles(files.content), runtime });
    await next.check();
    // Either the killed run or the one after it has told the phone of the build, so no kill leaves
    // the update stuck.
    expect([...app.did, ...next.did].join(), `after ${lastCall} calls`).toContain(id);
    expect(built(next.files, `/snapshots/${id}`)).toMatchObject(texts);
  }
});

test('a site with the running build, or without a list of files, is asked once', async () => {
  const same = await phone({ site: await published('old', OLD) });
  await same.check();
  // The second check sends no request, as the first has settled that this build is the one
  // running.
  await same.check();
  expect([same.asked, same.it.stamp]).toEqual([['build.json'], 'app old · uploaded today']);

  const bare = await phone({ site: { 'build.json': '{"id":"new"}' } });
  await bare.check();
  await bare.check();
  expect(bare.asked).toEqual(['build.json', 'app-files.json']);
});
