// Where ice and water run: from sources all over the mountains down to the valleys.
import { bilinear, type Grid } from './grid.ts';
import { fractal, grain } from './noise.ts';

/** Places in the grid in which it was traced. */
export interface Channel {
  readonly x: number[];
  readonly y: number[];
  /** How many sources drain through each place. */
  readonly load: number[];
  readonly bedM: number[];
  /** The first beds, where they are given. */
  readonly knownM: readonly number[];
  /** The place on an older channel where it ends; none if it reached a valley. */
  joins?: { readonly channel: Channel; readonly at: number };
}

export interface Bed {
  readonly x: number;
  readonly y: number;
  readonly heightM: number;
}

/** A glacier is as wide as where so many sources have met. */
const GLACIER_LOAD = 8;
/** No source lies nearer to a channel than this share of their spacing. */
const ROOM = 0.35;
const STEP = 0.4;
/** Turned aside from straight down, though never uphill, the channels find together. */
const MOST_TURN = 1.15;
const MOST_STEPS = 3000;
const MOST_STEPS_DRY = 30;

interface Terrain {
  /** Falls to the valleys without any hollow. */
  readonly slope: Grid;
  readonly isSource: (at: number) => boolean;
  /** Where a channel has arrived. */
  readonly isValley: (at: number) => boolean;
}

/** `known` are channels whose upper parts are given, `spacing` how far apart the others begin. */
export function traceChannels(
  { slope, isSource, isValley }: Terrain,
  known: readonly (readonly Bed[])[],
  spacing: number,
): Channel[] {
  const { cols, rows } = slope;
  const owners = new Map<number, { channel: Channel; at: number }>();
  const channels: Channel[] = [];
  const isNear = new Uint8Array(cols * rows);
  const reach = Math.round(ROOM * spacing);

  /** Goes down from a place; false if it finds no way out, as between two crests that nearly touch. */
  function follow(channel: Channel, startX: number, startY: number): boolean {
    let [x, y] = [startX, startY];
    for (let step = 0; step < MOST_STEPS; step++) {
      if (x < 1 || y < 1 || x > cols - 2 || y > rows - 2) return true;
      const at = Math.round(y) * cols + Math.round(x);
      channel.joins = owners.get(at);
      if (channel.joins) return true;
      if (channel.x.length || isSource(at)) {
        channel.x.push(x);
        channel.y.push(y);
      } else if (step > MOST_STEPS_DRY) return false;
      if (isValley(at)) return true;
      const east = bilinear(slope, x + 0.7, y) - bilinear(slope, x - 0.7, y);
      const south = bilinear(slope, x, y + 0.7) - bilinear(slope, x, y - 0.7);
      const steepness = Math.hypot(east, south);
      if (steepness < 1e-6) return false;
      const turn = MOST_TURN * Math.tanh(2 * fractal(x / 38, y / 38, 2, 31));
      const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
      x -= (STEP * (east * cos - south * sin)) / steepness;
      y -= (STEP * (east * sin + south * cos)) / steepness;
    }
    return false;
  }

  function trace(channel: Channel, startX: number, startY: number): void {
    const hasArrived = follow(channel, startX, startY) || channel.knownM.length > 0;
    if (!hasArrived || !channel.x.length) return;
    while (channel.load.length < channel.x.length) channel.load.push(0);
    channel.x.forEach((placeX, i) => {
      const col = Math.round(placeX);
      const row = Math.round(channel.y[i]);
      const at = row * cols + col;
      if (!owners.has(at)) owners.set(at, { channel, at: i });
      const from = Math.max(0, col - reach);
      const to = Math.min(cols, col + reach + 1);
      for (let r = Math.max(0, row - reach); r <= Math.min(rows - 1, row + reach); r++) {
        isNear.fill(1, r * cols + from, r * cols + to);
      }
    });
    channels.push(channel);
  }

  for (const beds of known) {
    const x = beds.map((bed) => bed.x);
    const y = beds.map((bed) => bed.y);
    const channel = {
      x,
      y,
      load: [GLACIER_LOAD],
      bedM: [],
      knownM: beds.map((bed) => bed.heightM),
    };
    trace(channel, x[x.length - 1], y[y.length - 1]);
  }
  for (const { x, y } of sources(slope, spacing)) {
    if (isNear[Math.round(y) * cols + Math.round(x)]) continue;
    trace({ x: [], y: [], load: [1], bedM: [], knownM: [] }, x, y);
  }
  // The youngest first, since a channel joins an older one.
  channels.reverse();
  for (const { load, joins } of channels) {
    for (let i = 1; i < load.length; i++) load[i] += load[i - 1];
    if (joins) joins.channel.load[joins.at] += load[load.length - 1];
  }
  return channels;
}

/** Lays every bed as high as `wantedM` says, but never uphill. */
export function layBeds(
  channels: readonly Channel[],
  wantedM: (channel: number, place: number) => number,
): void {
  channels.forEach(({ x, bedM, knownM }, channel) => {
    for (let i = 0; i < x.length; i++) bedM[i] = knownM[i] ?? wantedM(channel, i);
  });
  for (const { bedM, joins } of channels) {
    for (let i = 1; i < bedM.length; i++) bedM[i] = Math.min(bedM[i], bedM[i - 1]);
    if (!joins) continue;
    const { channel, at } = joins;
    channel.bedM[at] = Math.min(channel.bedM[at], bedM[bedM.length - 1]);
  }
}

/** Evenly spread, the highest first. */
function sources(slope: Grid, spacing: number) {
  const places: { x: number; y: number; height: number }[] = [];
  for (let j = 0; j * spacing < slope.rows; j++) {
    for (let i = 0; i * spacing < slope.cols; i++) {
      const x = (i + 0.25 + 0.5 * grain(i, j, 1)) * spacing;
      const y = (j + 0.25 + 0.5 * grain(i, j, 2)) * spacing;
      places.push({ x, y, height: bilinear(slope, x, y) });
    }
  }
  return places.sort((a, b) => b.height - a.height);
}
