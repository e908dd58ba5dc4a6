// A few kilobytes can ask the editor for hours of work, and for more memory than there is.
import { isDeeper } from '../../core/json-depth.ts';
import { cellOf } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { noteShape, notes } from '../../route/document/notes.ts';
import { legs, nodes, strokes, waypoints } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { paintStepM } from '../brush/paint-mask.ts';

/** Records and lists in each other. What writes a document as text, or copies it, calls itself for each level. */
const DEEPEST = 50;

/** Far beyond what anybody has drawn or recorded. */
const MOST = {
  features: 20_000,
  variants: 100,
  legs: 1500,
  nodes: 5000,
  notes: 300,
  strokes: 1000,
  waypoints: 500,
  /** Of all notes together. */
  notePoints: 50_000,
  /** Metres, with the gaps from one stroke to the next. */
  paintedM: 3e6,
  /** Of the grid that paint is kept in. */
  paintedPoints: 2e6,
  /** Metres of all legs. Recordings are read up to some less. */
  lengthM: 2.5e7,
};

/** Cells of the ground under all legs, which are held at half a megabyte each: a line of some 5000 km. */
const MOST_CELLS = 600;
/** Metres. No cell of the map is as narrow, so that none lies between two looks. */
const LOOK_M = 5000;

/** Letters for each record or list: a position of two whole degrees has as many. */
const FEWEST_LETTERS = 8;
const ALWAYS_READ = 1e5;

/** Before it is read: a million empty lists take the browser ten times as long as a tour of as many letters. */
export function isHollow(text: string): boolean {
  let opened = 0;
  for (let i = 0; i < text.length; i++) {
    const letter = text.charCodeAt(i);
    if (letter === 0x5b || letter === 0x7b) opened++; // "[" and "{"
  }
  return opened * FEWEST_LETTERS > text.length + ALWAYS_READ;
}

const lengthM = (line: readonly LonLat[]): number => metresAlong(line).at(-1)!;

const total = <Each>(list: readonly Each[], sizeOf: (each: Each) => number): number =>
  list.reduce((sum, each) => sum + sizeOf(each), 0);

function isTooMuchPaint(doc: TourDocument): boolean {
  const painted = strokes(doc).filter(({ path }) => path?.length);
  const bands = waypoints(doc).flatMap(({ span }) => span?.bands ?? []);
  const paintedM = lengthM([...painted.map(({ path }) => path), ...bands].flat());
  const paintedPoints = total(painted, ({ path, radius }) => {
    const stepM = paintStepM(radius);
    return (2 * (radius + stepM) * (lengthM(path) + 2 * radius)) / stepM ** 2;
  });
  return paintedM > MOST.paintedM || paintedPoints > MOST.paintedPoints;
}

/** Of lines whose length is known to be bounded: each is walked from end to end, since its ground is read all along. */
export function isTooWide(lines: readonly (readonly LonLat[])[]): boolean {
  const cells = new Set<string>();
  for (const line of lines) {
    for (const [i, at] of line.entries()) {
      const from = line[Math.max(0, i - 1)];
      const [east, north] = [at[0] - from[0], at[1] - from[1]];
      // Not by degrees: at a pole, a line without any length runs over thousands of cells.
      const looks = Math.ceil(metresApart(from, at) / LOOK_M) || 1;
      for (let look = 1; look <= looks; look++) {
        cells.add(cellOf(from[0] + (east * look) / looks, from[1] + (north * look) / looks));
      }
      if (cells.size > MOST_CELLS) return true;
    }
  }
  return false;
}

export function isTooMuch(doc: TourDocument): boolean {
  const drawn = notes(doc);
  const lines = legs(doc).map(({ geometry }) => geometry.coordinates);
  const counts = {
    variants: doc.velmora.variants.length,
    legs: lines.length,
    nodes: nodes(doc).length,
    notes: drawn.length,
    notePoints: total(drawn, (note) => noteShape(note)!.pts.length),
    strokes: strokes(doc).length,
    waypoints: waypoints(doc).length,
    features: doc.features.length,
    lengthM: total(lines, lengthM),
  };
  return (
    Object.entries(counts).some(([kind, count]) => count > MOST[kind as keyof typeof counts]) ||
    isDeeper(doc, DEEPEST) ||
    isTooMuchPaint(doc) ||
    isTooWide(lines)
  );
}
