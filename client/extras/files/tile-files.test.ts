/*
 * Checks how failed tiles share one pause. The reader's `schedule` is `look` itself, so each word
 * from `TileFiles` asks at once for all wanted keys.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { TileFiles } from './tile-files.ts';

test('what has long failed is asked for again although others failed after it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const clock = fakeRuntime();
  const failing = new Set(['./a']);
  const files = new TileFiles({
    kind: 'pistes',
    label: 'pistes',
    extra: 'pistes',
    addresses: { indexUrl: () => 'index', tileUrl: (_, key) => key },
    root: '.',
    clock,
    async read(url) {
      if (failing.has(url)) throw new TypeError('no answer');
      return url;
    },
    decode: String,
  });
  const index = { meta: {}, boxes: new Map() };
  const wanted = ['a'];
  const look = () => {
    for (const key of wanted) void files.loadTile('alps', key, index);
  };
  files.readers.add({ keeps: () => true, schedule: look });
  look();
  // Tries at 0, 30, 90 and 210 s have failed by now, and the next is due at 450 s.
  await clock.advance(215_000); // the pause that has just begun is a long one

  wanted.push('b');
  look();
  await clock.advance(0);
  wanted.push('c');
  failing.add('./c');
  // The arrival of `b` set the wait back to 30 s, so this failure replaces the long pause by a
  // short one, whose end must free `a` as well.
  look();
  await clock.advance(0);
  failing.clear();
  await clock.advance(1_000_000);
  expect([...files.tiles.keys()].sort()).toEqual(['a', 'b', 'c']);
});
