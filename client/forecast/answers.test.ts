import { expect, test } from 'vitest';
import {
  createAnswers,
  createRefreshGuard,
  isOlder,
  isOlderRun,
  pairId,
  pickBetaData,
} from './answers.ts';
import type { ForecastManifest } from './records.ts';

test('a day published again is another answer', () => {
  const row = (run: string) => ({
    fine: { run, lead_h: 0, path: `dezorozer_30m/2027-01-20/${run}` },
    coarse: undefined,
  });
  expect(pairId(row('2027012000'), '/data')).toBe(
    '/data|dezorozer_30m/2027-01-20/2027012000|2027012000~-',
  );
  expect(pairId(row('2027012012'), '/data')).not.toBe(pairId(row('2027012000'), '/data'));
});

test('only the newest claim settles a key', () => {
  const answers = createAnswers<number>();
  const first = answers.start('k');
  const second = answers.start('k');
  expect(answers.settle('k', first, 1)).toBe(false);
  expect(answers.pending('k')).toBe(true);
  expect(answers.settle('k', second, Number.NaN)).toBe(true);
  expect([answers.get('k'), answers.pending('k')]).toEqual([Number.NaN, false]);
});

test('a failed key rests, then may be asked again', () => {
  let nowMs = 0;
  const answers = createAnswers<number>({ now: () => nowMs });
  answers.settle('day|k', answers.start('day|k'), undefined, 15_000);
  expect([answers.size, answers.pendingCount('day|'), answers.pendingCount('x')]).toEqual([
    0, 1, 0,
  ]);
  nowMs = 15_000;
  expect(answers.pending('day|k')).toBe(false);
});

test('the answer settled longest ago goes first', () => {
  const answers = createAnswers<string>({ limit: 2 });
  for (const key of ['a', 'b', 'a', 'c']) answers.settle(key, answers.start(key), key);
  expect(['a', 'b', 'c'].map(answers.get)).toEqual(['a', undefined, 'c']);
});

test('an overtaken refresh loses its right', () => {
  const guard = createRefreshGuard();
  const first = guard.begin();
  const second = guard.begin();
  expect([guard.owns(first), guard.owns(second)]).toEqual([false, true]);
});

const manifest = (latest_run: string, generated?: string, fixture = false): ForecastManifest => ({
  latest_run,
  generated,
  fixture,
  dates: {
    '2027-01-20': { coarse_120m: { run: latest_run, lead_h: 0, path: 'coarse_120m/x' } },
  },
});

test('a manifest is older by its run, then by its stamp where both come from one place', () => {
  const noon = manifest('2027012012', '2027-01-20T17:00:00Z');
  const midnight = manifest('2027012000', '2027-01-20T18:00:00Z');
  expect(isOlderRun(midnight, noon, true)).toBe(true);
  const again = manifest('2027012012', '2027-01-20T16:00:00Z');
  expect([isOlderRun(again, noon, true), isOlderRun(again, noon, false)]).toEqual([true, false]);
  expect(isOlder(manifest('2027012012'), noon)).toBe(false);
});

test.each([
  [
    'the test site when as fresh',
    manifest('2027012012'),
    manifest('2027012012'),
    'beta',
    undefined,
  ],
  ['production when fresher', manifest('2027012000'), manifest('2027012012'), 'live', false],
  [
    'production beside a fixture',
    manifest('2027012012', '', true),
    manifest('2027012000'),
    'live',
    true,
  ],
  ['nothing when neither is usable', manifest('latest'), undefined, undefined, undefined],
])('picks %s', (_, beta, live, source, betaUnavailable) => {
  const choice = pickBetaData(beta, live, '/beta', '/live');
  expect([choice?.source, choice?.betaUnavailable]).toEqual([source, betaUnavailable]);
});
