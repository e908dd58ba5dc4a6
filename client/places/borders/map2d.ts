// The borders of countries and their states on the flat map, in dashes over the picture.
import { type PerspectiveCamera, Vector3 } from 'three';
import { onPicturesLost } from '../../core/lost-pictures.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { addressOf } from '../../core/published.ts';
import { browserRuntime } from '../../core/runtime.ts';
import type { Frame } from '../../geo/frame.ts';
import { type BendParams, curve } from '../../geo/globe-bend.ts';
import type { BorderLayer } from '../../map/ports/name-layers.ts';
import { adminBorderStyle, borderStyle } from '../../shading/map-look.ts';
import { createScreenCanvas } from '../screen-canvas.ts';
import { type BorderReads, createBorderFile } from './border-files.ts';
import {
  type Footprint,
  type Run,
  type ToScreen,
  toWorldLine,
  visibleRuns,
  type WorldLine,
} from './border-runs.ts';

const HALO_RGB = '15,23,42';
/** By which the ground in view is widened on each side. */
const PADDING = 0.1;
const SCALE_M = 1000;

export interface Map2DOptions extends Partial<Pick<BorderReads, 'clock' | 'read'>> {
  readonly canvas: HTMLCanvasElement;
  readonly camera: PerspectiveCamera;
  /** The range's, once there is one. */
  frame(): Frame | null | undefined;
  poke(): void;
  /** The renderer's. */
  pixelRatio?(): number;
  /** Null while the map is flat. */
  bend?(): BendParams | null;
}

export function createMap2D(options: Map2DOptions): BorderLayer {
  const { camera, poke, clock = browserRuntime, read = readQuietly } = options;
  const canvas = createScreenCanvas(options.canvas, options.pixelRatio);
  const { pen } = canvas;
  const file = (address: string) => createBorderFile(`./${address}`, { clock, read, poke });
  const [countries, states] = [file(addressOf('borders')), file(addressOf('innerBorders'))];
  // Keyed by file, and valid only for the frame in `preparedFor`: world coordinates of one frame
  // mean nothing in another.
  const prepared = new Map<typeof countries, readonly WorldLine[]>();
  let preparedFor: Frame | null = null;
  let wasShown = false;
  /** All that the picture on the canvas was made from. */
  let drawnFrom: readonly unknown[] = [];
  // The inputs stay the same when the canvas loses its picture, so without this the next draw
  // would take it for up to date.
  onPicturesLost(() => {
    drawnFrom = [];
  });

  function linesOf(from: typeof countries, frame: Frame): readonly WorldLine[] {
    if (frame !== preparedFor) prepared.clear();
    preparedFor = frame;
    const known = prepared.get(from);
    // Lines that have not arrived give an empty list that is not stored, so a later draw looks
    // again.
    if (known || !from.lines) return known ?? [];
    const lines = from.lines.map((line) => toWorldLine(line, frame));
    prepared.set(from, lines);
    return lines;
  }

  function stroke(runs: readonly Run[], dash: readonly number[], width: number, colour: string) {
    // An empty dash sums to 0, and a remainder by 0 would be NaN; hence the 1.
    const period = dash.reduce((sum, length) => sum + length, 0) || 1;
    pen.setLineDash([...dash]);
    pen.lineWidth = width;
    pen.strokeStyle = colour;
    for (const { points, startPx } of runs) {
      // Starts the pattern where the whole line would have it: with a dash of [6, 4], a run that
      // starts at 116 px gets offset 6 and begins with the gap.
      pen.lineDashOffset = startPx % period;
      pen.beginPath();
      pen.moveTo(points[0], points[1]);
      for (let i = 2; i < points.length; i += 2) pen.lineTo(points[i], points[i + 1]);
      pen.stroke();
    }
  }

  return {
    draw(w, h, show, d = 60_000) {
      const frame = options.frame();
      // Forgetting both states makes the next visible draw count as an entry, which asks again for
      // a failed file, and makes it paint anew.
      if (!show || !frame) {
        wasShown = false;
        drawnFrom = [];
        canvas.clear();
        return;
      }
      // Comes before the check for an unchanged picture, so that a resting map still gets its
      // retries.
      for (const each of [countries, states]) each.want(!wasShown);
      wasShown = true;
      const bend = options.bend?.() ?? null;
      // Most frames of a resting map are for its pictures, its snow or its names.
      const from = [
        w,
        h,
        d,
        frame,
        countries.lines,
        states.lines,
        devicePixelRatio,
        options.pixelRatio?.(),
        ...camera.matrixWorldInverse.elements,
        ...camera.projectionMatrix.elements,
        ...Object.values(bend ?? {}),
      ];
      // The length matters when the bend goes: the shorter list could equal the beginning of the
      // old one.
      if (from.length === drawnFrom.length && from.every((part, i) => part === drawnFrom[i]))
        return;
      drawnFrom = from;
      canvas.open(w, h);
      // Set after `open`, since a canvas that is resized forgets the settings of its pen.
      pen.lineJoin = 'round';
      pen.lineCap = 'round';
      const toScreen = projection(camera, bend, w, h);
      // The footprint is worked out on a flat sea, so it can't tell what is in view on a bent map;
      // null leaves nothing out for being beside the screen.
      const footprint = bend ? null : footprintOf(camera, toScreen);
      const runsOf = (from: typeof countries) =>
        visibleRuns(linesOf(from, frame), footprint, toScreen);

      // Countries lie over states where both share a line, and all halos under all lines.
      const state = adminBorderStyle(d);
      stroke(runsOf(states), state.dash, state.width, `rgba(${state.rgb},${state.alpha})`);
      const { dash, width, halo, haloAlpha, rgb, alpha } = borderStyle(d);
      const runs = runsOf(countries);
      stroke(runs, dash, halo, `rgba(${HALO_RGB},${haloAlpha})`);
      stroke(runs, dash, width, `rgba(${rgb},${alpha})`);
    },
  };
}

const readQuietly = (url: string) => fetchJSON(url, '', { silent: true });

/**
 * Shared by all projections, so it holds a result only until the next call; callers get theirs
 * through `out`.
 */
const point = new Vector3();

/** Of places at sea level. */
function projection(
  camera: PerspectiveCamera,
  bend: BendParams | null,
  w: number,
  h: number,
): ToScreen {
  // Turns -1 to 1 into pixels with y downward: at a width of 800, an x of 0.5 lands on 600. A
  // depth above 1 lies behind the camera or past its far plane, and gives false.
  return (x, z, out) => {
    curve(bend, point.set(x, 0, z));
    point.project(camera);
    out.x = ((point.x + 1) * w) / 2;
    out.y = ((1 - point.y) * h) / 2;
    return point.z <= 1;
  };
}

/** Null when the view reaches the horizon. */
function footprintOf(camera: PerspectiveCamera, toScreen: ToScreen): Footprint | null {
  // The box around the four corners' places on the sea holds all the sea in view, and more when
  // the camera is turned. One corner that misses the sea makes the view unbounded. North is the
  // smallest z, as z grows southward.
  const corners = [
    [-1, -1],
    [1, -1],
    [-1, 1],
    [1, 1],
  ].map(([right, up]) => seaLevelAt(camera, right, up));
  const hits = corners.filter((hit) => hit !== null);
  if (hits.length < corners.length) return null;
  const [x, z] = [hits.map((hit) => hit.x), hits.map((hit) => hit.z)];
  const [west, north, east, south] = [
    Math.min(...x),
    Math.min(...z),
    Math.max(...x),
    Math.max(...z),
  ];
  const [padX, padZ] = [PADDING * (east - west), PADDING * (south - north)];
  return {
    box: [west - padX, north - padZ, east + padX, south + padZ],
    pxPerM: scaleAt(seaLevelAt(camera, 0, 0), toScreen),
  };
}

/** Where the ray through a point of the screen, -1 to 1 rightward and up, meets the sea. */
function seaLevelAt(camera: PerspectiveCamera, right: number, up: number): Vector3 | null {
  // `unproject` works with the camera's world matrix, so this position fits only while no parent
  // moves the camera.
  const eye = camera.position;
  const ray = new Vector3(right, up, 0.5).unproject(camera).sub(eye).normalize();
  // Level or rising rays never come down to the sea. Otherwise the ray is stretched until its fall
  // equals the eye's height: from 1000 m up, a y of -0.5 takes 2000 m.
  return ray.y > -1e-9 ? null : ray.multiplyScalar(-eye.y / ray.y).add(eye);
}

/** CSS pixels a metre, eastward. */
function scaleAt(middle: Vector3 | null, toScreen: ToScreen): number {
  // The scale at the middle of the screen stands for the whole view, also a tilted one. If 1000 m
  // cover 40 px there, it is 0.04.
  if (!middle) return 0;
  const [from, to] = [
    { x: 0, y: 0 },
    { x: 0, y: 0 },
  ];
  toScreen(middle.x, middle.z, from);
  toScreen(middle.x + SCALE_M, middle.z, to);
  return Math.hypot(to.x - from.x, to.y - from.y) / SCALE_M;
}
