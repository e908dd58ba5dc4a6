import { expect, test } from 'vitest';
import { drawUuid, newRoute, touch } from './new-route.ts';
import { fileName, setTitle, slug, titleIsAuto } from './title.ts';
import { normView } from './view.ts';

const NOON = Date.UTC(2027, 0, 20, 12);

test.each([
  [
    { rev: 2.5, author: '' },
    { rev: 3, author: { name: null } },
  ],
  [
    { rev: undefined, author: { name: '', mail: 'x' } },
    { rev: 1, author: { name: null, mail: 'x' } },
  ],
  [{ created: '' }, { rev: 2, created: '2027-01-20T12:00:00Z' }],
])('a save stamps a tour with %j', (members, stamped) => {
  const tour = newRoute({}, 0);
  Object.assign(tour.velmora, members);
  touch(tour, NOON);
  expect(tour.velmora).toMatchObject({ updated: '2027-01-20T12:00:00Z', ...stamped });
});

test('a tour gets an id also where the browser makes none', () => {
  expect(drawUuid()).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/);
});

test('a typed title is left alone until it is cleared', () => {
  const tour = newRoute({ title: 'Piz Palü' });
  expect(titleIsAuto(tour)).toBe(false);
  expect(titleIsAuto(setTitle(tour, '  ', false))).toBe(true);
  expect(titleIsAuto(setTitle(tour, ' Piz Palü ', false))).toBe(false);
  expect(tour.velmora.title).toBe('Piz Palü');
  expect(titleIsAuto(setTitle(tour, 'Piz Palü', true))).toBe(true);
});

test.each([
  ['Großglockner – Stüdlgrat', 'grossglockner-studlgrat'],
  ['ærø', 'aero'],
  [
    'Piz Palü Ostgipfel über den Normalweg vom Diavolezza-Haus mit Abfahrt Pers-Gletscher',
    'piz-palu-ostgipfel-uber-den-normalweg-vom-diavolezza-haus',
  ],
  [`${'a'.repeat(60)} b`, 'a'.repeat(60)],
  ['a'.repeat(70), 'a'.repeat(60)],
  ['雪', ''],
])('%s is saved as %s', (title, name) => {
  expect(slug(title)).toBe(name);
  expect(fileName(newRoute({ title }), '.gpx', NOON)).toBe(`${name || 'tour-2027-01-20'}.gpx`);
});

test.each([
  [
    { bg: 'topo', opacity: 55.5 },
    { v: 1, bg: 'topo', opacity: 56 },
  ],
  [{ at: 'x', labels: { ski: true } }, null],
  [
    { at: 'x', imagery: 'Bing', layer: 'slope', overlays: { pistes: true, huts: 'yes' } },
    { v: 1, at: 'x', layer: 'slope', overlays: { pistes: true } },
  ],
  [[], null],
])('of the map view %j what is known is kept', (view, kept) => {
  expect(normView(view)).toEqual(kept);
});
