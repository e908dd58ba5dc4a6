// A short piece of a line as the map draws it, to stand beside its name.
import { h } from '../core/dom.ts';
import type { LineStyle } from './lines/line-style.ts';

export const cssColour = (hex: number): string => `#${hex.toString(16).padStart(6, '0')}`;

/** CSS pixels of a line whose `wmul` is 1; lifts that hang in the air have none on the ground. */
const HEIGHT_PX = 4;

export function swatch({ color, dash, halo, wmul }: LineStyle) {
  const pattern = dash === 4 ? 'dotted' : dash === true ? 'dashed' : '';
  const piece = h('i', ['ln-swatch', pattern, halo ? 'halo' : ''].filter(Boolean).join(' '));
  piece.style.setProperty('--line-colour', cssColour(color));
  if (wmul) piece.style.height = `${Math.min(6, Math.max(2, Math.round(HEIGHT_PX * wmul)))}px`;
  return piece;
}
