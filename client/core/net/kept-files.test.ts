/*
 * Walks one set of kept files through a hand-moved clock and a fake network event, and records
 * which addresses are really read. The steps build on each other, since each failure sets the time
 * of the next read.
 */
import { expect, test, vi } from 'vitest';
import { statusError } from './fetches.ts';
import { createKeptFiles } from './kept-files.ts';

test('reads a file once, and again after a failure: soon, or later where there was none', async () => {
  const page = new EventTarget();
  // Needed only while the files are created, as that is when they subscribe to the event.
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  let atMs = 0;
  const answers: Record<string, unknown> = {
    here: { a: 1 },
    missing: statusError(404, 'missing'),
    broken: statusError(500, 'broken'),
  };
  const asked: string[] = [];
  const files = createKeptFiles({
    nowMs: () => atMs,
    async read(url) {
      asked.push(url);
      if (answers[url] instanceof Error) throw answers[url];
      return answers[url];
    },
  });
  vi.unstubAllGlobals();
  const names = Object.keys(answers);
  const askedNow = async () => {
    asked.length = 0;
    // Each name twice: the second call must join the read under way.
    await Promise.all([...names, ...names].map(files.load));
    return [...asked];
  };

  expect(files.get('here')).toBeUndefined();
  expect(await askedNow()).toEqual(names);
  expect(names.map(files.get)).toEqual([{ a: 1 }, null, null]);
  expect(names.map(files.hasFailed)).toEqual([false, false, true]);
  expect(await askedNow()).toEqual([]);
  page.dispatchEvent(new Event('online'));
  // Coming online clears only the pause of 60 s, not the 600 s of a missing file.
  expect(await askedNow()).toEqual(['broken']);
  atMs = 120_000;
  expect(await askedNow()).toEqual(['broken']);
  atMs = 700_000;
  answers.missing = 'published';
  expect(await askedNow()).toEqual(['missing', 'broken']);
  expect(files.get('missing')).toBe('published');

  // What began before the network was back fails with it, and is no reason to wait.
  atMs = 800_000;
  asked.length = 0;
  const early = files.load('broken');
  page.dispatchEvent(new Event('online'));
  await early;
  await files.load('broken');
  await files.load('broken');
  // The first failure sets no pause, the second does, so the third call reads nothing.
  expect(asked).toEqual(['broken', 'broken']);
});
