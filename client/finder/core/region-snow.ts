// How deep the snow of a small region lies at each height, as published for a day. Pure.

/** Rows follow `fields`, for each region by its id. */
export interface RegionSnow {
  readonly fields?: readonly string[];
  readonly regions?: Readonly<Record<string, readonly (readonly number[])[]>>;
}

export interface DepthCurve {
  /** From the lowest heights up, of the deepest one. */
  readonly curve: readonly number[];
  readonly maxDepth: number;
}

/** A row's height is the lower edge of 100 m. */
const HALF_BAND_M = 50;

/** Null where the file knows no snow between the heights of the axis, in metres. */
export function regionDepthCurve(
  doc: RegionSnow | null | undefined,
  region: string,
  ax: { readonly min: number; readonly max: number },
  bins = 20,
): DepthCurve | null {
  const rows = doc?.regions?.[region];
  const columns = ['band_m', 'px', 'depth_cm'].map((name) => doc?.fields?.indexOf(name) ?? -1);
  if (!Array.isArray(rows) || columns.includes(-1)) return null;
  const sum = new Array<number>(bins).fill(0);
  const weight = new Array<number>(bins).fill(0);
  for (const row of rows) {
    const [bandM, px, depthCm] = columns.map((column) => row[column]) as [number, number, number];
    const share = (bandM + HALF_BAND_M - ax.min) / Math.max(1, ax.max - ax.min);
    const bin = Math.floor(share * bins);
    if (!(bin >= 0 && bin < bins && px > 0 && Number.isFinite(depthCm))) continue;
    sum[bin]! += depthCm * px;
    weight[bin]! += px;
  }
  const depths = sum.map((total, bin) => (weight[bin] ? total / weight[bin]! : 0));
  const deepest = Math.max(...depths);
  if (!(deepest > 0)) return null;
  return { curve: depths.map((depth) => depth / deepest), maxDepth: Math.round(deepest) };
}
