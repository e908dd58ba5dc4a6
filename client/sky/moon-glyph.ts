// The moon's disc in its phase, as it stands over the Alps: lit from the right while it waxes.
import type { MoonIllumination } from '../core/days/moon.ts';

/** On a canvas; `x`, `y` and the radius `R` are its pixels. */
export function moonGlyph(
  c: CanvasRenderingContext2D,
  x: number,
  y: number,
  R: number,
  { fraction, waxing }: Pick<MoonIllumination, 'fraction' | 'waxing'>,
  alpha = 1,
): void {
  c.fillStyle = `rgba(40, 46, 60, ${0.9 * alpha})`;
  c.beginPath();
  c.arc(x, y, R, 0, 2 * Math.PI);
  c.fill();

  // Down the lit limb, and back up along the border of the shadow.
  const isGibbous = fraction > 0.5;
  c.fillStyle = `rgba(236, 240, 250, ${alpha})`;
  c.beginPath();
  c.arc(x, y, R, -Math.PI / 2, Math.PI / 2, !waxing);
  const border = R * Math.abs(2 * fraction - 1);
  c.ellipse(x, y, border, R, 0, Math.PI / 2, -Math.PI / 2, waxing !== isGibbous);
  c.fill();

  c.strokeStyle = `rgba(220, 226, 240, ${0.7 * alpha})`;
  c.lineWidth = 0.8;
  c.beginPath();
  c.arc(x, y, R, 0, 2 * Math.PI);
  c.stroke();
}
