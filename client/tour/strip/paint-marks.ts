// What stands on the line: summits, huts, stops, lifts, notes, and where skins go on and off.
import { isRide } from '../../route/document/modes.ts';
import { STEEP_M, steepestStretch } from '../../route/stats/sustained.ts';
import { APART, type Boxes, type PlacedText, TEXT_H } from './label-boxes.ts';
import { DARK, dot, FONT, type Ink, writeOnHalo } from './paint-profile.ts';
import { type Plot, ridesOf } from './plot.ts';
import { NOTE_C } from './readout.ts';
import { endOf, extentOf, pointAt, type StripLine } from './strip-line.ts';
import type { NamedStop, StripMark } from './strip-options.ts';

const WHITE = '#fff';
const FLAG = '#fcd34d';
const NAME_FONT = `10.5px ${FONT}`;
const FLAG_W = 10;
const LEAST_LIFT_PX = 40;

export interface MarksParts {
  readonly ink: Ink;
  readonly line: StripLine;
  readonly plot: Plot;
  readonly boxes: Boxes;
}

function shape(ink: Ink, fill: string, points: readonly (readonly [number, number])[]): void {
  ink.beginPath();
  for (const [i, [x, y]] of points.entries()) ink[i ? 'lineTo' : 'moveTo'](x, y);
  ink.closePath();
  ink.fillStyle = fill;
  ink.fill();
  ink.strokeStyle = DARK;
  ink.lineWidth = 1;
  ink.stroke();
}

function yAt({ line, plot }: MarksParts, s: number): number {
  const height = plot.hh[pointAt(line, s)]!;
  return Number.isFinite(height) ? plot.Y(height) : plot.y0;
}

interface Mark {
  readonly kind: 'summit' | 'hut' | 'bus' | 'train';
  readonly x: number;
  readonly y: number;
  readonly name: string;
  /** Where its name stands, if there is room for it. */
  readonly at: PlacedText | null;
}

/** Pixels from a mark's foot to its name. */
const RISE = { summit: 13, hut: 18, bus: 16, train: 16 };
const MARK_W = 11;

/** Summits first, from the highest down: their names have the first choice of place, and a late one may find none. */
export function placeMarks(parts: MarksParts): readonly Mark[] {
  const { ink, line, plot, boxes } = parts;
  ink.font = NAME_FONT;
  const mark = (kind: Mark['kind'], name: string | undefined, s: number) => ({
    kind,
    name,
    x: plot.X(s),
    y: yAt(parts, s),
  });
  const stop = ({ kind, name }: NamedStop, s: number) => mark(kind, name, s);
  const ends = line.legs.map((leg, i) => ({ ...leg, s: endOf(line, i) }));
  const from = line.legs[0]?.stopFrom;
  const summits = ends.flatMap(({ summit, s }) => (summit ? [mark('summit', summit, s)] : []));
  const marks = [
    ...summits.sort((a, b) => a.y - b.y),
    ...ends.flatMap(({ hut, s }) => (hut ? [mark('hut', hut, s)] : [])),
    ...(from ? [stop(from, 0)] : []),
    ...ends.flatMap(({ stop: there, s }) => (there ? [stop(there, s)] : [])),
  ];
  for (const { kind, x, y } of marks) {
    const high = RISE[kind] - APART;
    boxes.take({ x: x - MARK_W / 2, y: y - high, w: MARK_W, h: high });
  }
  return marks.map(({ name = '', ...each }) => {
    const w = name ? ink.measureText(name).width : 0;
    return { ...each, name, at: name ? boxes.place(w, each.x, each.y - RISE[each.kind]) : null };
  });
}

function writeName({ ink }: MarksParts, name: string, at: PlacedText): void {
  ink.font = NAME_FONT;
  ink.textAlign = 'left';
  ink.textBaseline = 'alphabetic';
  writeOnHalo(ink, name, at.x, at.y - 2);
}

/** `flags` are words by section. They stand where the names have left room. */
export function paintFlags(
  { ink, line, plot, boxes }: MarksParts,
  flags: ReadonlyMap<number, string>,
): void {
  const { X, x0, x1, y0, y1 } = plot;
  const places = boxes.taken();
  const flagged = [...flags.keys()].map((leg) => X(line.bounds[leg]!));
  const isOverFlag = ({ x, w }: { x: number; w: number }) =>
    flagged.some((at) => at > x - FLAG_W / 2 && at < x + w + FLAG_W / 2);
  for (const [leg, s] of line.bounds.entries()) {
    const x = X(s);
    if (leg && !line.legs[leg]!.isCut) {
      ink.strokeStyle = 'rgba(255,255,255,.35)';
      ink.lineWidth = 1;
      ink.setLineDash([3, 3]);
      ink.beginPath();
      let from = y0 - 6;
      const crossed = places.filter((box) => x > box.x - 2 && x < box.x + box.w + 2);
      for (const { y, h } of crossed.sort((a, b) => a.y - b.y)) {
        if (y > from) {
          ink.moveTo(x, from);
          ink.lineTo(x, y);
        }
        from = Math.max(from, y + h);
      }
      ink.moveTo(x, from);
      ink.lineTo(x, Math.max(from, y1));
      ink.stroke();
      ink.setLineDash([]);
    }
    const words = flags.get(leg);
    if (!words) continue;
    // It points where the tour goes from there, for where its words have no room.
    const [tip, base] = line.legs[leg]!.descent ? [y0 - 3, y0 - 12] : [y0 - 12, y0 - 3];
    ink.beginPath();
    ink.moveTo(x, tip);
    ink.lineTo(x - FLAG_W / 2, base);
    ink.lineTo(x + FLAG_W / 2, base);
    ink.closePath();
    ink.fillStyle = FLAG;
    ink.fill();
    ink.font = NAME_FONT;
    ink.textAlign = 'left';
    ink.textBaseline = 'top';
    const w = ink.measureText(words).width;
    const beside = [x + 8, x - 8 - w].map((left) => ({ x: left, y: 3, w, h: TEXT_H }));
    const box = beside.find(
      (each) => each.x >= x0 && each.x + w <= x1 + 8 && !isOverFlag(each) && !boxes.clash(each),
    );
    if (!box) continue;
    boxes.take(box);
    ink.fillText(words, box.x, box.y);
  }
}

function paintStop({ ink }: MarksParts, { kind, x, y }: Mark): void {
  const box = (left: number, top: number, w: number, h: number, radii: number[]) => {
    ink.beginPath();
    ink.roundRect(x + left, y - top, w, h, radii);
  };
  box(-5.5, 13, 11, 10, [2.5, 2.5, 0.5, 0.5]);
  ink.fillStyle = WHITE;
  ink.fill();
  ink.strokeStyle = DARK;
  ink.lineWidth = 1;
  ink.stroke();
  ink.fillStyle = DARK;
  for (const [left, w] of kind === 'train'
    ? [
        [-3.8, 3.2],
        [0.6, 3.2],
      ]
    : [[-3.8, 7.6]]) {
    box(left!, 11.2, w!, 3.6, [0.6]);
    ink.fill();
  }
  for (const wheel of [-2.8, 2.8]) {
    ink.beginPath();
    ink.arc(x + wheel, y - 3, 1.5, 0, 2 * Math.PI);
    ink.fill();
  }
}

export function paintPlaces(parts: MarksParts, marks: readonly Mark[]): void {
  const { ink } = parts;
  for (const mark of marks) {
    const { kind, x, y } = mark;
    if (kind === 'summit') {
      shape(ink, WHITE, [
        [x, y - 11],
        [x + 6, y - 1],
        [x - 6, y - 1],
      ]);
    } else if (kind === 'hut') {
      shape(ink, WHITE, [
        [x, y - 15],
        [x + 5.5, y - 9],
        [x + 4.5, y - 9],
        [x + 4.5, y - 1],
        [x - 4.5, y - 1],
        [x - 4.5, y - 9],
        [x - 5.5, y - 9],
      ]);
    } else paintStop(parts, mark);
    if (mark.at) writeName(parts, mark.name, mark.at);
  }
}

interface Steepest {
  readonly x: number;
  readonly y: number;
  readonly words: string;
  readonly at: PlacedText | null;
}

/** Where the tour's panel has its steepest stretch from. */
export function placeSteepest(parts: MarksParts): Steepest | null {
  const { ink, line, plot, boxes } = parts;
  let steepest = { deg: Number.NaN, s: 0, isRising: false };
  for (const [i, leg] of line.legs.entries()) {
    if (isRide(leg) || !leg.slope) continue;
    const { deg, from } = steepestStretch(leg.slope, leg.s, STEEP_M);
    if (!(deg > (steepest.deg || 0))) continue;
    const isRising = leg.h[from + 1]! > leg.h[from]!;
    steepest = { deg, s: line.bounds[i]! + leg.s[from]!, isRising };
  }
  if (Number.isNaN(steepest.deg)) return null;
  const [x, y] = [plot.X(steepest.s), yAt(parts, steepest.s)];
  const words = `${Math.round(steepest.deg)}°`;
  ink.font = NAME_FONT;
  const w = ink.measureText(words).width;
  // Uphill, the profile's own line would run through them.
  const box = (steepest.isRising ? [x - w, x] : [x, x - w])
    .map((left) => ({ x: left, y: y - APART - TEXT_H, w, h: TEXT_H }))
    .find((each) => each.x >= plot.x0 && each.x + w <= plot.x1 && !boxes.clash(each));
  if (box) boxes.take(box);
  return { x, y, words, at: box ? { x: box.x, y: box.y + TEXT_H } : null };
}

export function paintSteepest(parts: MarksParts, { x, y, words, at }: Steepest): void {
  dot(parts.ink, x, y, WHITE, 3, 1);
  if (at) writeName(parts, words, at);
}

export function paintLifts(parts: MarksParts): void {
  const { ink, line, plot, boxes } = parts;
  for (const leg of ridesOf(line)) {
    const extent = extentOf(line, leg);
    for (const s of extent) {
      ink.beginPath();
      ink.arc(plot.X(s), yAt(parts, s), 3.5, 0, 2 * Math.PI);
      ink.fillStyle = WHITE;
      ink.fill();
      ink.strokeStyle = DARK;
      ink.lineWidth = 1.2;
      ink.stroke();
    }
    const { name } = line.legs[leg]!;
    const [[s0, s1], [y0, y1]] = [extent, extent.map((s) => yAt(parts, s)) as [number, number]];
    const isOverCable = (x: number, y: number) =>
      y <= y0 + ((y1 - y0) * (x - plot.X(s0))) / (plot.X(s1) - plot.X(s0)) - 2;
    const [from, to] = extent.map(plot.X) as [number, number];
    if (!name || to - from < LEAST_LIFT_PX) continue;
    ink.font = NAME_FONT;
    const w = ink.measureText(name).width;
    const middle = (from + to) / 2;
    const bottom = yAt(parts, (extent[0] + extent[1]) / 2) - 8;
    const place = [0, 12, 24]
      .flatMap((up) =>
        [middle - w / 2, middle - 10 - w, middle + 10].map((x) => ({
          x,
          y: bottom - up - TEXT_H,
          w,
          h: TEXT_H,
        })),
      )
      .find(
        (box) =>
          box.x >= plot.x0 - 2 &&
          box.x + w <= plot.x1 + 8 &&
          box.y >= 3 &&
          !boxes.clash(box) &&
          isOverCable(box.x, box.y + TEXT_H) &&
          isOverCable(box.x + w, box.y + TEXT_H),
      );
    if (!place) continue;
    boxes.take(place);
    ink.textAlign = 'left';
    ink.textBaseline = 'alphabetic';
    ink.fillStyle = 'rgba(255,255,255,.9)';
    ink.fillText(name, place.x, place.y + TEXT_H - 2);
  }
}

export function paintNotes(parts: MarksParts, marks: readonly StripMark[]): void {
  const { ink, plot } = parts;
  for (const { s } of marks) {
    const x = plot.X(s);
    const tip = Math.min(yAt(parts, s) + 2, plot.y1 - 1);
    shape(ink, NOTE_C, [
      [x, tip],
      [x + 6, tip + 11],
      [x - 6, tip + 11],
    ]);
    ink.fillStyle = DARK;
    ink.fillRect(x - 0.75, tip + 3.5, 1.5, 4);
    ink.fillRect(x - 0.75, tip + 8.5, 1.5, 1.5);
  }
}
