/*
 * Checks how advice is picked for one place, with one bulletin of three problems and a matching
 * set of prose. It first tests that prose is tied to an issue, then which lines reach a place and
 * in what order, and last the zone test and the wording of problems. The fixtures are shared, so a
 * changed height, aspect or period shifts the expected texts of several tests.
 */
import { expect, test } from 'vitest';
import type { AdviceFile, AvalancheDayFile } from '../day-file.ts';
import { problemLine } from '../words/problem-words.ts';
import { type AdvicePlace, adviceAt } from './advice-at.ts';
import { adviceItem } from './advice-item.ts';
import { inZone } from './zone-test.ts';

/**
 * Bits 0 and 4 of the aspect mask, which runs clockwise from north.
 */
const [N, S] = [1, 16];

/**
 * The third problem has neither heights nor aspects, so it is no zone and never becomes a line.
 */
const daily: AvalancheDayFile = {
  regions: { here: 0 },
  coverage: { a: { status: 'ok' } },
  bulletins: [
    {
      src: 'a',
      pub: '2027-01-19T17:00:00+01:00',
      problems: [
        { type: 'wind_slab', asp: ['N'], lo: 2400 },
        { type: 'wet_snow', per: 'later', hi: 2600 },
        { type: 'new_snow' },
      ],
    },
  ],
};

/**
 * The lines stand weakest first, so the expected order can only come from sorting.
 */
const adviceOf = (pub: string, src = 'a'): AdviceFile => ({
  regions: { here: 0 },
  items: [
    {
      src,
      pub,
      summary: 'Fresh slabs.',
      advice: [
        { text: 'Warning signs may be missing.', kind: 'info' },
        { text: 'Take care at noon.', kind: 'caution', lo: 2000, time: 'afternoon' },
        { text: 'Keep off steep shady slopes.', kind: 'avoid', asp: ['N', 'NE'], slope: 35 },
      ],
    },
  ],
});

/**
 * The same instant as 17:00 at +01:00 in the day file, so times must be compared parsed, not as
 * strings.
 */
const sameIssue = '2027-01-19T16:00:00Z';

test('prose speaks for the very issue that rates the region, whatever the offset it is written in', () => {
  expect(adviceItem(adviceOf(sameIssue), daily, 'here')?.summary).toBe('Fresh slabs.');
  // An earlier issue, another source, and a time that cannot be parsed.
  for (const other of [
    adviceOf('2027-01-18T16:00:00Z'),
    adviceOf(sameIssue, 'b'),
    adviceOf('soon'),
  ]) {
    expect(adviceItem(other, daily, 'here')).toBeNull();
  }
  expect(adviceItem(adviceOf(sameIssue), daily, 'there')).toBeNull();
});

// At 20 degrees the slope line (35) drops out and the morning hides the noon line. Only the
// unlocated remark is left, so the problem zones step in. Facing south, the wind slab fails too,
// and a remark alone gives null.
test.each<[string, AdvicePlace, readonly string[] | undefined]>([
  [
    'on a steep shady slope',
    { z: 2500, mask: N, msa: 38, period: 'afternoon' },
    ['Keep off steep shady slopes.', 'Take care at noon.', 'Warning signs may be missing.'],
  ],
  [
    'there in the morning',
    { z: 2500, mask: N, msa: 38, period: 'morning' },
    ['Keep off steep shady slopes.', 'Warning signs may be missing.'],
  ],
  [
    'where only the problem zones reach',
    { z: 2500, mask: N, msa: 20, period: 'morning' },
    ['wind slab on N slopes above 2,400 m', 'Warning signs may be missing.'],
  ],
  ['where nothing is located', { z: 2500, mask: S, msa: 38, period: 'morning' }, undefined],
])('the prose %s', (_, place, texts) => {
  const answer = adviceAt(adviceOf(sameIssue), daily, 'here', place);
  expect(answer?.lines.map(({ text }) => text)).toEqual(texts);
});

// No period is asked, so the "later" problem counts too, and the last problem comes first.
test('without prose of this issue the problem zones speak', () => {
  const answer = adviceAt(adviceOf('2027-01-18T16:00:00Z'), daily, 'here', { z: 2500, mask: N });
  expect(answer).toMatchObject({ read: false, src: 'a', summary: null });
  expect(answer?.lines.map(({ text }) => text)).toEqual([
    'wet snow in all aspects below 2,600 m',
    'wind slab on N slopes above 2,400 m',
  ]);
});

// The lower bound belongs to the zone and the upper one does not. Missing measurements fail only
// where the zone asks for them: all eight names give mask 255, which skips the aspect check.
test.each([
  ['at its lower bound', { lo: 2000, hi: 2500 }, { z: 2000 }, true],
  ['at its upper bound', { lo: 2000, hi: 2500 }, { z: 2500 }, false],
  ['of unknown height', { lo: 2000 }, {}, false],
  ['under a treeline of 2100 m', { lo: 'treeline' as const }, { z: 2050, tl: 2100 }, false],
  ['of unknown aspect', { asp: ['N'] }, { z: 2000 }, false],
  [
    'of unknown aspect, in a zone of all',
    { asp: ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] },
    {},
    true,
  ],
  ['of unknown steepness', { slope: 35 }, { z: 2000, msa: Number.NaN }, false],
])('a place %s', (_, zone, place, isInside) => {
  expect(inZone(zone, place)).toBe(isInside);
});

// Neighbouring aspects join into a range even across north. Plain objects inherit a member called
// "constructor", so a bare table lookup would find a function instead of words.
test.each([
  [
    { type: 'wind_slab', asp: ['NW', 'N', 'NE'], lo: 2400 },
    'wind slab on NW to NE slopes above 2,400 m',
  ],
  [
    { lo: 'treeline' as const, hi: 2800 },
    'avalanche problem in all aspects between the treeline and 2,800 m',
  ],
  [{ type: 'deep_slab' }, 'deep slab in all aspects'],
  [{ type: 'constructor' }, 'constructor in all aspects'],
])('a problem in words: %j', (problem, words) => {
  expect(problemLine(problem)).toBe(words);
});
