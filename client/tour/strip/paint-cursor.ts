// What follows the pointer over the finished picture: the cursor, its readout, and a section that is picked out.
import { dot, FONT, type Ink, snowY } from './paint-profile.ts';
import type { Plot } from './plot.ts';
import type { ReadoutLine } from './readout.ts';
import { extentOf, isOnFoot, type StripLine } from './strip-line.ts';
import { wrapText } from './strip-text.ts';

const VEIL = 'rgba(11,18,32,.5)';
const LINE_H = 14;
const PAD = 6;
const SWATCH = { w: 9, h: 8, gap: 5 };
const ASIDE = 10;
const EDGE = 2;

export function paintPicked(ink: Ink, line: StripLine, plot: Plot, leg: number): void {
  if (!line.legs[leg]) return;
  const { x0, x1, y0, ybEnd } = plot;
  const [from, to] = extentOf(line, leg).map(plot.X) as [number, number];
  const top = y0 - 4;
  ink.fillStyle = VEIL;
  ink.fillRect(x0, top, from - x0, ybEnd - top);
  ink.fillRect(to, top, x1 - to, ybEnd - top);
  ink.strokeStyle = 'rgba(255,255,255,.85)';
  ink.lineWidth = 1;
  ink.strokeRect(from, y0 - 3.5, to - from, ybEnd - y0 + 3.5);
}

function paintReadout(
  ink: Ink,
  { w, h, x0, x1, y0 }: Plot,
  x: number,
  told: readonly ReadoutLine[],
) {
  const fontOf = (i: number) => `${i ? 400 : 600} 11px ${FONT}`;
  const inset = ({ swatch }: ReadoutLine) => (swatch ? SWATCH.w + SWATCH.gap : 0);
  ink.font = fontOf(1);
  const wrapTo = (mostPx: number) =>
    told.flatMap((line) => {
      const { text } = line;
      const letters =
        (text.length * (mostPx - 2 * PAD - inset(line))) / ink.measureText(text).width;
      return wrapText(text, letters).map((part, k) =>
        k ? { text: part } : { ...line, text: part },
      );
    });
  const heightOf = ({ length }: readonly ReadoutLine[]) => length * LINE_H + 10;
  const whole = x1 - x0 - 8;
  const rightPx = w - EDGE - x - ASIDE;
  // Beside the cursor even on a phone, so that what it points at stays in view; over it where words would be lost.
  let widest = Math.min(whole, Math.max(rightPx, x - ASIDE - EDGE));
  let lines = wrapTo(widest);
  if (heightOf(lines) > h - 2 * EDGE) {
    widest = whole;
    lines = wrapTo(widest);
  }
  const widths = lines.map((line, i) => {
    ink.font = fontOf(i);
    return ink.measureText(line.text).width + inset(line);
  });
  const boxW = Math.min(Math.max(...widths) + 2 * PAD, widest);
  const boxH = heightOf(lines);
  const left = Math.max(EDGE, boxW <= rightPx ? x + ASIDE : x - ASIDE - boxW);
  const top = Math.max(EDGE, Math.min(y0 - 6, h - EDGE - boxH));
  ink.beginPath();
  ink.roundRect(left, top, boxW, boxH, 6);
  ink.fillStyle = 'rgba(11,18,32,.86)';
  ink.fill();
  ink.textAlign = 'left';
  ink.textBaseline = 'middle';
  for (const [i, line] of lines.entries()) {
    const y = top + 5 + (i + 0.5) * LINE_H;
    const textX = left + PAD + inset(line);
    if (line.swatch) {
      ink.fillStyle = line.swatch;
      ink.fillRect(left + PAD, y - SWATCH.h / 2, SWATCH.w, SWATCH.h);
    }
    ink.font = fontOf(i);
    ink.fillStyle = i ? 'rgba(255,255,255,.92)' : '#fff';
    ink.fillText(line.text, textX, y + 0.5, left + boxW - PAD - textX);
  }
}

export function paintCursor(
  ink: Ink,
  line: StripLine,
  plot: Plot,
  i: number,
  lines: readonly ReadoutLine[],
): void {
  const { X, Y, y0, ybEnd, hh, kpx } = plot;
  const x = X(line.S[i]!);
  ink.lineCap = 'round';
  for (const [colour, width] of [
    ['rgba(11,18,32,.55)', 4],
    ['#fff', 1.5],
  ] as const) {
    ink.strokeStyle = colour;
    ink.lineWidth = width;
    ink.beginPath();
    ink.moveTo(x, y0 - 6);
    ink.lineTo(x, ybEnd);
    ink.stroke();
  }
  if (Number.isFinite(hh[i])) dot(ink, x, Y(hh[i]!), '#fff');
  const depth = line.DP[i]!;
  if (kpx > 0 && isOnFoot(line, i) && Number.isFinite(depth)) {
    dot(ink, x, snowY(plot, depth), '#bfdbfe');
  }
  if (lines.length) paintReadout(ink, plot, x, lines);
}
