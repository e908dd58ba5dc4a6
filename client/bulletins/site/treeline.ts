// Where the forest ends around a place: the bulletins speak of the treeline and give no height.
import { TREELINE, TREELINE_BAND_M } from '../danger/danger-scale.ts';
import type { TreelineEstimate } from '../statement.ts';
import { FOREST_CODES } from './land-cover.ts';

const RADII_M = [100, 200, 300];
const STRIDE_M = 40;

export interface GroundSample {
  /** Metres above the sea. */
  readonly z: number;
  /** Land-cover class. */
  readonly code: number;
}

/** Metres. */
export interface TreelineOptions {
  /** What stands in where there is too little forest. */
  readonly regional?: number | null;
  readonly radius?: number | null;
  readonly band?: number;
  readonly regionalBand?: number;
  readonly minSamples?: number;
}

/** Near the upper edge of the forest, without its few highest trees. */
export function treelineOf(
  samples: readonly GroundSample[],
  {
    regional,
    radius,
    band = 100,
    regionalBand = TREELINE_BAND_M,
    minSamples = 3,
  }: TreelineOptions = {},
): TreelineEstimate {
  const forestM = samples
    .filter(({ z, code }) => FOREST_CODES.has(code) && Number.isFinite(z))
    .map(({ z }) => z)
    .sort((a, b) => a - b);
  const n = forestM.length;
  const r = radius ?? null;
  if (n < minSamples) {
    const z = Number.isFinite(regional) ? Number(regional) : TREELINE;
    return { z, source: 'regional', band: regionalBand, n, r, low: null, high: null };
  }
  const z = forestM[Math.round(0.9 * (n - 1))];
  return { z, source: 'forest', band, n, r, low: forestM[0], high: forestM[n - 1] };
}

/** Metres along the world's axes, on square rings around the middle. */
export function sampleOffsets(
  radii: readonly number[] = RADII_M,
  stride = STRIDE_M,
): readonly (readonly [x: number, z: number])[] {
  const offsets = new Map<string, readonly [number, number]>();
  for (const r of radii) {
    const steps = Math.max(2, Math.round((r * 2) / stride));
    for (let i = 0; i <= steps; i++) {
      const t = -r + (2 * r * i) / steps;
      for (const [x, z] of [
        [t, -r],
        [t, r],
        [-r, t],
        [r, t],
      ]) {
        const place = `${Math.round(x)} ${Math.round(z)}`;
        if (!offsets.has(place)) offsets.set(place, [x, z]);
      }
    }
  }
  return [...offsets.values()];
}

/** Answers from what the map holds, in world metres. */
export interface GroundProbe {
  /** No height where it is not above 0. */
  heightAt(x: number, z: number): number | null | undefined;
  /** Negative for none. */
  landcoverAt(x: number, z: number): number | null | undefined;
}

export interface MapTreelineOptions extends TreelineOptions {
  readonly radii?: readonly number[];
  readonly stride?: number;
}

export function treelineAtMap(
  probe: GroundProbe | null | undefined,
  x: number,
  z: number,
  options: MapTreelineOptions = {},
): TreelineEstimate {
  if (!probe || !Number.isFinite(x) || !Number.isFinite(z)) return treelineOf([], options);
  const { radii = RADII_M, stride = STRIDE_M } = options;
  const samples: GroundSample[] = [];
  let seen = 0;
  for (const [dx, dz] of sampleOffsets(radii, stride)) {
    const code = probe.landcoverAt(x + dx, z + dz) ?? -1;
    if (!(code >= 0)) continue;
    seen++;
    const height = probe.heightAt(x + dx, z + dz) ?? 0;
    if (height > 0) samples.push({ z: height, code });
  }
  const radius = Math.max(...radii);
  return { ...treelineOf(samples, { radius, ...options }), seen, radius };
}

/** For reports and tests. What cards say of the treeline comes from `matching/explain.ts`. */
export function treelineWords(
  estimate: TreelineEstimate | null | undefined,
  lang = 'en',
): string | null {
  if (!estimate) return null;
  const { source, n, band } = estimate;
  const z = Math.round(estimate.z);
  const r = estimate.r ?? '?';
  const isGerman = lang === 'de';
  const height = isGerman
    ? {
        forest: `etwa ${z} m, aus der Waldverteilung im Umkreis von etwa ${r} m (${n} Stichproben)`,
        regional: `regionale Schätzung ${z} m (kein Wald in der Nähe gefunden)`,
        given: `${z} m`,
      }
    : {
        forest: `about ${z} m, from the forest within about ${r} m (${n} samples)`,
        regional: `regional estimate ${z} m (no forest found nearby)`,
        given: `${z} m`,
      };
  const doubt = isGerman
    ? `; im Bereich von etwa ${band} m darum ist die Zuordnung unsicher`
    : `; within about ${band} m of it the side is uncertain`;
  const label = isGerman ? 'Waldgrenze hier' : 'Treeline here';
  return `${label}: ${height[source]}${band === null ? '' : doubt}.`;
}
