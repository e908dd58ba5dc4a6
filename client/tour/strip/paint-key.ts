// Names what the profile shows: its snow, and the colours of its line.
import { t } from '../../core/language/i18n.ts';
import { MODE_COLORS } from '../../route/profile/colours.ts';
import { PART_COLOR, PART_LABEL, PARTS } from '../parts/part.ts';
import { TEXT_H } from './label-boxes.ts';
import type { MarksParts } from './paint-marks.ts';
import { FONT, type Ink, snowY } from './paint-profile.ts';
import type { Plot } from './plot.ts';
import type { StripLine } from './strip-line.ts';
import type { StripOptions } from './strip-options.ts';
import { km, snowText } from './strip-text.ts';

const HALO = 'rgba(11,18,32,.8)';
const ASIDE = 4;
const SWATCH = { w: 12, h: 3, gap: 4 };
const BETWEEN = 14;

/** Under the white line where the snow is deepest, or above it where it is too thin to hold words. */
export function paintSnowName(
  { ink, line, plot, boxes }: MarksParts,
  options: Pick<StripOptions, 'fmtSnow'>,
): void {
  const { DP, S } = line;
  const deepest = DP.reduce((best, depth, i) => (depth > (DP[best] || 0) ? i : best), 0);
  if (!(plot.kpx > 0 && DP[deepest]! > 0)) return;
  const words = t('snow up to {depth}', { depth: snowText(options)(DP[deepest]!) });
  ink.font = `10.5px ${FONT}`;
  const w = ink.measureText(words).width;
  const [x, y] = [plot.X(S[deepest]!), snowY(plot, DP[deepest]!)];
  const left = Math.max(plot.x0 + ASIDE, Math.min(plot.x1 - ASIDE - w, x - w / 2));
  const places = [y + ASIDE, y - ASIDE - TEXT_H].map((top) => ({ x: left, y: top, w, h: TEXT_H }));
  const box = places.find((each) => each.y + TEXT_H <= plot.y1 && !boxes.clash(each));
  if (!box) return;
  boxes.take(box);
  ink.beginPath();
  ink.arc(x, y, 2.5, 0, 2 * Math.PI);
  ink.fillStyle = '#fff';
  ink.fill();
  ink.textAlign = 'left';
  ink.textBaseline = 'alphabetic';
  ink.strokeStyle = HALO;
  ink.lineWidth = 3;
  ink.lineJoin = 'round';
  ink.strokeText(words, box.x, box.y + TEXT_H - 2);
  ink.fillText(words, box.x, box.y + TEXT_H - 2);
}

/** Each colour of the line once, as it comes along it. */
export function lineKey({ legs }: Pick<StripLine, 'legs'>): ReadonlyMap<string, string> {
  const key = new Map<string, string>();
  for (const { color, label = '', sw } of legs) {
    const part = PARTS.find((each) => PART_COLOR[each] === color);
    const words = part ? t(PART_LABEL[part]) : label;
    if (color && words && !key.has(color)) key.set(color, words);
    if (sw && Array.prototype.some.call(sw, Boolean)) {
      key.set(MODE_COLORS.switchbacks, t('switchbacks'));
    }
  }
  return key;
}

/** Between the distances at both ends. What has no room there is left out. */
export function paintKey(
  ink: Ink,
  line: StripLine,
  { x0, x1, h }: Plot,
  { modes }: Pick<StripOptions, 'modes'>,
): void {
  if (!modes) return;
  ink.font = `10px ${FONT}`;
  const room = x1 - x0 - 2 * (ink.measureText(km(line.L)).width + BETWEEN);
  const entries: { colour: string; words: string; at: number }[] = [];
  let end = 0;
  for (const [colour, words] of lineKey(line)) {
    const at = end ? end + BETWEEN : 0;
    const to = at + SWATCH.w + SWATCH.gap + ink.measureText(words).width;
    if (to > room) break;
    entries.push({ colour, words, at });
    end = to;
  }
  const left = (x0 + x1 - end) / 2;
  ink.textAlign = 'left';
  ink.textBaseline = 'bottom';
  for (const { colour, words, at } of entries) {
    ink.fillStyle = colour;
    ink.fillRect(left + at, h - 7, SWATCH.w, SWATCH.h);
    ink.fillStyle = 'rgba(255,255,255,.75)';
    ink.fillText(words, left + at + SWATCH.w + SWATCH.gap, h);
  }
}
