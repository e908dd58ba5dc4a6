/*
 * Runs `SafeFiles` over an in-memory folder and compares the content left behind. Interrupted
 * changes are checked by giving that content to `recover`, as a new start would. Other cases
 * replace `read` or `write` with failing ones, or overlap calls on one path to check their order.
 */
import { expect, test } from 'vitest';
import { createFakeFiles } from './fake-files.ts';
import { SafeFiles } from './safe-files.ts';

const PATH = 'tours/a.json';

test.each([1, 2, 3])(
  'killed at change %d: the old text or the new one is there at the next start',
  async (n) => {
    const files = createFakeFiles(new Map([[PATH, '{"name":"old"}']]));
    files.killAfter(n);
    void new SafeFiles(files).replace(PATH, '{"name":"new"}');
    // The change isn't awaited, as a killed one may never settle; a timer lets its pending promise
    // steps run first.
    await new Promise((done) => setTimeout(done));

    const next = createFakeFiles(files.content);
    await new SafeFiles(next).recover('tours');
    expect([...next.content.keys()]).toEqual([PATH]);
    // Change 1 writes the draft, change 2 renames it. Killed at 2, the draft is whole and
    // `recover` finishes the rename.
    expect(next.content.get(PATH)).toBe(n === 1 ? '{"name":"old"}' : '{"name":"new"}');
  },
);

test('what cannot be read at a start waits for the next one', async () => {
  const files = createFakeFiles(new Map([[`${PATH}.new`, '{"name":"new"}']]));
  const { read } = files;
  files.read = async () => Promise.reject(new Error('busy'));
  await new SafeFiles(files).recover('tours');
  files.read = read;
  await new SafeFiles(files).recover('tours');
  expect([...files.content]).toEqual([[PATH, '{"name":"new"}']]);
});

test('a removal waits for the write before it, and what was removed stays away', async () => {
  const files = createFakeFiles();
  const safe = new SafeFiles(files);
  const writing = safe.replace(PATH, '1');
  await safe.remove(PATH);
  await writing;
  expect(files.content.size).toBe(0);

  files.content.set(`${PATH}.new`, '2').set(PATH, '1');
  // Were the draft left, `recover` would rename it to the path and bring the file back with '2'.
  await safe.remove(PATH);
  await safe.recover('tours');
  expect(files.content.size).toBe(0);
});

test('a file that somebody needs is not removed, and one that is held goes when it is let go', async () => {
  const files = createFakeFiles(new Map([[PATH, '1']]));
  const safe = new SafeFiles(files);
  const release = safe.hold(PATH);
  let isNeeded = true;
  await safe.remove(PATH, () => isNeeded);
  isNeeded = false;
  // Still held, so the removal is only noted, and `isNeeded` is asked again after the release.
  await safe.remove(PATH, () => isNeeded);
  expect(files.content.size).toBe(1);
  release();
  // `release` doesn't return the removal it starts; awaiting a later one gives it time to end.
  await safe.remove('another');
  expect(files.content.size).toBe(0);
});

test('a full phone keeps the old file, and nothing of the new one', async () => {
  const files = createFakeFiles(new Map([[PATH, 'old']]));
  const { write } = files;
  files.write = async (path, data) => {
    await write(path, data.slice(1));
    throw new Error('no space left on device');
  };
  const safe = new SafeFiles(files);
  await expect(safe.replace(PATH, 'new')).rejects.toThrow('no space left');
  // Not needed yet, this file is written without a draft, so the cleanup must remove the path
  // itself.
  await expect(safe.replace('b/00/new', 'new', () => false)).rejects.toThrow('no space left');
  expect([...files.content]).toEqual([[PATH, 'old']]);
});
