import { expect, test } from 'vitest';
import type { AvalancheDayFile } from './day-file.ts';
import { regionStanding } from './region-standing.ts';

const NOON = '2026-12-03T11:00:00Z';
const level = { danger: { all_day: [{ lvl: 3 }] } };
const daily: AvalancheDayFile = {
  bulletins: [
    { src: 'a', to: '2026-12-03T17:00:00+01:00', ...level },
    { src: 'a', to: '2026-12-03T08:00:00+01:00', ...level },
    { src: 'b', outlook: true, ...level },
    { src: 'silent', ...level },
  ],
  regions: { valid: 0, ended: 1, preview: 2, silent: 3, guessed: 3 },
  coverage: { a: { status: 'ok' }, b: { status: 'ok', to: NOON }, silent: { status: 'timeout' } },
  estimates: { guessed: { dl: 2 } },
};

test.each([
  ['valid', 'service', false, false],
  ['ended', 'service', false, true],
  ['preview', 'service', true, true],
  ['silent', 'nobody', false, false],
  ['guessed', 'estimate', false, false],
  ['unheard of', 'nobody', false, false],
])('%s: told by %s', (region, by, isPreview, hasEnded) => {
  const day = {
    daily,
    hasEnded: (to?: string | null) => Boolean(to && Date.parse(to) <= Date.parse(NOON)),
  };
  expect(regionStanding(day, region)).toMatchObject({ by, isPreview, hasEnded });
});
