// Reads the ground, its cover and the snow under a line.
import type { DenseLine } from './densify.ts';

export interface GroundSample {
  /** Metres; NaN where none is loaded. */
  readonly h: number;
  readonly slope_deg: number;
  readonly aspect_deg: number;
  /** Finer ground is still to come, or could not be read. */
  readonly isRough?: boolean;
}

export interface SnowSample {
  /** Metres of snow, and of new snow; NaN where not read. */
  readonly depth: number;
  readonly change: number;
}

/** What a line is read against. Only heights are required. */
export interface LineSource {
  /** Metres; NaN where none is loaded. */
  heightAt(lon: number, lat: number): number;
  /** Steepness of the ground itself, in degrees. */
  slopeAt?(lon: number, lat: number): number;
  /** The bearing that the slope faces; NaN on flat ground. */
  aspectAt?(lon: number, lat: number): number;
  /** Class of the land-cover map; -1 where not read. */
  landcoverAt?(lon: number, lat: number): number;
  valueAt?(lon: number, lat: number): SnowSample | null;
  /** Height, slope and aspect in one reading, preferred to the three above. */
  sampleAt?(lon: number, lat: number): GroundSample;
}

/** One entry a sample of its line, whose arrays it shares. */
export interface SampledLine extends DenseLine {
  /** Metres; NaN where not read, as in all others but `lc`. */
  readonly h: Float64Array;
  /** Degrees of the ground, at least those of the line itself. */
  readonly slope: Float32Array;
  readonly aspect: Float32Array;
  /** Land-cover class; -1 where not read. */
  readonly lc: Int16Array;
  /** Metres of snow, and of new snow. */
  readonly depth: Float32Array;
  readonly powder: Float32Array;
  /** Finer ground is still to come under some of it, or could not be read. */
  readonly isRough: boolean;
}

const DEG = 180 / Math.PI;

/** Samples between two looks at the clock. */
const UNCHECKED_SAMPLES = 16;

interface SampleOptions {
  /** Or it leads straight from end to end, as a cable does, and nothing but heights is read. */
  readonly ground?: boolean;
}

export const sampleLine = (
  line: DenseLine,
  source: LineSource,
  options?: SampleOptions,
): SampledLine => sampleSlowly(line, source, () => false, options).next().value!;

/** The same in slices that end when `isLate`. */
export function* sampleSlowly(
  line: DenseLine,
  source: LineSource,
  isLate: () => boolean,
  { ground = true }: SampleOptions = {},
): Generator<undefined, SampledLine> {
  const n = line.s.length;
  const unread = () => new Float32Array(n).fill(Number.NaN);
  let isRough = false;
  const section = {
    ...line,
    h: new Float64Array(n).fill(Number.NaN),
    slope: unread(),
    aspect: unread(),
    lc: new Int16Array(n).fill(-1),
    depth: unread(),
    powder: unread(),
  };
  for (let i = 0; i < n; i++) {
    if (i % UNCHECKED_SAMPLES === 0 && isLate()) yield;
    const lon = line.lon[i]!;
    const lat = line.lat[i]!;
    if (!ground) {
      section.h[i] = source.heightAt(lon, lat);
      continue;
    }
    const sample = source.sampleAt?.(lon, lat);
    section.h[i] = sample ? sample.h : source.heightAt(lon, lat);
    isRough ||= sample?.isRough === true;
    section.slope[i] = (sample ? sample.slope_deg : source.slopeAt?.(lon, lat)) ?? Number.NaN;
    section.aspect[i] = (sample ? sample.aspect_deg : source.aspectAt?.(lon, lat)) ?? Number.NaN;
    section.lc[i] = source.landcoverAt?.(lon, lat) ?? -1;
    const snow = source.valueAt?.(lon, lat);
    if (!snow) continue;
    section.depth[i] = snow.depth;
    section.powder[i] = snow.change;
  }
  if (ground) steepen(section);
  else straighten(section);
  return { ...section, isRough };
}

/**
 * Ground is never gentler than a line over it. On a narrow ridge or just below a summit it is read so, since its slope
 * there is a mean of both sides.
 */
function steepen({ h, s, slope }: Pick<SampledLine, 'h' | 's' | 'slope'>): void {
  const last = h.length - 1;
  for (let i = 0; i <= last; i++) {
    const [from, to] = [Math.max(0, i - 1), Math.min(last, i + 1)];
    const pitch = Math.atan2(Math.abs(h[to]! - h[from]!), s[to]! - s[from]!) * DEG;
    if (pitch > slope[i]!) slope[i] = pitch;
  }
}

function straighten({ h, s, L }: Pick<SampledLine, 'h' | 's' | 'L'>): void {
  const first = h[0]!;
  const rise = h.at(-1)! - first;
  if (!Number.isFinite(rise)) return;
  for (let i = 0; i < h.length; i++) h[i] = first + (rise * s[i]!) / (L || 1);
}
