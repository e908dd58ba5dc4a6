/*
 * Feeds the two list builders entries that are whole, incomplete or repeated, and checks which
 * rows come out and with what search words and place.
 */
import { expect, test } from 'vitest';
import { addLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { ownRows, publishedRows } from './search-rows.ts';

test('lists shared tours by the words of their names and links, wherever they start', () => {
  const rows = publishedRows([
    { slug: 'aneto_nord-firn', name: 'Aneto', lon: 0.64, lat: 42.63, created: '2026' },
    { slug: 'old', name: 'Old <b>one</b>', lon: null, lat: null },
    { slug: '', name: 'without a link' },
    { slug: 'without-a-name' },
    null,
  ]);
  // The lengths must match as well, so this also proves that the last three entries are dropped.
  // The slug's hyphen and underscore become spaces, hence 'aneto' twice in the terms.
  expect(rows).toMatchObject([
    { slug: 'aneto_nord-firn', region: 'pyrenees', terms: 'aneto aneto nord firn published tour' },
    { name: 'Old <b>one</b>', unplaced: true },
  ]);
  expect(publishedRows({ error: 'down' })).toBeNull();
});

test('lists own tours once, and only those with a name and a way', () => {
  const drawn = (title: string) => {
    const tour = newRoute({ title });
    addLeg(tour, {
      coords: [
        [11, 47],
        [11.01, 47],
      ],
    });
    return tour;
  };
  const ridge = drawn(' Östlicher Grat ');
  // Dropped are the blank title, the tour without a leg and the second ridge, which has an id
  // already seen.
  const rows = ownRows([ridge, drawn('  '), newRoute({ title: 'Empty' }), ridge]);
  expect(rows).toMatchObject([{ id: ridge.velmora.id, name: 'Östlicher Grat', lon: 11, lat: 47 }]);
});
