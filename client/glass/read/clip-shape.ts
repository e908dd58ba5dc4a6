// The shape that a clip path leaves of a panel. Pure.
import type { Box, Point } from '../box.ts';
import { lengthPx } from './css-length.ts';

export type PanelShape =
  { readonly rect: Box } | { readonly pts: readonly Point[]; readonly evenodd: boolean };

/** With the box that it is measured in, as "padding-box". */
export type ReadShape = PanelShape & { readonly box: string };

const BOX_AT_END = /^(.*?)\s+((?:margin|border|padding|content|fill|stroke)-box|view-box)$/is;

/** At separators outside of brackets. */
function split(text: string, separator: RegExp): string[] {
  const parts = [''];
  let depth = 0;
  for (const char of text) {
    if (char === '(') depth++;
    if (char === ')') depth = Math.max(0, depth - 1);
    if (depth === 0 && separator.test(char)) parts.push('');
    else parts[parts.length - 1] += char;
  }
  return parts;
}

const words = (text: string) => split(text, /\s/).filter(Boolean);

function polygon(text: string, w: number, h: number): PanelShape | null {
  const pieces = split(text, /,/);
  const rule = pieces[0].trim().toLowerCase();
  if (rule === 'evenodd' || rule === 'nonzero') pieces.shift();
  const pts = pieces.map((piece): Point => {
    const [x = '', y = ''] = words(piece);
    return [lengthPx(x, w), lengthPx(y, h)];
  });
  if (pts.length < 3 || pts.flat().some(Number.isNaN)) return null;
  return { pts, evenodd: rule === 'evenodd' };
}

/** Its round corners are left out. */
function inset(text: string, w: number, h: number): PanelShape | null {
  const [sides] = text.split(/(?:^|\s)round(?:\s|$)/i);
  const given = words(sides);
  if (given.length < 1 || given.length > 4) return null;
  const [top, right = top, bottom = top, left = right] = given;
  const rect: Box = [
    lengthPx(left, w),
    lengthPx(top, h),
    w - lengthPx(right, w),
    h - lengthPx(bottom, h),
  ];
  return rect.some(Number.isNaN) ? null : { rect };
}

/** In a box of `w` by `h` pixels. Null for no clip path, and for one that is neither polygon nor inset. */
export function clipShape(value: string, w: number, h: number): ReadShape | null {
  const text = value.trim();
  const [, shape = text, box = 'border-box'] = BOX_AT_END.exec(text) ?? [];
  const name = /^[a-z]+(?=\()/i.exec(shape)?.[0].toLowerCase();
  const inner = /\((.*)\)/s.exec(shape)?.[1] ?? '';
  let read: PanelShape | null = null;
  if (name === 'polygon') read = polygon(inner, w, h);
  if (name === 'inset') read = inset(inner, w, h);
  return read && { ...read, box: box.toLowerCase() };
}
