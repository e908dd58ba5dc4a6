// Words of the strip.
import { number } from '../../core/language/i18n.ts';
import type { StripOptions } from './strip-options.ts';

const ONE_DECIMAL = { minimumFractionDigits: 1, maximumFractionDigits: 1 };

export const km = (metres: number): string =>
  metres < 1000 ? `${Math.round(metres)} m` : `${number(metres / 1000, ONE_DECIMAL)} km`;

/** A depth of metres in the reader's unit. */
export const snowText = ({ fmtSnow }: Pick<StripOptions, 'fmtSnow'>) =>
  fmtSnow ?? ((metres: number): string => `${Math.round(100 * metres)} cm`);

const short = (word: string, n: number) => `${word.slice(0, n - 1)}…`;

/** At most `max` lines of about `n` characters. */
export function wrapText(text: string, n = 46, max = 6): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const line = lines.at(-1);
    if (line !== undefined && line.length + 1 + word.length <= n) {
      lines[lines.length - 1] = `${line} ${word}`;
    } else lines.push(word.length > n ? short(word, n) : word);
  }
  if (lines.length <= max) return lines;
  const kept = lines.slice(0, max);
  kept[max - 1] = short(kept[max - 1]!, n);
  return kept;
}
