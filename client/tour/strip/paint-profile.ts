// The mountain, the snow in it and the line over both.
import { t } from '../../core/language/i18n.ts';
import type { Mode } from '../../route/document/types.ts';
import { MODE_COLORS } from '../../route/profile/colours.ts';
import { type Plot, rangeOf, runsOf } from './plot.ts';
import { OLD_SNOW } from './readout.ts';
import { snowBands } from './snow-bands.ts';
import { isAllRidden, type StripLine } from './strip-line.ts';
import type { StripOptions } from './strip-options.ts';

export type Ink = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

const MOUNTAIN = 'rgba(226,232,240,.16)';
const PLAIN_LINE = 'rgba(241,245,249,.95)';
const UNDER_LINE = 'rgba(11,18,32,.55)';
const MOST_SNOW_M = 1000;
/** From the top of a shape to its foot. */
const SNOW = {
  old: [OLD_SNOW, 'rgba(30, 64, 175, 0.28)'],
  gain: ['rgba(224, 242, 254, 0.96)', 'rgba(125, 211, 252, 0.62)'],
  loss: ['rgba(248, 113, 113, 0.86)', 'rgba(239, 68, 68, 0.28)'],
} as const;
const DASHES: Readonly<Partial<Record<Mode, number[]>>> = {
  lift: [4, 3],
  transit: [4, 3],
  walk: [1.5, 3.5],
  boot: [3, 2.5],
};
const SOLID: number[] = [];
export const FONT = 'system-ui, sans-serif';
/** Behind words over the line, the snow or a bar. */
export const HALO = 'rgba(11,18,32,.8)';

export function writeOnHalo(ink: Ink, text: string, x: number, y: number, mostPx?: number): void {
  ink.strokeStyle = HALO;
  ink.lineWidth = 3;
  ink.lineJoin = 'round';
  ink.strokeText(text, x, y, mostPx);
  ink.fillStyle = '#fff';
  ink.fillText(text, x, y, mostPx);
}

type Point = readonly [x: number, y: number];

/** Points so close to each other cannot be told apart, and a long track has several a pixel. */
const SEEN_PX = 0.6;

function draw(ink: Ink, points: readonly Point[]): void {
  let lastX = Number.NaN;
  let lastY = Number.NaN;
  for (const [i, [x, y]] of points.entries()) {
    const isSeen = !(Math.abs(x - lastX) < SEEN_PX && Math.abs(y - lastY) < SEEN_PX);
    if (!isSeen && i < points.length - 1) continue;
    lastX = x;
    lastY = y;
    if (i) ink.lineTo(x, y);
    else ink.moveTo(x, y);
  }
}

/** The rims of what lies on the profile. */
export const DARK = '#0b1220';

export function dot(ink: Ink, x: number, y: number, colour: string, radius = 4.5, rim = 2): void {
  ink.beginPath();
  ink.arc(x, y, radius, 0, 2 * Math.PI);
  ink.fillStyle = colour;
  ink.fill();
  ink.strokeStyle = DARK;
  ink.lineWidth = rim;
  ink.stroke();
}

function trace(ink: Ink, points: readonly Point[]): void {
  ink.beginPath();
  draw(ink, points);
}

function fillFading(ink: Ink, points: readonly Point[], [top, foot]: readonly [string, string]) {
  const [high, bottom] = rangeOf(points.map(([, y]) => y));
  const gradient = ink.createLinearGradient(0, Math.min(bottom - 1, high), 0, bottom);
  gradient.addColorStop(0, top);
  gradient.addColorStop(1, foot);
  ink.fillStyle = gradient;
  trace(ink, points);
  ink.fill();
}

export const snowY = ({ y1, kpx }: Plot, metres: number): number =>
  y1 - Math.min(MOST_SNOW_M, Math.max(0, metres)) * kpx;

/** Points in a row whose height is known: between them the ground is, not the line. */
function onGround({ S, H }: StripLine, { X, Y }: Plot): { from: number; places: Point[] }[] {
  const runs: { from: number; places: Point[] }[] = [];
  for (let i = 0; i < S.length; i++) {
    if (Number.isNaN(H[i])) continue;
    if (!i || Number.isNaN(H[i - 1])) runs.push({ from: i, places: [] });
    runs.at(-1)!.places.push([X(S[i]!), Y(H[i]!)]);
  }
  return runs;
}

export function paintMountain(ink: Ink, line: StripLine, plot: Plot): void {
  ink.fillStyle = MOUNTAIN;
  for (const { places } of onGround(line, plot)) {
    trace(ink, [[places[0]![0], plot.y1], ...places, [places.at(-1)![0], plot.y1]]);
    ink.fill();
  }
}

export function paintSnow(
  ink: Ink,
  line: StripLine,
  plot: Plot,
  { pending }: Pick<StripOptions, 'pending'>,
): void {
  const { X, x0, x1, y1, kpx } = plot;
  const { S, DP, TH } = line;
  // Whether there is ground to hold it, the bars tell.
  if (isAllRidden(line) || !line.H.some(Number.isFinite)) return;
  if (!(kpx > 0)) {
    const hasDepth = DP.some(Number.isFinite);
    const reason = t(
      pending?.('snow') ? 'reading the snow forecast …' : 'no snow forecast on the day shown',
    );
    ink.font = `10.5px ${FONT}`;
    ink.fillStyle = 'rgba(255,255,255,.7)';
    ink.textAlign = 'center';
    ink.textBaseline = 'alphabetic';
    ink.fillText(hasDepth ? t('no snow along this line') : reason, (x0 + x1) / 2, y1 - 3);
    return;
  }
  const runs = [...runsOf(line, (i) => Number.isFinite(DP[i]) || null)].filter(
    ({ from, to }) => to > from,
  );
  const at = (s: number, metres: number): Point => [X(s), snowY(plot, metres)];
  for (const { from, to } of runs) {
    const top = Array.from({ length: to - from + 1 }, (_, k): Point => {
      const i = from + k;
      return at(S[i]!, Number.isFinite(TH[i]) ? Math.min(TH[i]!, DP[i]!) : DP[i]!);
    });
    fillFading(ink, [at(S[from]!, 0), ...top, at(S[to]!, 0)], SNOW.old);
  }
  for (const { from, to } of runs) {
    for (const { isGain, points } of snowBands(line, from, to)) {
      const high = points.map(({ s, high: metres }) => at(s, metres));
      const low = points.map(({ s, low: metres }) => at(s, metres)).reverse();
      fillFading(ink, [...high, ...low], isGain ? SNOW.gain : SNOW.loss);
    }
  }
  ink.beginPath();
  let today: Point[] = [];
  for (let i = 0; i <= S.length; i++) {
    if (Number.isFinite(DP[i])) today.push(at(S[i]!, DP[i]!));
    else if (today.length) {
      draw(ink, today);
      today = [];
    }
  }
  ink.strokeStyle = '#ffffff';
  ink.lineWidth = 1.4;
  ink.lineJoin = 'round';
  ink.stroke();
}

export function paintLine(
  ink: Ink,
  line: StripLine,
  plot: Plot,
  { modes }: Pick<StripOptions, 'modes'>,
): void {
  ink.lineCap = 'round';
  ink.lineJoin = 'round';
  const stroke = (points: readonly Point[], colour: string, width: number, dash = SOLID) => {
    trace(ink, points);
    ink.strokeStyle = colour;
    ink.lineWidth = width;
    ink.setLineDash(dash);
    ink.stroke();
    ink.setLineDash(SOLID);
  };
  const runs = onGround(line, plot);
  if (!modes || !line.legs.some(({ color }) => color)) {
    for (const { places } of runs) stroke(places, PLAIN_LINE, 1.6);
    return;
  }
  const lookAt = (i: number) => {
    const { mode, color, sw } = line.legs[line.LEG[i]!]!;
    const colour = sw?.[line.LOC[i]!] ? MODE_COLORS.switchbacks : (color ?? PLAIN_LINE);
    return { colour, dash: (mode && DASHES[mode]) ?? SOLID };
  };
  for (const { from, places } of runs) {
    stroke(places, UNDER_LINE, 4);
    let start = 0;
    for (let i = 1; i < places.length; i++) {
      const here = lookAt(from + i);
      const next = i + 1 < places.length ? lookAt(from + i + 1) : null;
      if (next?.colour === here.colour && next.dash === here.dash) continue;
      stroke(places.slice(start, i + 1), here.colour, 2.4, here.dash);
      start = i;
    }
  }
}
