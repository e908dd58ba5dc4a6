/*
 * Checks what createSkiAreaDoor tells the user when the code for the ski areas cannot be loaded.
 * The helper builds a door on a small context with a fake clock and collects the toasts; the parts
 * it is given reject, so no controller comes into being. Time moves through runtime.advance, which
 * has to run before the toasts are looked at.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import type { ShellContext } from '../shell-context.ts';
import { createSkiAreaDoor } from './ski-areas.ts';

const PLACE = { name: 'Hochtal', kind: 'ski', lon: 11, lat: 47 };

function open(getParts: () => Promise<never>, address = '') {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const runtime = fakeRuntime();
  const told: string[] = [];
  const ctx = {
    q: new URLSearchParams(address),
    S: { region: { id: 'alps' } },
    env: { toast: (text: string) => told.push(text), reportingMap: () => false },
    neighbours: fakeNeighbours(),
    overlays: { quiet: 0 },
    runtime,
  };
  return { runtime, told, areas: createSkiAreaDoor(ctx as unknown as ShellContext, getParts) };
}

test('a linked area that cannot load says so', async () => {
  const { runtime, told } = open(() => Promise.reject(new Error('no network')), 'area=hochtal');
  await runtime.advance(0);
  expect(told).toEqual(['The ski areas could not be loaded']);
});

test('a tap on an area that cannot load says so, and its code is asked for again only after a while', async () => {
  const getParts = vi.fn(() => Promise.reject(new Error('no network')));
  const { runtime, told, areas } = open(getParts);
  const tap = async (isNewest: boolean, sid?: string) => {
    const isTaken = areas.skiAreaLabelTap({ ...PLACE, sid }, () => isNewest);
    await runtime.advance(1000);
    return isTaken;
  };
  // PLACE has no sid, so this tap is refused at once and starts no load.
  expect([await tap(true), told]).toEqual([false, []]);
  // Somebody has tapped on something else by the time of the answer.
  expect([await tap(false, 'a1'), told]).toEqual([true, []]);
  expect([await tap(true, 'a1'), told]).toEqual([true, ['The ski areas could not be loaded']]);
  expect(getParts).toHaveBeenCalledTimes(1);
  // Counted from the first tap with a sid, the load fails at 0 s and rests until 30 s. The tap at
  // 1 s is told of the failure without a new request, and the one at 32 s asks again.
  await runtime.advance(30_000);
  await tap(true, 'a1');
  expect(getParts).toHaveBeenCalledTimes(2);
});
