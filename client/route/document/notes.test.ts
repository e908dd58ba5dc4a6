/*
 * Draws notes with `addNote` and reads them back through `notes`, `noteShape` and `noteAnchor`, so
 * that storing and reading are checked together. Later tests change or remove a stored note by its
 * id. The last one changes the example tour after copying it, and then joins the two with
 * `carryNotes`.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { exampleTour } from './example-tour.ts';
import { newRoute } from './new-route.ts';
import {
  addNote,
  carryNotes,
  noteAnchor,
  noteShape,
  notes,
  removeNote,
  setNoteText,
} from './notes.ts';

/**
 * Thousandths of a degree east and north of 11, 47.
 */
const at = (x: number, y: number): LonLat => [11 + x / 1000, 47 + y / 1000];

// An open area gets its first point again at the end: two points make a ring of three, fewer than
// the four of an area, and stay a line. The middle of the U falls into its gap, near (5.2, 3.8),
// so the text goes to the nearest corner, (7, 1).
test.each<[string, boolean, LonLat[], string, LonLat]>([
  ['a line', false, [at(0, 0), at(0, 2)], 'LineString', at(0, 1)],
  ['two points of an area', true, [at(0, 0), at(0, 2)], 'LineString', at(0, 1)],
  ['an area out and back', true, [at(0, 0), at(0, 2), at(0, 0)], 'LineString', at(0, 2)],
  ['an open square', true, [at(0, 0), at(2, 0), at(2, 2), at(0, 2)], 'Polygon', at(1, 1)],
  [
    'a U, whose middle lies outside',
    true,
    [at(0, 0), at(9, 0), at(9, 9), at(7, 9), at(7, 1), at(1, 1), at(1, 9), at(0, 9)],
    'Polygon',
    at(7, 1),
  ],
  ['a point twice', false, [at(3, 3), at(3, 3)], 'LineString', at(3, 3)],
])('%s is drawn, with its text in the right place', (_, area, coords, type, anchor) => {
  const tour = newRoute();
  addNote(tour, { coords, area });
  const [note] = notes(tour);
  expect(note.geometry.type).toBe(type);
  expect(noteShape(note)?.area).toBe(type === 'Polygon');
  const [lon, lat] = noteAnchor(note)!;
  expect(lon).toBeCloseTo(anchor[0], 5);
  expect(lat).toBeCloseTo(anchor[1], 5);
});

test('the middle of a small area is exact to ten centimetres', () => {
  const tour = newRoute();
  const side = 0.00001;
  const [lon, lat] = [11.123456, 47.123456];
  const coords: LonLat[] = [
    [lon, lat],
    [lon + 2 * side, lat],
    [lon + 2 * side, lat + 2 * side],
    [lon, lat + 2 * side],
  ];
  addNote(tour, { coords, area: true });
  // One `side` in from the first corner: 11.123456 + 0.00001.
  expect(noteAnchor(notes(tour)[0])).toEqual([11.123466, 47.123466]);
});

test('an area of a file that is too small to be one shows as a line, and can go', () => {
  const tour = newRoute();
  addNote(tour, { coords: [at(0, 0), at(1, 1)] });
  const [note] = notes(tour);
  // Set directly, since `addNote` would store these three positions as a line.
  note.geometry = { type: 'Polygon', coordinates: [[at(0, 0), at(1, 1), at(0, 0)]] };
  expect(notes(tour).map(noteShape)).toMatchObject([{ area: false }]);
  expect([removeNote(tour, note.id), removeNote(tour, note.id)]).toEqual([true, false]);
});

test('a text is cut before the character that is too long', () => {
  const tour = newRoute();
  // The mountain takes two code units, the 280th and 281st, so a plain cut at 280 would leave half
  // of it.
  const id = addNote(tour, { coords: [at(0, 0), at(1, 1)], text: `${'a'.repeat(279)}🏔` });
  expect(notes(tour)[0].properties.text).toBe('a'.repeat(279));
  expect([setNoteText(tour, id, 'b'.repeat(300)), setNoteText(tour, 'l1', '')]).toEqual([
    true,
    false,
  ]);
  expect(notes(tour)[0].properties.text).toBe('b'.repeat(280));
  expect(() => addNote(tour, { coords: [at(0, 0)] })).toThrow('a note needs a drawing');
});

test('a reading takes over the notes as they are by now', () => {
  const tour = exampleTour();
  // Copied before the changes, so it still holds both notes.
  const copy = structuredClone(tour);
  removeNote(tour, 'note1');
  setNoteText(tour, 'note2', 'New');
  const features = carryNotes(tour, copy.features);
  expect(features.slice(-1)).toEqual(notes(tour));
  expect(features.length).toBe(copy.features.length - 1);
});
