// The overview of a whole range: where its camera stands, and the squares of 0.8 degrees that its relief and its
// day's picture are cut into.
import { cellId, cellIndex, cellSW, type Frame, rectBetween } from './frame.ts';
import type { GeoBox, WorldRect } from './rectangles.ts';
import { type RangeView, REGIONS, type RegionId } from './regions.ts';
import { OV_SHOW_D } from './view-ramps.ts';

export interface OverviewRegion {
  /** For a window of 16:9. */
  readonly pose: RangeView;
  /** Metres; a narrow window moves the camera no further back. */
  readonly maxOpeningDist: number;
  has(lon: number): boolean;
  /** Extent of the relief, until its own index is there. */
  readonly area: GeoBox;
}

export const OV_REGIONS: Readonly<Record<RegionId, OverviewRegion>> = {
  alps: {
    pose: { lon: 10, lat: 45.8, h: 800, dist: 490_000, az: 0, tilt: 14 },
    maxOpeningDist: 880_000,
    has: REGIONS.alps.has,
    area: [2.4, 41.6, 18.4, 51.2],
  },
  pyrenees: {
    pose: { lon: 0.3, lat: 42.7, h: 600, dist: 410_000, az: 0, tilt: 14 },
    maxOpeningDist: 680_000,
    has: REGIONS.pyrenees.has,
    area: [-6.4, 40, 7.2, 46.4],
  },
};

/** The range keeps its width on the screen; `aspect` is the window's width by its height. */
export function framedOverviewPose(id: RegionId, aspect: number): RangeView {
  const { pose, maxOpeningDist } = OV_REGIONS[id];
  const wanted = (pose.dist * (16 / 9)) / aspect;
  return { ...pose, dist: Math.min(maxOpeningDist, Math.max(OV_SHOW_D + 10_000, wanted)) };
}

export const worldRect = (frame: Frame, box: GeoBox): WorldRect => rectBetween(frame, ...box);

const NODE_TENTHS = 8;
const HALF_SECOND_DEG = 0.5 / 3600;

/** Column and row in tenths of a degree. */
export function parseNodeKey(key: string): [column: number, row: number] | undefined {
  if (!/^[EW]\d{4}_N\d{4}$/.test(key)) return undefined;
  const [lon, lat] = cellSW(key);
  return [Math.round(lon * 10), Math.round(lat * 10)];
}

export function nodeKeyOf(frame: Frame, x: number, z: number): string {
  const [lon, lat] = frame.toGeo(x, z);
  const corner = (deg: number) => Math.floor(cellIndex(deg) / NODE_TENTHS) * NODE_TENTHS;
  return cellId(corner(lon), corner(lat));
}

/** Like the cells, nodes lie half an arc-second west and south of whole tenths. */
export function nodeBounds(key: string): GeoBox | undefined {
  const at = parseNodeKey(key);
  if (!at) return undefined;
  const deg = NODE_TENTHS / 10;
  const w = at[0] / 10 - HALF_SECOND_DEG;
  const n = (at[1] + NODE_TENTHS) / 10 - HALF_SECOND_DEG;
  return [w, n - deg, w + deg, n];
}
