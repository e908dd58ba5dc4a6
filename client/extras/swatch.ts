// A short piece of a line as the map draws it, to stand beside its name.
import { h } from '../core/dom.ts';
import type { LineStyle } from './lines/line-style.ts';

export const cssColour = (hex: number): string => `#${hex.toString(16).padStart(6, '0')}`;

export function swatch({ color, dash, halo }: Pick<LineStyle, 'color' | 'dash' | 'halo'>) {
  const pattern = dash === 4 ? 'dotted' : dash === true ? 'dashed' : '';
  const piece = h('i', ['ln-swatch', pattern, halo ? 'halo' : ''].filter(Boolean).join(' '));
  piece.style.setProperty('--line-colour', cssColour(color));
  return piece;
}
