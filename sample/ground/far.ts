// The ground beyond the detailed ranges: seen from far out only, so its mountains have the right place
// and size but no names.
import { METRES_PER_DEGREE } from './grid.ts';
import { createLandMask } from './land-mask.ts';
import { fractal, noise } from './noise.ts';

/** Crest axes: longitude and latitude of their points, the summits' height and half the range's width. */
const AXES: readonly (readonly [summitM: number, halfWidthKm: number, ...axis: number[][]])[] = [
  [3500, 22, [10.62, 46.79], [10.84, 46.81], [11.06, 46.86]],
  [3300, 20, [11.04, 47.06], [11.21, 47.02], [11.39, 47.05]],
  [3300, 20, [11.62, 47.01], [11.89, 47.02], [12.16, 47.08]],
  [2700, 16, [11.46, 47.17], [11.64, 47.19], [11.82, 47.23]],
  [2600, 16, [11.22, 47.42], [11.44, 47.41], [11.66, 47.45]],
  [2800, 18, [10.14, 47.24], [10.4, 47.24], [10.66, 47.28]],
  [3100, 18, [9.94, 46.88], [10.1, 46.86], [10.26, 46.88]],
  [3300, 24, [12.22, 47.1], [12.7, 47.11], [13.22, 47.07]],
  [3500, 22, [10.38, 46.47], [10.55, 46.49], [10.72, 46.55]],
  [3000, 26, [11.62, 46.4], [11.9, 46.5], [12.22, 46.55]],
  [3700, 24, [9.8, 46.36], [9.96, 46.39], [10.12, 46.42]],
  [3900, 26, [7.38, 46.4], [7.8, 46.5], [8.22, 46.58]],
  [4200, 30, [7.15, 45.97], [7.6, 45.97], [8.06, 46.1]],
  [4200, 28, [6.86, 45.83], [7.0, 45.5], [6.6, 45.2], [6.4, 44.9], [6.9, 44.4], [7.3, 44.15]],
  [3000, 30, [8.22, 46.58], [9.0, 46.55], [9.8, 46.6]],
  [2500, 24, [13.22, 47.07], [14.2, 47.3], [15.3, 47.4]],
  [2500, 22, [13.0, 46.6], [13.8, 46.4], [14.6, 46.4]],
  [2300, 20, [11.7, 47.45], [13.0, 47.5], [14.2, 47.6]],
  [2900, 26, [-1.1, 42.86], [0.4, 42.71], [1.6, 42.55], [2.7, 42.45]],
  [1500, 40, [8.4, 44.5], [10.2, 44.3], [11.8, 43.6], [13.3, 42.4], [14.5, 41.5]],
  [1200, 30, [6.1, 46.3], [6.8, 47.0], [7.6, 47.4]],
];

interface FarSegment {
  ax: number;
  ay: number;
  dx: number;
  dy: number;
  summitM: number;
  halfWidthM: number;
}

const KX = METRES_PER_DEGREE * Math.cos((46.5 * Math.PI) / 180);

const SEGMENTS: readonly FarSegment[] = AXES.flatMap(([summitM, halfWidthKm, ...axis]) =>
  axis.slice(1).map(([lon, lat], i) => {
    const [fromLon, fromLat] = axis[i];
    return {
      ax: fromLon * KX,
      ay: fromLat * METRES_PER_DEGREE,
      dx: (lon - fromLon) * KX,
      dy: (lat - fromLat) * METRES_PER_DEGREE,
      summitM,
      halfWidthM: 1000 * halfWidthKm,
    };
  }),
);

export function createFarGround() {
  const isLand = createLandMask();

  /** The height that summits reach around a place. */
  function envelopeM(x: number, y: number): number {
    let height = 0;
    for (const { ax, ay, dx, dy, summitM, halfWidthM } of SEGMENTS) {
      const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy)));
      const away = Math.hypot(x - ax - along * dx, y - ay - along * dy) / halfWidthM;
      if (away < 3) height = Math.max(height, summitM * Math.exp(-0.5 * away * away));
    }
    return height;
  }

  return {
    isSea: (lon: number, lat: number) => !isLand(lon, lat),
    heightM(lon: number, lat: number): number {
      if (!isLand(lon, lat)) return 0;
      const x = lon * KX;
      const y = lat * METRES_PER_DEGREE;
      const plain = 260 + 180 * fractal(x / 60_000, y / 60_000, 2, 40);
      const summits = envelopeM(x, y);
      if (summits < 60) return Math.max(2, plain);
      const ridges = 1 - 1.5 * Math.abs(noise(x / 9000, y / 9000, 41));
      const spurs = 1 - 1.5 * Math.abs(noise(x / 3600, y / 3600, 42));
      const shape =
        0.24 + 0.5 * ridges + 0.2 * ridges * spurs + 0.08 * fractal(x / 1300, y / 1300, 3, 43);
      return Math.max(2, plain * Math.exp(-summits / 2500) + summits * Math.max(0.1, shape));
    },
  };
}
