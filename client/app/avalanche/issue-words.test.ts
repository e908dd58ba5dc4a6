import { expect, test } from 'vitest';
import type { AvyLayer } from '../../avalanche/layer.ts';
import { parseTs } from '../../bulletins/issue/validity.ts';
import { avalancheLegend, standIn } from './issue-words.ts';

const IN_VIEW = { scales: [], halves: [] };
const EVENING = '2026-12-22T18:00:00Z';

/** On 22 December: an issue of that day, or what `state` says. */
function layerWith(
  state: object,
  { wanted = '2026-12-22', ...more }: Record<string, unknown> = {},
) {
  const issue = { valid: true, paint: true, day: '2026-12-22', want: wanted, age: 0 };
  const validity = { from: null, to: '2026-12-22T23:00:00Z' };
  const days = {
    daily: {
      bulletins: [{ src: 'AT-07', to: '2026-12-22T16:00:00Z' }],
      regions: { 'AT-07-01': 0 },
    },
    state: { kind: 'official', ...issue, validity, period: 'morning', ...state },
    today: () => '2026-12-22',
    wantedDay: () => wanted,
    foreignHost: '',
    hasEnded: (to: string) => (parseTs(to) ?? 0) <= Date.parse(EVENING),
  };
  return { status: 'ok', errorWords: '', ids: [], days, ...more } as unknown as AvyLayer;
}

const earlier = {
  kind: 'previous-issue',
  day: '2026-12-21',
  validity: { from: null, to: '2026-12-22T16:00:00Z' },
};

test.each([
  [
    "today's issue",
    layerWith({ publication: '2026-12-21T16:00:00Z' }),
    ['', /^Official bulletin · Tue[^·]* · published Mon/, true],
  ],
  [
    "yesterday's, which the map stands on without anybody's choice",
    layerWith({ day: '2026-12-21' }, { wanted: '2026-12-21' }),
    ['Yesterday: not today’s danger', /^Official bulletin · Mon/, true],
  ],
  ['a saved copy', layerWith({ kind: 'cached' }), ['', /^Saved copy of Tue[^·]*$/, true]],
  [
    'an earlier issue that has ended this evening',
    layerWith(earlier),
    ['No longer valid', /^No longer valid since Tue 22 Dec, 17:00 · Mon/, true],
  ],
  ['a day still to come in', layerWith({ loading: true }), ['', /^Loading/, true]],
  [
    'a failed read',
    layerWith({ kind: 'unavailable', paint: false, reason: 'no connection' }),
    ['', /^The bulletin for Tue.* could not be read: no connection\. Grey means unknown/, false],
  ],
  [
    'regions that could not be read',
    layerWith({}, { status: 'error', errorWords: 'no connection' }),
    ['', /^The warning regions could not be loaded: no connection\. Grey/, false],
  ],
])('the legend tells %s', (_name, layer, [warning, note, hasColours]) => {
  expect(avalancheLegend(layer, IN_VIEW)).toMatchObject({
    warnings: warning ? [warning] : [],
    note: expect.stringMatching(note as RegExp),
    hasColours,
  });
});

test('no bulletin of a host that only a link names is called official', () => {
  const layer = layerWith({});
  Object.assign(layer.days, { foreignHost: 'a.example' });
  const { warnings, note } = avalancheLegend(layer, IN_VIEW);
  expect([warnings, note]).toEqual([
    ['Unofficial data from a.example'],
    expect.stringMatching(/^Bulletin · Tue/),
  ]);
});

test("a region's level comes with its day and its own end, whatever the others do", () => {
  expect(standIn(layerWith({}), 'AT-07-01')).toBe('no longer valid since Tue 22 Dec, 17:00');
  const tomorrow = layerWith({}, { wanted: '2026-12-23' });
  Object.assign(tomorrow.days, { hasEnded: () => false });
  expect(standIn(tomorrow, 'AT-07-01')).toBe('Tomorrow');
});
