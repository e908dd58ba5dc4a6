import { expect, test } from 'vitest';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { steepColor } from './colours.ts';
import { legNoteMatches, type NoteDrawing, noteMarks } from './notes-along.ts';
import { elevTicks, snowScale } from './scales.ts';

const { NaN: NONE } = Number;

test.each([
  [NONE, 'rgba(148,163,184,.35)'],
  [-3, '#60a5fa'],
  [29.99, '#60a5fa'],
  [30, '#33cc33'],
  [45, '#e63333'],
  [64.9, '#9933cc'],
  [65, '#b04dff'], // the map's own colour there is too dark for a line
  [Number.POSITIVE_INFINITY, '#b04dff'],
])('%d° is drawn in %s', (deg, colour) => {
  expect(steepColor(deg)).toBe(colour);
});

test.each([
  [1000, 2000, undefined, [1000, 1250, 1500, 1750, 2000]],
  [1000, 2000, 3, [1000, 1500, 2000]],
  [1000, 2000, 0, [1000, 2000]],
  [1830, 1910, undefined, [1850, 1875, 1900]],
  [0, 10_000, 2, [0, 2000, 4000, 6000, 8000, 10_000]],
  [1000, 1000, undefined, []],
  [1000, NONE, undefined, []],
])('heights from %d to %d with room for %s get the ticks %j', (lo, hi, most, ticks) => {
  expect(elevTicks(lo, hi, most)).toEqual(ticks);
});

test.each([
  ['the deeper day counts', [100, 50], [1, 0.5], [0.5, 1], 40],
  ['an unknown day does not', [100, 50], [1, NONE], [NONE, 1], 40],
  ['thin snow does not while there is deeper', [100, 1], [1, 0.03], [0, 0], 80],
  ['thin snow alone does', [100], [0.02], [0.02], 4000],
  ['bare ground has no scale', [100], [0.009], [NONE], NONE],
  ['nor has snow where the mountain has no height', [0.9], [1], [1], NONE],
])('snow in a profile: %s', (_, hPx, now, then, scale) => {
  expect(snowScale(hPx, now, then)).toBe(scale);
});

/** Metres east and north of a place on the equator, where both degrees are alike. */
const at = (x: number, y: number): LonLat => [x / METRES_PER_DEGREE, y / METRES_PER_DEGREE];

const section = (points: readonly LonLat[], s: readonly number[], back = false) => ({
  lon: points.map(([lon]) => lon),
  lat: points.map(([, lat]) => lat),
  s,
  back,
});

const EAST = section([at(0, 0), at(100, 0), at(1000, 0)], [0, 100, 1000]);
/** 100 m wide, its middle on the line. */
const square = (west: number): LonLat[] =>
  [at(0, -50), at(100, -50), at(100, 50), at(0, 50), at(0, -50)].map(([lon, lat]) => [
    lon + at(west, 0)[0],
    lat,
  ]);

test.each<[string, Omit<NoteDrawing, 'id'>, s: number | null, d: number]>([
  ['crossed twice', { pts: [at(500, -9), at(500, 9), at(400, 9), at(400, -9)] }, 400, 0],
  ['beside the line', { pts: [at(250, 29), at(250, 90)] }, 250, 29],
  ['along the line', { pts: [at(600, 20), at(300, 20)] }, 300, 20],
  ['too far away', { pts: [at(250, 31), at(250, 90)] }, null, 0],
  ['an area that the line enters', { pts: square(200), area: true }, 200, 0],
  ['an area around the start', { pts: square(-50), area: true }, 0, 0],
  ['a single point', { pts: [at(250, 0)] }, null, 0],
])('a note %s is marked once', (_, note, s, d) => {
  const marks = noteMarks([EAST], [{ id: 'note1', ...note }]);
  expect(marks.length).toBe(s === null ? 0 : 1);
  if (s === null) return;
  expect(marks[0].s).toBeCloseTo(s, 6);
  expect(marks[0].d).toBeCloseTo(d, 6);
});

test('a stretch there and back is marked on the way out and counts twice', () => {
  const there = section([at(0, 0), at(100, 0)], [0, 100], true);
  const on = section([at(0, 0), at(0, 100)], [0, 100]);
  const notes = [
    { id: 'late', text: 'x', pts: [at(-5, 50), at(5, 50)] },
    { id: 'early', pts: [at(50, -5), at(50, 5)] },
  ];
  const marks = noteMarks([there, on], notes);
  expect(marks.map(({ id, text, s }) => [id, text, Math.round(s)])).toEqual([
    ['early', '', 50],
    ['late', 'x', 250],
  ]);
});

test('a drawing of many points beside a long way is marked where it lies', () => {
  const metres = Array.from({ length: 100_001 }, (_, i) => 10 * i);
  const way = section(
    metres.map((x) => at(x, 0)),
    metres,
  );
  const pts = Array.from({ length: 800 }, (_, i) => at(600_000 + i / 10, 20));
  const [mark] = noteMarks([way], [{ id: 'note1', pts }]);
  expect(Math.abs(mark.s - 600_000)).toBeLessThan(1);
  expect(mark.d).toBeCloseTo(20, 0);
});

test('a note belongs to the nearest leg, whatever the form of its line', () => {
  const legs = [
    { id: 'l1', coords: [at(0, 0), at(100, 0)] },
    { id: 'l2', geometry: { coordinates: [at(0, 100), at(100, 100)] } },
    { id: 'l3', lon: [at(0, 0)[0], at(100, 0)[0]], lat: [0, 0] },
    { coords: [at(0, 31), at(100, 31)] },
  ];
  const notes = [
    { id: 'a', pts: [at(50, 31), at(60, 31)] },
    { id: 'b', pts: [at(50, 249), at(60, 260)] },
    { id: 'c', pts: [at(50, 251), at(60, 260)] },
    { id: 'written last', pts: [at(10, 31), at(20, 31)] },
  ];
  const matches = Array.from(legNoteMatches(legs, notes), ([id, found]) => [
    id,
    ...found.map((note) => `${note.id} ${Math.round(note.d)}`),
  ]);
  expect(matches).toEqual([
    ['l1', 'written last 31', 'a 31'],
    ['l2', 'b 149'],
  ]);
  expect(legNoteMatches(null, undefined).size).toBe(0);
});
