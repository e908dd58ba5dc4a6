// Where a tour's notes lie along its line.
import { asText } from '../../core/foreign-json.ts';
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { isInRing } from '../../geo/ring.ts';
import { toSegment } from '../../geo/segment.ts';

/** Metres from the line within which a note is marked on its profile, and listed with a leg. */
const NOTE_NEAR_M = 30;
const LEG_NOTE_NEAR_M = 150;

/** Of drawings' points with pieces of line. Beyond it the line is taken in longer pieces: seconds would pass. */
const MOST_PAIRS = 2e7;

/** Metres, under which one line is not nearer than another. */
const AS_NEAR_M = 1e-6;

export interface NoteDrawing {
  readonly id: string;
  readonly text?: string;
  /** A closed ring ends on its first point. */
  readonly pts: readonly LonLat[];
  /** The inside belongs to it. */
  readonly area?: boolean;
}

interface Line {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
}

/** A stretch of the profile. */
export interface NotedSection extends Line {
  /** Metres from its start. */
  readonly s: ArrayLike<number>;
  /** Travelled out and back. */
  readonly back?: boolean;
}

export interface NearNote {
  readonly id: string;
  readonly text: string;
  /** Metres between line and drawing; 0 where they cross or the line runs inside. */
  readonly d: number;
}

export interface NoteMark extends NearNote {
  /** Metres along all sections laid end to end. */
  readonly s: number;
}

/** Each note once, where the line comes nearest first; never on the way back. */
export function noteMarks(
  sections: readonly NotedSection[] | null | undefined,
  notes: readonly NoteDrawing[] | null | undefined,
  near = NOTE_NEAR_M,
): NoteMark[] {
  const stride = strideFor(sections ?? [], notes ?? []);
  const marks = (notes ?? []).flatMap((note): NoteMark[] => {
    const drawing = drawingOf(note);
    if (!drawing) return [];
    let best: { d: number; s: number } | undefined;
    let startM = 0;
    for (const section of sections ?? []) {
      const { s: along, back } = section;
      for (const { from, to, d, t } of approaches(drawing, section, near, stride)) {
        const s = startM + along[from] + t * (along[to] - along[from]);
        const isNearer = !best || d < best.d - AS_NEAR_M;
        if (isNearer || (d <= best!.d + AS_NEAR_M && s < best!.s)) best = { d, s };
      }
      startM += (along[along.length - 1] ?? 0) * (back ? 2 : 1);
    }
    return best ? [{ id: note.id, text: asText(note.text), ...best }] : [];
  });
  return marks.sort((a, b) => a.s - b.s);
}

/** Any record with a line, in one of its usual forms. */
export interface NotedLeg extends Partial<Line> {
  readonly id?: string;
  readonly coords?: readonly LonLat[];
  readonly geometry?: { readonly coordinates?: readonly LonLat[] };
}

export type LegNoteMatch = Map<string, NearNote[]>;

/** Each note with the one leg that it is nearest to, in the order of the way. */
export function legNoteMatches(
  legs: readonly NotedLeg[] | null | undefined,
  notes: readonly NoteDrawing[] | null | undefined,
  maxM = LEG_NOTE_NEAR_M,
): LegNoteMatch {
  const lines = (legs ?? []).map((leg) => ({ id: leg.id, line: lineOf(leg) }));
  const stride = strideFor(
    lines.map(({ line }) => line),
    notes ?? [],
  );
  const found = (notes ?? []).flatMap((note) => {
    const drawing = drawingOf(note);
    if (!drawing) return [];
    let best: { d: number; id: string; at: number } | undefined;
    for (const { id, line } of lines) {
      if (!id) continue;
      for (const { from, to, d, t } of approaches(drawing, line, maxM, stride)) {
        if (!best || d < best.d - AS_NEAR_M) best = { d, id, at: from + t * (to - from) };
      }
    }
    return best ? [{ note, ...best }] : [];
  });
  const matches: LegNoteMatch = new Map();
  for (const { note, id, d } of found.sort((a, b) => a.at - b.at)) {
    const near = { id: note.id, text: asText(note.text), d };
    matches.set(id, [...(matches.get(id) ?? []), near]);
  }
  return matches;
}

function lineOf({ coords, geometry, lon = [], lat = [] }: NotedLeg): Line {
  const points = coords ?? geometry?.coordinates;
  if (!points) return { lon, lat };
  return { lon: points.map((point) => point[0]), lat: points.map((point) => point[1]) };
}

type Point = readonly [x: number, y: number];

/** In metres east and north of its first point. */
interface Drawing {
  readonly points: readonly Point[];
  readonly area: boolean;
  readonly box: { readonly min: Point; readonly max: Point };
  place(lon: number, lat: number): Point;
}

function drawingOf({ pts, area = false }: NoteDrawing): Drawing | undefined {
  if (!Array.isArray(pts) || pts.length < 2) return undefined;
  const [lon0, lat0] = pts[0];
  const lonM = metresPerLon(lat0);
  const place = (lon: number, lat: number): Point => [
    (lon - lon0) * lonM,
    (lat - lat0) * METRES_PER_DEGREE,
  ];
  const points = pts.map(([lon, lat]) => place(lon, lat));
  const corner = (pick: typeof Math.min): Point => [
    points.reduce((most, [x]) => pick(most, x), 0),
    points.reduce((most, [, y]) => pick(most, y), 0),
  ];
  return { points, area, place, box: { min: corner(Math.min), max: corner(Math.max) } };
}

/** How near a piece of line comes to a drawing, and at which part of its way, from 0 to 1. */
interface Approach {
  readonly d: number;
  readonly t: number;
}

/** How many points of the lines make one piece. */
function strideFor(lines: readonly Line[], notes: readonly NoteDrawing[]): number {
  const onLines = lines.reduce((sum, { lon }) => sum + lon.length, 0);
  const drawn = notes.reduce((sum, { pts }) => sum + (pts?.length ?? 0), 0);
  return Math.max(1, Math.ceil((onLines * drawn) / MOST_PAIRS));
}

/** Of the pieces between two points of the line that come within reach of the drawing. */
function* approaches(drawing: Drawing, { lon, lat }: Line, reachM: number, stride: number) {
  const { min, max } = drawing.box;
  const isOff = (axis: 0 | 1, a: Point, b: Point) =>
    Math.max(a[axis], b[axis]) < min[axis] - reachM ||
    Math.min(a[axis], b[axis]) > max[axis] + reachM;
  const last = lon.length - 1;
  let start = drawing.place(lon[0], lat[0]);
  for (let from = 0; from < last; from += stride) {
    const to = Math.min(last, from + stride);
    const end = drawing.place(lon[to], lat[to]);
    if (!isOff(0, start, end) && !isOff(1, start, end)) {
      const nearest = approach(drawing, start, end);
      if (nearest.d <= reachM) yield { from, to, ...nearest };
    }
    start = end;
  }
}

/** Of places equally near the first counts. */
function approach({ points, area }: Drawing, a: Point, b: Point): Approach {
  let best: Approach = { d: Number.POSITIVE_INFINITY, t: 0 };
  const offer = (d: number, t: number) => {
    if (d < best.d - 1e-9 || (d <= best.d + 1e-9 && t < best.t)) best = { d, t };
  };
  if (area && isInRing(points, ...a)) offer(0, 0);
  for (const [j, point] of points.entries()) {
    const onLine = toSegment(point, a, b);
    offer(onLine.d, onLine.t);
    const next = points[j + 1];
    if (!next) break;
    const crossing = crossingOf(a, b, point, next);
    if (crossing !== undefined) offer(0, crossing);
    offer(toSegment(a, point, next).d, 0);
    offer(toSegment(b, point, next).d, 1);
  }
  return best;
}

/** At which part of the way from a to b it crosses the piece from c to e. */
function crossingOf(a: Point, b: Point, c: Point, e: Point): number | undefined {
  const [way, edge, gap] = [
    [b[0] - a[0], b[1] - a[1]],
    [e[0] - c[0], e[1] - c[1]],
    [c[0] - a[0], c[1] - a[1]],
  ];
  const turn = way[0] * edge[1] - way[1] * edge[0];
  if (turn === 0) return undefined;
  const t = (gap[0] * edge[1] - gap[1] * edge[0]) / turn;
  const u = (gap[0] * way[1] - gap[1] * way[0]) / turn;
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? t : undefined;
}
