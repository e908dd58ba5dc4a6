/*
 * Feeds small made-up resort data to `buildLiveStatus` and checks the document that comes out. One
 * large feed covers ids, titles, routes and the order of points together; the tables after it vary
 * a single field each. All share one mapping and one fixed moment, so the results don't depend on
 * the clock.
 */
import { expect, test } from 'vitest';
import { buildLiveStatus, type LiveStatusMapping } from './build-live-status.ts';

/**
 * In Vienna this is 09:30:15 in winter time, which is what `fetched` shows.
 */
const NOW_MS = Date.parse('2027-01-20T08:30:15Z');

const mapping: LiveStatusMapping = {
  v: 1,
  slug: 'talberg',
  name: 'Talberg',
  site: 'https://talberg.example',
  sids: ['abc'],
  lifts: { 7: { k: ['gondola'] }, 8: { k: ['gondola', 'chair'] }, 9: { k: ['tow'] } },
  pistes: { 21: { k: ['red'] }, r1: { k: ['route'] } },
  pois: { 5: { pos: [11, 47] } },
};

// Ids lose what stands before the last underscore, and `oid` in a popup goes before `id`. Lift 7
// closes the gondola line, then lift 8 opens it again. "Open" with a capital is no known state,
// and "constructor" must not find a property that every object inherits. The group "huts" has to
// stay before "12", which needs the text, since parsing puts "12" first.
test('a resort’s feed becomes the state of the lines on the map', () => {
  const text = `{
    "lastUpdate": "2027-01-20T09:12:40.123",
    "lifts": [
      { "id": "lift_7", "status": "closed", "popup": { "title": "Gipfel &amp; Grat&#160;" }, "subtitle": "Gondola" },
      { "id": "x", "popup": { "oid": 8, "status": "open", "title": "&amp;lt; &#9999999999;" } },
      { "id": "9", "status": "Open" },
      { "id": "constructor", "status": "closed" },
      "nonsense"
    ],
    "slopes": [
      { "id": "slope_21", "status": "closed", "subtitle": "red slope", "popup": { "additional-info": { "length": 1200 } } },
      { "id": "a_r1", "status": "open", "subtitle": "Ski route" },
      { "id": "2", "subtitle": "skiroute or slope" },
      { "id": "3", "subtitle": "slope beside a ski route" }
    ],
    "pois": { "huts": [{ "id": "5", "status": "open" }], "12": [{ "id": "6" }] }
  }`;
  const doc = buildLiveStatus(mapping, JSON.parse(text), NOW_MS, text);
  expect(doc).toMatchObject({
    slug: 'talberg',
    credit: { name: 'Talberg', url: 'https://talberg.example' },
    updated: '2027-01-20T09:12:40.123',
    fetched: '2027-01-20T09:30:15+01:00',
    stale: false,
    counts: { lifts: { open: 1, total: 5, unknown: 2 }, pistes: { total: 2 }, routes: { open: 1 } },
    // One open lift is enough for a line that two of them tell of.
    f: { chair: 'o', gondola: 'o', red: 'c', route: 'o' },
    pistes: [{ s: 'c', y: 'red slope', l: 1200, k: ['red'] }, { s: 'u' }],
    pois: [{ s: 'o', p: [11, 47] }, { s: 'u' }],
  });
  // Markup is unescaped once only, so an escaped `&amp;lt;` stays `&lt;`, and a number beyond the
  // last Unicode character stays as written.
  expect(doc.lifts.slice(0, 2).map(({ t }) => t)).toEqual(['Gipfel & Grat', '&lt; &#9999999999;']);
});

test.each([
  ['open', 'o'],
  ['open_groomed', 'o'],
  ['open_ungroomed', 'o'],
  ['open_waitingtimes', 'o'],
  ['partially_open', 'o'],
  ['closed', 'c'],
  ['closed_atmos', 'c'],
  ['closed_avalanche', 'c'],
  ['closed_outoforder', 'c'],
  ['in_preparation', undefined],
  ['unknown', undefined],
])('a lift and a run told as %s are %s on the map', (status, state) => {
  // The lift carries its status itself, the run in its popup; both are read. An unknown state
  // leaves the line out of `f`, which `toEqual` treats like undefined.
  const feed = { lifts: [{ id: '9', status }], slopes: [{ id: '21', popup: { status } }] };
  expect(buildLiveStatus(mapping, feed, NOW_MS).f).toEqual({ tow: state, red: state });
});

// Exactly seven days still count as fresh, one second more doesn't. A date that can't be read
// isn't held to be old.
test.each([
  ['2027-01-13T09:30:15', false],
  ['2027-01-13T09:30:14', true],
  ['Last update: 14.01.2027 09:32', false],
  ['Last update: 28.08.2023 09:32', true],
  ['yesterday', false],
])('news of %s are out of date: %s', (lastUpdate, stale) => {
  expect(buildLiveStatus(mapping, { lastUpdate }, NOW_MS).stale).toBe(stale);
});

test.each([{ ...mapping, v: 2 }, { ...mapping, sids: undefined }, null])(
  'another version of the mapping is refused',
  (other) => {
    // Even null gets this message rather than a type error, because the mapping is turned into an
    // empty record before its fields are read.
    expect(() => buildLiveStatus(other as LiveStatusMapping, {}, NOW_MS)).toThrow('unsupported');
  },
);
