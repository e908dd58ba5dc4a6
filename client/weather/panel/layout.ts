// What a painted panel shows and where: its day columns are the same in the strip and in every chart.
import type { ParsedEnsemble, ParsedForecast, Series } from '../answers.ts';
import { type DayGlance, dayGlance } from '../day-glance.ts';
import { MODELS, type ModelId, type WeatherModel } from '../models.ts';
import { dailyHours } from '../series.ts';
import { instantX } from '../time-axis.ts';
import { clock } from './words.ts';

/** Margins of strip and charts, CSS pixels; the left one holds labels with their units. */
export const PAD_L = 50;
export const PAD_R = 6;
const LEAST_WIDTH = 240;

/** Chart heights; what holds their place while they load is as high. */
export const CH = { pr: 124, t: 84, w: 84, z: 64, h: 96, ax: 18 } as const;
export type ChartId = Exclude<keyof typeof CH, 'ax'>;

export interface HeightChip {
  readonly label: string;
  /** Metres. */
  readonly ele: number;
  readonly on?: boolean;
}

export interface Columns {
  readonly width: number;
  /** Of a day. */
  readonly dw: number;
  /** Pixel of a place on the axis. */
  X(x: number): number;
}

export function columns(contentPx: number, days: number): Columns {
  const width = Math.max(LEAST_WIDTH, contentPx || 320);
  const dw = (width - PAD_L - PAD_R) / days;
  return { width, dw, X: (x) => PAD_L + x * dw };
}

export interface Layout extends Columns {
  readonly fc: ParsedForecast;
  readonly ens: ParsedEnsemble | null;
  /** Whether the ensembles came; undefined while they are on their way. */
  readonly hasRanges: boolean | undefined;
  readonly nD: number;
  /** The present instant on the axis, and its column. */
  readonly now: number;
  readonly today: number;
  /** Models that answered and are not switched off. */
  readonly vis: readonly WeatherModel[];
  readonly days: readonly DayGlance[];
  /** Days that the forecast or a shown ensemble does not close: they have no likely range. */
  readonly partial: readonly boolean[];
  /** Time of day at which the answer ends. */
  readonly endTxt: string;
  /** Metres, NaN for unknown; and the heights to choose from. */
  readonly ele: number;
  readonly heights: readonly HeightChip[];
  /** Our own depth a day in centimetres, NaN for days without; null for none at all. */
  readonly ours: Series | null;
}

export interface LayoutFacts
  extends Pick<Layout, 'fc' | 'ens' | 'hasRanges' | 'ele' | 'heights' | 'ours'> {
  readonly contentPx: number;
  readonly nowMs: number;
  readonly off: ReadonlySet<ModelId>;
}

/** By its local times: a day has 23, 24 or 25 hours. */
function hoursOfDay({ times }: ParsedForecast, iso: string): number {
  const stamps = new Set(times.filter((time) => time.startsWith(iso)));
  return stamps.size || 24;
}

export function layOut({ contentPx, nowMs, off, ...facts }: LayoutFacts): Layout {
  const { fc, ens } = facts;
  const nD = fc.days.length;
  const vis = MODELS.filter(({ id }) => fc.models[id] && !off.has(id));
  const shown = { ...fc, models: Object.fromEntries(vis.map(({ id }) => [id, fc.models[id]])) };
  const days = dayGlance(shown, ens);
  const runs = vis.flatMap(({ id }) => ens?.models[id]?.members.snow.slice(0, 1) ?? []);
  const covered = runs.map((run) => dailyHours(run, fc.x, nD));
  const now = instantX(nowMs, fc.start, fc.offset);
  return {
    ...facts,
    ...columns(contentPx, nD),
    nD,
    now,
    today: Math.floor(now),
    vis,
    days,
    partial: days.map(({ complete, iso }, d) => {
      const least = Math.min(24, hoursOfDay(fc, iso)) - 1e-6;
      return !complete || covered.some((hours) => hours[d] < least);
    }),
    endTxt: endOf(fc.x),
  };
}

function endOf(x: Series): string {
  const end = x[x.length - 1] ?? 0;
  return end === Math.floor(end) ? '24:00' : clock(end);
}

/** Charts of an answer, in their order. `isWaiting`: our own depth is on its way. */
export function chartIds(layout: Layout, isWaiting: boolean): ChartId[] {
  const { vis, fc, ele, ours, today } = layout;
  const hasFreezing = vis.some(({ id }) => fc.models[id]?.fzl.some(Number.isFinite));
  const hasDepth = ours?.slice(Math.max(0, today)).some(Number.isFinite) && fc.models.ifs;
  const ids: ChartId[] = ['pr', 't', 'w'];
  if (Number.isFinite(ele) && hasFreezing) ids.push('z');
  if (isWaiting || hasDepth) ids.push('h');
  return ids;
}
