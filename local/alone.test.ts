import { mkdtempSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { alone } from '../scripts/alone.mjs';

let folder = '';
beforeEach(() => void (folder = mkdtempSync(join(tmpdir(), 'alone-'))));
afterEach(() => rmSync(folder, { recursive: true }));

test('work of one process waits for its own too, as in the threads that run tests', async () => {
  const steps: string[] = [];
  const work = async () => {
    steps.push('begins');
    await pause(300);
    steps.push('ends');
  };
  await Promise.all([1, 2].map(() => alone(join(folder, 'lock'), work)));
  expect(steps).toEqual(['begins', 'ends', 'begins', 'ends']);
});

test('an ended process holds nobody up, also one whose number this one has got', async () => {
  const lock = join(folder, 'lock');
  writeFileSync(lock, String(process.pid));
  utimesSync(lock, 1, 1);
  expect(await alone(lock, async () => 'done')).toBe('done');
});

test('long work keeps its lock, and one that nobody renews is free', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const lock = join(folder, 'lock');
  const makeOld = () => utimesSync(lock, 1, 1);
  writeFileSync(lock, String(process.ppid));
  makeOld();
  await alone(lock, async () => {
    makeOld();
    vi.advanceTimersByTime(60_000);
    await expect.poll(() => statSync(lock).mtimeMs).toBeGreaterThan(1000);
  });
  vi.useRealTimers();
});
