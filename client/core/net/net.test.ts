/*
 * Drives the download counters by hand through begin, progress and end, with a clock that moves
 * only when told to. Each test starts from fresh counters, so sums and speeds come out exact.
 */
import { expect, test, vi } from 'vitest';
import { Net } from './net.ts';

function setUp() {
  let ms = 0;
  const net = new Net(() => ms);
  return { net, wait: (waitMs: number) => (ms += waitMs) };
}

test('a file counts by its declared size, however many bytes cross the line', () => {
  const { net } = setUp();
  net.begin('a', 100_000, 'snow');
  expect([net.loadedEq(), net.expectedEq()]).toEqual([0, 100_000]);
  // A quarter of the transfer counts as a quarter of the declared 100,000.
  net.progress('a', 50_000, 200_000);
  expect([net.loadedEq(), net.expectedEq()]).toEqual([25_000, 100_000]);
  net.begin('b', 0, 'index', { silent: true });
  net.progress('b', 300, 0);
  net.end('a');
  net.end('b');
  // A second end must not count the 300 bytes again.
  net.end('b');
  expect([net.done, net.doneUser, net.userFiles]).toEqual([100_300, 100_000, 0]);
});

test('a pause does not slow the link down', () => {
  const { net, wait } = setUp();
  const load = () => {
    net.begin('a', 0, '');
    wait(500);
    net.progress('a', 50_000, 0);
    net.end('a');
  };
  expect(net.bps()).toBeUndefined();
  load();
  // 50,000 bytes are 400,000 bits, in half a second. With the pause counted, the later figure
  // would be far lower.
  expect(net.bps()).toBe(800_000);
  wait(10_000);
  load();
  expect(net.bps()).toBe(800_000);
});

test('a listener that fails breaks no read', () => {
  const { net } = setUp();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let told = 0;
  net.on(() => {
    throw new Error('boom');
  });
  net.on(() => told++);
  net.begin('a', 1, '');
  expect(told).toBe(1);
});
