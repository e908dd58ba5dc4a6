// Which samples of a line lie at each place of a drawing.
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import { nearestOnSegment } from '../../route/line/distance.ts';
import type { SunWeights } from './sun-colour.ts';

function nothing(length: number): SunWeights {
  return {
    a: new Int32Array(length).fill(-1),
    b: new Int32Array(length).fill(-1),
    t: new Float32Array(length),
  };
}

function put(weights: SunWeights, i: number, a: number, b = a, t = 0): void {
  weights.a[i] = a;
  weights.b[i] = b;
  weights.t[i] = t;
}

/**
 * For `rows` rows down an axis that is `total` long. `xs` are the samples' places on it, and `breaks` says
 * which of them begin anew.
 */
export function rowsAlong(
  xs: readonly number[],
  breaks: readonly boolean[],
  holes: readonly { readonly x0: number; readonly x1: number }[],
  total: number,
  rows: number,
): SunWeights {
  const weights = nothing(rows);
  const last = xs.length - 1;
  if (last < 0) return weights;
  let j = 0;
  for (let row = 0; row < rows; row++) {
    const x = ((row + 0.5) / rows) * total;
    if (holes.some(({ x0, x1 }) => x > x0 && x < x1)) continue;
    while (j < last && xs[j + 1]! <= x) j++;
    if (x <= xs[0]!) put(weights, row, 0);
    else if (j === last) put(weights, row, last);
    else {
      const [before, after] = [x - xs[j]!, xs[j + 1]! - x];
      if (breaks[j + 1]) put(weights, row, after < before ? j + 1 : j);
      else put(weights, row, j, j + 1, before / Math.max(1e-9, before + after));
    }
  }
  return weights;
}

interface PlaceOnLine {
  readonly lon: number;
  readonly lat: number;
  readonly breakBefore: boolean;
}

const RAD = Math.PI / 180;

/** For the points of a profile, by what lies nearest, so that the same ground has the same sun there and back. */
export function stretchWeights(
  samples: readonly PlaceOnLine[],
  lons: ArrayLike<number>,
  lats: ArrayLike<number>,
  maxM = 150,
): SunWeights {
  const weights = nothing(lons.length);
  const joined = samples.flatMap(({ breakBefore }, k) => (k && !breakBefore ? [k] : []));
  for (let i = 0; i < lons.length; i++) {
    const [lon, lat] = [lons[i]!, lats[i]!];
    if (!Number.isFinite(lon + lat)) continue;
    const metresTo = (place: { readonly lon: number; readonly lat: number }) =>
      METRES_PER_DEGREE * Math.hypot((place.lon - lon) * Math.cos(lat * RAD), place.lat - lat);
    let nearest = maxM;
    const keep = (metres: number, a: number, b: number, t: number) => {
      if (metres >= nearest) return;
      nearest = metres;
      put(weights, i, a, b, t);
    };
    for (const k of joined) {
      const [from, to] = [samples[k - 1]!, samples[k]!];
      // Most stretches lie farther north or south already, which is quickly told.
      const aside = Math.max(Math.min(from.lat, to.lat) - lat, lat - Math.max(from.lat, to.lat));
      if (METRES_PER_DEGREE * aside >= nearest) continue;
      const on = nearestOnSegment(lon, lat, from.lon, from.lat, to.lon, to.lat);
      keep(metresTo(on), k - 1, k, on.t);
    }
    if (!joined.length) for (const [k, place] of samples.entries()) keep(metresTo(place), k, k, 0);
  }
  return weights;
}
