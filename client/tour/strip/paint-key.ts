// Names what the profile shows: its snow, and the colours of its line.
import { t } from '../../core/language/i18n.ts';
import { MODE_COLORS } from '../../route/profile/colours.ts';
import { PART_COLOR, PART_LABEL, PARTS } from '../parts/part.ts';
import { TEXT_H } from './label-boxes.ts';
import type { MarksParts } from './paint-marks.ts';
import { FONT, type Ink, snowY, writeOnHalo } from './paint-profile.ts';
import type { Plot } from './plot.ts';
import { extentOf, type StripLine } from './strip-line.ts';
import type { StripOptions } from './strip-options.ts';
import { km, snowText } from './strip-text.ts';

const ASIDE = 4;
const SWATCH = { w: 12, h: 3, gap: 4 };
const BETWEEN = 14;

/** Where the snow is deepest: over it, or inside it where the mountain leaves no room between. */
export function paintSnowName(
  { ink, line, plot, boxes }: MarksParts,
  options: Pick<StripOptions, 'fmtSnow'>,
): void {
  const { DP, S } = line;
  const { X, Y, hh, x0, x1, y1 } = plot;
  const deepest = DP.reduce((best, depth, i) => (depth > (DP[best] || 0) ? i : best), 0);
  if (!(plot.kpx > 0 && DP[deepest]! > 0)) return;
  const words = t('snow up to {depth}', { depth: snowText(options)(DP[deepest]!) });
  ink.font = `10.5px ${FONT}`;
  const w = ink.measureText(words).width;
  const [x, y] = [X(S[deepest]!), snowY(plot, DP[deepest]!)];
  /** Below the line, and clear of the snow's own. */
  const isClear = ({ x: left, y: top }: { readonly x: number; readonly y: number }) =>
    S.every((s, i) => {
      if (X(s) < left - ASIDE || X(s) > left + w + ASIDE) return true;
      const snow = snowY(plot, DP[i]! || 0);
      return !(Y(hh[i]!) > top - ASIDE) && (snow < top || snow > top + TEXT_H);
    });
  const free = [-1, 0, 1, 2, 3]
    .map((row) => y + row * TEXT_H + (row < 0 ? -ASIDE : ASIDE))
    .flatMap((top) => [x - w / 2, x, x - w].map((left) => ({ x: left, y: top, w, h: TEXT_H })))
    .filter((each) => each.x >= x0 + ASIDE && each.x + w <= x1 - ASIDE && each.y + TEXT_H <= y1)
    .filter((each) => !boxes.clash(each));
  const box = free.find(isClear) ?? free[0];
  if (!box) return;
  boxes.take(box);
  ink.beginPath();
  ink.arc(x, y, 2.5, 0, 2 * Math.PI);
  ink.fillStyle = '#fff';
  ink.fill();
  ink.textAlign = 'left';
  ink.textBaseline = 'alphabetic';
  writeOnHalo(ink, words, box.x, box.y + TEXT_H - 2);
}

/** What each colour of the line stands for; the one that most of it has comes first. */
export function lineKey(line: StripLine): ReadonlyMap<string, string> {
  const key = new Map<string, { words: string; metres: number }>();
  const add = (colour: string, words: string, metres: number) => {
    const known = key.get(colour);
    if (words && metres > 0) {
      key.set(colour, { words: known?.words ?? words, metres: metres + (known?.metres ?? 0) });
    }
  };
  for (const [leg, { color, label = '', sw }] of line.legs.entries()) {
    if (!color) continue;
    const part = PARTS.find((each) => PART_COLOR[each] === color);
    const [from, to] = extentOf(line, leg);
    const winding = sw?.length ? Array.from(sw).filter(Boolean).length / sw.length : 0;
    // Whichever way one goes on it.
    const words = color === MODE_COLORS.road ? t('road') : label;
    add(color, part ? t(PART_LABEL[part]) : words, (to - from) * (1 - winding));
    add(MODE_COLORS.switchbacks, t('switchbacks'), (to - from) * winding);
  }
  const byLength = [...key].sort(([, a], [, b]) => b.metres - a.metres);
  return new Map(byLength.map(([colour, { words }]) => [colour, words]));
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
