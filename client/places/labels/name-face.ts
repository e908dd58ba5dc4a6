// How upright names look: on a dark chip that begins with the sign of its kind; ranges and valleys as capitals in
// a halo, as they are lettered along their crests. Lengths are CSS pixels. 7 px from a name's left end, a peak's
// 9, its sign stands on the place.
import type { DrawnName } from '../../map/ports/labels.ts';
import { MAP2D_INK } from '../../shading/map-look.ts';
import { kindSign } from './kind-signs.ts';

const NAME_PX = 12;
const HEIGHT_PX = 11;
const nameFont = (px: number, style = '') =>
  `${style}600 ${px}px "IBM Plex Sans", system-ui, sans-serif`;
const HEIGHT_FONT = `400 ${HEIGHT_PX}px "IBM Plex Mono", ui-monospace, monospace`;
const HEIGHT_INK = '#a3b0c2';
const LIT_INK = '#fcd34d';
const LIT_PX = 1.5;
const LINE_PX = 20;
const CORNER_PX = 6;
const GAP_PX = 5;
const END_PX = 7;
/** After each capital, as a share of its size. */
const CAPITALS_GAP = 0.16;
/** How far each halo of capitals reaches. */
const HALOS_PX = { summer: [2, 5], winter: [1, 2, 3, 6] } as const;

type NameWords = NonNullable<DrawnName['words']>;
type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

const COLD_INK = '#cfe8fa';

/** Under a ski pass that does not hold there, or not in full. */
const PASS_INKS: Readonly<Record<string, string>> = {
  limited: '#cbd5e1',
  discount: '#cbd5e1',
  partial: '#cbd5e1',
  not_included: '#a3b0c2',
};

interface Chip {
  readonly ink: string;
  readonly ground: string;
  readonly sign: ReturnType<typeof kindSign>;
  readonly signInk: string;
}

export interface NameFace {
  /** None for capitals. */
  readonly chip: Chip | null;
  readonly capitalsPx: number;
  readonly isPeak: boolean;
  /** 0, or more for one that lies over others: of the place that is open, and of the one under the pointer. */
  readonly rank: number;
  /** That is painted around its box. */
  readonly edgePx: number;
}

const faces = new Map<string, NameFace>();

/** `classes` are those of the name's element. */
export function nameFace(classes: string, isHovered = false): NameFace {
  const key = isHovered ? `${classes} hv` : classes;
  let face = faces.get(key);
  if (!face) {
    face = makeFace(key.split(' '));
    faces.set(key, face);
  }
  return face;
}

function makeFace(classes: readonly string[]): NameFace {
  const after = (start: string) =>
    classes.find((each) => each.startsWith(start))?.slice(start.length) ?? '';
  const kind = after('k-');
  const isLit = classes.includes('hl');
  const isHovered = classes.includes('hv');
  const rank = isHovered ? 2 : Number(isLit);
  if ((kind === 'range' || kind === 'valley') && !isLit) {
    return {
      chip: null,
      capitalsPx: kind === 'valley' ? 12 : classes.includes('t1') ? 17 : 15,
      isPeak: false,
      rank,
      edgePx: 8,
    };
  }
  const sign = kindSign(kind);
  const passInk = PASS_INKS[after('pa-')];
  const ownInk = passInk ?? (kind === 'glacier' || kind === 'lake' ? COLD_INK : '#e6e9ef');
  const ink = isHovered ? '#fff' : isLit ? '#fde68a' : ownInk;
  const opacity = isHovered ? 0.92 : isLit ? 0.9 : 0.7;
  return {
    chip: {
      ink,
      ground: `rgba(11, 13, 18, ${opacity})`,
      sign,
      signInk: passInk ? ink : (sign.ink ?? ink),
    },
    capitalsPx: 0,
    isPeak: kind === 'peak',
    rank,
    edgePx: isLit ? LIT_PX : 0,
  };
}

/** Where a line's letters stand, from its top: as the page lays out the same font. */
const baselineOf = (px: number) =>
  Math.floor((LINE_PX + Math.round(1.025 * px) - Math.round(0.275 * px)) / 2);

function widthOf(pen: Pen, font: string, text: string): number {
  pen.font = font;
  return pen.measureText(text).width;
}

const capitalsFont = ({ capitalsPx }: NameFace) => nameFont(capitalsPx, 'italic ');

export function nameSize(
  pen: Pen,
  { name, height }: NameWords,
  face: NameFace,
): [w: number, h: number] {
  const { chip, capitalsPx } = face;
  if (!chip) {
    const capitals = name.toUpperCase();
    const gaps = CAPITALS_GAP * capitalsPx * [...capitals].length;
    return [Math.round(widthOf(pen, capitalsFont(face), capitals) + gaps), LINE_PX];
  }
  const text = widthOf(pen, nameFont(NAME_PX), name);
  const more = height ? GAP_PX + widthOf(pen, HEIGHT_FONT, height) : 0;
  return [Math.round(signEnd(face, chip) + text + more + END_PX), LINE_PX];
}

const signMiddle = ({ isPeak }: NameFace) => (isPeak ? 9 : 7);
const signEnd = (face: NameFace, { sign }: Chip) => signMiddle(face) + sign.px / 2 + GAP_PX;

/** With its upper left corner at 0, 0 and `w` wide; `scale`: device pixels a CSS pixel. */
export function paintName(
  pen: Pen,
  words: NameWords,
  face: NameFace,
  w: number,
  scale: number,
  isWinter: boolean,
): void {
  if (face.chip) paintChip(pen, words, face, face.chip, w);
  else paintCapitals(pen, words.name.toUpperCase(), face, scale, isWinter);
}

function paintChip(
  pen: Pen,
  { name, height }: NameWords,
  face: NameFace,
  chip: Chip,
  w: number,
): void {
  if (face.edgePx) {
    pen.beginPath();
    const half = LIT_PX / 2;
    pen.roundRect(-half, -half, w + LIT_PX, LINE_PX + LIT_PX, CORNER_PX + half);
    pen.lineWidth = LIT_PX;
    pen.strokeStyle = LIT_INK;
    pen.stroke();
  }
  pen.beginPath();
  pen.roundRect(0, 0, w, LINE_PX, CORNER_PX);
  pen.fillStyle = chip.ground;
  pen.fill();

  pen.save();
  pen.translate(signMiddle(face), LINE_PX / 2);
  pen.fillStyle = chip.signInk;
  pen.fill(new Path2D(chip.sign.path), 'evenodd');
  pen.restore();

  const x = signEnd(face, chip);
  pen.font = nameFont(NAME_PX);
  pen.fillStyle = chip.ink;
  pen.fillText(name, x, baselineOf(NAME_PX));
  if (!height) return;
  const heightX = x + pen.measureText(name).width + GAP_PX;
  pen.font = HEIGHT_FONT;
  pen.fillStyle = HEIGHT_INK;
  pen.fillText(height, heightX, baselineOf(HEIGHT_PX));
}

/** Out of sight, from where its shadow falls into the picture. */
const AWAY_PX = 4000;

function paintCapitals(
  pen: Pen,
  capitals: string,
  face: NameFace,
  scale: number,
  isWinter: boolean,
): void {
  const ink = MAP2D_INK[isWinter ? 'winter' : 'summer'];
  pen.font = capitalsFont(face);
  pen.fillStyle = ink.fg;
  const write = (left: number) => {
    let text = '';
    let gaps = 0;
    for (const letter of capitals) {
      const x = pen.measureText(text).width + gaps;
      pen.fillText(letter, left + x, baselineOf(face.capitalsPx));
      text += letter;
      gaps += CAPITALS_GAP * face.capitalsPx;
    }
  };
  pen.shadowColor = ink.halo;
  pen.shadowOffsetX = AWAY_PX * scale;
  for (const px of HALOS_PX[isWinter ? 'winter' : 'summer']) {
    pen.shadowBlur = px * scale;
    write(-AWAY_PX);
  }
  pen.shadowColor = 'transparent';
  write(0);
}
