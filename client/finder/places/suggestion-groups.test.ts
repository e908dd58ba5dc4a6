/*
 * Checks how suggested tours are grouped by place, titled, ranked and given a picture, using small
 * made-up tours and one shared map of places. The heading and ranking tests pass tours straight to
 * the grouping. The last test first attaches valleys, then groups with the returned places, since
 * the original map lacks the added valley.
 */
import { expect, test } from 'vitest';
import {
  attachValleys,
  type GroupPlace,
  groupHeading,
  groupPicture,
  groupSuggestions,
  type SuggestedTour,
} from './suggestion-groups.ts';

const tour = (id: string, more: Partial<SuggestedTour> = {}): SuggestedTour => ({
  id,
  name: id,
  lon: 11,
  lat: 47,
  start: '',
  area: '',
  valley: '',
  dest: '',
  from: '',
  ...more,
});
/**
 * The part of the id before the colon becomes the kind, and a start counts as a hut only by that
 * kind.
 */
const PLACES = new Map(
  [
    ['hut:1', 'Low hut', 'Q42'],
    ['valley:1', 'Long valley', ''],
    ['area:1', 'Hamlet', '42'],
    ['summit:1', 'High top', ''],
  ].map(([id = '', name = '', wd = '']): [string, GroupPlace] => [
    id,
    { id, name, wd, kind: id.split(':')[0] ?? '', lon: 11, lat: 47 },
  ]),
);

// Each row drops what won the row before, so the order of precedence shows. `fork:1` is not in the
// map, so such a start has no name of its own.
test.each<[Partial<SuggestedTour>, string]>([
  [{ start: 'hut:1', valley: 'valley:1', area: 'area:1' }, 'From the Low hut'],
  [{ start: 'fork:1', valley: 'valley:1', area: 'area:1' }, 'In the Long valley'],
  [{ start: 'fork:1', area: 'area:1', from: 'Bridge' }, 'From Hamlet'],
  [{ start: 'fork:1', from: 'Bridge', dest: 'summit:1' }, 'From Bridge'],
  [{ start: 'fork:1', dest: 'summit:1' }, 'To High top'],
  [{ start: 'fork:1' }, 'From an unnamed start'],
])('a tour with %j stands under "%s"', (more, heading) => {
  const [group] = groupSuggestions([tour('a', more)], PLACES);
  const { pattern, name } = groupHeading(group!);
  expect(pattern.replace('{name}', name)).toBe(heading);
});

test('the group with the best tour comes first, and its best tours too', () => {
  const at = (area: string, ...scores: (number | null)[]) =>
    scores.map((score, i) => tour(`${area}${i}`, { start: area, from: area, score }));
  // A null score ranks below any number, and more tours don't outweigh a better one: 80 alone
  // precedes five led by 70.
  const groups = groupSuggestions(
    [...at('many', 10, 70, null, 30, 20), ...at('one', 80), ...at('none', null, null)],
    PLACES,
  );
  expect(groups.map(({ title, count, more }) => [title, count, more])).toEqual([
    ['one', 1, 0],
    ['many', 5, 4],
    ['none', 2, 1],
  ]);
  expect(groups[1]?.shown.map(({ score }) => score)).toEqual([70, 30, 20]);
  const names = 'abcdefghijk'.split('');
  // Eleven starts make eleven groups, cut to the default of eight.
  expect(
    groupSuggestions(
      names.flatMap((name) => at(name, 1)),
      PLACES,
    ),
  ).toHaveLength(8);
});

test('tours without a better place get the nearest valley within seven kilometres', () => {
  const near = tour('near');
  const far = tour('far', { lat: 47.2 });
  const housed = tour('housed', { start: 'hut:1' });
  // From `near`, Other is about 6.7 km off and Side about 2.7 km, so Side wins. The nameless one
  // lies at distance zero but is left out beforehand.
  const valleys = [
    { name: 'Other', lon: 11, lat: 46.94 },
    { name: 'Side', lon: 11.02, lat: 47.02, wd: 'Q7' },
    { name: '', lon: 11, lat: 47 },
  ];
  const { tours, places } = attachValleys([near, far, housed], PLACES, valleys);
  expect(tours).toEqual([{ ...near, valley: 'valley:place:Side' }, far, housed]);
  expect(places.size).toBe(PLACES.size + 1);
  const pictures = groupSuggestions(tours, places).map((group) => groupPicture(group, places));
  // Scores and counts tie, so titles decide: the empty one, Low hut, Side.
  expect(pictures).toEqual([null, { type: 'wiki', wd: 'Q42' }, { type: 'wiki', wd: 'Q7' }]);
});
