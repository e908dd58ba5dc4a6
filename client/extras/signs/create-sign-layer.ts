// One kind of signs, chosen anew after every frame of the map.
import { onPicturesLost } from '../../core/lost-pictures.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import type { MapSheet } from '../../places/map-sheets.ts';
import type { NotedPen } from '../../places/noted-pen.ts';
import { SignChooser, type SignRules } from './choose-signs.ts';
import { faceStamp, MAST_PX, type SignFace, type Stamp } from './sign-face.ts';
import type { SignFrame } from './sign-frame.ts';
import type { PlacedSign, Sign, SignHost, SignLayer } from './sign-layer.ts';

/** Where a kind's signs come from. */
export interface SignSource<Item extends Sign> {
  /** The more important first, which spares sorting. */
  readonly signs: readonly Item[];
  /** Reads only while it is on. */
  setOn(on: boolean): void;
  relocate(): void;
  /** The map has moved on, maybe: called with every frame while on. */
  follow(): void;
}

/** What a kind draws beside its signs. */
export interface SignExtra<Item extends Sign> {
  start?(frame: SignFrame): void;
  /** A sign has got its place: takes room for its name, if there is any. `awayM`: of ground, from the camera. */
  captionOf?(sign: PlacedSign<Item>, awayM: number, frame: SignFrame): ScreenBox | undefined;
  /** Under the sign, and beside it. `ratio`: device pixels a CSS pixel. */
  drawUnder?(pen: NotedPen, sign: PlacedSign<Item>, ratio: number, frame: SignFrame): void;
  drawBeside?(pen: NotedPen, sign: PlacedSign<Item>, ratio: number): void;
}

export interface SignLayerOptions<Item extends Sign> extends SignRules<Item> {
  readonly host: Pick<SignHost, 'poke'>;
  readonly sheet: MapSheet;
  readonly source: SignSource<Item>;
  faceOf(sign: Item): SignFace;
  readonly extra?: SignExtra<Item>;
}

const HOVER_SCALE = 1.22;
const HOVER_ALPHA = 0.95;

const isTouch = matchMedia('(pointer: coarse)');

export function createSignLayer<Item extends Sign>(
  options: SignLayerOptions<Item>,
): SignLayer<Item> {
  const { host, sheet, source, faceOf, extra, hasMast } = options;
  const chooser = new SignChooser(options);
  const placed: PlacedSign<Item>[] = [];
  const stamps = new Map<string, Stamp>();
  let drawnFrame: SignFrame | null = null;
  let ratio = 0;
  let on = false;
  let selected: string | null = null;
  let hovered: string | null = null;
  onPicturesLost(() => stamps.clear());

  function clear(): void {
    placed.length = 0;
    sheet.paint();
  }

  function stampOf(face: SignFace, r: number, isLit: boolean): Stamp {
    const key = `${face.name} ${r} ${isLit}`;
    let stamp = stamps.get(key);
    if (!stamp) {
      stamp = faceStamp(face, r, isLit, ratio, hasMast);
      stamps.set(key, stamp);
    }
    return stamp;
  }

  function draw(pen: NotedPen, newRatio: number): void {
    if (!drawnFrame) return;
    if (newRatio !== ratio) stamps.clear();
    ratio = newRatio;
    for (const sign of placed) {
      const { s, alpha, sx, sy, r, sel, mastPx } = sign;
      const isHovered = s._k === hovered;
      const size = isHovered ? r * HOVER_SCALE : r;
      const { picture, w, h, anchor } = stampOf(faceOf(s), size, sel || isHovered);
      pen.globalAlpha = alpha;
      extra?.drawUnder?.(pen, sign, ratio, drawnFrame);
      pen.globalAlpha = isHovered ? Math.max(HOVER_ALPHA, alpha) : alpha;
      // Between two device pixels it would be blurred.
      const x = Math.round((sx - anchor) * ratio) / ratio;
      const y = Math.round((sy - anchor) * ratio) / ratio;
      const seenH = hasMast && mastPx < MAST_PX ? anchor + mastPx : h;
      pen.drawImage(picture, 0, 0, picture.width, seenH * ratio, x, y, w, seenH);
      pen.globalAlpha = alpha;
      extra?.drawBeside?.(pen, sign, ratio);
    }
  }
  sheet.painters.push({ isEmpty: () => !placed.length, draw });

  return {
    placed,

    get on() {
      return on;
    },

    setOn(next) {
      if (next === on) return;
      on = next;
      source.setOn(on);
      if (!on) {
        selected = null;
        hovered = null;
        clear();
      }
      host.poke();
    },

    relocate() {
      selected = null;
      hovered = null;
      clear();
      source.relocate();
    },

    update(frame) {
      if (!on) return;
      drawnFrame = frame;
      if (!frame) {
        placed.length = 0;
        return;
      }
      source.follow();
      extra?.start?.(frame);
      chooser.choose(source.signs, frame, selected, isTouch.matches, placed, (sign, awayM) =>
        extra?.captionOf?.(sign, awayM, frame),
      );
    },

    select(key) {
      if (key === selected) return;
      selected = key;
      host.poke();
    },

    setHover(key) {
      if (key === hovered) return;
      hovered = key;
      // The map stands still under the pointer, and so do the signs.
      if (placed.length) sheet.paint();
    },
  };
}
