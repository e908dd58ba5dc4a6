// The names of huts beside their signs, where the camera is near enough.

import { onFontLoad } from '../../core/font-loads.ts';
import { onPicturesLost } from '../../core/lost-pictures.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import { capSpacing, tooNear } from '../../places/labels/glyph-order.ts';
import type { SignExtra } from '../signs/create-sign-layer.ts';
import { makeStamp, type SignPen, type Stamp } from '../signs/sign-face.ts';
import { kindWords } from './hut-card.ts';
import { CLASSES } from './hut-class.ts';
import type { Hut } from './hut-tile.ts';

/** One name for so many CSS px² of window, by the distance that an even spread of them has. */
const AREA_PX2 = 320_000;
const HEIGHT = 20;
const PADDING = 6;
/** Between the name and the sign, and between the name and its height. */
const GAP = 3;
const NUMBER_GAP = 5;
const FONT = '600 12px "IBM Plex Sans", system-ui, sans-serif';
const NUMBER_FONT = '400 11px "IBM Plex Mono", ui-monospace, monospace';

interface Name {
  readonly text: string;
  /** Its height, empty for unknown. */
  readonly number: string;
  readonly textPx: number;
  readonly px: number;
  stamp?: Stamp;
  ratio?: number;
}

/** `changed`: the letters have other shapes, since their font has come. */
export function createHutNames(changed: () => void): SignExtra<Hut> {
  let names = new WeakMap<Hut, Name>();
  /** Signs that have one in this frame: x, y, x, y, … */
  const anchors: number[] = [];
  let spacing = 0;
  const ruler = document.createElement('canvas').getContext('2d');
  const forget = () => {
    names = new WeakMap();
    changed();
  };
  onFontLoad(forget);
  onPicturesLost(forget);

  function widthOf(text: string, font: string): number {
    if (!ruler) return 0;
    ruler.font = font;
    return ruler.measureText(text).width;
  }

  function nameOf(hut: Hut): Name {
    let name = names.get(hut);
    if (!name) {
      const text = hut.n ?? kindWords(hut);
      const number = hut.e ? String(Math.round(hut.e)) : '';
      const textPx = widthOf(text, FONT);
      const numberPx = number && NUMBER_GAP + widthOf(number, NUMBER_FONT);
      name = { text, number, textPx, px: Math.ceil(textPx + Number(numberPx) + 2 * PADDING) };
      names.set(hut, name);
    }
    return name;
  }

  function paint(pen: SignPen, hut: Hut, { text, number, textPx, px }: Name): void {
    pen.beginPath();
    pen.roundRect(0, 0, px, HEIGHT, 6);
    pen.fillStyle = 'rgba(11, 13, 18, 0.7)';
    pen.fill();
    pen.textBaseline = 'middle';
    pen.font = FONT;
    pen.fillStyle = hut.n ? '#e6e9ef' : '#a3b0c2';
    pen.fillText(text, PADDING, HEIGHT / 2 + 0.5);
    pen.font = NUMBER_FONT;
    pen.fillStyle = '#a3b0c2';
    pen.fillText(number, PADDING + textPx + NUMBER_GAP, HEIGHT / 2 + 0.5);
  }

  return {
    start({ w, h }) {
      anchors.length = 0;
      spacing = capSpacing(w, h, Math.round((w * h) / AREA_PX2));
    },

    captionOf({ s, sx, sy, r, sel }, awayM, { w, room }) {
      if (!sel && (awayM > CLASSES[s.k].nameReachM || tooNear(anchors, sx, sy, spacing))) return;
      const { px } = nameOf(s);
      const [top, bottom] = [sy - HEIGHT / 2, sy + HEIGHT / 2];
      const left = [sx + r + GAP, sx - r - GAP - px].find(
        (x) => x >= 0 && x + px <= w && room.isFree(x, top, x + px, bottom),
      );
      if (left === undefined) return;
      const caption: ScreenBox = [left, top, left + px, bottom];
      room.takeCaption(...caption);
      anchors.push(sx, sy);
      return caption;
    },

    drawBeside(pen, { s, caption }, ratio) {
      if (!caption) return;
      const name = nameOf(s);
      if (!name.stamp || name.ratio !== ratio) {
        name.stamp = makeStamp(name.px, HEIGHT, 0, ratio, (own) => paint(own, s, name));
        name.ratio = ratio;
      }
      const { picture, w, h } = name.stamp;
      const [x, y] = [caption[0], caption[1]].map((px) => Math.round(px * ratio) / ratio);
      pen.drawImage(picture, x, y, w, h);
    },
  };
}
