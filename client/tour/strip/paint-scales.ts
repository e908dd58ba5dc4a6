// The bars under the profile, the rule of missing signal, and both axes.
import { number, t } from '../../core/language/i18n.ts';
import { fmtH } from '../../core/language/measures.ts';
import { STEEP_NONE } from '../../route/profile/colours.ts';
import { BAND_H, elevTicks } from '../../route/profile/scales.ts';
import type { StripBar } from './bars.ts';
import { FONT, HALO, type Ink, writeOnHalo } from './paint-profile.ts';
import { type Plot, perPixel, runsOf } from './plot.ts';
import { NOSIG } from './readout.ts';
import { lacksSnowData, type StripLine } from './strip-line.ts';
import type { CoverReading, StripOptions } from './strip-options.ts';
import { km } from './strip-text.ts';

const QUIET = 'rgba(255,255,255,.78)';
/** Runs overlap a little: no hair of grey shows between. */
const OVERLAP = 0.6;
const LEAST_WORDS_PX = 46;
/** Room at both ends of a bar's note, which is squeezed to keep it. */
const NOTE_ASIDE = 3;
const ABOVE_PX = 3;
const TICK_PX = 22;
const GAP_DASH = [2, 3];
/** A lake has no snow depth either. */
const LEAST_GAP_PX = 8;

function write(ink: Ink, text: string, left: number, right: number, middle: number): void {
  ink.font = `9px ${FONT}`;
  ink.textAlign = 'center';
  ink.textBaseline = 'middle';
  writeOnHalo(ink, text, (left + right) / 2, middle, right - left - 2 * NOTE_ASIDE);
}

/** An open frame as high as a bar, which says why where it has the room. */
function paintGap(ink: Ink, text: string, left: number, right: number, y: number): void {
  ink.strokeStyle = QUIET;
  ink.lineWidth = 1;
  ink.setLineDash(GAP_DASH);
  ink.strokeRect(left + 0.5, y + 0.5, right - left - 1, BAND_H - 1);
  ink.setLineDash([]);
  ink.font = `9px ${FONT}`;
  if (ink.measureText(text).width < right - left) write(ink, text, left, right, barMiddle(y));
}

const barMiddle = (y: number) => y + BAND_H / 2 + 0.5;

export function paintBars(ink: Ink, line: StripLine, plot: Plot, bars: readonly StripBar[]): void {
  const { x0, x1, X, barY } = plot;
  for (const [row, bar] of bars.entries()) {
    const y = barY(row);
    ink.fillStyle = STEEP_NONE;
    ink.fillRect(x0, y, x1 - x0, BAND_H);
    const fill = (colour: (i: number) => string | undefined, heightPx: number) => {
      const read = perPixel(line, plot, (i) => colour(i) ?? null);
      for (const { key, from, to } of runsOf(line, read)) {
        const isJoint = from > 0 && line.LEG[from] !== line.LEG[from - 1];
        const left = X(line.S[isJoint || !from ? from : from - 1]!);
        ink.fillStyle = key;
        ink.fillRect(left, y, X(line.S[to]!) - left + OVERLAP, heightPx);
      }
    };
    fill(bar.colour, BAND_H);
    if (bar.above) fill(bar.above, ABOVE_PX);
    const middle = barMiddle(y);
    const note = bar.note();
    if (note) write(ink, note, x0, x1, middle);
    for (const { from, to, text } of bar.gaps ?? []) {
      const [left, right] = [X(from), X(to)];
      ink.clearRect(left, y, right - left, BAND_H);
      paintGap(ink, text, left, right, y);
    }
    ink.fillStyle = QUIET;
    ink.font = `9.5px ${FONT}`;
    ink.textAlign = 'right';
    ink.textBaseline = 'middle';
    ink.fillText(bar.label, x0 - 5, middle, x0 - 7);
  }
}

/** At the mountain's foot, where snow would stand: without a word its lack would pass for bare ground. */
export function paintSnowGaps(
  ink: Ink,
  line: StripLine,
  { X, y1 }: Plot,
  { pending }: Pick<StripOptions, 'pending'>,
): void {
  const { S, DP } = line;
  if (!DP.some(Number.isFinite) || pending?.('snow')) return;
  for (let i = 0; i < S.length; i++) {
    if (!lacksSnowData(line, i)) continue;
    const left = X(S[Math.max(0, i - 1)]!);
    while (i + 1 < S.length && lacksSnowData(line, i + 1)) i++;
    const right = X(S[Math.min(S.length - 1, i + 1)]!);
    if (right - left >= LEAST_GAP_PX) paintGap(ink, t('no snow data'), left, right, y1 - BAND_H);
  }
}

/** A quiet dotted rule where no operator claims coverage. */
export function paintNoSignal(
  ink: Ink,
  line: StripLine,
  { X, y1 }: Plot,
  cover: readonly (CoverReading | null | undefined)[],
): void {
  for (let i = 1; i < cover.length; i++) {
    if (!cover[i]?.none || line.LEG[i] !== line.LEG[i - 1]) continue;
    const from = X(line.S[i - 1]!);
    while (cover[i + 1]?.none) i++;
    const to = X(line.S[i]!);
    ink.strokeStyle = NOSIG;
    ink.lineWidth = 1.5;
    ink.setLineDash([1.5, 2.5]);
    ink.beginPath();
    ink.moveTo(from, y1 + 2.5);
    ink.lineTo(to, y1 + 2.5);
    ink.stroke();
    ink.setLineDash([]);
    if (to - from < LEAST_WORDS_PX) continue;
    ink.font = `8.5px ${FONT}`;
    ink.textAlign = 'left';
    ink.textBaseline = 'alphabetic';
    ink.strokeStyle = HALO;
    ink.lineWidth = 2.5;
    const words = t('no signal');
    ink.strokeText(words, from + 2, y1);
    ink.fillStyle = 'rgba(254,202,202,.9)';
    ink.fillText(words, from + 2, y1);
  }
}

export function paintAxes(ink: Ink, { L }: StripLine, plot: Plot): void {
  const { x0, x1, y0, y1, lo, hi, Y, h, isNarrow } = plot;
  ink.lineWidth = 1;
  ink.font = `9.5px ${FONT}`;
  ink.textAlign = 'right';
  ink.textBaseline = 'middle';
  for (const height of elevTicks(lo, hi, Math.floor((y1 - y0) / TICK_PX))) {
    const y = Y(height);
    if (y < y0 - 1 || y > y1 + 1) continue;
    for (const [from, to, colour] of [
      [x0, x1, 'rgba(255,255,255,.12)'],
      [x0 - 4, x0, 'rgba(255,255,255,.5)'],
    ] as const) {
      ink.strokeStyle = colour;
      ink.beginPath();
      ink.moveTo(from, y);
      ink.lineTo(to, y);
      ink.stroke();
    }
    ink.fillStyle = 'rgba(255,255,255,.66)';
    ink.fillText(isNarrow ? number(height) : fmtH(height), x0 - 6, y);
  }
  ink.font = `10px ${FONT}`;
  ink.fillStyle = 'rgba(255,255,255,.75)';
  ink.textBaseline = 'bottom';
  ink.fillText(km(L), x1, h);
  ink.textAlign = 'left';
  ink.fillText('0', x0, h);
}
