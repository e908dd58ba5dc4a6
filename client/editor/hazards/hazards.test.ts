/*
 * Checks the words and levels that a tour gets from one small bulletin, whose danger is 3 from
 * 2,000 m up and 2 below. The fixtures make the expected numbers easy to work out: leg sets
 * samples 100 m apart at one place and with one aspect, issue wraps a day file as the issue in
 * force, and phone answers by longitude alone. Most tests pass these through hazardWords and
 * compare whole sentences. Others call lineSentence, terrainFacts or createTourLevels directly,
 * the last also to show that it agrees with hazardWords.
 */
import { expect, test } from 'vitest';
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { resolve } from '../../bulletins/issue/resolve.ts';
import { prepareIndex } from '../../core/mobile-coverage/tiles.ts';
import type { Mode } from '../../route/document/types.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { hazardWords } from './hazards.ts';
import { lineSentence } from './line-sentence.ts';
import type { PhoneCoverage } from './phone-coverage.ts';
import { terrainFacts } from './terrain-facts.ts';
import { createTourLevels } from './tour-levels.ts';

/**
 * Issued for the 19th but valid until 11:00 UTC on the 20th, which is the 12:00 of the expected
 * texts. The wet snow counts in the later half only, so the halves differ in their problems though
 * not in their levels.
 */
const DAILY: AvalancheDayFile = {
  day: '2027-01-19',
  regions: { R: 0 },
  coverage: { A: { status: 'ok', from: '2027-01-18T16:00:00Z', to: '2027-01-20T11:00:00Z' } },
  bulletins: [
    {
      src: 'A',
      danger: {
        all_day: [
          { lvl: 3, lo: 2000 },
          { lvl: 2, hi: 2000 },
        ],
      },
      problems: [
        { type: 'wind_slab', asp: ['N'], lo: 2200 },
        { type: 'wet_snow', per: 'later', asp: ['S'] },
      ],
    },
  ],
};
const region = (id: string, west: number) => {
  const ring = [
    [west, 46],
    [west + 2, 46],
    [west + 2, 48],
    [west, 48],
    [west, 46],
  ];
  return { id, geometry: { type: 'Polygon' as const, coordinates: [ring] } };
};
/**
 * R reaches from 10 to 12 degrees east and "unrated" from 12 to 14, both from 46 to 48 north. The
 * day file does not list "unrated", so a leg at longitude 13 lies in a region without a bulletin.
 */
const REGIONS = indexRegions({ features: [region('R', 10), region('unrated', 12)] });

const PREVIEW: AvalancheDayFile = {
  ...DAILY,
  bulletins: DAILY.bulletins?.map((each) => ({ ...each, outlook: true })),
};

/** 100 m from sample to sample. */
function leg(mode: Mode, h: readonly number[], aspectDeg: number, lon = 11): SampledRoute {
  // The height list sets the length of every array, so that all quantities of a leg stay in step.
  const all = (value: number) => Float64Array.from(h, () => value);
  const ground = (deg: number) => Float32Array.from(h, () => deg);
  return {
    mode,
    h: Float64Array.from(h),
    s: Float64Array.from(h, (_, i) => 100 * i),
    lon: all(lon),
    lat: all(47),
    slope: ground(35),
    aspect: ground(aspectDeg),
    stats: { coverage: h.filter(Number.isFinite).length / h.length },
  } as Partial<SampledRoute> as SampledRoute;
}

/**
 * Asks for the 20th and gets the file of the 19th, which is still valid at 8:00 UTC. That is why
 * the texts speak of an earlier issue.
 */
const state = resolve({ want: '2027-01-20', doc: DAILY, now: Date.UTC(2027, 0, 20, 8) });
/**
 * Both halves rest on the same file here; a test that needs another half, or none, overrides
 * "other".
 */
const issue = (daily = DAILY): IssueInForce => ({
  state,
  daily,
  regions: REGIONS,
  period: 'morning',
  other: { period: 'afternoon', daily },
  foreignHost: '',
  nowMs: () => Date.UTC(2027, 0, 20, 13),
  hasEnded: () => false,
});

/** A byte for each longitude; one that is not there could not be read. */
const phone = (bytes: Readonly<Record<number, number>>): PhoneCoverage => ({
  index: () => prepareIndex({}),
  // Looks at the longitude only, so legs that need different coverage have to differ in longitude.
  at: (lon) => bytes[lon],
  hasFailed: (lon) => bytes[lon] === undefined,
});
const [NO_NETWORK, TWO_NETWORKS] = [16, 22];
const textsOf = (legs: readonly SampledRoute[], bytes: Readonly<Record<number, number>>) =>
  hazardWords({ issue, phone: phone(bytes) }, legs).lines.map(({ text }) => text);

test('tells of the ascent what bulletin and phone say, and the problems of the way down as well', () => {
  // The last step is flat and does not count as climbing, so the samples weigh 50, 100, 50 and 0 m
  // of a 200 m ascent. 2,100 m and 2,300 m make 150 of 200, or 75 %, at level 3; only the 50 m at
  // 2,300 m lie in the wind slab zone, or 25 %.
  const up = leg('skin', [1900, 2100, 2300, 2300], 0);
  // The problems are measured over the whole route. There the flat step counts too, which gives
  // 100 + 50 = 150 m above 2,200 m on the north side, and this leg adds its 100 m facing south.
  // Its longitude has no coverage byte, yet no failure is told, because coverage is told for the
  // ascent.
  const down = leg('ski', [2300, 1900], 180, 11.5);
  const { lines } = hazardWords({ issue, phone: phone({ 11: TWO_NETWORKS }) }, [up, down]);
  expect(lines).toEqual([
    {
      text: "75 % of the ascent is in level 3 (considerable) terrain (2,100-2,300 m); 25 % is in the bulletin's core zone (N-facing).",
      small:
        'Bulletin of Tue 19 Jan, an earlier issue, valid until Wed 20 Jan, 12:00; the level is for that height in the whole region, not this slope.',
      colour: '#ff9900',
    },
    {
      text: '150 m of the route lies where the bulletin names this: Wind slab above 2,200 m on N slopes.',
      colour: '#c8c8c8',
      lang: 'en',
    },
    {
      text: '100 m of the route lies where the bulletin names this: Danger of wet-snow avalanches on S slopes, in the afternoon.',
      colour: '#c8c8c8',
      lang: 'en',
    },
    {
      text: "No gap in the operators' coverage forecast. That does not mean you will have a signal everywhere.",
    },
  ]);
});

test.each([
  ['is missing', leg('skin', [1800, 1900, Number.NaN], 0)],
  ['is read from afar', { ...leg('skin', [1800, 1900, 1990], 0), danger: 'ground' as const }],
])(
  'where ground %s, the level along the way may be higher, and no share of it is told',
  (_, up) => {
    const told = { issue, phone: phone({ 11: TWO_NETWORKS }) };
    // A lift without heights comes first, to show that gaps in a ride's ground are not what makes
    // the level uncertain.
    const ride = leg('lift', [Number.NaN, Number.NaN], 0);
    const { lines } = hazardWords(told, [ride, up]);
    expect(lines[0]).toMatchObject({
      text: 'Along the line: at least level 2 (moderate).',
      small: expect.stringContaining('Bulletin of Tue 19 Jan'),
      colour: '#ffff00',
    });
    // A share would claim that all of the ground is known well enough to be counted.
    expect(lines.map(({ text }) => text).join()).not.toContain('100 %');
  },
);

test('tells whose bulletin it is that only a link names', () => {
  // The host goes in front of the usual source text and replaces none of it.
  const issueOf = () => ({ ...issue(), foreignHost: 'a.example' });
  const { lines } = hazardWords({ issue: issueOf, phone: phone({ 11: TWO_NETWORKS }) }, [
    leg('skin', [1900, 2100], 0),
  ]);
  expect(lines[0]?.small).toMatch(/^Unofficial data from a\.example\. Bulletin of /);
});

test('names one height where the stretch has no range of them, and counts what nobody rates', () => {
  // The range of 20 m is too narrow to be told as one, so only the lower height is named.
  const dominant = { level: 2, share: 1, lo: 2060, hi: 2080 };
  const core = { m: 0, share: 0, aspects: [] };
  // Only 4 of 10 m have a level. The share is 4 / 10 = 40 % of everything, not the 1 in
  // "dominant", so unrated ground lowers it.
  expect(
    lineSentence({ dominant, byLevel: [0, 0, 4], maxLevel: 2, subs: [], total: 10, core }),
  ).toBe('40 % of the route is in level 2 (moderate) terrain (around 2,060 m)');
});

test.each([
  ['wind_slab', "; 100 % is in the bulletin's core zone (E-facing)."],
  ['favourable_situation', '.'], // the service names no problem
])('the core zone of %s is told by the whole ascent', (type, ending) => {
  const [known] = DAILY.bulletins ?? [];
  // The problem names neither heights nor aspects, so it holds for all of the ascent, and the E in
  // the text can only come from the leg's own aspect of 90°.
  const daily = { ...DAILY, bulletins: [{ ...known!, problems: [{ type }] }] };
  const told = { issue: () => issue(daily), phone: phone({ 11: TWO_NETWORKS }) };
  // The samples weigh 50, 100 and 50 m, and only the last is above 2,000 m: 50 of 200 is the 25 %
  // below.
  const { lines } = hazardWords(told, [leg('skin', [1800, 1900, 2001], 90)]);
  expect(lines[0]?.text).toBe(
    `25 % of the ascent is in level 3 (considerable) terrain (around 2,001 m)${ending}`,
  );
});

test.each([
  ['a lift goes through is not told', leg('lift', [1900, 2500], 0), /terrain \([^)]*\)\.$/],
  ['a bus goes through is not told', leg('transit', [1900, 2500], 0), /terrain \([^)]*\)\.$/],
  [
    'only the descent touches is the route’s',
    leg('ski', [2500, 1900], 0),
    /; the route touches level 3 \(considerable\)\.$/,
  ],
  [
    'the ascent touches is its own',
    leg('skin', [1990, 2001, 1990], 0),
    /; it touches level 3 \(considerable\)/,
  ],
])('a higher level that %s', (_, other, ending) => {
  // Ten climbing steps, 1,000 m in all and below 2,000 m throughout, keep level 2 in front. The
  // skin leg of the last case adds 100 m of climbing, half of it at 2,001 m: 50 of 1,100 m is
  // under 5 %, so level 3 is only touched.
  const low = leg('skin', [900, 1500, 1900, 1950, 1960, 1970, 1980, 1981, 1982, 1983, 1984], 180);
  // The first two patterns end right after the bracket with the heights, so any added word about
  // level 3 would fail them.
  expect(textsOf([low, other], { 11: TWO_NETWORKS })[0]).toMatch(ending);
});

test.each([
  [
    'a bulletin that has ended',
    { hasEnded: () => true },
    11,
    'No longer valid since Wed 20 Jan, 12:00. Bulletin of Tue 19 Jan;',
  ],
  [
    'a preview',
    { daily: PREVIEW },
    11,
    'Bulletin of Tue 19 Jan, an earlier issue, valid until Wed 20 Jan, 12:00, only a preview so far;',
  ],
  [
    'a copy that the device has kept',
    { state: { ...state, cached: true } },
    11,
    '(the copy saved on this device: no connection)',
  ],
  [
    'our estimate of the day before, which the device has kept',
    {
      daily: { ...DAILY, coverage: {}, estimates: { R: { dl: 3 } } },
      other: null,
      state: { ...state, cached: true },
    },
    11,
    'Estimate of Tue 19 Jan, an earlier issue, valid until Wed 20 Jan, 12:00 (the copy saved on this device',
  ],
  [
    'a tour that goes on without a bulletin',
    {},
    13,
    'No bulletin for part of this route. Bulletin of Tue 19 Jan, an',
  ],
])('%s is called that beside its level', (_, more, lon, words) => {
  // The climb stays in R, and only the descent takes the longitude of the case. At 13 it leaves
  // the bulletin's region, and the source text has to say so although the ascent is rated
  // throughout.
  const way = [leg('skin', [1900, 2100], 0), leg('ski', [2100, 1900], 0, lon)];
  // Each case replaces whole fields of the issue. The estimate needs its "coverage" emptied as
  // well, so that no service vouches for the bulletin that is still in the file.
  const held = { ...issue(), ...more };
  const told = { issue: () => held, phone: phone({ 11: TWO_NETWORKS }) };
  expect(hazardWords(told, way).lines[0]?.small).toContain(words);
  const about = hazardWords(told, way).lines[0]?.small;
  // The source text is told in two places, and both have to give the same one.
  expect(createTourLevels(told)(way).levels?.about).toBe(about);
});

test('a tour of lifts and pistes is told by its pistes, with what the afternoon brings', () => {
  // Carries people up to 2,500 m, above the 2,000 m line, yet neither level 3 nor those heights
  // may turn up in the texts.
  const ride = leg('lift', [1500, 2500], 0, 11.5);
  // Nobody climbs here, so the shares are of the route. The piste faces south, where wet snow
  // counts only later in the day: its core zone is 0 % in the morning and 100 % in the afternoon.
  const texts = textsOf([ride, leg('piste', [1900, 1500], 180)], { 11: TWO_NETWORKS });
  // The level is the same all day, and the slopes that it speaks of are not.
  expect(texts.slice(0, 3)).toEqual([
    'In the morning: 100 % of the route is in level 2 (moderate) terrain (1,500-1,900 m).',
    "In the afternoon: 100 % of the route is in level 2 (moderate) terrain (1,500-1,900 m); 100 % is in the bulletin's core zone (S-facing).",
    expect.stringMatching(/: Danger of wet-snow avalanches on S slopes, in the afternoon\.$/),
  ]);
  // With the ride alone no stretch is left to tell of, so not even the missing coverage bytes lead
  // to a line.
  expect(textsOf([ride], {})).toEqual([]);
});

test.each(['morning', 'afternoon'] as const)(
  'a day of rising danger is told by both halves of it, with the %s shown',
  (period) => {
    const [known] = DAILY.bulletins ?? [];
    // The later half has level 3 above 2,000 m only. The climb from 1,900 to 2,100 m gives each
    // end 50 m, hence 50 % in the afternoon.
    const danger = { earlier: [{ lvl: 2 }], later: [{ lvl: 3, lo: 2000 }, { lvl: 2 }] };
    const daily = { ...DAILY, bulletins: [{ ...known!, danger }] };
    // The half that is not shown, resting on the same file, so that both can be worked out
    // whichever is shown.
    const other = { period: period === 'morning' ? 'afternoon' : 'morning', daily } as const;
    const held = { ...issue(daily), period, other };
    const none = Float32Array.of(0, 0);
    const on = Float32Array.of(1, 1);
    // The slopes were searched for one half only, and the same arrays serve both cases.
    const hazards = { on, msa: none, under: none, below: none, underDist: none };
    const up = [{ ...leg('skin', [1900, 2100], 0), hazards: hazards as unknown as RouteHazards }];
    const { lines } = hazardWords({ issue: () => held, phone: phone({ 11: TWO_NETWORKS }) }, up);
    // The line about slopes carries the name of the shown half, since its result holds for no
    // other.
    expect(lines[2]?.text).toMatch(
      period === 'morning' ? /^In the morning: 100 m .* rates high/ : /^In the afternoon: 100 m/,
    );
    // Morning comes first in both cases: the order follows the day and not the half that is shown.
    expect(lines.slice(0, 2).map(({ text }) => text)).toEqual([
      'In the morning: 100 % of the ascent is in level 2 (moderate) terrain (1,900-2,100 m).',
      'In the afternoon: 50 % of the ascent is in level 3 (considerable) terrain (around 2,100 m).',
    ]);
  },
);

test('slopes are told by half of the day where one brings other dangers, though the level stays', () => {
  const [all, none] = [1, 0].map((value) => Float32Array.of(value, value));
  const found = { on: all, msa: none, under: none, below: none, underDist: none };
  const hazards = found as unknown as RouteHazards;
  // Both heights are below 2,000 m, so the level is 2 all day. The wet snow of the afternoon still
  // changes which slopes are dangerous.
  const up = [{ ...leg('skin', [1900, 1950], 0), hazards }];
  const { lines } = hazardWords({ issue, phone: phone({ 11: TWO_NETWORKS }) }, up);
  // The level needs no half in front of it, but the slopes do, because only the morning's were
  // searched.
  expect(lines.slice(0, 2).map(({ text }) => text)).toEqual([
    expect.stringMatching(/^100 % of the ascent is in level 2/),
    expect.stringMatching(/^In the morning: 100 m .* rates high/),
  ]);
  // Silence would speak for the whole day.
  const calm = terrainFacts([{ ...up[0]!, hazards: { ...hazards, on: none } }], {
    half: 'morning',
  });
  // Nothing was found on or above the route, and still a line is told, as the other half may
  // differ.
  expect(calm[0]?.text).toMatch(/^The slopes are searched for the shown half/);
  // No halves are listed as the levels do not differ, while "half" is still set for the sake of
  // the slopes.
  expect(createTourLevels({ issue })(up)).toMatchObject({
    levels: { danger: { level: 2, halves: [] } },
    half: 'morning',
  });
  // The slopes above may lie in another region than the route.
  const beyond = [12.003, 12.01].map((lon) => leg('skin', [1900, 1950], 0, lon));
  // 470 m from the region's north-east corner.
  const aslant = { ...leg('skin', [1900, 1950], 0, 12.0045), lat: Float64Array.of(48.003, 48.003) };
  // All three lie outside R and have no level. At this latitude 0.003° of longitude is about 230 m
  // and 0.01° about 760 m, so the first is near enough for R's slopes to matter and the second is
  // not. The third is beyond a corner, so its distance has to be taken aslant.
  expect([...beyond, aslant].map((way) => createTourLevels({ issue })([way]))).toEqual([
    { day: '2027-01-20', levels: null, half: 'morning' },
    { day: '2027-01-20', levels: null, half: null },
    { day: '2027-01-20', levels: null, half: 'morning' },
  ]);
});

test.each([
  ['an earlier issue that still holds', '2027-01-20'],
  ['the issue of a day that a link asks for', '2027-01-19'],
])('%s is told under the day that it was looked up for', (_, want) => {
  // The file is of the 19th in both cases. The first therefore shows that the day told is the one
  // wanted and not the file's own.
  const held = { ...issue(), state: { ...state, want } };
  const up = [leg('skin', [1900, 2100], 0)];
  expect(createTourLevels({ issue: () => held })(up)).toMatchObject({
    day: want,
    levels: { danger: { level: 3 } },
  });
});

test('coverage that is known in part never passes for whole', () => {
  const up = [leg('skin', [1000, 1100], 0), leg('skin', [1100, 1200], 0, 11.5)];
  const unread = 'Part of the coverage data could not be read.';
  // The leg at 11.5 has no byte and counts as failed, so the sentence that there is no gap must
  // not appear.
  expect(textsOf(up, { 11: TWO_NETWORKS }).at(-1)).toBe(unread);
  // The gap is still told, in front of the warning. Its 100 % is the share of what could be read:
  // 100 m of 200 m are known, and all of those are without network.
  expect(textsOf(up, { 11: NO_NETWORK }).slice(-2)).toEqual([
    "About 100 % of the ascent (100 m) is outside every operator's coverage forecast.",
    unread,
  ]);
});

// Pairs of metres stand on both sides of a limit: 19 m on a slope is left out and 20 m is told.
// The other cases also show the rounding, 1,250 m to 1.3 km, 82 m to about 80 m and a drop of 23 m
// to about 25 m.
test.each<[Partial<Record<'on' | 'under' | 'below', number>>, metres: number, RegExp[]]>([
  [{ on: 1 }, 19, []],
  [
    { on: 1 },
    20,
    [/^20 m of the route crosses slopes .* rates high today/, /^Cliffs under about 30 m/],
  ],
  [
    { under: 1 },
    1250,
    [/^1\.3 km .* under slopes rated high today \(nearest about 80 m/, /^Cliffs/],
  ],
  [{ under: 0.667 }, 40, []],
  [{ under: 0.667, below: 23 }, 50, [/^50 m .* rated elevated/, /largest drop about 25 m/]],
])('%j for %d m', (found, metres, texts) => {
  // A quantity that the case leaves out is 0, which means rated but without a finding; NaN would
  // mean that nobody rates it.
  const both = (value = 0) => Float32Array.of(value, value);
  const hazards = {
    on: both(found.on),
    msa: both(35),
    under: both(found.under),
    below: both(found.below),
    underDist: both(82),
    coarse: true,
  } as Partial<RouteHazards> as RouteHazards;
  const facts = terrainFacts([{ mode: 'skin', s: Float64Array.of(0, metres), hazards }]);
  // The note on small cliffs comes only along with a finding, so the short stretches give an empty
  // list although the ground is coarse.
  expect(facts).toHaveLength(texts.length);
  texts.forEach((text, i) => void expect(facts[i]?.text).toMatch(text));
  // The same findings under a lift are not told, since nobody moves over that ground.
  expect(terrainFacts([{ mode: 'lift', s: Float64Array.of(0, metres), hazards }])).toEqual([]);
  // Where little is found on coarse ground, much may be there.
  const leg = { mode: 'skin', s: Float64Array.of(0, metres), hazards, groundM: 123 } as const;
  // Once the spacing of the heights is known, 123 m told as 120 m, the caveat is the last line in
  // every case, even where nothing else was found.
  const last = terrainFacts([leg]).at(-1)?.text;
  expect(last).toMatch(/^The search had only heights 120 m apart .* greater than shown/);
});

test.each([
  [[0.3, Number.NaN], 'part of the route'],
  [[Number.NaN, Number.NaN], 'the whole route'],
])('ground that nobody rates is no safe ground: %j', (on, where) => {
  const none = Float32Array.of(0, 0);
  // The 0.3 of the first case is rated but too low to be told, so the warning about the NaN sample
  // stands alone.
  const found = { on: Float32Array.from(on), msa: none, under: none, below: none, underDist: none };
  const hazards = found as unknown as RouteHazards;
  const way = [{ mode: 'skin', s: Float64Array.of(0, 100), hazards } as const];
  const warning = (of: string) => ({
    text: `For ${of} there is no bulletin: the avalanche danger there is not known.`,
    isWarning: true,
  });
  expect(terrainFacts(way)).toEqual([warning(where)]);
  // The levels are those of the ascent, and the way down may leave all regions.
  expect(terrainFacts(way, { hasLevels: true })).toEqual([warning('part of the route')]);
});
