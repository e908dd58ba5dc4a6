import { expect, test } from 'vitest';
import type { ConnectionRecord, GraphPlace } from '../../extras/graph/graph-files.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { legs, nodes } from '../../route/document/read.ts';
import type { Mode, NodeKind } from '../../route/document/types.ts';
import { beside } from '../fake-editor.ts';
import { DEFAULT_RULES, rulesFrom } from './network-rules.ts';
import { tagRoute } from './tag-route.ts';

const place = (id: string, kind: string, [lon, lat]: LonLat): GraphPlace => ({
  id,
  kind,
  lon,
  lat,
});
const connection = (
  id: number,
  [a, b]: readonly [string, string],
  lines: readonly (readonly LonLat[])[],
  ref?: string,
): ConnectionRecord => ({ id, a, b, mode: 'ski', flags: 0, lines, ...(ref && { ref }) });

/** From a car park 3 km south of a summit up to it, in two connections that meet at a hut; and a lift. */
const [PARK, HUT, TOP] = [beside(-3000), beside(-1000), beside(0)];
const NETWORK = {
  places: [place('p', 'parking', PARK), place('h', 'hut', HUT), place('t', 'summit', TOP)],
  connections: [
    connection(2, ['h', 't'], [[HUT, TOP]]),
    connection(
      1,
      ['p', 'h'],
      [
        [beside(-3000, 500), beside(-1000, 500)],
        [PARK, HUT],
      ],
    ),
    connection(3, ['x', 'y'], [[beside(9000), beside(9500)]], '103388'),
  ],
};

function tag(line: readonly LonLat[], mode: Mode = 'skin', kinds: readonly NodeKind[] = []) {
  const doc = newRoute();
  addLeg(doc, { coords: [...line], mode });
  nodes(doc).forEach((node, i) => {
    node.properties.kind = kinds[i] ?? 'via';
  });
  return tagRoute(doc, NETWORK, DEFAULT_RULES);
}

test.each<[string, LonLat[], { id: number; line: number; dir: string }[]]>([
  ['between two places by the line that it follows', [PARK, HUT], [{ id: 1, line: 1, dir: 'up' }]],
  ['the other way', [TOP, HUT], [{ id: 2, line: 0, dir: 'down' }]],
  ['beside all lines', [beside(-3000, 200), beside(-1000, 200)], []],
])('a leg %s', (_, line, conn) => {
  expect(legs(tag(line))[0].properties.conn ?? []).toEqual(conn);
});

test('a leg over several connections names them in the order of travel', () => {
  const network = {
    ...NETWORK,
    connections: [...NETWORK.connections, connection(4, ['p', 'h'], [[PARK, HUT]])],
  };
  const doc = newRoute();
  addLeg(doc, { coords: [PARK, TOP], mode: 'skin' });
  const tagged = tagRoute(doc, network, DEFAULT_RULES);
  const [{ properties }] = legs(tagged);
  expect(properties.conn?.map(({ id }) => id)).toEqual([4, 2]);
  expect(properties).toMatchObject({ part: 'climb', evidence: [{ how: 'drawn' }] });
  expect(tagRoute(tagged, network, DEFAULT_RULES)).toEqual(tagged);
  expect(legs(doc)[0].properties.conn).toBeUndefined();
});

test('a lift is known by its number, wherever its line lies', () => {
  const doc = newRoute();
  const ref = { src: 'openskimap', kind: 'lift', id: 'lift103388', name: 'Ice' } as const;
  addLeg(doc, { coords: [PARK, HUT], mode: 'lift', ref });
  const [{ properties }] = legs(tagRoute(doc, NETWORK, DEFAULT_RULES));
  expect(properties.conn).toEqual([{ id: 3, line: 0, dir: 'up' }]);
});

test.each<[NodeKind, northM: number, id: string | undefined]>([
  ['start', -3140, 'p'],
  ['start', -3160, undefined],
  ['summit', 110, 't'],
  ['hut', 0.5, 't'],
  ['via', -1005, undefined],
  ['via', -1000.5, 'h'],
])('a stop of kind "%s" %d m north of the summit', (kind, northM, id) => {
  const [first] = nodes(tag([beside(northM), beside(northM, 3000)], 'skin', [kind]));
  expect(first.properties.place?.id).toBe(id);
});

test('places that the network has lost stay with the tour, and so does what else is known of one', () => {
  const doc = newRoute();
  addLeg(doc, { coords: [beside(5000), TOP], mode: 'ski' });
  const [far, top] = nodes(doc);
  far.properties.place = { id: 'gone', kind: 'hut' };
  top.properties.place = { id: 't', kind: 'hut', wd: 'Q1' };
  doc.velmora.graph = { tour: 'g7', build: 'old', aliases: ['a'] };
  const tagged = tagRoute(doc, NETWORK, DEFAULT_RULES);
  expect(nodes(tagged).map(({ properties }) => properties.place)).toEqual([
    { id: 'gone', kind: 'hut' },
    { id: 't', kind: 'summit', wd: 'Q1' },
  ]);
  expect(tagged.velmora.graph).toEqual({ tour: 'g7', build: 'old', aliases: ['a'] });
});

test('published rules go before the usual ones where they are numbers', () => {
  const rules = rulesFrom({
    build: 'b9',
    node_radius_m: { village: 1000, hut: '90', other: 3 },
    leg_match: { share: 0.5 },
  });
  expect(rules).toEqual({
    ...DEFAULT_RULES,
    build: 'b9',
    node_radius_m: { ...DEFAULT_RULES.node_radius_m, area: 1000 },
    leg_match: { ...DEFAULT_RULES.leg_match, min_share: 0.5 },
  });
  expect(rulesFrom(null)).toEqual(DEFAULT_RULES);
});
