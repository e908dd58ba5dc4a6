// Makes the relief from the named lines, strip by strip, so that many threads can share the work.
import { writeBytes } from '../files.ts';
import { fileOf, type Strip } from './areas.ts';
import { bakeFar } from './bake-far.ts';
import { cutRows, layOut } from './grid.ts';
import { addGullies } from './gullies.ts';
import { hollowOut, type Plan } from './hollow.ts';
import type { NamedPoint, Range } from './lines.ts';
import { passThrough } from './pass-through.ts';
import { planRange } from './plan.ts';
import { levelCrests, roughen, standOut } from './roughen.ts';

/** No ridge or wall depends on what lies farther away. */
const MARGIN_M = 3000;

/** By range; strips of the same one follow each other. */
const plans = new Map<string, Plan>();

/** Heights of the strip's rows. */
export function bakeStrip({ area, first, last }: Strip): Float32Array {
  const { range, bounds, stepM } = area;
  if (!range) return bakeFar(area);
  const plan = plans.get(range.id) ?? planRange(range);
  plans.set(range.id, plan);
  const whole = layOut(bounds, stepM);
  const margin = Math.ceil(MARGIN_M / stepM);
  const top = Math.max(0, first - margin);
  const relief = cutRows(whole, top, Math.min(whole.rows, last + margin));
  hollowOut(plan, relief);
  const summits = summitsOf(range);
  roughen(relief, summits);
  levelCrests(relief, plan.crests);
  addGullies(relief);
  standOut(
    relief,
    summits.filter(({ name }) => name),
  );
  passThrough(relief, [...[range.crests, range.valleys].flat(2), ...range.places]);
  return relief.values.slice((first - top) * relief.cols, (last - top) * relief.cols);
}

/**
 * The crests' points once each, but for passes, the ends of nameless spurs and what lies in a valley.
 */
function summitsOf({ crests, valleys }: Range): NamedPoint[] {
  const placeOf = ({ lon, lat }: NamedPoint) => `${lon} ${lat}`;
  const summits = new Map<string, NamedPoint>();
  for (const crest of crests) {
    crest.forEach((point, i) => {
      const beside = [crest[i - 1], crest[i + 1]].filter(Boolean);
      const isLow = beside.every(({ heightM }) => heightM > point.heightM);
      if (isLow && !(point.name && beside.length === 1)) return;
      if (point.name || !summits.has(placeOf(point))) summits.set(placeOf(point), point);
    });
  }
  for (const point of valleys.flat()) summits.delete(placeOf(point));
  return [...summits.values()];
}

export function writeStrip(folder: string, strip: Strip): void {
  writeBytes({ folder }, fileOf(strip), new Uint8Array(bakeStrip(strip).buffer));
}
