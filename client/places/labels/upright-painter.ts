// Draws the names that stand upright. Each is painted once, as a picture, for its look and size, and then copied
// into every frame.
import { onFontLoad } from '../../core/font-loads.ts';
import { onPicturesLost } from '../../core/lost-pictures.ts';
import type { DrawnName } from '../../map/ports/labels.ts';
import type { UprightNames } from '../../map/ports/name-layers.ts';
import type { NotedPen } from '../noted-pen.ts';
import { type NameFace, nameFace, paintName } from './name-face.ts';

interface NamePicture {
  readonly bitmap: ImageBitmap;
  readonly face: NameFace;
  /** NaN once the name looks different. */
  w: number;
  readonly scale: number;
  readonly isWinter: boolean;
  /** Device pixels from the picture's corner to the name's. */
  readonly edge: number;
  /** Where it was drawn last, in device pixels. */
  x: number;
  y: number;
}

/** More are kept only while they are drawn: names on a screen of one device pixel a CSS pixel, about 8 MB. */
const MOST_KEPT = 900;
/** By this share a picture may be too large or small while it is not seen, and until it is painted anew. */
const SMALL_MISFIT = 0.05;
const MOST_MISFIT = 0.15;
/** Names painted in one frame; the rest follow in the next, but for those that are lit. */
const MOST_PAINTED = 3;
const STALK_PX = 18;
/** From a peak's left end. */
const STALK_X = 8.5;

const isNear = (a: number, b: number, share: number) => Math.abs(a / b - 1) <= share;

function makePicture(
  easel: OffscreenCanvas,
  name: DrawnName,
  face: NameFace,
  scale: number,
  isWinter: boolean,
): NamePicture {
  const { w, h, words } = name;
  const edge = Math.ceil(face.edgePx * scale);
  easel.width = Math.ceil(w * scale) + 2 * edge;
  easel.height = Math.ceil(h * scale) + 2 * edge;
  const brush = easel.getContext('2d');
  if (brush && words) {
    brush.setTransform(scale, 0, 0, scale, edge, edge);
    paintName(brush, words, face, w, scale, isWinter);
  }
  return { bitmap: easel.transferToImageBitmap(), face, w, scale, isWinter, edge, x: 0, y: 0 };
}

function makeStalk(): ImageBitmap {
  const canvas = new OffscreenCanvas(1, STALK_PX);
  const pen = canvas.getContext('2d');
  if (pen) {
    const light = pen.createLinearGradient(0, 0, 0, STALK_PX);
    light.addColorStop(0, 'rgba(255, 255, 255, 0.85)');
    light.addColorStop(1, 'rgba(255, 255, 255, 0.3)');
    pen.fillStyle = light;
    pen.fillRect(0, 0, 1, STALK_PX);
  }
  return canvas.transferToImageBitmap();
}

/** `ratio` is device pixels in a CSS pixel. */
export function createUprightPainter(): (
  pen: NotedPen,
  names: UprightNames,
  ratio: number,
  isWinter: boolean,
) => void {
  const pictures = new Map<DrawnName, NamePicture>();
  /** One for all: a canvas takes longer to make than a picture. */
  const easel = new OffscreenCanvas(1, 1);
  let stalk: ImageBitmap | undefined;
  let paintsLeft = 0;
  let isOneStale = false;

  function forget(kept: ReadonlySet<DrawnName>): void {
    for (const [name, { bitmap }] of pictures) {
      if (kept.has(name)) continue;
      bitmap.close();
      pictures.delete(name);
    }
  }
  const forgetAll = () => forget(new Set());
  // Each stays until it is painted anew, or all names would go and come back one by one.
  onFontLoad(() => {
    for (const picture of pictures.values()) picture.w = Number.NaN;
  });
  onPicturesLost(() => {
    stalk = undefined;
    forgetAll();
  });

  /** None for a name that waits for its first. */
  function pictureOf(
    name: DrawnName,
    face: NameFace,
    scale: number,
    isWinter: boolean,
    x: number,
    y: number,
  ): NamePicture | undefined {
    const known = pictures.get(name);
    const isSame = known?.face === face && known.w === name.w && known.isWinter === isWinter;
    if (isSame && known.scale === scale) return known;
    const isMoving = known?.x !== x || known.y !== y;
    const mayWait = isSame && isMoving && isNear(known.scale, scale, MOST_MISFIT);
    if (mayWait || (paintsLeft <= 0 && !face.rank)) {
      isOneStale = true;
      return known;
    }
    paintsLeft--;
    const picture = makePicture(easel, name, face, scale, isWinter);
    // Not before there is a new one: painting fails while the browser restarts its graphics.
    known?.bitmap.close();
    pictures.set(name, picture);
    return picture;
  }

  function paint(
    pen: NotedPen,
    name: DrawnName,
    face: NameFace,
    stalkPx: number,
    ratio: number,
    isWinter: boolean,
  ): void {
    const { bx0, by0, h, scl, alpha } = name;
    const px = scl * ratio;
    // Between two device pixels it would be blurred.
    const x = Math.round(bx0 * ratio);
    const y = Math.round(by0 * ratio);
    const picture = pictureOf(name, face, px, isWinter, x, y);
    if (!picture) return;
    const { bitmap, edge, scale } = picture;
    picture.x = x;
    picture.y = y;
    const fit = isNear(scale, px, SMALL_MISFIT) ? 1 : px / scale;
    pen.globalAlpha = alpha;
    const [left, top] = [x - fit * edge, y - fit * edge];
    pen.drawImage(bitmap, left, top, fit * bitmap.width, fit * bitmap.height);
    if (!face.isPeak || stalkPx <= 0) return;
    stalk ??= makeStalk();
    const thick = Math.max(1, Math.round(px));
    pen.drawImage(stalk, x + Math.round(STALK_X * px), y + Math.round(h * px), thick, stalkPx * px);
  }

  return (pen, { drawn, stalkPx, hov, poke }, ratio, isWinter) => {
    paintsLeft = MOST_PAINTED;
    isOneStale = false;
    pen.setTransform(1, 0, 0, 1, 0, 0);
    for (let rank = 0; rank <= 2; rank++) {
      for (const name of drawn) {
        if (!name.words) continue;
        const face = nameFace(name.cls, name === hov);
        if (face.rank === rank) paint(pen, name, face, stalkPx, ratio, isWinter);
      }
    }
    if (pictures.size * ratio ** 2 > MOST_KEPT) forget(new Set(drawn));
    if (isOneStale) poke?.();
  };
}
