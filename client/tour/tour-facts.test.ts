/*
 * Checks the numbers, tracks and parts of tours on small made-up data whose results can be worked
 * out by hand. Legs of chosen lengths and slopes go through the summary, and a plane rising to the
 * north is the ground for the zigzag. climbOf builds a route from stretches of given steepness,
 * has it split and joined again, and hands its parts to a table of cases. The last tests take
 * plain objects for legs, lines and a tour page.
 */
import { expect, test, vi } from 'vitest';
import type { LonLat } from '../geo/lon-lat.ts';
import { addLeg } from '../route/document/edit.ts';
import { toGpx } from '../route/document/gpx.ts';
import { newRoute } from '../route/document/new-route.ts';
import { legs, nodes } from '../route/document/read.ts';
import { type LegStatsRecord, legStats } from '../route/stats/leg-stats.ts';
import { type PathStatsRecord, pathStats } from '../route/stats/path-stats.ts';
import { loadTourPage, pageBucket, summaryOf } from './pages/tour-page.ts';
import { waysDown } from './pages/ways-down.ts';
import { classifyGraphParts, joinGraphParts } from './parts/by-slope.ts';
import { partColor, partKey, partOf } from './parts/part.ts';
import { offsetOverlappingPolys } from './parts/side-by-side.ts';
import { avyWorst, noSnowDataM, type SummedLeg, tourSummary } from './summary.ts';
import { switchbacks } from './switchbacks.ts';

const DEG_M = 1 / 111_320;
const tan = (deg: number) => Math.tan((deg * Math.PI) / 180);

test('a summary counts legs by their kind, and slopes by their length', () => {
  // A slope belongs to the stretch that ends at its sample, so the first 0 is never read: each leg
  // has 50 m at 32° and 50 m at 41°.
  const leg = (mode: SummedLeg['mode'], stats: object): SummedLeg => ({
    mode,
    s: [0, 50, 100],
    slope: [0, 32, 41],
    stats: { mode, up: 0, down: 0, length: 0, seconds: 0, coverage: 1, ...stats } as LegStatsRecord,
  });
  const summary = tourSummary(
    [
      leg('lift', { seconds: 600, up: 500 }),
      { ...leg('skin', { length: 6000, up: 1200 }), back: true },
      leg('piste', { down: 1200 }),
      leg('walk', { length: 1000, up: 80, coverage: 0.9 }),
    ],
    { skiDown: 900, otherDown: 300, avyUnder: 2 / 3 } as PathStatsRecord,
  );
  expect(summary.down).toBe(1200);
  // Rows keep the order of kinds, not of legs, so the lift comes last. The walk's ground is known
  // along 0.9 of it, too little to tell a climb, hence NaN rather than 80.
  expect(summary.legs.map(({ kind, up }) => [kind, up])).toEqual([
    ['skin', 1200],
    ['ski', 0],
    ['walk', Number.NaN],
    ['lift', 500],
  ]);
  expect([...summary.over]).toEqual([
    [30, 1],
    [35, 0.5],
    [40, 0.5],
  ]);
  expect(summary.avy).toEqual({ on: null, under: 'elevated', read: true });
  // 3 × 0.34 = 1.02 rounds to 1, so a value near a third still finds its class.
  expect(avyWorst({ avyOn: 0.34, avyUnder: Number.NaN }).on?.key).toBe('low');
});

test('a descent that another way leaves and joins stays one, and each lift is a ride', () => {
  // Skin and ski each come in two runs. The two lifts stand in one run yet count as two, since
  // lifts are counted by leg.
  const modes = ['lift', 'lift', 'skin', 'ski', 'ski', 'ski', 'skin', 'ski'] as const;
  const way = modes.map((mode) => legStats({ mode, s: [0, 100], h: [0, 10] }));
  const { legs: rows } = tourSummary(
    way.map((stats) => ({ mode: stats.mode, s: [0, 100], stats })),
    pathStats(way),
  );
  expect(rows.map(({ kind, n }) => [kind, n])).toEqual([
    ['skin', 2],
    ['ski', 2],
    ['lift', 2],
  ]);
});

test('ground without a forecast counts by its length, but not under a lift', () => {
  // The stretches are 50, 250 and 100 m, and only the last lacks a depth: the leading NaN ends no
  // stretch, and 0 is a known depth. That gives 100 m, 200 m there and back, and none for the
  // lift.
  const leg = {
    mode: 'skin',
    s: [0, 50, 300, 400],
    depth: [Number.NaN, 0, 1.2, Number.NaN],
  } as const;
  expect(noSnowDataM([leg, { ...leg, back: true }, { ...leg, mode: 'lift' }])).toBe(300);
});

test('a slope too steep for skins is climbed in turns beside the line', () => {
  const up = (deg: number) => (_: number, lat: number) => (lat / DEG_M) * tan(deg);
  const line: LonLat[] = Array.from({ length: 21 }, (_, i) => [0, 10 * i * DEG_M]);
  const track = switchbacks(line, up(35));
  const sides = track.map(([lon]) => lon / DEG_M);
  // A precision of -1 allows less than 5 m either way. The track turns only after a step has
  // passed the half width of 15 m, and a step of 4 m goes about 3.4 m sideways here.
  expect([Math.max(...sides), Math.min(...sides)]).toEqual([
    expect.closeTo(17, -1),
    expect.closeTo(-17, -1),
  ]);
  // track[i] is the point before, as the slice drops the first. The last stretch is left out
  // because it jumps to the line's own end and is not held to the grade.
  const grades = track.slice(1, -1).map(([lon, lat], i) => {
    const [fromLon, fromLat] = track[i]!;
    return ((lat - fromLat) * tan(35)) / Math.hypot(lon - fromLon, lat - fromLat);
  });
  expect(Math.max(...grades)).toBeCloseTo(tan(20), 6);
  expect([track[0], track.at(-1)]).toEqual([line[0], line.at(-1)]);
  const gentle = switchbacks(line, up(18)).map(([lon]) => Math.abs(lon));
  expect(Math.max(...gentle)).toBe(0);
  expect(switchbacks(line, () => 5)).toEqual(line);
});

/** To the north, with the given steepness by metres. */
function climbOf(
  slopes: readonly (readonly [metres: number, deg: number])[],
  mode: 'skin' | 'ski',
) {
  const document = newRoute({});
  const total = slopes.reduce((sum, [metres]) => sum + metres, 0);
  addLeg(document, {
    coords: [
      [0, 0],
      [0, total * DEG_M],
    ],
    mode,
  });
  // Spends the distance stretch by stretch: 350 m into 300 m at 25° and 150 m at 42° gives 300 ×
  // tan 25° + 50 × tan 42°, about 185 m.
  const heightAt = (_: number, lat: number) => {
    let [left, height] = [lat / DEG_M, 0];
    for (const [metres, deg] of slopes) {
      const here = Math.min(left, metres);
      height += here * tan(deg);
      left -= here;
      if (left <= 0) break;
    }
    return height;
  };
  classifyGraphParts(document, heightAt);
  // In other programs, flags stand only where skis are carried.
  const written = structuredClone(document);
  // Joining works in place, so it is tried on a copy first: the split legs are still needed for
  // the modes and parts below.
  joinGraphParts(written);
  const flags = toGpx(written).match(/<type>transition/g)?.length ?? 0;
  const modes = legs(document).map(({ properties }) => properties.mode);
  const carried = modes.map((each) => each === 'boot');
  // From skin to boot and back to skin makes two changes, so two flags; a change between skin and
  // ski adds none.
  expect(flags).toBe(carried.filter((each, i) => i > 0 && each !== carried[i - 1]).length);
  const parts = legs(document).map(({ properties: { part } }) => part);

  joinGraphParts(document); // the editor knows ways of travel only
  const travelled = modes.filter((each, i) => each !== modes[i - 1]);
  expect(legs(document).map(({ properties }) => properties.mode)).toEqual(travelled);
  expect(nodes(document)).toHaveLength(travelled.length + 1);
  return parts;
}

// Stretches are metres and degrees, negative where the ground falls along the line. Some cases
// differ in length alone: 150 m at 42° is climbed on foot, 30 m is not; a rise of 300 m breaks a
// descent, 60 m does not.
test.each<[string, Parameters<typeof climbOf>, readonly string[]]>([
  [
    'a steep wall is climbed on foot',
    [
      [
        [300, 25],
        [150, 42],
        [300, 25],
      ],
      'skin',
    ],
    ['climb', 'boot', 'climb'],
  ],
  [
    'a short bank is not',
    [
      [
        [300, 25],
        [30, 42],
        [300, 25],
      ],
      'skin',
    ],
    ['climb'],
  ],
  [
    'skis glide on gentle ground',
    [
      [
        [300, -25],
        [200, -7],
        [300, -25],
      ],
      'ski',
    ],
    ['descent', 'glide', 'descent'],
  ],
  [
    'flat ground is a slog',
    [
      [
        [300, -25],
        [200, -2],
        [300, -25],
      ],
      'ski',
    ],
    ['descent', 'slog', 'descent'],
  ],
  [
    'a way home leads over a ridge on skins',
    [
      [
        [600, -25],
        [300, 25],
        [600, -25],
      ],
      'ski',
    ],
    ['descent', 'climb', 'descent'],
  ],
  [
    'but not over a bump',
    [
      [
        [600, -25],
        [60, 25],
        [600, -25],
      ],
      'ski',
    ],
    ['descent'],
  ],
  [
    'a way up leads through a valley on skis',
    [
      [
        [600, 25],
        [300, -25],
        [600, 25],
      ],
      'skin',
    ],
    ['climb', 'descent', 'climb'],
  ],
])('%s', (_, [slopes, mode], parts) => {
  expect(climbOf(slopes, mode)).toEqual(parts);
});

test('parts have one colour each, and a key in their own order', () => {
  const leg = (mode: 'skin' | 'ski' | 'walk' | 'lift', part?: 'ski') => ({
    properties: { mode, ...(part && { part }) },
  });
  expect(partOf(leg('skin', 'ski'))).toBe('descent');
  expect(partColor(leg('walk'), { up: 0, down: 1 })).toBe(partColor(leg('ski')));
  expect(partKey([leg('lift'), leg('ski'), leg('skin')]).map(({ part }) => part)).toEqual([
    'climb',
    'descent',
    'lift',
  ]);
});

test('up and down the same line are drawn side by side', () => {
  const lat = [0, 100, 200, 300].map((m) => m * DEG_M);
  const up = { lon: [0, 0, 0, 0], lat, dir: 'up' as const };
  const down = { ...up, lat: lat.toReversed(), dir: 'down' as const };
  // An offset's side depends on the direction of the line. These two run opposite ways, so equal
  // signs part them; when both run the same way, as below, the signs must differ.
  expect(offsetOverlappingPolys([up, down]).map(({ offsets }) => offsets?.[0])).toEqual([2.4, 2.4]);
  const same = offsetOverlappingPolys([up, { ...up, dir: 'down' as const }]);
  expect(same.map(({ offsets }) => offsets?.[0])).toEqual([2.4, -2.4]);
  const far = { ...down, lon: lat.map(() => 50 * DEG_M) };
  expect(offsetOverlappingPolys([up, far])[1]).toBe(far);
});

test('a page offers its own ways down first, and its best text', async () => {
  expect([pageBucket('abc'), pageBucket(42)]).toEqual(['11', '03']);
  // The first way down has no conns and is dropped, yet the others keep their places in the list
  // as keys. records may be a number or a list, and here the way with three becomes the default
  // over the one with two.
  const page = {
    down: [
      { conns: [] },
      { conns: [1], records: 2 },
      { conns: [2], to: 'hut:1', records: ['a', 'b', 'c'] },
    ],
    other_descents: [{ conns: [3], evidence: ['retrace', 'recorded'] }],
    texts: [
      { field: 'remarks', text: 'much longer than the other' },
      { field: 'description', text: ' Short ', src: 'camptocamp' },
    ],
  };
  const { list, defaultKey } = waysDown(page);
  expect(list.map(({ key }) => key)).toEqual(['own:1', 'own:2', 'objective:0']);
  expect([defaultKey, list[1]!.name, list[2]!.evidence]).toEqual([
    'own:2',
    'hut:1',
    'retrace, recorded',
  ]);
  expect(summaryOf(page)).toEqual({
    text: 'Short',
    lang: '',
    src: 'camptocamp',
    credit: 'Camptocamp',
  });
  const read = vi.fn(async () => ({ abc: page }));
  expect(await loadTourPage('abc', read, 'graph')).toBe(page);
  expect(read).toHaveBeenCalledWith('graph/tour/11.json');
  // Plain objects inherit toString, so a lookup that took inherited names would find a function
  // here instead of no page.
  expect(await loadTourPage('toString', read, 'graph/')).toBeNull();
});
