/*
 * Checks that the lifts of a tour are found on the map and that the closed ones are told by name.
 * tourWith() sets up an editor with a fake resort and a fake map; findLifts() puts what it finds
 * into the tour, and closedOn() reads it from there, so the search has to come before the words.
 * The resort goes by a lift's key, which equals its name here.
 */
import { expect, test } from 'vitest';
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import { NO_SKI_STATUS, type SkiStatus } from '../../extras/status/live-status.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg } from '../../route/document/edit.ts';
import { legs, nodes } from '../../route/document/read.ts';
import type { LegRef } from '../../route/document/types.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';

const TOP = beside(-1000);
const VALLEY = beside(-3000);

const GONDOLA = {
  type: 'lift',
  lift: 'gondola',
  sid: 'kar',
  area: 'Kar',
  difficulty: '',
  ref: '',
  tunnel: false,
} as const;
/** Its key is its name. */
const lift = (id: string, name: string, ...line: readonly LonLat[]): LineFeature => ({
  ...GONDOLA,
  id,
  name,
  k: name,
  lon: Float64Array.from(line, ([lon]) => lon),
  lat: Float64Array.from(line, ([, lat]) => lat),
});
/**
 * Karbahn and Ostbahn lead up to TOP, Gipfellift starts there but climbs on, and Nebenan ends
 * beside it.
 */
const LIFTS = [
  lift('lift7', 'Karbahn', VALLEY, TOP),
  lift('lift8', 'Ostbahn', beside(-1050), beside(-1000, 2500)), // mapped from its top
  lift('lift9', 'Gipfellift', TOP, SUMMIT),
  lift('lift10', 'Nebenan', VALLEY, beside(-1000, 500)),
];

function tourWith(closed: readonly string[], liftsAt = async () => LIFTS) {
  const status = { stale: false, name: '', url: '', updated: '', savedAt: 0, fail: null };
  const resort: SkiStatus = {
    ...NO_SKI_STATUS,
    of: ({ k }) => ({ ...status, open: !closed.includes(k) }),
  };
  const editor = fakeEditor({ host: { skiStatus: () => resort, liftsAt } });
  editor.state.viewing = true;
  const { doc } = editor.state;
  const { resorts } = editor.rooms;
  return { ...editor, doc, resorts, closedNow: () => resorts.closedOn(legs(doc)) };
}

test('a tour that knows but the number of its lift tells its name, its resort and that it is closed', async () => {
  let isOnline = false;
  const { closedNow, doc, resorts, rooms, runtime } = tourWith(['Karbahn'], async () =>
    isOnline ? LIFTS : [],
  );
  // A ref without a type is what numberOnly() takes for a lift that the map has not told of yet.
  const ref: LegRef = { src: 'openskimap', kind: 'lift', id: 'lift7', name: '' };
  addLeg(doc, { coords: [VALLEY, TOP], mode: 'lift', ref });
  const [ride] = legs(doc);
  // Sampled before the lift is found: the last check fails if the search leaves this sample in
  // place.
  rooms.legs.sample(ride);
  const found = resorts.findLifts(doc);
  await runtime.advance(1000);
  expect(closedNow()).toBe('');
  isOnline = true;
  await runtime.advance(10_000);
  await found;
  expect(closedNow()).toBe('Karbahn: Closed.');
  expect(rooms.legs.sample(ride).ref).toMatchObject({ name: 'Karbahn', area: ['kar', 'Kar'] });
});

// In the first row Gipfellift and Nebenan are open: if either counted as a lift to the start,
// nothing would be told. In the second Ostbahn is open, so the start can still be reached.
test.each([
  [['Karbahn', 'Ostbahn'], 'Karbahn (lift to the start), Ostbahn (lift to the start): Closed.'],
  [['Karbahn', 'Gipfellift', 'Nebenan'], ''],
])('with %j closed, a tour from a lift’s top tells "%s"', async (closed, told) => {
  const { closedNow, doc, resorts } = tourWith(closed);
  addLeg(doc, { coords: [TOP, SUMMIT], mode: 'skin' });
  nodes(doc)[0].properties.kind = 'lift_top';
  await resorts.findLifts(doc);
  expect(closedNow()).toBe(told);
});
