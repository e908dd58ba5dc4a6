// The kinds of stops: how each is called and drawn.
import { SIGN_DARK, type SignFace } from '../signs/sign-face.ts';

const RAIL = { ring: '#93c5fd', ringPx: 1.7 } as const;
const ROAD = { ring: '#5eead4', ringPx: 1.7 } as const;

/**
 * Starts a new subpath at the rim, where the arc begins, so no line is drawn to it from the shape
 * before.
 */
const disc = (pen: CanvasRenderingContext2D, x: number, y: number, r: number) => {
  pen.moveTo(x + r, y);
  pen.arc(x, y, r, 0, 2 * Math.PI);
};

/** From the front, on its rails. `isSolid`: all trains stop. */
const train = (isSolid: boolean) => (pen: CanvasRenderingContext2D) => {
  pen.beginPath();
  pen.roundRect(-4.6, -5.4, 9.2, 8.2, 2);
  if (isSolid) pen.fill();
  else pen.stroke();
  // On a filled body the windows and lamps must be dark to show; on an outlined one they keep the
  // pen's colour.
  pen.fillStyle = isSolid ? SIGN_DARK : pen.fillStyle;
  pen.beginPath();
  pen.rect(-3, -4, 6, 3);
  disc(pen, -2.3, 0.9, 0.9);
  disc(pen, 2.3, 0.9, 0.9);
  pen.fill();
  pen.beginPath();
  pen.moveTo(-3.2, 4.6);
  pen.lineTo(-4.4, 6);
  pen.moveTo(3.2, 4.6);
  pen.lineTo(4.4, 6);
  pen.stroke();
};

/**
 * Shifts the pen down by 0.8 and leaves it so; the roof then lies at -4.6, just under the pole's
 * foot at -4.8.
 */
function tram(pen: CanvasRenderingContext2D): void {
  pen.beginPath();
  pen.moveTo(0, -4.8);
  pen.lineTo(0, -7);
  pen.moveTo(-3, -7);
  pen.lineTo(3, -7);
  pen.stroke();
  pen.translate(0, 0.8);
  train(true)(pen);
}

/** From the side. */
function bus(pen: CanvasRenderingContext2D): void {
  pen.beginPath();
  pen.roundRect(-6.2, -4.8, 12.4, 7.6, 2);
  pen.fill();
  pen.fillStyle = SIGN_DARK;
  for (const x of [-4.7, -1.4, 1.9]) pen.fillRect(x, -3.4, 2.4, 2.6);
  // The wheels take over the stroke colour before that is darkened in turn, as the fill has
  // already gone dark for the windows.
  pen.fillStyle = pen.strokeStyle;
  pen.strokeStyle = SIGN_DARK;
  pen.lineWidth = 1.1;
  pen.beginPath();
  disc(pen, -3.4, 3.1, 1.9);
  disc(pen, 3.4, 3.1, 1.9);
  pen.fill();
  pen.stroke();
}

/** On its rope. */
function cabin(pen: CanvasRenderingContext2D): void {
  pen.beginPath();
  pen.moveTo(-6.4, -5.4);
  pen.lineTo(6.4, -6.8);
  // The hanger starts at -6.1, the rope's height in its middle, halfway between -5.4 and -6.8.
  pen.moveTo(0, -6.1);
  pen.lineTo(0, -3.2);
  pen.stroke();
  pen.beginPath();
  pen.roundRect(-4.6, -3, 9.2, 8, 1.6);
  pen.fill();
  pen.fillStyle = SIGN_DARK;
  pen.fillRect(-3.2, -1.6, 2.8, 2.9);
  pen.fillRect(0.4, -1.6, 2.8, 2.9);
}

/** `r` is the sign's radius in CSS pixels. */
export const KINDS = {
  R: {
    label: 'Railway station',
    r: 11,
    face: { name: 'R', ...RAIL, ringPx: 2.1, symbol: train(true) },
  },
  H: { label: 'Railway halt', r: 9.5, face: { name: 'H', ...RAIL, symbol: train(false) } },
  T: { label: 'Tram stop', r: 9.5, face: { name: 'T', ...RAIL, symbol: tram } },
  B: { label: 'Bus stop', r: 9, face: { name: 'B', ...ROAD, symbol: bus } },
  C: {
    label: 'Cable car or funicular station',
    r: 9,
    face: { name: 'C', ...ROAD, symbol: cabin },
  },
} as const satisfies Readonly<
  Record<string, { readonly label: string; readonly r: number; readonly face: SignFace }>
>;

/**
 * Taken from the keys of the table that decodeStops checks rows against, so a new entry is known
 * to both.
 */
export type StopKind = keyof typeof KINDS;

/**
 * Looks for the kind within a string, so it holds only while kinds are single letters.
 */
export const isRail = (kind: StopKind): boolean => 'RHT'.includes(kind);
