/*
 * Fills small caches with values that record their own disposal, then checks which keys remain and
 * which loads still count. Eviction is seen through the order of the map, and ownership of a load
 * through its mark in `pending`.
 */
import { expect, test } from 'vitest';
import { LRU } from './lru.ts';

function value(name: string) {
  return {
    name,
    gone: false,
    dispose() {
      this.gone = true;
    },
  };
}
type Value = ReturnType<typeof value>;

function filled(max: number, ...names: string[]) {
  const cache = new LRU<Value>(max);
  for (const name of names) cache.set(name, value(name));
  return cache;
}

test('what was used longest ago goes, and is disposed', () => {
  const cache = filled(2, 'a', 'b');
  // Read from the map itself, since `cache.get` would make it the most recently used.
  const b = cache.map.get('b');
  cache.get('a');
  cache.set('c', value('c'));
  expect([[...cache.map.keys()], b?.gone]).toEqual([['a', 'c'], true]);
});

test('what is still drawn stays, over the limit if need be', () => {
  const cache = filled(2, 'a', 'b');
  const drawn = new Set(['a', 'b']);
  cache.inUse = ({ name }) => drawn.has(name);
  cache.set('c', value('c'));
  // Both drawn values are passed over and moved behind "c", where the search stops: the order is
  // now c, a, b.
  expect([...cache.map.keys()].sort()).toEqual(['a', 'b', 'c']);
  drawn.delete('a');
  cache.set('d', value('d'));
  // "c" and "a" go, which brings four down to two, so "b" is not even asked about.
  expect([...cache.map.keys()].sort()).toEqual(['b', 'd']);
});

test('two callers share a load, and a failure is forgotten', async () => {
  const cache = new LRU<Value>();
  let loads = 0;
  const load = async () => value(`${++loads}`);
  const [one, two] = await Promise.all([cache.load('k', load), cache.load('k', load)]);
  expect([one === two, loads]).toEqual([true, 1]);
  const boom = new Error('boom');
  await expect(cache.load('x', () => Promise.reject(boom))).rejects.toBe(boom);
  expect((await cache.load('x', load)).name).toBe('2');
});

test('a load that nobody owns any more is disposed when it lands', async () => {
  const cache = new LRU<Value>();
  const first = value('first');
  const late = cache.load('k', async () => first);
  // Drops the mark while the load runs. The second load sets its own under the same key, and the
  // late one must leave that alone.
  cache.clear();
  const kept = cache.load('k', async () => value('second'));
  await expect(late).rejects.toMatchObject({ stale: true, message: 'stale k' });
  expect([first.gone, (await kept).name, cache.has('k')]).toEqual([true, 'second', true]);
  const refused = cache.load(
    'r',
    async () => value('r'),
    () => false,
  );
  await expect(refused).rejects.toMatchObject({ stale: true });
  expect([cache.has('r'), cache.pending.size]).toEqual([false, 0]);
});
