// Makes the relief from the named lines, strip by strip, so that many threads can share the work.
import { cutRows, type Grid, makeGrid } from './grid.ts';
import { addGullies } from './gullies.ts';
import { hollowOut, type Plan } from './hollow.ts';
import { type NamedPoint, RANGES, type Range } from './lines.ts';
import { planRange } from './plan.ts';
import { levelCrests, roughen, standOut } from './roughen.ts';
import { passThrough } from './surface.ts';

export interface Area {
  readonly name: string;
  readonly range: Range;
  /** West, south, east, north. */
  readonly bounds: readonly [w: number, s: number, e: number, n: number];
  readonly stepM: number;
}

const [ALPS, PYRENEES] = RANGES;

/** The coarse ones first: a fine one lies over them. */
export const AREAS: readonly Area[] = [
  { name: 'alps', range: ALPS, bounds: ALPS.bounds, stepM: 60 },
  { name: 'alps-fine', range: ALPS, bounds: [10.74, 46.74, 11.46, 47.16], stepM: 30 },
  { name: 'pyrenees', range: PYRENEES, bounds: PYRENEES.bounds, stepM: 30 },
];

export interface Strip {
  readonly area: Area;
  readonly first: number;
  readonly last: number;
}

const STRIP_ROWS = 240;
/** No ridge or wall depends on what lies farther away. */
const MARGIN_M = 3000;

export const stripsOf = (area: Area): Strip[] => {
  const { rows } = makeGrid(area.bounds, area.stepM);
  const count = Math.ceil(rows / STRIP_ROWS);
  const edge = (i: number) => Math.round((i * rows) / count);
  return Array.from({ length: count }, (_, i) => ({ area, first: edge(i), last: edge(i + 1) }));
};

const plans = new Map<Range, Plan>();

/** Heights of the strip's rows. */
export function bakeStrip({ area, first, last }: Strip): Float32Array {
  const { range, bounds, stepM } = area;
  const plan = plans.get(range) ?? planRange(range);
  plans.set(range, plan);
  const whole = makeGrid(bounds, stepM);
  const margin = Math.ceil(MARGIN_M / stepM);
  const top = Math.max(0, first - margin);
  const relief: Grid = cutRows(whole, top, Math.min(whole.rows, last + margin));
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
