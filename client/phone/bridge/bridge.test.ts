/*
 * Runs the phone bridge against a fake shell and an in-memory disk: finding plugins, hearing
 * events, and moving files as text, as Base64 or by a web fetch. `start` puts the shell into
 * `globalThis.phoneShell`, where the bridge reads it at the time of a call and not at import. The
 * shell has to be there before a plugin is first asked for, and the hook takes it away after each
 * test, so that the browser test finds none.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createFakeShell, type FakeShellOptions } from '../fake/fake-shell.ts';
import { createFakeFiles } from '../index/fake-files.ts';
import { createPhoneFiles } from './offline-files.ts';
import { nativeOn, platform } from './phone-shell.ts';
import { createPlugins } from './plugins.ts';

afterEach(() => {
  globalThis.phoneShell = undefined;
});

function start(options: Partial<FakeShellOptions> = {}) {
  const disk = createFakeFiles();
  const shell = createFakeShell({ disk, ...options });
  globalThis.phoneShell = shell;
  const plugin = createPlugins();
  return { disk, shell, plugin, files: createPhoneFiles(plugin, shell.webFetch) };
}

// With no shell the lookup answers null. The file functions are async, so the missing plugin shows
// as a rejected promise and not as a throw at the call.
test('a browser has neither plugins nor files', async () => {
  const plugin = createPlugins();
  expect([nativeOn(), platform(), plugin('VelmoraNative')]).toEqual([false, 'web', null]);
  const files = createPhoneFiles(plugin, fetch);
  expect(files.available).toBe(false);
  await expect(files.write('a', 'b')).rejects.toThrow('files need the native app');
  await expect(files.freeSpace()).rejects.toThrow('free space needs the native app');
});

test('a plugin has the methods that the app lists; the own one is asked for any', async () => {
  const { plugin, shell } = start({ without: ['Share'] });
  expect(plugin('Share')).toBeNull();
  // Undefined, and not a function that fails later, lets callers test for a method with `?.`.
  expect((plugin('Network') as Record<string, unknown>).guess).toBeUndefined();
  // Handed on through a promise, it must not be taken for one.
  const own = await Promise.resolve(plugin('VelmoraNative'));
  // Resolving a promise with the plugin reads its `then`. Had that been handed out as a method,
  // the shell would have recorded a call by now.
  expect(shell.calls).toEqual([]);
  expect(await own?.networkStatus?.()).toEqual(shell.phone.network);
});

test('events come until the subscription is removed', async () => {
  const { plugin, shell } = start();
  const heard = vi.fn();
  const subscription = await plugin('VelmoraNative')?.on?.('thermal', heard);
  shell.emit('VelmoraNative', 'thermal', { state: 'serious' });
  await subscription?.remove();
  shell.emit('VelmoraNative', 'thermal', { state: 'critical' });
  expect(heard.mock.calls).toEqual([[{ state: 'serious' }]]);
});

test('files hold text and bytes, and no path leads out of their folder', async () => {
  const { disk, files } = start();
  // Long enough for five writes: four pieces of 131,072 bytes make 524,288, and the fifth holds
  // 75,712. The array keeps the low eight bits of i * 7, so bytes above 127 occur too.
  const bytes = Uint8Array.from({ length: 600_000 }, (_, i) => i * 7);
  await files.write('/b/00/x', bytes);
  await files.write('log', 'één\n');
  await files.write('log', 'zwei\n', { append: true });
  // Empty parts of a path are dropped, so this is the file written as `/b/00/x`.
  await files.rename('b/00/x', 'b/00/y');
  expect(await files.read('log', { text: true })).toBe('één\nzwei\n');
  expect(Buffer.compare(await files.read('b/00/y'), bytes)).toBe(0);
  expect(Buffer.compare(await files.readFast('/b/00/y'), bytes)).toBe(0);
  await expect(files.readFast('b/00/x')).rejects.toThrow('HTTP 404');
  // The renamed file comes last, as its new name was added after `log`.
  expect([...disk.content.keys()]).toEqual(['offline/log', 'offline/b/00/y']);

  expect(await files.list('tours')).toEqual([]);
  expect(await files.list()).toEqual([{ name: 'log' }, { name: 'b' }]);
  await expect(files.remove('/b/../../x')).rejects.toThrow('bad path /b/../../x');
  // An empty path stands for the offline folder itself, so everything in it goes.
  await files.remove('');
  expect(disk.content.size).toBe(0);
});

test('a phone that once fails to tell where its files are is asked again', async () => {
  const { disk, shell } = start();
  disk.content.set('offline/a', 'b');
  const { call } = shell;
  let fails = true;
  // Fails once, on the question for the folder's address. That answer is kept for later reads, so
  // a failure kept in the same way would break the second read too.
  const flaky: typeof call = async (...asked) => {
    if (!fails) return call?.(...asked);
    fails = false;
    throw new Error('busy');
  };
  globalThis.phoneShell = { ...shell, call: flaky };
  const files = createPhoneFiles(createPlugins(), shell.webFetch);
  await expect(files.readFast('a')).rejects.toThrow('busy');
  expect(await files.readFast('a')).toEqual(new TextEncoder().encode('b'));
});
