/*
 * Checks how the main line is cut where variants attach, how such cuts are healed, which lifts a
 * variant replaces, and how the legs are listed beside each other. Nearly every test starts from a
 * fresh copy of one small tour, because cutting and healing change the document in place. Node and
 * leg ids are given out in order, so the expected values name them directly, and a new leg or
 * variant in a test shifts the ids that follow.
 */
import { expect, test } from 'vitest';
import { routeProfile } from '../bends/route-profile.ts';
import { addLeg, addVariant } from '../document/edit.ts';
import { newRoute } from '../document/new-route.ts';
import { byId, legs, nodes } from '../document/read.ts';
import type { LegRef, TourDocument, TourNode } from '../document/types.ts';
import { at } from '../strokes/made-up-strokes.ts';
import { buildForkLayout } from './fork-layout.ts';
import { cutMainAt, healCuts, pruneDecisions, replacedLifts } from './main-cuts.ts';

const gondola = (id: string): LegRef => ({ src: 'openskimap', kind: 'lift', id, name: 'Gondola' });

/** To the north: a climb (l1, n1 to n2), a lift (l2 to n3) and a descent (l3 to n4), 500 m each. */
function tour(): TourDocument {
  const document = newRoute();
  // Only this leg is marked as painted, which healing depends on. Its middle vertex at 240 m is
  // there for cuts to snap to.
  addLeg(document, { coords: [at(0), at(240), at(500)], mode: 'skin', by: 'paint', after: 0 });
  addLeg(document, { coords: [at(500), at(1000)], mode: 'lift', from: 'n2', ref: gondola('a') });
  addLeg(document, { coords: [at(1000), at(1500)], mode: 'ski', from: 'n3' });
  return document;
}

/** Cuts the main line so many metres along it, 50 m beside it. */
const cutAt = (document: TourDocument, metres: number, side?: 'from' | 'to') =>
  cutMainAt(document, routeProfile(document), { s: metres, ll: at(metres, 50) }, { side });

// A ride is never cut; the side picks the station. Leaving at 900 m goes back to n2, although n3
// is only 100 m away, and joining at 600 m goes on to n3. Without a side the nearer station is
// taken.
test.each([
  { why: 'near its start', metres: 30, node: 'n1' },
  { why: 'near its end', metres: 470, node: 'n2' },
  { why: 'on the cable, to leave it', metres: 900, side: 'from' as const, node: 'n2' },
  { why: 'on the cable, to join it', metres: 600, side: 'to' as const, node: 'n3' },
  { why: 'on the cable', metres: 900, node: 'n3' },
])('a leg is left whole $why', ({ metres, side, node }) => {
  const document = tour();
  expect(cutAt(document, metres, side)).toEqual({ node, cut: false });
  expect(legs(document)).toHaveLength(3);
});

test('a leg is cut where a variant leaves it, at a vertex where one is near', () => {
  // 250 m is 10 m from the vertex at 240, so the cut moves there and the leg keeps its 3 points.
  // 300 m is 60 m from it, so a fourth point is made.
  const places = [
    { metres: 250, cut: at(240), points: 3 },
    { metres: 300, cut: at(300), points: 4 },
  ];
  for (const { metres, cut, points } of places) {
    const document = tour();
    const made = cutAt(document, metres)!;
    expect(made.cut).toBe(true);
    const [lon, lat] = (byId(document, made.node) as TourNode).geometry.coordinates;
    // The place handed in lies 50 m beside the line, yet the node must be on it. Five decimals of
    // a degree allow about half a metre.
    expect([lon, lat]).toEqual([expect.closeTo(cut[0], 5), expect.closeTo(cut[1], 5)]);
    const [a, b] = legs(document).map(({ geometry }) => geometry.coordinates.length);
    // The vertex at the cut belongs to both halves and is counted once.
    expect(a! + b! - 1).toBe(points);
  }
  expect(cutAt(newRoute(), 0)).toBeNull();
});

test('up and down one line, the metres along it tell which leg is cut', () => {
  const document = tour();
  addLeg(document, { coords: [at(1500), at(0)], mode: 'skin', from: 'n4' });
  for (const [metres, cut] of [
    [250, 'l1'],
    [2750, 'l4'],
  ] as const) {
    // The position is the same both times and only `s` differs: 2,750 m is 1,250 m into the way
    // back, which is again 250 m north. The half that ends at the new node keeps the old leg's id.
    const place = { s: metres, ll: at(250) };
    const { node } = cutMainAt(document, routeProfile(document), place)!;
    expect(legs(document).find(({ properties }) => properties.to === node)?.id).toBe(cut);
  }
});

test('cuts heal until the line is what it was', () => {
  const document = tour();
  cutAt(document, 240);
  cutAt(document, 350);
  expect(legs(document)).toHaveLength(5);
  expect(healCuts(document)).toBe(2);
  // The cut at 350 m added a point, and healing joins the legs but leaves that point in the line:
  // 0, 240, 350 and 500.
  expect(legs(document)[0]!.geometry.coordinates).toHaveLength(4);
  cutAt(document, 240);
  healCuts(document);
  expect(legs(document).map(({ id }) => id)).toEqual(['l1', 'l2', 'l3']);
  expect(nodes(document).map(({ id }) => id)).toEqual(['n1', 'n2', 'n3', 'n4']);
});

test.each<{ why: string; change: (document: TourDocument, node: string) => void }>([
  {
    why: 'with a name',
    change: (document, node) => ((byId(document, node) as TourNode).properties.name = 'Fork'),
  },
  {
    why: 'where a variant starts',
    change: (document, node) => {
      const variant = addVariant(document, { from: node });
      // The variant needs a leg of its own here: one without legs does not keep the cut, as a
      // later test shows.
      addLeg(document, { coords: [at(240), at(240, 900)], from: node, variant });
    },
  },
  {
    why: 'where the mode changes',
    change: (document) => (legs(document)[1]!.properties.mode = 'boot'),
  },
  {
    why: 'behind legs of the person',
    // Both halves took over the paint mark when the leg was cut; without it the first half counts
    // as the person's own.
    change: (document) => delete legs(document)[0]!.properties.by,
  },
])('a cut stays $why', ({ change }) => {
  const document = tour();
  change(document, cutAt(document, 240)!.node);
  expect(healCuts(document)).toBe(0);
});

test('a cut that others need is kept, and its node goes with the last of them', () => {
  const document = tour();
  const { node } = cutAt(document, 240)!;
  expect(healCuts(document, new Set([node]))).toBe(0);
  addVariant(document, { from: node });
  // The variant has no legs, so the main legs are joined again, but it still names the node.
  // Pruning therefore spares the node until the variant is gone.
  expect(healCuts(document)).toBe(1);
  pruneDecisions(document);
  expect(byId(document, node)).toBeDefined();
  document.velmora.variants.pop();
  pruneDecisions(document);
  expect(nodes(document).map(({ id }) => id)).toEqual(['n1', 'n2', 'n3', 'n4']);
});

test('a variant rides no lift that it replaces', () => {
  const document = tour();
  const main = routeProfile(document);
  const lifts = (from: number | null, to: number | null) => [
    ...replacedLifts(
      document,
      main,
      from === null ? null : { s: from },
      to === null ? null : { s: to },
    ),
  ];
  // The cable runs from 500 to 1,000 m, and null leaves that end of the stretch open. A variant
  // that joins at its lower station or leaves at its upper one replaces nothing.
  expect(lifts(null, null)).toEqual(['a']);
  expect(lifts(500, 1000)).toEqual(['a']);
  expect(lifts(null, 500)).toEqual([]);
  expect(lifts(1000, null)).toEqual([]);
});

/** Each block as its kind, the legs in the main column, and those beside them. */
const layout = (document: TourDocument, active?: string) =>
  buildForkLayout(document, active).map((item) => {
    const idsOf = (list: readonly { id: string }[]) => list.map(({ id }) => id).join(' ');
    if (item.kind === 'legs') return idsOf(item.legs);
    const beside = `${item.altBrush}: ${idsOf(item.altLegs)}`;
    if (item.kind === 'altOnly') return `| ${beside}`;
    // A trailing `>` says that both ways meet again, as in `l2 | B: l5 >`.
    return `${idsOf(item.activeLegs)} | ${beside}${item.rejoin ? ' >' : ''}`;
  });

test('the legs are listed with the ways beside them', () => {
  const document = tour();
  const fork = (from: string | null, to: string | null, brush?: 'B' | 'C') => {
    const variant = addVariant(document, { from, to, brush });
    // The leg's coordinates do not match the variant's nodes, and need not: the layout goes by
    // node ids alone.
    addLeg(document, { coords: [at(0), at(0, 900)], variant });
    return variant;
  };
  expect(layout(newRoute())).toEqual([]);
  expect(layout(document)).toEqual(['l1 l2 l3']);

  const empty = addVariant(document, { from: 'n2' });
  const last = fork('n3', null, 'C');
  expect(layout(document)).toEqual(['l1 l2', 'l3 | C: l4']);
  const first = fork('n2', 'n3');
  expect(layout(document)).toEqual(['l1', 'l2 | B: l5 >', 'l3 | C: l4']);
  const wide = fork(null, 'n3', 'B');
  // The wide fork starts first and covers l1 and l2. The one from n2 begins inside that stretch,
  // so it is listed alone, without repeating l2.
  expect(layout(document)).toEqual(['l1 l2 | B: l6 >', '| B: l5', 'l3 | C: l4']);
  const lap = fork('n3', 'n3', 'B');

  // A variant without legs, or an unknown id, gives the plain main line. Any other active variant
  // takes the main column, with the legs it replaces beside it as A, and the remaining variants
  // are left out.
  expect(layout(document, empty)).toEqual(['l1 l2 l3']);
  expect(layout(document, 'gone')).toEqual(['l1 l2 l3']);
  expect(layout(document, last)).toEqual(['l1 l2', 'l4 | A: l3']);
  expect(layout(document, first)).toEqual(['l1', 'l5 | A: l2 >', 'l3']);
  expect(layout(document, wide)).toEqual(['l6 | A: l1 l2 >', 'l3']);
  // A lap leaves and joins at the same node, so it replaces no legs and the list beside it is
  // empty.
  expect(layout(document, lap)).toEqual(['l1 l2', 'l7 | A:  >', 'l3']);
});
