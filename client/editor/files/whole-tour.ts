// Where the camera sees a whole tour: from below the slope that it climbs, clear of the panels.
import type { LonLat } from '../../geo/lon-lat.ts';
import { noteShape, notes } from '../../route/document/notes.ts';
import { legs, pointsAlong } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { frameTour, type TourViewport } from '../../route/fit/frame-tour.ts';
import { metresApart } from '../../route/line/polyline.ts';
import type { EditorContext } from '../rooms.ts';
import { asMapLies } from './as-map-lies.ts';

/** Long straight parts weigh as much as winding ones. */
const STEP_M = 40;
const MOST_BETWEEN = 40;
/** Degrees between two points beyond which nothing lies between them. */
const APART_DEG = 0.05;
const AROUND = { factor: 1.5, leastM: 2500, mostM: 60_000 };
const RAD = Math.PI / 180;
/** So long the map waits for the ground, to fly there but once. */
const PATIENCE_MS = 1000;

function pointsOf(doc: TourDocument): LonLat[] {
  const shapes = notes(doc).flatMap((note) => noteShape(note)?.pts ?? []);
  const points: LonLat[] = [];
  for (const at of [...pointsAlong(legs(doc)), ...shapes]) {
    const last = points.at(-1);
    if (last?.every((deg, axis) => Math.abs(deg - at[axis]) < APART_DEG)) {
      const wayM = metresApart(last, at);
      if (wayM < STEP_M / 2) continue;
      const n = Math.min(MOST_BETWEEN, Math.floor(wayM / STEP_M));
      for (let k = 1; k <= n; k++) {
        const t = k / (n + 1);
        points.push([last[0] + t * (at[0] - last[0]), last[1] + t * (at[1] - last[1])]);
      }
    }
    points.push(at);
  }
  return points;
}

/** Of the points along the tour: those in the window, and those that no panel covers. */
function pointsInView({ host, rooms, state }: EditorContext) {
  const line = pointsAlong(legs(state.doc));
  const points = line.map(([lon, lat]) => rooms.route.toScreen(lon, lat) ?? [-1, -1]);
  const { clientWidth: width, clientHeight: height } = host.canvas;
  const within = ({ l, t, r, b }: ReturnType<typeof host.room>) =>
    points.filter(([x, y]) => x >= l && y >= t && x <= r && y <= b).length;
  const seen = within({ l: 0, t: 0, r: width, b: height });
  return { all: points.length, seen, free: within(host.room()) };
}

/** False where panels cover most of what the window shows of it, or the window shows nothing. */
export function isTourInView(ctx: EditorContext): boolean {
  const { all, seen, free } = pointsInView(ctx);
  return !all || free > seen / 2;
}

/** The window shows all of it, but some lies under panels. */
export function isPartCovered(ctx: EditorContext): boolean {
  const { all, seen, free } = pointsInView(ctx);
  return seen === all && free < all;
}

export function showWholeTour({ host, rooms, state, terrain }: EditorContext): void {
  const frame = host.frame();
  const points = pointsOf(state.doc);
  if (!points.length) return;
  // The pose is for the ground as it is drawn near by, however flat it lies where the camera is now.
  const exag = host.exagUser();
  const heights: number[] = [];
  const placed = points.flatMap(([lon, lat]) => {
    const height = terrain.heightAt(lon, lat);
    if (!frame || !Number.isFinite(height)) return [];
    heights.push(height);
    const [x, z] = frame.toWorld(lon, lat);
    return [{ x, y: height * exag, z }];
  });
  if (!frame || placed.length < 2) {
    showAround(host, points);
    return;
  }
  const view: TourViewport = {
    fovDeg: host.camera.fov,
    W: host.canvas.clientWidth,
    H: host.canvas.clientHeight,
    rect: host.room(),
  };
  const { planeBox, ...near } = frameTour(placed, view);
  const { x, z, dist, az, tilt } = asMapLies(placed, near, view);
  const meanM = heights.reduce((sum, height) => sum + height, 0) / heights.length;
  host.flyTo(...frame.toGeo(x, z), { dist, az, phi: tilt * RAD, y: meanM });
  rooms.route.square((planeBox?.ring ?? []).map((at) => frame.toGeo(at.x, at.z)));
}

/** On a slow link first where it lies, and then as `ground` has it: whoever draws by then has the map in hand. */
export async function showOnGround(ctx: EditorContext, ground: Promise<unknown>): Promise<void> {
  const { host, rooms, state } = ctx;
  const { doc } = state;
  const steps = rooms.history.undoSteps;
  function show(): void {
    const isDrawnOn = rooms.brush.active || rooms.history.undoSteps !== steps;
    if (state.active && state.doc === doc && !isDrawnOn) showWholeTour(ctx);
  }
  const cancel = host.runtime.after(PATIENCE_MS, show);
  await ground;
  cancel();
  show();
}

function showAround({ flyTo }: EditorContext['host'], points: readonly LonLat[]): void {
  const lons = points.map(([lon]) => lon).sort((a, b) => a - b);
  const lats = points.map(([, lat]) => lat).sort((a, b) => a - b);
  const [west, east] = [lons[0], lons[lons.length - 1]];
  const [south, north] = [lats[0], lats[lats.length - 1]];
  const across = AROUND.factor * metresApart([west, south], [east, north]);
  const dist = Math.min(AROUND.mostM, Math.max(AROUND.leastM, across));
  flyTo((west + east) / 2, (south + north) / 2, { dist });
}
