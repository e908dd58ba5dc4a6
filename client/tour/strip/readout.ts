// Every value at one point of the line, in words, each with the colour that stands for it on the strip.
import { inDays } from '../../core/days/dates.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtH } from '../../core/language/measures.ts';
import { MODE_COLORS, steepColor } from '../../route/profile/colours.ts';
import type { StripBar } from './bars.ts';
import { isOnFoot, lacksSnowData, type StripLine } from './strip-line.ts';
import type { CoverReading, StripOptions } from './strip-options.ts';
import { km, snowText, wrapText } from './strip-text.ts';

export const NOTE_C = '#f87171';
export const NOSIG = 'rgba(248,113,113,.8)';
export const OLD_SNOW = 'rgba(96, 165, 250, 0.88)';
/** Metres of snow that count as no change. */
const NO_CHANGE_M = 0.005;

export interface ReadoutLine {
  readonly swatch?: string | undefined;
  readonly text: string;
}

function snowWords(line: StripLine, i: number, options: StripOptions): string {
  const depth = line.DP[i]!;
  const change = depth - line.TH[i]!;
  const fmt = snowText(options);
  const today = t('snow {depth}', { depth: fmt(depth) });
  if (!Number.isFinite(change)) return today;
  if (Math.abs(change) < NO_CHANGE_M) return `${today} · ${t('no change')}`;
  const days = options.since?.();
  const what =
    change > 0
      ? t('+{change} accumulation', { change: fmt(change) })
      : t('−{change} ablation', { change: fmt(-change) });
  const why = change > 0 ? '' : ` ${t('(melt and settling)')}`;
  return `${today} · ${days ? inDays(what, days) : what}${why}`;
}

export interface ReadoutParts {
  readonly line: StripLine;
  readonly options: StripOptions;
  readonly bars: readonly StripBar[];
  readonly cover: readonly (CoverReading | null | undefined)[] | null;
  /** Texts of the notes close to the cursor. */
  readonly notes: readonly string[];
}

export function stripReadout(
  { line, options, bars, cover, notes }: ReadoutParts,
  i: number,
): ReadoutLine[] {
  const leg = line.legs[line.LEG[i]!]!;
  const height = line.H[i]!;
  const lines: ReadoutLine[] = [
    { text: km(line.S[i]!) + (Number.isFinite(height) ? ` · ${fmtH(height)}` : '') },
  ];
  if (options.modes) {
    const isWinding = Boolean(leg.sw?.[line.LOC[i]!]);
    const travel = isWinding ? t('switchbacks') : (leg.label ?? '');
    const text = [travel, leg.name && `(${leg.name})`].filter(Boolean).join(' ');
    if (text) lines.push({ text, swatch: isWinding ? MODE_COLORS.switchbacks : leg.color });
  }
  if (isOnFoot(line, i) && Number.isFinite(line.DP[i])) {
    lines.push({ text: snowWords(line, i, options), swatch: OLD_SNOW });
  } else if (lacksSnowData(line, i) && !options.pending?.('snow')) {
    lines.push({ text: t('no snow data') });
  }
  for (const bar of bars) {
    const text = bar.read(i);
    if (text) lines.push({ text, swatch: bar.colour(i) });
  }
  if (isOnFoot(line, i) && Number.isFinite(line.SL[i])) {
    const slope = line.SL[i]!;
    const steep = t('{deg}° steep', { deg: Math.round(slope) });
    const text = joined(steep, leg.isRough && t('coarse terrain'));
    lines.push({ text, swatch: steepColor(slope) });
  }
  const reading = cover?.[i];
  if (reading) {
    const text = reading.text + (reading.nodata ? '' : ` ${t('(forecast)')}`);
    lines.push({ text, swatch: reading.none ? NOSIG : undefined });
  }
  for (const note of notes) {
    const [first, ...others] = wrapText(`⚠ ${note || t('note')}`);
    lines.push({ text: first!, swatch: NOTE_C }, ...others.map((text) => ({ text })));
  }
  return lines;
}
