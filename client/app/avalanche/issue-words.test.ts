/*
 * Checks the words that stand beside the avalanche colours: whose bulletin they come from, which
 * day it is of, whether it still holds, or why there is none. Most tests feed a hand-built layer,
 * fixed at one evening, to `avalancheLegend` or `standingText`, and vary its state, its days or
 * the regions in view. The last one instead opens a bulletin from a day file and lets the clock
 * run into the next day. Expected times are Vienna's, one hour ahead of UTC in these winter dates.
 */
import { expect, test } from 'vitest';
import type { AvyLayer } from '../../avalanche/layer.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { parseTs } from '../../bulletins/issue/validity.ts';
import { joined } from '../../core/joined.ts';
import type { AvalancheLegend, DangerScale } from '../../map/ports/avalanche.ts';
import { dayOf, openDanger } from './fake-danger.ts';
import { avalancheLegend, type DangerInView, standingText } from './issue-words.ts';

/**
 * The plain view that cases spread and vary. It names no scale, so a case about estimates has to
 * add `slopes`, or the legend would tell them as unknown.
 */
const IN_VIEW: DangerInView = {
  scales: [],
  areMixed: false,
  halves: [],
  regions: ['valid'],
  isPainted: true,
};
const whole = ({ note, issued }: AvalancheLegend) => joined(note, issued);
/**
 * 19:00 in Vienna. NIGHT is already midnight there, which is why notes tell that end as Wed 23
 * Dec, 00:00.
 */
const EVENING = '2026-12-22T18:00:00Z';
const NIGHT = '2026-12-22T23:00:00Z';
const danger = { all_day: [{ lvl: 3 }] };
/**
 * Regions point at bulletins by index: `valid` runs until midnight, `ended` stopped at 17:00 in
 * Vienna, two hours before EVENING, and `preview` has an outlook. `guessed` has an estimate but no
 * bulletin, and `silent`, used below, is found in neither.
 */
const daily: AvalancheDayFile = {
  bulletins: [
    { src: 'AT-07', to: NIGHT, danger },
    { src: 'AT-07', to: '2026-12-22T16:00:00Z', danger },
    { src: 'AT-07', to: NIGHT, danger, outlook: true },
  ],
  regions: { valid: 0, ended: 1, preview: 2 },
  coverage: { 'AT-07': { status: 'ok' } },
  estimates: { guessed: { dl: 2 } },
};

/** On 22 December: an issue of that day, or what `state` says. */
function layerWith(
  state: object,
  { wanted = '2026-12-22', ...more }: Record<string, unknown> = {},
) {
  // `wanted` sets both `want` and `wantedDay`, while today stays 22 December. `state` is spread
  // after these defaults and wins over them; whatever else the second argument holds lands on the
  // layer itself.
  const issue = { valid: true, paint: true, day: '2026-12-22', want: wanted, age: 0 };
  const validity = { from: null, to: NIGHT };
  const days = {
    daily,
    state: { kind: 'official', ...issue, validity, period: 'morning', ...state },
    today: () => '2026-12-22',
    wantedDay: () => wanted,
    foreignHost: '',
    nowMs: () => Date.parse(EVENING),
    // An end that falls exactly on the present counts as past, and so does a time that cannot be
    // read, since it becomes 0.
    hasEnded: (to: string) => (parseTs(to) ?? 0) <= Date.parse(EVENING),
  };
  // The empty `ids` is enough for the legend, which takes only a missing list for one that is
  // still loading.
  return { status: 'ok', errorWords: '', ids: [], days, ...more } as unknown as AvyLayer;
}

const earlier = { kind: 'previous-issue', day: '2026-12-21' };
/**
 * 17:30 UTC is told as 18:30.
 */
const saved = { cached: true, savedAt: Date.parse('2026-12-21T17:30:00Z') };

// Each row expects the warning, a pattern for note and issue together, and whether there are
// colours. 24 December gets its "yet" because it lies after today, the 22nd; it gets no day
// warning, since a legend without colours leaves that out.
test.each([
  ["today's issue", layerWith({}), ['', /^Official bulletin · Tue/, true]],
  [
    "yesterday's, which the map stands on without anybody's choice",
    layerWith({ day: '2026-12-21' }, { wanted: '2026-12-21' }),
    ['Yesterday: not today’s danger', /^Official bulletin · Mon/, true],
  ],
  [
    'a saved copy with its age',
    layerWith({ kind: 'cached', ...saved }),
    ['', /^Saved copy of Tue[^·]* · read Mon 21 Dec, 18:30$/, true],
  ],
  [
    'a saved copy of an earlier issue',
    layerWith({ ...earlier, ...saved }),
    ['', /^An earlier issue, valid until Wed 23.* · saved copy of Mon.* · read Mon/, true],
  ],
  ['a day still to come in', layerWith({ loading: true }), ['', /^Loading/, true]],
  [
    'a failed read',
    layerWith({ kind: 'unavailable', paint: false, reason: 'no connection' }),
    ['', /^The bulletin for Tue.* could not be read: no connection · Dark grey: not known$/, false],
  ],
  [
    'a day whose bulletin is still to be written',
    layerWith({ kind: 'absent', paint: false }, { wanted: '2026-12-24' }),
    ['', /^No bulletin for Thu 24 Dec yet · Dark grey: not known$/, false],
  ],
  [
    'regions that could not be read',
    layerWith({}, { status: 'error', errorWords: 'no connection' }),
    ['', /^The warning regions could not be loaded: no connection · Dark grey/, false],
  ],
])('the legend tells %s', (_name, layer, [warning, note, hasColours]) => {
  const legend = avalancheLegend(layer, IN_VIEW);
  expect(legend).toMatchObject({ warnings: warning ? [warning] : [], hasColours });
  expect(whole(legend)).toMatch(note as RegExp);
});

test('no bulletin of a host that only a link names is called official', () => {
  const layer = layerWith({});
  // With a foreign host the words for an official issue shrink to "Bulletin", which names no day,
  // so the day has to come from `issued`.
  Object.assign(layer.days, { foreignHost: 'a.example' });
  const legend = avalancheLegend(layer, IN_VIEW);
  expect([legend.warnings, whole(legend)]).toEqual([
    ['Unofficial data from a.example'],
    expect.stringMatching(/^Bulletin · Tue/),
  ]);
});

const OURS = 'Velmora estimates only, no official bulletin';
const UNKNOWN = 'Dark grey: not known';

// The mix in view decides. One ended bulletin of two gives "in part", while a single ended one
// gives its time. Previews alone replace the words for the issue; beside a valid bulletin they are
// only added to them.
test.each<[string, DangerScale, string[], string, string?]>([
  [
    'ended',
    'regions',
    ['ended'],
    'Official bulletin · Tue',
    'No longer valid since Tue 22 Dec, 17:00',
  ],
  ['ended in part', 'regions', ['valid', 'ended'], 'Official', 'No longer valid in part'],
  ['a preview', 'regions', ['preview'], 'Preview · Tue'],
  ['a preview in part', 'regions', ['preview', 'valid'], 'Official bulletin · in part a preview'],
  ['our estimate', 'slopes', ['guessed'], `${OURS} · Tue`],
  ['our estimate, which far ground does not wear', 'regions', ['guessed'], `${OURS} · ${UNKNOWN}`],
  ['unknown', 'slopes', ['silent'], `No bulletin · ${UNKNOWN}`],
])('what is in view is told as %s', (_, scale, regions, note, warning) => {
  const legend = avalancheLegend(layerWith({}), { ...IN_VIEW, regions, scales: [scale] });
  expect(legend.warnings).toEqual(warning ? [warning] : []);
  // Only the beginning is compared, so a row may leave out what follows, such as the date.
  expect(whole(legend).slice(0, note.length)).toBe(note);
  expect(legend.hasColours).toBe(!note.includes(UNKNOWN));
});

test.each<[string[], RegExp]>([
  [['early'], /^Official.* · published Mon 21 Dec, 17:00$/],
  [['early', 'alike'], /^Official.* · published Mon 21 Dec, 17:00$/],
  [['late'], /^Official.* · published Tue 22 Dec, 08:00$/],
  [['early', 'late'], /^Official bulletin · Tue 22 Dec$/],
])(
  'the legend tells when the bulletins of %j were published, if that is one time',
  (regions, note) => {
    const layer = layerWith({});
    const ok = { status: 'ok' };
    // 17:00+01:00 and 16:00Z are one instant, so `early` and `alike` share a time, although B has
    // it only from its coverage. `late` brings a second time, and with two of them none is told.
    Object.assign(layer.days, {
      daily: {
        bulletins: [
          { src: 'A', pub: '2026-12-21T17:00:00+01:00', danger },
          { src: 'B', danger },
          { src: 'C', pub: '2026-12-22T08:00:00+01:00', danger },
        ],
        regions: { early: 0, alike: 1, late: 2 },
        coverage: { A: ok, B: { ...ok, published: '2026-12-21T16:00:00Z' }, C: ok },
      },
    });
    expect(whole(avalancheLegend(layer, { ...IN_VIEW, regions }))).toMatch(note);
  },
);

// The state alone would allow colours here; `isPainted` holds the legend back at its loading
// words.
test('until the ground has its colours, the legend calls nothing official or without a bulletin', () => {
  const told = avalancheLegend(layerWith({}), { ...IN_VIEW, isPainted: false });
  expect([told.note, told.bare]).toEqual(['Loading the avalanche bulletins ...', '']);
});

test("a region's level comes with its day and its own end, whatever the others do", () => {
  const ended = 'no longer valid since Tue 22 Dec, 17:00';
  expect(standingText(layerWith({}), 'ended')).toBe(`Bulletin Tue 22 Dec · ${ended}`);
  const tomorrow = layerWith({ day: '2026-12-23' }, { wanted: '2026-12-23' });
  Object.assign(tomorrow.days, { hasEnded: () => false });
  expect(standingText(tomorrow, 'preview')).toBe('Tomorrow · Preview Wed 23 Dec');
  // Our estimates have no end of their own.
  const end = 'an earlier issue, valid until Wed 23 Dec, 00:00';
  expect(standingText(layerWith(earlier), 'guessed')).toBe(end);
});

test.each([9, 15])(
  "a day's danger at %d is not told as that of a bulletin which ends at eight",
  async (hour) => {
    const day = '2027-01-21';
    // Filed under 21 January, the bulletin ends that morning at 07:00 UTC, eight in Vienna, so
    // both hours lie behind its end.
    const times = { from: '2027-01-20T07:00:00Z', to: `${day}T07:00:00Z` };
    const file = { ...dayOf({ danger, ...times }), day, coverage: { A: { status: 'ok' } } };
    const { bulletin, layer, runtime } = await openDanger({ [`/${day}.json`]: file }, hour);
    bulletin.setDay(day);
    await runtime.advance(0);
    const told = () => [
      ...avalancheLegend(layer, { ...IN_VIEW, regions: ['here'] }).warnings,
      standingText(layer, 'here'),
    ];
    // The first letter is left off because the legend begins with a capital and `standingText`
    // does not.
    const end = 'n earlier issue, valid until Thu 21 Jan, 08:00';
    expect(told()).toEqual([
      'Tomorrow: not today’s danger',
      `A${end}`,
      `Tomorrow · Bulletin Thu 21 Jan · a${end}`,
    ]);
    // The day is now 21 January, so "Tomorrow" goes. Eight o'clock is still ahead, so the end
    // stays worded as "valid until".
    runtime.sleep(21.5 * 3_600_000); // until half past six
    expect(told()).toEqual([`A${end}`, `Bulletin Thu 21 Jan · a${end}`]);
  },
);
