/*
 * Checks how car parks are ranked, and what their card and hover words say. Each case starts from
 * a bare record without flags, spaces or name and sets just what it is about, so a score can be
 * added up by hand from the few fields given.
 */
import { expect, test } from 'vitest';
import { type ParkingRecord, PK } from '../roads/road-tile.ts';
import { letterFace } from '../signs/letter-face.ts';
import { carParkCard, carParkWords } from './car-park-card.ts';
import { parkScore, parkTier } from './park-tier.ts';

const park = (about: Partial<ParkingRecord> = {}): ParkingRecord => ({
  lon: 0,
  lat: 0,
  flags: 0,
  cap: 0,
  name: '',
  ac: 0,
  near: '',
  ...about,
});

// The first score is 3000 for its tier, 400 for park and ride, 140 for its spaces (300, capped),
// 32 for `ac` and 4 for the name. The two garages lie on either side of the limit of 50 spaces.
test.each<[string, Partial<ParkingRecord>, tier: number, score: number]>([
  ['a large park and ride', { flags: PK.PR, cap: 300, ac: 4, name: 'Bahnhof' }, 1, 3576],
  ['one below a lift', { flags: PK.LIFT }, 1, 3300],
  ['a garage', { flags: PK.MULTI, cap: 50 }, 1, 3050],
  ['a small garage', { flags: PK.MULTI, cap: 49 }, 2, 2049],
  ['a trailhead', { flags: PK.TRAIL }, 2, 2150],
  ['one with a name', { name: 'Feichten', cap: 45 }, 2, 2049],
  ['a lay-by', { cap: 30, ac: 2 }, 3, 1046],
])('%s has its rank', (_, about, tier, score) => {
  expect([parkTier(park(about)), parkScore(park(about))]).toEqual([tier, score]);
});

test('a card says what is known of a car park, and what is not', () => {
  const face = letterFace('P', '#fff');
  // The list of rows must match in length as well, so this also proves that park & ride, near and
  // elevation are left out.
  expect(carParkCard(park({ flags: PK.UNDER | PK.FEE | PK.FREE }), face, Number.NaN)).toMatchObject(
    {
      title: 'Car park',
      subtitle: 'Underground car park',
      rows: [
        ['fee', 'yes'],
        ['spaces', 'not mapped'],
        ['access', 'public'],
      ],
    },
  );
  const named = park({ name: 'Eisgratbahn', cap: 1200, flags: PK.LIFT | PK.FREE });
  expect(carParkCard(named, face, 1721.4)).toMatchObject({
    subtitle: 'Car park',
    rows: [
      ['fee', 'free'],
      ['spaces', 'about 1,200'],
      ['access', 'public'],
      ['near', 'a lift station'],
      ['elevation', 'about 1,721 m'],
    ],
  });
  // The lift flag fills the card's "near" row, but adds nothing here: the hover words take a
  // mapped place alone.
  expect(carParkWords(named)).toEqual(['Eisgratbahn', 'Car park', 'free', '1,200 spaces']);
});
