import { expect, test, vi } from 'vitest';
import { afterQuiet, putOff } from './after-quiet.ts';
import { fakeRuntime } from './fake-runtime.ts';

test('it is done once after the last call, by one timer, unless it is given up', async () => {
  const runtime = fakeRuntime();
  const run = vi.fn();
  const ask = afterQuiet(runtime, 100, run);
  for (let frame = 0; frame < 20; frame++) {
    ask();
    expect(runtime.waiting()).toBe(1);
    await runtime.advance(16);
  }
  expect(run).not.toHaveBeenCalled();
  await runtime.advance(84);
  expect(run).toHaveBeenCalledTimes(1);
  expect(runtime.waiting()).toBe(0);

  const giveUp = ask();
  giveUp();
  await runtime.advance(200);
  expect(run).toHaveBeenCalledTimes(1);

  ask();
  await runtime.advance(100);
  expect(run).toHaveBeenCalledTimes(2);
});

test('all that waits shares a timer, and each is done in its own time, whatever becomes of the others', async () => {
  const runtime = fakeRuntime();
  const done: string[] = [];
  const later = (name: string) => putOff(runtime, () => done.push(`${name} ${runtime.ticksMs()}`));
  const [a, b, c, d] = ['a', 'b', 'c', 'd'].map(later);
  a(300);
  b(100);
  const giveUp = c(50);
  d(100);
  putOff(runtime, () => {
    throw new Error('broken');
  })(200);
  expect(runtime.waiting()).toBe(1);
  giveUp();
  await runtime.advance(60);
  b(100);
  await expect(runtime.advance(200)).rejects.toThrow('broken');
  await runtime.advance(200);
  expect(done).toEqual(['d 100', 'b 160', 'a 300']);
  expect(runtime.waiting()).toBe(0);
});
