/*
 * Checks where a painted variant leaves a main line and joins it again, on made-up ground whose
 * distances can be worked out by hand. Main lines are built as route documents and turned into
 * profiles; a painted path is linked into a corridor, and both go with the corridor's heights into
 * `variantPlan`. Results are compared as metres along the main line. Joining and the finding of
 * tops are also tested directly, without paint. The profiles below are built once and shared
 * between tests, so no test may change them.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { type RouteProfile, routeProfile } from '../bends/route-profile.ts';
import { addLeg, addNode } from '../document/edit.ts';
import { newRoute } from '../document/new-route.ts';
import type { Mode, NodeKind } from '../document/types.ts';
import { linkStrokes } from '../strokes/corridor.ts';
import { at } from '../strokes/made-up-strokes.ts';
import { joinNear, routeTops } from './main-line.ts';
import { type VariantChoices, variantPlan } from './variant-plan.ts';

/**
 * Metres north of latitude 47, at 111,320 m to a degree. The ridge below loses 1 m of height in 4
 * m of way: 2,250 m high at 0 m north, 3,000 m at the crest, 2,250 m again at 6,000 m north. The
 * heights expected in the tests follow from this slope.
 */
const northOf = (lat: number) => (lat - 47) * 111_320;

/** A ridge across the way, its crest 3 km to the north and 3,000 m high. */
const ridge = (_: number, lat: number) => 3000 - Math.abs(northOf(lat) - 3000) / 4;

/** A leg for each mode and place, from the origin on. */
function mainLine(
  legs: readonly (readonly [mode: Mode, to: LonLat, kind?: NodeKind])[],
  heightAt = ridge,
): RouteProfile {
  const document = newRoute();
  // Each leg starts where the last one ended, so the profile's metres run on through all of them,
  // and a place passed twice has two values of `s`.
  let from = at(0);
  for (const [mode, to, kind = 'via'] of legs) {
    const node = addNode(document, { lon: to[0], lat: to[1], kind });
    addLeg(document, { coords: [from, to], mode, to: node });
    from = to;
  }
  return routeProfile(document, heightAt);
}

/**
 * Straight north over the crest, so metres along the line equal metres north, and the top is at
 * 3,000.
 */
const over = mainLine([
  ['skin', at(3000)],
  ['ski', at(6000)],
]);
/**
 * Up and down share one line: a place y metres north is at y on the way up and at 6,000 - y on the
 * way down. In `upAndBeside` it is 6,100 - y, for the 100 m across the top.
 */
const upAndBack = mainLine([
  ['skin', at(3000)],
  ['ski', at(0)],
]);
/** Its way down runs 100 m east of the way up. */
const upAndBeside = mainLine([
  ['skin', at(3000)],
  ['ski', at(3000, 100)],
  ['ski', at(0, 100)],
]);
/** Then it climbs on to a lower top. */
const upTwice = mainLine([
  ['skin', at(3000)],
  ['ski', at(3000, 100)],
  ['ski', at(500, 100)],
  ['skin', at(2500, 3000)],
]);
/** A lower top first, and the last way down 120 m beside the first one. */
const twoLaps = mainLine([
  ['skin', at(2500)],
  ['ski', at(2500, 100)],
  ['ski', at(500, 100)],
  ['skin', at(3000, -300)],
  ['ski', at(3000, 220)],
  ['ski', at(0, 220)],
]);
/**
 * Its way up is one cable with stations at 0 and 3,000 m, for paint that meets a ride between
 * them.
 */
const gondola = mainLine([
  ['lift', at(3000)],
  ['ski', at(6000)],
]);

interface Painted {
  readonly path: readonly LonLat[];
  /**
   * Left out, it is `over`; null stays null and means that there is no main line, as a default
   * replaces only undefined.
   */
  readonly main?: RouteProfile | null;
  readonly radius?: number;
  readonly choices?: VariantChoices;
}

function plan({ path, main = over, radius = 60, choices }: Painted) {
  const corridor = linkStrokes([{ path, radius }]);
  const heights = corridor.lat.map((lat, i) => ridge(corridor.lon[i]!, lat));
  return { corridor, found: variantPlan(corridor, heights, main, choices) };
}

/** Where a variant attaches, in hundreds of metres along the main line. */
function attached(painted: Painted) {
  const { found } = plan(painted);
  // A refusal gives its reason in place of the three values, so that `as` can hold either.
  if (!found.ok) return found.why;
  const near = (place: { s: number } | null) => place && Math.round(place.s / 100);
  return [found.kind, near(found.from), near(found.to)];
}

/**
 * Well out of the brush's reach: even one of 300 m, tested below, touches the main line from no
 * more than about 200 m.
 */
const east = 500;

// With `upAndBack`, paint from at(2500) down to at(500) is a descent and belongs to the way down:
// 6,000 - 2,500 = 3,500 and 6,000 - 500 = 5,500, hence 35 and 55. Painted the other way it is an
// approach, and the same places count as 5 and 25. Where the ways run 100 m apart, the kind still
// decides, even if the paint lies on the other one.
test.each<Painted & { why: string; as: unknown }>([
  {
    why: 'from the top to the way down',
    path: [at(3000), at(3300, east), at(5000, east), at(5500)],
    as: ['descent', 30, 55],
  },
  {
    why: 'from the top to another valley',
    path: [at(3000), at(3300, east), at(6000, 2000)],
    as: ['descent', 30, null],
  },
  {
    why: 'from beside the top',
    path: [at(3100, 300), at(5000, 800), at(5500)],
    as: ['descent', 30, 55],
  },
  {
    why: 'from far beside the top',
    path: [at(3100, 600), at(5000, 800), at(5500)],
    as: ['approach', null, 55],
  },
  { why: 'from another car park', path: [at(500, 900), at(2500)], as: ['approach', null, 25] },
  {
    why: 'up beside the way up',
    path: [at(500), at(800, east), at(2200, east), at(2500)],
    main: upAndBack,
    as: ['approach', 5, 25],
  },
  {
    why: 'down beside the same way',
    path: [at(2500), at(2200, east), at(800, east), at(500)],
    main: upAndBack,
    as: ['descent', 35, 55],
  },
  {
    why: 'up from the way down beside the way up',
    path: [at(500, 100), at(800, 600), at(2200, 600), at(2500, 100)],
    main: upAndBeside,
    as: ['approach', 5, 25],
  },
  {
    why: 'down from the way up beside the way down',
    path: [at(2500), at(2200, -east), at(800, -east), at(500)],
    main: upAndBeside,
    as: ['descent', 36, 56],
  },
  {
    why: 'from above, where the way down comes first',
    path: [at(2500, 1500), at(2000, 100)],
    main: upAndBeside,
    as: ['approach', null, 20],
  },
  {
    why: 'from above that the person calls another way down',
    path: [at(2500, 1500), at(2000, 100)],
    main: upAndBeside,
    choices: { kind: 'descent' },
    as: ['descent', null, 41],
  },
  {
    why: 'up to the second top',
    path: [at(500, 100), at(600, 1500), at(1800, 2900), at(2300, 2710)],
    main: upTwice,
    as: ['approach', 56, 88],
  },
  {
    why: 'down from the first way down',
    path: [at(2000, 100), at(1800, -600), at(1000, -600), at(800, 100)],
    main: twoLaps,
    as: ['descent', 31, 43],
  },
  {
    why: 'up below a gondola',
    path: [at(0), at(3000)],
    main: gondola,
    as: ['approach', 0, 30],
  },
  {
    why: 'from mid-cable to the next valley',
    path: [at(1500), at(1500, 2000)],
    main: gondola,
    choices: { split: at(1500) },
    as: ['descent', 0, null],
  },
  { why: 'along the main line', path: [at(1000, 20), at(2000, 20)], as: 'on-main' },
  {
    why: 'off the main line for a moment',
    path: [at(1000), at(1030, 45), at(1060)],
    as: 'on-main',
  },
  {
    why: 'on the main line in another lift',
    path: [at(1000), at(2000)],
    choices: { own: new Uint8Array(100).fill(1, 4, 36) },
    as: ['approach', 11, 19],
  },
  { why: 'of a single point', path: [at(1000)], as: 'empty' },
  {
    why: 'without a main line',
    path: [at(1000), at(1500)],
    main: null,
    as: ['approach', null, null],
  },
  {
    why: 'that the person calls an approach',
    path: [at(3000), at(3300, east), at(5000, east), at(5500)],
    choices: { kind: 'approach' },
    as: ['approach', 30, 55],
  },
  {
    why: 'that the person lets leave farther down',
    path: [at(3000), at(3300, east), at(5000, east), at(5500)],
    choices: { split: at(3800, 20) },
    as: ['descent', 38, 55],
  },
  {
    why: 'that the person lets end elsewhere',
    path: [at(3000), at(3300, east), at(5000, east), at(5500)],
    choices: { returns: false },
    as: ['descent', 30, null],
  },
  {
    why: 'that the person brings back',
    path: [at(3000), at(3300, east), at(5000, east)],
    choices: { returns: true },
    as: ['descent', 30, 50],
  },
])('a variant $why, also when it is read again', ({ as, ...painted }) => {
  expect(attached(painted)).toEqual(as);
  const { found } = plan(painted);
  // What the first plan found is handed back as if the variant had been stored. Reading it again
  // must not move its ends, or it would drift with each new reading.
  const held = { from: found.ok && found.from !== null, to: found.ok && found.to !== null };
  const again = { ...painted.choices, held, ...(found.ok && { fits: found.fits }) };
  expect(attached({ ...painted, choices: again })).toEqual(as);
});

test('a way down that a drag makes a way up stays where it left the main line', () => {
  // The ways up and down are 300 m apart.
  const main = mainLine([
    ['skin', at(3000)],
    ['ski', at(3000, 300)],
    ['ski', at(0, 300)],
  ]);
  // The paint climbs now, but `fits` still says that its start was chosen as a descent's. That
  // start is on the way down, at 3,000 + 300 + 500 = 3,800 m; the way up passes the same height at
  // 2,500 m.
  const choices = {
    kind: 'approach',
    held: { from: true, to: false },
    fits: { from: 'descent', to: null },
  } as const;
  expect(attached({ path: [at(2500, 300), at(2600, 1500)], main, choices })).toEqual([
    'approach',
    38,
    null,
  ]);
});

test('a variant knows which of its paint is its own', () => {
  const { corridor, found } = plan({
    path: [at(2500), at(3000), at(3300, east), at(5000, east), at(5500), at(5800)],
  });
  if (!found.ok) throw new Error(found.why);
  const { i0, i1, apex, avoidUntil, guess } = found;
  const north = (i: number) => Math.round(northOf(corridor.lat[i]!) / 100);
  // The paint follows the main line for its first 500 m and its last 300 m. Its own part is what
  // lies between, from 3,000 to 5,500 m north, and the apex is where it first gets 500 m away.
  expect([i0, apex, i1].map(north)).toEqual([30, 33, 55]);
  expect(avoidUntil).toBe(apex);
  // From the crest to 5,500 m north the ridge falls 2,500 / 4 = 625 m. A precision of -2 allows 50
  // m either way, so 610 passes.
  expect(guess).toEqual({
    startsOn: true,
    endsOn: true,
    climbs: false,
    net: expect.closeTo(-610, -2),
    up: 0,
    down: expect.closeTo(610, -2),
    top: false,
    hand: [],
  });
});

test.each([
  { radius: 40, middle: 30, end: 60 },
  { radius: 120, middle: 60, end: 120 },
  { radius: 300, middle: 80, end: 200 },
])('a brush of $radius m touches the main line from $middle m, at an end from $end m', (brush) => {
  const { radius, middle, end } = brush;
  // Paint parallel to the main line is refused as lying on it until it is too far off. For a 40 m
  // brush, 29 m is still on the line and 31 m is a variant.
  const along = (off: number) => plan({ path: [at(1000, off), at(2000, off)], radius }).found.ok;
  expect([along(middle - 1), along(middle + 1)]).toEqual([false, true]);
  // Here the paint heads away at a right angle, so that only its start can touch, which it may do
  // from farther off than its middle.
  const startsOn = (off: number) => {
    const { found } = plan({ path: [at(1000, off), at(1000, 2000)], radius });
    return found.ok && found.guess.startsOn;
  };
  expect([startsOn(end - 1), startsOn(end + 1)]).toEqual([true, false]);
});

// At 4,000 m the main line is 2,750 m high. With a rise of 17 m the paint reaches 2,767 m, and
// going back 50 m gains 12.5 m, which leaves a climb of about 4.5 m. A rise of 200 m would need
// some 800 m, so the split stays; from 3,300 m the top comes first and ends the search.
test.each([
  { why: 'stays', rise: 4, leaves: 4000, split: 4000 },
  { why: 'moves up the main line', rise: 17, leaves: 4000, split: 3950 },
  { why: 'stays where that is too far', rise: 200, leaves: 4000, split: 4000 },
  { why: 'goes no farther than the top', rise: 200, leaves: 3300, split: 3000 },
])('the start of a descent that first rises $rise m $why', ({ rise, leaves, split }) => {
  const corridor = linkStrokes([{ path: [at(leaves), at(leaves, 900)], radius: 60 }]);
  const heights = corridor.lat.map((lat, i) => {
    // The main line runs along longitude 11. East of it the paint gains a metre for each millionth
    // of a degree, so the whole rise is reached within some 15 m and then stays level.
    return ridge(0, lat) + Math.min(rise, Math.max(0, corridor.lon[i]! - 11) * 1e6);
  });
  // The kind is given, so that the added rise cannot turn the variant into an approach.
  const found = variantPlan(corridor, heights, over, { kind: 'descent' });
  expect(found.ok && Math.round(found.from!.s / 50) * 50).toBe(split);
});

// The main line passes 2,750 m at 4,000 and 2,700 m at 4,200, so a variant arriving at 2,700 m
// joins 200 m farther down instead of climbing. An unknown height leaves the nearest place. The
// point lies 100 m off the line, just outside a reach of 99 m.
test.each([
  { why: 'where it arrives', height: 2750, s: 40 },
  { why: 'where it arrives at an unknown height', height: Number.NaN, s: 40 },
  { why: 'after a descent, never a climb', height: 2700, s: 42 },
  { why: 'beyond its split', height: 2750, after: 4300, s: 43 },
  { why: 'nowhere within reach', height: 2750, maxM: 99, s: undefined },
])('a variant joins $why', ({ height, after, maxM, s }) => {
  const join = joinNear(over, at(4000, 100), height, [after ?? 0, Infinity], maxM);
  expect(join && Math.round(join.s / 100)).toBe(s ?? null);
});

test('climbs end at tops, summits once', () => {
  const main = mainLine([
    ['skin', at(1000)],
    ['walk', at(1100)],
    ['piste', at(2000)],
    ['lift', at(2500)],
    ['skin', at(3000)],
    ['boot', at(3020), 'summit'],
    ['ski', at(4000)],
    ['ski', at(5000), 'summit'],
    ['skin', at(6000)],
  ]);
  // Modes and node kinds decide here, not heights: 6,000 m is a top though the ridge falls towards
  // it. The lift's end at 2,500 and the change from skin to boot at 3,000 are none, while the
  // summit at 5,000 counts between two descents.
  expect(routeTops(main).map(({ s }) => Math.round(s))).toEqual([1000, 3020, 5000, 6000]);
});
