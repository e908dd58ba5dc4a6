// How signs look: a dark disc that reads over snow and forest alike, a ring in the colour of its kind, and a
// symbol. Each is drawn once for every size and then copied.

/** The disc, the symbols on it, and the dark parts of symbols. */
const SIGN_DISC = 'rgba(15, 23, 42, 0.88)';
export const SIGN_INK = '#f8fafc';
export const SIGN_DARK = '#0f172a';
/** Of the sign under the pointer, and of the one whose card is open. */
const LIT = '#fde047';
const LIT_PX = 2.8;
/** Lifts a sign off bright ground. */
const SHADOW = 'rgba(9, 14, 26, 0.5)';
const SHADOW_PX = 3;

export type SignPen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

export interface SignFace {
  /** Faces of an equal name look the same. */
  readonly name: string;
  readonly ring: string;
  readonly ringPx: number;
  /** In elevenths of the radius, as the symbol. */
  readonly dash?: readonly number[];
  /** Around 0, 0 in elevenths of the radius: x right, y down. The pen is set to `SIGN_INK`. */
  symbol(pen: SignPen): void;
}

function paintFace(
  pen: SignPen,
  { ring, ringPx, dash, symbol }: SignFace,
  r: number,
  isLit: boolean,
): void {
  const unit = r / 11;
  pen.beginPath();
  pen.arc(0, 0, r, 0, 2 * Math.PI);
  pen.fillStyle = SIGN_DISC;
  pen.fill();
  pen.shadowColor = 'transparent';
  pen.lineWidth = isLit ? LIT_PX : ringPx;
  pen.strokeStyle = isLit ? LIT : ring;
  if (dash && !isLit) pen.setLineDash(dash.map((length) => length * unit));
  pen.stroke();
  pen.setLineDash([]);
  pen.scale(unit, unit);
  pen.fillStyle = SIGN_INK;
  pen.strokeStyle = SIGN_INK;
  pen.lineWidth = 1.5;
  pen.lineCap = 'round';
  pen.lineJoin = 'round';
  symbol(pen);
}

/** A picture that is drawn once; `anchor` is where its 0, 0 lies in it. Lengths are CSS pixels. */
export interface Stamp {
  /** No canvas, which the browser would copy each time that it is drawn. */
  readonly picture: ImageBitmap;
  readonly w: number;
  readonly h: number;
  readonly anchor: number;
}

/** One for all: a canvas takes longer to make than a picture. */
let easel: OffscreenCanvas | undefined;

export function makeStamp(
  w: number,
  h: number,
  anchor: number,
  ratio: number,
  draw: (pen: SignPen) => void,
): Stamp {
  easel ??= new OffscreenCanvas(1, 1);
  easel.width = Math.ceil(w * ratio);
  easel.height = Math.ceil(h * ratio);
  const { width, height } = easel;
  const pen = easel.getContext('2d');
  if (pen) {
    pen.scale(ratio, ratio);
    pen.translate(anchor, anchor);
    draw(pen);
  }
  return { picture: easel.transferToImageBitmap(), w: width / ratio, h: height / ratio, anchor };
}

/**
 * From the ground to the middle of a sign that stands on a mast, in CSS pixels: clear of the hut or of the name at
 * the same place, also at the size for fingers.
 */
export const MAST_PX = 31;

/** From the middle of its sign down to the ground. */
function paintMast(pen: SignPen): void {
  pen.beginPath();
  pen.moveTo(0, 0);
  pen.lineTo(0, MAST_PX);
  pen.lineWidth = 3.6;
  pen.strokeStyle = SIGN_DISC;
  pen.stroke();
  pen.lineWidth = 1.4;
  pen.strokeStyle = SIGN_INK;
  pen.stroke();
}

export function faceStamp(
  face: SignFace,
  r: number,
  isLit: boolean,
  ratio: number,
  hasMast = false,
): Stamp {
  const half = Math.ceil(r + LIT_PX / 2 + 2 * SHADOW_PX);
  const below = hasMast ? Math.max(half, MAST_PX) : half;
  return makeStamp(2 * half, half + below, half, ratio, (pen) => {
    if (hasMast) paintMast(pen);
    pen.shadowColor = SHADOW;
    pen.shadowBlur = SHADOW_PX * ratio;
    pen.shadowOffsetY = ratio;
    paintFace(pen, face, r, isLit);
  });
}

/** For words beside it: a legend, the head of a card. `r`: CSS pixels. */
export function signPicture(face: SignFace, r = 9): HTMLCanvasElement {
  const half = 1.25 * r; // a symbol may reach over the ring
  const picture = document.createElement('canvas');
  picture.width = Math.ceil(4 * half);
  picture.height = picture.width;
  const paint = () => {
    const pen = picture.getContext('2d');
    if (!pen) return;
    pen.setTransform(2, 0, 0, 2, 2 * half, 2 * half);
    paintFace(pen, face, r, false);
  };
  paint();
  picture.addEventListener('contextrestored', paint);
  picture.className = 'sign-picture';
  picture.ariaHidden = 'true';
  picture.style.width = `${2 * half}px`;
  picture.style.height = `${2 * half}px`;
  return picture;
}
