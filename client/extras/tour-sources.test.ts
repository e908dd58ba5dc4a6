/*
 * Checks which sources a tour credits, in what order and with which links, and how its difficulty
 * is worded. Tours are written as sparsely as data files may have them, so the fallbacks are
 * covered too.
 */
import { expect, test } from 'vitest';
import { credits, difficultyLabel } from './tour-sources.ts';

// `s` adds up bits: 6 is swisstopo and Camptocamp, 9 is the open map and alpenvereinaktiv. An id
// or address that fails its check costs the link, not the credit.
test.each([
  ['of unknown origin', {}, [['OpenSkiData / © OpenStreetMap contributors, ODbL']]],
  [
    'of two sources, one with its page',
    { s: 6, c: 12345 },
    [
      ['© swisstopo (SAC)'],
      ['Camptocamp, CC BY-SA 3.0', 'https://www.camptocamp.org/routes/12345'],
    ],
  ],
  [
    'with ids that are none',
    { s: 9, av: '12a', osm: 'way/1/../../logout' },
    [['OpenSkiData / © OpenStreetMap contributors, ODbL'], ['© Alpenverein / alpenvereinaktiv']],
  ],
  [
    'with an address that runs a script, and one that does not',
    { s: 2, sw: 2, sac_url: 'javascript:alert(1)', url: 'https://tours.example/en/routes/12' },
    [['© swisstopo (DAV, ÖAV, AVS)', 'https://tours.example/en/routes/12']],
  ],
])('the sources of a tour %s', (_, tour, expected) => {
  expect(credits(tour).map(({ text, href }) => (href ? [text, href] : [text]))).toEqual(expected);
});

// 63 sets all six bits. Camptocamp comes fifth although its bit is the third, since the order is
// that of the credits' own table.
test('sources are named in one order, whatever their bits', () => {
  expect(credits({ s: 63 }).map(({ text }) => text.split(/[ ,]/)[0])).toEqual([
    'OpenSkiData',
    '©',
    '©',
    '©',
    'Camptocamp',
    'Petzl',
  ]);
});

test('a tour has the common word for its difficulty, and its source’s own', () => {
  // A source's word equal to the common one is not repeated, and one without a grade stands alone.
  // "SS" turns into "extreme" because the grade is 4, the last.
  const tours = [
    { dl: 'PD+', d: 2 },
    { d: 2 },
    { dl: 'moderate', d: 2 },
    { dl: 'PD+' },
    {},
    { dl: 'SS', d: 4 },
  ];
  expect(tours.map(difficultyLabel)).toEqual([
    'moderate (PD+)',
    'moderate',
    'moderate',
    'PD+',
    '',
    'extreme (SS)',
  ]);
});
