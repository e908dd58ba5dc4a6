/*
 * Lets two choices overlap and answers them in the wrong order, to hold `createChosenPass` to the
 * newest one. Each read hangs on a promise whose resolver waits in `answers`, so the test decides
 * when a file arrives.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createChosenPass } from './chosen-pass.ts';
import { createPass, type Pass } from './pass.ts';

test('of several choices the last one counts, whichever file comes first', async () => {
  let choice = 'all';
  let arePistesOn = true;
  const answers = new Map<string, (pass: Pass | null) => void>();
  const chosen = createChosenPass({
    profile: { get: () => choice },
    passes: { loadPass: (id) => new Promise((answer) => answers.set(id, answer)) },
    clock: fakeRuntime(),
    arePistesOn: () => arePistesOn,
    changed: () => {},
  });
  const choose = (id: string) => {
    choice = id;
    return chosen.follow();
  };
  const arrive = (id: string) => answers.get(id)?.(createPass({ id, name: id }));

  const [early, late] = [choose('early'), choose('late')];
  arrive('late');
  await late;
  arrive('early');
  await early;
  expect(chosen.pass?.id).toBe('late');

  const next = choose('next');
  expect(chosen.pass?.id).toBe('late'); // until the next has come
  answers.get('next')?.(null);
  await next;
  expect([chosen.pass, chosen.hasFailed]).toEqual([null, true]);

  // With pistes off, `follow` clears the failure and returns before it reads, so no resolver is
  // stored for 'later'.
  arePistesOn = false;
  await choose('later');
  expect([chosen.hasFailed, answers.has('later')]).toEqual([false, false]);
});
