/*
 * Drives the wait for a sharp map on fake time, switching its obstacles on and off one by one. The
 * wait looks every 250 ms and needs 1000 ms of quiet in a row, so each step advances either well
 * past that or just short of it. All steps of a test share one running wait.
 */
import { expect, test } from 'vitest';
import { Net } from '../../core/net/net.ts';
import { fakeForecast } from '../days/fake-forecast.ts';
import { createWhenSharp } from './when-sharp.ts';

function setUp() {
  const { ctx, S, env, runtime, sched } = fakeForecast(['E0111_N0469']);
  const net = new Net(runtime.ticksMs);
  const map = { lodTimer: null as (() => void) | null, isMoving: false };
  // The values of map are copied into ctx.map, so a later change of map.isMoving counts only
  // through isIdleBlocked, which reads the outer object.
  Object.assign(ctx.map, map, { isIdleBlocked: () => S.lodBusy > 0 || map.isMoving });
  Object.assign(env.splash, { active: false });
  let isSharp = false;
  const ask = () => {
    isSharp = false;
    void createWhenSharp(ctx, net, sched)().then(() => {
      isSharp = true;
    });
  };
  const sharpAfter = async (ms: number) => {
    await runtime.advance(ms);
    return isSharp;
  };
  return { ctx, S, env, net, map, sched, ask, sharpAfter };
}

test('the map is sharp once its plan, its ground and what a person reads have come, and no more follows', async () => {
  const { S, net, sched, ask, sharpAfter } = setUp();
  ask();
  S.lodBusy = 1;
  expect(await sharpAfter(5000)).toBe(false);
  S.lodBusy = 0;
  // Two quiet looks make 500 of the 1000 ms, and the request below sets the count back to zero.
  expect(await sharpAfter(500)).toBe(false);
  // The plan has led to a picture.
  let pictureCame = () => {};
  const picture = new Promise<void>((come) => {
    pictureCame = come;
  });
  void sched.request({ key: 'picture', lane: 'heights', start: () => picture });
  expect(await sharpAfter(5000)).toBe(false);
  net.begin('list', 0, 'stations');
  pictureCame();
  expect(await sharpAfter(5000)).toBe(false);
  net.end('list');
  // What is itself read ahead holds up nothing.
  net.begin('ahead', 0, 'next day', { silent: true });
  expect(await sharpAfter(1000)).toBe(true);
});

test('a map that is never still is waited for a minute, from its first picture on', async () => {
  const { env, map, ask, sharpAfter } = setUp();
  map.isMoving = true;
  Object.assign(env.splash, { active: true });
  ask();
  // Time behind the splash does not count towards the minute, or these 200 s would have ended the
  // wait.
  expect(await sharpAfter(200_000)).toBe(false);
  Object.assign(env.splash, { active: false });
  expect(await sharpAfter(59_000)).toBe(false);
  expect(await sharpAfter(1000)).toBe(true);
});
