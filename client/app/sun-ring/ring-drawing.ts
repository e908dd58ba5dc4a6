// Draws the ring around the date pill: its rails by day and night, and the sun or moon on it.
import type { MoonIllumination } from '../../core/days/moon.ts';
import { moonGlyph } from '../../sky/moon-glyph.ts';
import { twilightNear } from './ring-scale.ts';
import type { RingTrack } from './ring-track.ts';

export interface RingPicture {
  readonly track: RingTrack;
  /** Canvas pixels beyond the pill. */
  readonly margin: number;
  /** Places of the shown and of the present hour. */
  readonly at: number;
  readonly now: number;
  readonly isOn: boolean;
  readonly isDay: boolean;
  readonly moon: MoonIllumination | null;
  readonly isMoonUp: boolean;
  readonly radius: number;
}

const LIT = { 0.25: '255, 166, 96', 0.75: '255, 196, 142' } as const;
const WARM = { 0.25: '255, 178, 108', 0.75: '255, 214, 156' } as const;
const TIES = [
  [0, 'rgba(255, 244, 214, 0.95)'],
  [0.25, 'rgba(255, 196, 120, 0.95)'],
  [0.5, 'rgba(200, 212, 245, 0.85)'],
  [0.75, 'rgba(255, 196, 120, 0.95)'],
] as const;

type Stop = readonly [at: number, colour: string];

function glow(
  c: CanvasRenderingContext2D,
  [x, y]: readonly [number, number],
  [inner, outer]: readonly [number, number],
  stops: readonly Stop[],
): void {
  const gradient = c.createRadialGradient(x, y, inner, x, y, outer);
  for (const [at, colour] of stops) gradient.addColorStop(at, colour);
  dot(c, [x, y], outer, gradient);
}

function dot(
  c: CanvasRenderingContext2D,
  [x, y]: readonly [number, number],
  radius: number,
  fill: string | CanvasGradient,
): void {
  c.beginPath();
  c.arc(x, y, radius, 0, 2 * Math.PI);
  c.fillStyle = fill;
  c.fill();
}

function stretch(c: CanvasRenderingContext2D, track: RingTrack, from: number, to: number): void {
  const steps = Math.max(8, Math.ceil((to - from) * 160));
  c.beginPath();
  for (let i = 0; i <= steps; i++) c.lineTo(...track.at(from + ((to - from) * i) / steps));
}

function rail(
  c: CanvasRenderingContext2D,
  track: RingTrack,
  [from, to]: readonly [number, number],
  colour: string,
  width = 2,
): void {
  stretch(c, track, from, to);
  c.strokeStyle = colour;
  c.lineWidth = width;
  c.stroke();
}

function drawSun(c: CanvasRenderingContext2D, at: readonly [number, number], R: number, g: number) {
  const [x, y] = at;
  glow(
    c,
    at,
    [0.7 * R, 2.5 * R],
    [
      [0, 'rgba(255, 236, 168, 0.97)'],
      [0.34, `rgba(255, ${Math.round(196 - 20 * g)}, 90, 0.45)`],
      [1, 'rgba(255, 190, 90, 0)'],
    ],
  );
  c.beginPath();
  for (let ray = 0; ray < 8; ray++) {
    const [dx, dy] = [Math.cos((ray * Math.PI) / 4), Math.sin((ray * Math.PI) / 4)];
    c.moveTo(x + 1.18 * R * dx, y + 1.18 * R * dy);
    c.lineTo(x + 1.44 * R * dx, y + 1.44 * R * dy);
  }
  c.strokeStyle = 'rgba(255, 232, 170, 0.92)';
  c.lineWidth = 1.1;
  c.stroke();
  const disc = c.createRadialGradient(x - 0.28 * R, y - 0.3 * R, 0.1 * R, x, y, R);
  disc.addColorStop(0, '#fffdf2');
  disc.addColorStop(0.55, '#ffe789');
  disc.addColorStop(1, '#f5b93a');
  dot(c, at, R, disc);
  c.strokeStyle = 'rgba(150, 96, 18, 0.5)';
  c.lineWidth = 1;
  c.stroke();
}

function drawMoon(
  c: CanvasRenderingContext2D,
  at: readonly [number, number],
  { moon, isMoonUp, radius: R }: RingPicture,
): void {
  // Reads on a light pill too.
  dot(c, at, R + 1.5, 'rgba(10, 14, 24, 0.7)');
  if (!moon) {
    dot(c, at, R, 'rgba(220, 226, 240, 0.9)');
    return;
  }
  if (isMoonUp) {
    glow(
      c,
      at,
      [0.8 * R, 2.2 * R],
      [
        [0, `rgba(200, 215, 255, ${0.6 * moon.fraction})`],
        [1, 'rgba(200, 215, 255, 0)'],
      ],
    );
  }
  moonGlyph(c, ...at, R, moon, isMoonUp ? 1 : 0.5);
}

/** `width` and `height` are the canvas's in CSS pixels. */
export function drawRing(
  c: CanvasRenderingContext2D,
  width: number,
  height: number,
  picture: RingPicture,
): void {
  const { track, margin, at, now, isOn, isDay, radius } = picture;
  c.clearRect(0, 0, width, height);
  c.lineCap = 'round';
  c.lineJoin = 'round';
  const { w: g, s: crossing } = twilightNear(at);
  if (g > 0.02) {
    const lit = (k: number) => `rgba(${LIT[crossing]}, ${k * g})`;
    const place = track.at(crossing);
    c.save();
    stretch(c, track, 0, 1);
    c.clip();
    glow(
      c,
      place,
      [0, 0.34 * Math.max(width, height)],
      [
        [0, lit(0.58)],
        [0.4, lit(0.2)],
        [1, lit(0)],
      ],
    );
    c.restore();
    glow(
      c,
      place,
      [0, margin],
      [
        [0, lit(0.45)],
        [1, lit(0)],
      ],
    );
  }
  const strength = isOn ? 1 : 0.7;
  rail(c, track, [0, 1], 'rgba(10, 14, 24, 0.55)', 4.5);
  rail(c, track, [-0.25, 0.25], `rgba(255, 222, 150, ${0.85 * strength})`);
  rail(c, track, [0.25, 0.75], `rgba(165, 185, 240, ${0.8 * strength})`);
  if (g > 0.02) {
    const warm = `rgba(${WARM[crossing]}, ${0.8 * g})`;
    rail(c, track, [crossing - 0.055, crossing + 0.055], warm);
  }
  for (const [s, colour] of TIES) dot(c, track.at(s), 1.6, colour);
  dot(c, track.at(now), 1.9, 'rgba(246, 250, 255, 0.8)');
  c.strokeStyle = 'rgba(10, 14, 24, 0.55)';
  c.lineWidth = 1;
  c.stroke();

  c.globalAlpha = isOn ? 1 : 0.85;
  if (isDay) drawSun(c, track.at(at), radius, g);
  else drawMoon(c, track.at(at), picture);
  c.globalAlpha = 1;
}
