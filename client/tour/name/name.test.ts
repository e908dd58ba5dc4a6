/*
 * Checks tour naming from the bottom up: steepness along a line, then difficulty, then the
 * shortening of single names, and last whole titles from nameTour and nameDoc. The title tests
 * build a route document with the tour helper, which returns it along with one set of facts a leg,
 * so no terrain has to load. Facts that a case leaves out come from NO_FACTS. The language set by
 * speak is shared state, so the test that changes it has to put it back.
 */
import { expect, test } from 'vitest';
import { speak } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, type NewLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { byId } from '../../route/document/read.ts';
import { setTitle } from '../../route/document/title.ts';
import type { NodeKind, TourNode } from '../../route/document/types.ts';
import { sustained } from '../../route/stats/sustained.ts';
import { bandOf, reasonText, tourDifficulty } from './difficulty.ts';
import { cut, eleOf, firstName, type NamedPlace, stopLabel, stripTown } from './labels.ts';
import type { LegFacts } from './leg-facts.ts';
import { legFacts, trackProfile } from './leg-facts.ts';
import { type NameOptions, nameDoc, nameTour, UNTITLED } from './name-tour.ts';

const evenly = (n: number, value: (i: number) => number) =>
  Array.from({ length: n }, (_, i) => value(i));

test('an angle counts when it is held, and a gap says nothing', () => {
  const s = evenly(21, (i) => 10 * i);
  // Samples are 10 m apart, so 38 degrees is held from 50 m to 100 m and counts in full.
  const slope = evenly(21, (i) => (i >= 5 && i <= 10 ? 38 : 25));
  expect(sustained(slope, s)).toBe(38);
  // One sample of 45 at 70 m is not held, so the result stays at the 25 around it.
  expect(
    sustained(
      evenly(21, (i) => (i === 7 ? 45 : 25)),
      s,
    ),
  ).toBe(25);
  // On a line of 30 m in all, the gentlest of its angles is what was held: 30.
  expect(sustained([30, 31, 32, 33], [0, 10, 20, 30])).toBe(30);
  // The unknown sample must give NaN, not be skipped as if the ground beside it went on.
  expect(sustained([30, Number.NaN, 32, 33], [0, 20, 40, 60])).toBeNaN();
});

test('the track is as steep as it climbs, whatever the ground beside it', () => {
  const s = evenly(61, (i) => 5 * i);
  // Heights rise by tan 42°, about 0.9 m a metre, so the track itself is 42 degrees steep at each
  // point.
  const climb = Math.tan((42 * Math.PI) / 180);
  const facts = trackProfile(
    s.map((m) => m * climb),
    s,
  );
  expect([facts.lineSteep, facts.trackSustained100]).toEqual([
    expect.closeTo(42, 6),
    expect.closeTo(42, 6),
  ]);
  // The whole line is above 40 degrees, so all its height counts: 300 m of line give about 270 m.
  expect(facts.vert40).toBeCloseTo(300 * climb, 6);
  // The first 19 points end at 90 m, too short for an angle sustained over 100 m: unknown, not 0.
  const short = s.slice(0, 19);
  expect(
    trackProfile(
      short.map((m) => m * climb),
      short,
    ).trackSustained100,
  ).toBeNaN();
  // Heights from 105 m to 195 m are missing. The climb across the hole is not counted, which
  // leaves 100 m of line on either side and about 180 m of height.
  const holed = s.map((m) => (m > 100 && m < 200 ? Number.NaN : m * climb));
  expect(trackProfile(holed, s).vert40).toBeCloseTo(200 * climb, 6);

  // An unknown share of dangerous slopes must not read as exposed.
  const stats = { length: 120, up: 0, down: 0, avyOnShare: Number.NaN } as never;
  const boot = legFacts({ mode: 'boot', s, h: s, slope: s, stats });
  expect([boot.bootM, boot.avyExposed, boot.hTop]).toEqual([120, false, 300]);
  // The same heights give a lift no steepness, since nobody climbs its line.
  expect(legFacts({ mode: 'lift', s, h: s, stats }).lineSteep).toBeNaN();
});

/**
 * Both bases are spread into the cases below, which then differ by the one or two facts they are
 * about.
 */
const rated = { mode: 'skin', steep: 20, lineSteep: 20, trackSustained100: 20 } as const;
const steep = { ...rated, steep: 46, lineSteep: 44, trackSustained100: 44, vert35: 100 };
// Cases come in pairs around one change. The gentle leg turns from easy to moderate between 600 m
// and 900 m of climbing, and the steep one from very difficult to extreme. Ground of 44 degrees
// beside a track of 28 gives moderate, while a road of 44 degrees stays easy. With no steepness
// known there is no level at all, which is not the same as easy.
test.each<[string, Parameters<typeof tourDifficulty>, string | undefined]>([
  ['unknown ground', [[{ mode: 'ski' }]], undefined],
  ['a gentle small tour', [[rated], { totalAsc: 600 }], 'easy'],
  ['a gentle long one', [[rated], { totalAsc: 900 }], 'moderate'],
  ['a bootpack', [[rated, { mode: 'boot', up: 40 }], { totalAsc: 600 }], 'moderate'],
  ['a bank beside the track', [[{ ...rated, lineSteep: 28, steep: 44 }]], 'moderate'],
  ['a steep forest road', [[{ ...rated, lineSteep: 44, ref: { kind: 'road' } }, rated]], 'easy'],
  ['a steep but short pitch', [[steep], { totalAsc: 600 }], 'very difficult'],
  ['the same on a real tour', [[steep], { totalAsc: 900 }], 'extreme'],
  ['a huge day', [[{ ...rated, lineSteep: 39, steep: 39 }], { totalAsc: 2300 }], 'extreme'],
])('%s', (_, [legs, options], word) => {
  expect(tourDifficulty(legs, options)?.word).toBe(word);
});

test('an easy tour below dangerous slopes is told as moderate because of them, a long one is moderate anyway', () => {
  // The reason is told where the exposure is what raised the level. At 900 m the climb alone makes
  // it moderate, so reasonText adds nothing.
  const exposed = [{ ...rated, avyExposed: true }];
  const told = (totalAsc: number) => {
    const level = tourDifficulty(exposed, { totalAsc });
    return level && level.word + reasonText(level);
  };
  expect([600, 900].map(told)).toEqual(['moderate because of the slope risk', 'moderate']);
});

test('a band is left only with a margin', () => {
  // Coming from band 1, 36.4 and 24.6 degrees still stay in it, while 36.6 and 24.4 leave it. This
  // keeps a title from flickering as a route is edited near a limit.
  expect([36.4, 36.6, 24.6, 24.4].map((deg) => bandOf(deg, 1))).toEqual([1, 2, 1, 0]);
});

test('names are shortened as one would say them', () => {
  // The town goes where the rest names the place by itself. "bus stop" is added where the name
  // could be taken for something else, here a summit.
  expect(stopLabel('bus', 'Sölden, Gaislachkoglbahn')).toBe('Gaislachkoglbahn');
  expect(stopLabel('bus', 'Vent, Wildspitze')).toBe('Wildspitze bus stop');
  // "Post" alone would say nothing, so the town is kept instead.
  expect(stopLabel('bus', 'Realp, Post')).toBe('Realp bus stop');
  expect(stopLabel('train', 'Andermatt, Bahnhof')).toBe('Andermatt station');
  expect([stopLabel('train', 'Steinach'), stopLabel('train', 'Brenner Bahnhof')]).toEqual([
    'Steinach station',
    'Brenner Bahnhof',
  ]);
  // The town's own addition goes with it, but "im Sulztal" and "di Castrozza" below belong to the
  // name and leave nothing to strip.
  expect(stripTown('St. Anton a.A. Galzigbahn')).toBe('Galzigbahn');
  expect(stripTown('Neustift Volderau Ort')).toBe('Volderau Ort');
  expect(stripTown('Gries im Sulztal')).toBe('Gries im Sulztal');
  expect(stripTown('San Martino di Castrozza')).toBe('San Martino di Castrozza');
  // "St.", "San", "Sant" and "La" are no names by themselves, so the word after them is kept too.
  const towns = [
    ['Gries im Sulztal', 'Gries'],
    ['St. Leonhard Gemeindeamt', 'St. Leonhard'],
    ['Vent Ortsmitte', 'Vent'],
    ['San Martino di Castrozza', 'San Martino'],
    ['Sant Julià de Lòria', 'Sant Julià'],
    ['La Thuile Piazza', 'La Thuile'],
  ];
  expect(towns.map(([label]) => firstName(label!))).toEqual(towns.map(([, name]) => name));
  // Cuts fall between words, and the ellipsis counts towards the 24: with "den" it would be 26. In
  // the next one the dash left hanging at the end goes as well.
  expect(cut('Hintere Schwärze über den Marzellferner', 24)).toBe('Hintere Schwärze über…');
  expect(cut('Monte Cevedale - Zufallspitze', 24)).toBe('Monte Cevedale…');
  // A small number of metres in a name is not taken for its height.
  expect([eleOf('Zuckerhütl 3507 m'), eleOf('Camp 12 m')]).toEqual([3507, Number.NaN]);
});

type Point = readonly [at: LonLat, kind?: NodeKind, name?: string];
/**
 * A leg gives only where it leads to; it starts where the one before it ended.
 */
type Leg = Omit<NewLeg, 'coords' | 'to'> & {
  readonly to: Point;
  readonly facts?: Partial<LegFacts>;
};

/** A route through its points, one leg after another. */
function tour(start: Point, ...legs: readonly Leg[]) {
  const document = newRoute({});
  let at = start[0];
  const points: Point[] = [start];
  const facts: LegFacts[] = [];
  for (const { to, facts: known, ...wish } of legs) {
    addLeg(document, { ...wish, coords: [at, to[0]] });
    at = to[0];
    points.push(to);
    facts.push({ ...NO_FACTS, ...known });
  }
  // Points are matched to nodes by exact coordinates, and the first match wins. A way back to the
  // start may therefore leave out kind and name: it takes them from the start point.
  const ids = new Map<string, Point>();
  for (const feature of document.features) {
    if (feature.properties?.velmora !== 'node') continue;
    const [lon, lat] = (feature as TourNode).geometry.coordinates;
    const point = points.find(([place]) => place[0] === lon && place[1] === lat);
    if (point) ids.set(feature.id as string, point);
  }
  for (const [id, [, kind, name]] of ids) {
    Object.assign((byId(document, id) as TourNode).properties, kind && { kind }, name && { name });
  }
  // The facts are in the order of the legs, which is how nameTour reads an array.
  return { document, options: { facts } satisfies NameOptions };
}
/**
 * Coverage of 1 marks the ground as known, so estimate leaves up and down alone. A length of NaN
 * makes readLeg measure the line instead, and hTop of NaN gives the leg no highest point.
 */
const NO_FACTS = {
  coverage: 1,
  length: Number.NaN,
  up: 0,
  down: 0,
  hTop: Number.NaN,
  top: null,
  steep: 24,
  lineSteep: 22,
  trackSustained100: 22,
} as unknown as LegFacts;

const HARD = { steep: 44, lineSteep: 42, trackSustained100: 41 };

const NONE = Number.NaN;
const VENT: Point = [[10.91, 46.86], 'bus', 'Vent, Ort'];
const PEAK: Point = [[10.88, 46.885], 'summit', 'Wildspitze 3768 m'];
const HUT: Point = [[10.878, 46.868], 'hut', 'Breslauer Hütte 2844 m'];
/**
 * Lifts and runs share one area id, so totalsOf finds a single area and the title can say "at
 * Sölden".
 */
const area: [string, string] = ['a', 'Sölden'];
const lift = (name: string) => ({ src: 'openskimap', kind: 'lift', id: name, name, area }) as const;
const run = (name: string) =>
  ({ src: 'openskimap', kind: 'run', id: name, name, difficulty: 'easy', area }) as const;

// The freeride has 1200 m of descent off piste and none on it, above the limits of 150 m and one
// half. From Mutterbergalm the title would have 75 characters even without "bus stop", over the
// limit of 72, so the start is dropped. Gschnitz is over 2 km away: too far for an end, near
// enough for "near". Blaser is some 113 m from the end, within the 120 m for a peak, though its
// height differs by 159 m, more than topObjective accepts.
test.each<[string, ReturnType<typeof tour>, readonly NamedPlace[], string]>([
  [
    'up and down the same side',
    tour(
      VENT,
      { mode: 'skin', to: PEAK, facts: { up: 1870 } },
      { mode: 'ski', to: VENT, facts: { down: 1870 } },
    ),
    [],
    'Ski tour from Vent bus stop to Wildspitze and back · moderate',
  ],
  [
    'over a summit to a hut',
    tour(
      VENT,
      { mode: 'skin', to: PEAK, facts: { up: 1870 } },
      { mode: 'ski', to: HUT, facts: { down: 900 } },
    ),
    [],
    'Ski tour from Vent bus stop to Breslauer Hütte via Wildspitze · moderate',
  ],
  [
    'lifts with a long descent beside them',
    tour(
      [[11.006, 46.96]],
      { mode: 'lift', to: [[10.967, 46.942]], ref: lift('Gaislachkogl'), facts: { up: 1680 } },
      { mode: 'ski', to: [[10.99, 46.92]], facts: { down: 1200 } },
    ),
    [],
    'Freeride at Sölden · moderate',
  ],
  [
    'marked runs',
    tour(
      [[11.006, 46.96]],
      { mode: 'lift', to: [[10.967, 46.942]], ref: lift('Gaislachkogl'), facts: { up: 1680 } },
      { mode: 'piste', to: [[11.006, 46.96]], ref: run('1'), facts: { down: 1680 } },
    ),
    [],
    'Piste loop at Sölden · moderate',
  ],
  [
    'down a piste that has but a number',
    tour(
      VENT,
      { mode: 'skin', to: PEAK, facts: { up: 1870 } },
      { mode: 'piste', to: [[10.9, 46.9]], ref: run('12'), facts: { down: 900 } },
    ),
    [],
    'Ski tour from Vent bus stop via Wildspitze · moderate',
  ],
  [
    'a route that names nothing',
    tour([[11.4, 47.2]], { mode: 'skin', to: [[11.42, 47.22]], facts: { up: 700 } }),
    [{ name: 'Gschnitz', kind: 'village', lon: 11.43, lat: 47.2, ele: null }],
    'Ski tour near Gschnitz · easy',
  ],
  [
    'a long way that would lose its end',
    tour(
      [[10.87, 46.95], 'bus', 'Mittelberg Gletscherexpress'],
      { mode: 'skin', to: PEAK, facts: { up: 2300 } },
      { mode: 'ski', to: [VENT[0], 'bus', 'Vent Ortsmitte'], facts: { down: 1870 } },
    ),
    [],
    'Ski tour from Mittelberg to Vent via Wildspitze · moderate',
  ],
  [
    'a long way to a summit and back',
    tour(
      [[11.15, 47.01], 'bus', 'Mutterbergalm'],
      {
        mode: 'skin',
        to: [[11.13, 47.04], 'summit', 'Wildes Hinterbergl 3288 m'],
        facts: { up: 1840, ...HARD },
      },
      { mode: 'ski', to: [[11.15, 47.01]], facts: { down: 1840 } },
    ),
    [],
    'Ski tour to Wildes Hinterbergl and back · very difficult',
  ],
  [
    'a long lift and a gentle way to ground that is not known',
    tour(
      VENT,
      { mode: 'lift', to: [[10.88, 46.86]], ref: lift('Wildspitz'), facts: { length: 9000 } },
      { mode: 'skin', to: HUT, facts: { up: 700 } },
      { mode: 'skin', to: PEAK, facts: { length: 100, coverage: 0, steep: NONE, lineSteep: NONE } },
    ),
    [],
    'Ski tour from Vent bus stop to Wildspitze',
  ],
  [
    'a peak at its highest point',
    tour([[11.4, 47.2]], {
      mode: 'skin',
      to: [[11.42, 47.22]],
      facts: { up: 700, hTop: 2400, top: [11.42, 47.22] },
    }),
    [
      { name: 'Blaser', kind: 'peak', lon: 11.4215, lat: 47.22, ele: 2241 },
      { name: 'Trins', kind: 'village', lon: 11.401, lat: 47.201 },
    ],
    'Ski tour from Trins to Blaser · easy',
  ],
])('%s', (_, { document, options }, places, title) => {
  expect(nameTour(document, { ...options, places }).title).toBe(title);
});

test('a long title has the first words of its ends, where a language puts the stop before its name too', () => {
  // The stop's word now comes first, so it must be taken off before the first word is picked, or
  // both ends would be called "Haltestelle".
  speak({ '{stop} bus stop': 'Haltestelle {stop}' });
  const { document, options } = tour(
    [[10.87, 46.95], 'bus', 'Mittelberg Gletscherexpress'],
    { mode: 'skin', to: PEAK, facts: { up: 2300 } },
    { mode: 'ski', to: [VENT[0], 'bus', 'Vent Ortsmitte'], facts: { down: 1870 } },
  );
  // With full names but no stop words it would have 85 characters; with first words it has 58.
  expect(nameTour(document, options).title).toBe(
    'Ski tour from Mittelberg to Vent via Wildspitze · moderate',
  );
  // Later tests expect English titles.
  speak({});
});

test('without ground a tour is named by its lengths, and a long title sheds words', () => {
  const { document } = tour(
    [[11, 47], 'bus', 'St. Leonhard im Pitztal, Mittelberg Talstation Gletscherexpress'],
    { mode: 'skin', to: [[11.03, 47.02], 'summit', 'Hintere Schwärze Nordostgipfel 3628 m'] },
    { mode: 'ski', to: [[11.05, 47.03], 'bus', 'Obergurgl, Haltestelle Festkogelbahn'] },
  );
  // No facts are given, so climbs come from the line: about 3.2 km on skins at 0.22 make some 700
  // m, enough for a tour. Steepness cannot be estimated that way, hence no level.
  const { title, tip, approx, level } = nameTour(document);
  expect([approx, level, title.length <= 72]).toEqual([true, null, true]);
  expect(title).toMatch(/^Ski tour from .* via Hintere Schwärze/);
  expect(tip).toContain('judged from the lengths');
});

test('no tour is called easy while dangerous slopes may yet be found', () => {
  const titled = (up: number) => {
    const { document, options } = tour(VENT, { mode: 'skin', to: HUT, facts: { up } });
    return nameTour(document, { ...options, isSearched: false }).title;
  };
  const title = 'Ski tour from Vent bus stop to Breslauer Hütte';
  // Only "easy" is held back. Slopes found later could not make "moderate" too harsh.
  expect([600, 900].map(titled)).toEqual([title, `${title} · moderate`]);
});

test('a tour from a lift keeps its kind while only the ground under the lift is known', () => {
  // Left at NaN, these climbs would count as 0 against 400 m by lift and make it a piste day.
  // Estimated, the skin leg adds about 500 m, more than half of the total.
  const unknown = { coverage: 0, up: NONE, down: NONE };
  const { document, options } = tour(
    [[10.85, 46.87]],
    { mode: 'lift', to: [[10.86, 46.87]], ref: lift('Karbahn'), facts: { up: 400 } },
    { mode: 'skin', to: PEAK, facts: unknown },
    { mode: 'ski', to: VENT, facts: unknown },
  );
  const { kind, approx } = nameTour(document, options);
  expect([kind, approx]).toEqual(['tour', true]);
});

test('a decision near its limit stays, and a title of a person too', () => {
  const { document, options } = tour(
    VENT,
    { mode: 'lift', to: PEAK, facts: { up: 150 } },
    { mode: 'skin', to: HUT, facts: { up: 230 } },
  );
  // 230 m on one's own is below the limit of 250 but within its margin of 40, so the last answer
  // decides. With false, the 150 m by lift and no descent off piste lead to "piste".
  const kindAfter = (own: boolean) =>
    nameTour(document, { ...options, prev: { sides: { own } } as never }).kind;
  expect([kindAfter(true), kindAfter(false)]).toEqual(['tour', 'piste']);

  expect(nameDoc(document, options)?.title).toBe(document.velmora.title);
  // Without the third argument the title counts as typed by a person, and nameDoc must leave it.
  setTitle(document, 'Mine');
  expect(nameDoc(document, options)).toBeNull();
  const empty = newRoute({});
  // The caller gets a title to show, but the document stores an empty one.
  expect([nameDoc(empty)?.title, empty.velmora.title]).toEqual([UNTITLED, '']);
});
