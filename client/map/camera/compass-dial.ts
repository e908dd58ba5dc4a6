// Draws the compass. On a canvas: an element that turns has the browser put all layers of the page together anew
// in every frame.
import { onFontLoad } from '../../core/font-loads.ts';
import { onPicturesLost } from '../../core/lost-pictures.ts';

export interface CompassPose {
  /** Degrees, clockwise: of the needle, of its letter, which then stands upright, and of the light on the glass. */
  readonly needle: number;
  readonly letterTurn: number;
  readonly sheen: number;
  /** The card's way down, in pixels of a dial that is 64 wide. */
  readonly bob: number;
  readonly letter: string;
}

export interface CompassDial {
  draw(pose: CompassPose): void;
}

type Pen = OffscreenCanvasRenderingContext2D;

const SIDE = 64;
const HALF = SIDE / 2;
const HUB = 10.5;
const TICKS = { radius: 26, width: 3, deg: 1.4, apartDeg: 30 } as const;
const LETTER_PX = 12;
/** Pictures have more pixels than the dial, or they would blur as they turn. */
const PICTURE_SCALE = 2;
const SHEEN_RAD = (160 * Math.PI) / 180;

const [NORTH, SOUTH, HUB_INK, TICK_INK, LETTER_INK] = [
  '#f87171',
  '#cbd5e1',
  '#0b1220',
  'rgba(255, 255, 255, 0.34)',
  '#f8fafc',
];

/** The button holds the canvas, and an element that tells its letter to those who don't see it. */
export function createCompassDial(button: HTMLElement): CompassDial {
  const canvas = button.querySelector('canvas');
  const told = button.querySelector('#northLetter');
  const pen = canvas?.getContext('2d');
  if (!canvas || !told || !pen) throw new Error('The compass has nothing to draw on');
  let last: CompassPose | undefined;
  let scale = 0;
  /** Of all that turns: a frame only puts them together. */
  const pictures = new Map<string, ImageBitmap>();

  const turn = (degrees: number) => pen.rotate((degrees * Math.PI) / 180);

  function place(name: string, paint: (pen: Pen) => void): void {
    const picture = pictures.get(name) ?? pictureOf(canvas!.width, paint);
    pictures.set(name, picture);
    pen!.drawImage(picture, -HALF, -HALF, SIDE, SIDE);
  }

  const paint = ({ needle, letterTurn, sheen, bob, letter }: CompassPose): void => {
    if (!scale) return;
    pen.setTransform(scale, 0, 0, scale, HALF * scale, HALF * scale);
    pen.clearRect(-HALF, -HALF, SIDE, SIDE);
    turn(sheen);
    place('light', paintLight);
    turn(-sheen);
    pen.translate(0, bob);
    turn(needle);
    place('card', paintCard);
    turn(letterTurn);
    place(`letter ${letter}`, (easel) => paintLetter(easel, letter));
  };

  const fit = (): void => {
    const px = Math.round(canvas.clientWidth * devicePixelRatio);
    canvas.width = px;
    canvas.height = px;
    scale = px / SIDE;
    pictures.clear();
    if (last) paint(last);
  };
  new ResizeObserver(fit).observe(canvas);
  // A zoomed page, or another screen, gives it more pixels in the same size.
  addEventListener('resize', fit);
  onPicturesLost(fit);
  onFontLoad(fit);

  return {
    draw(pose) {
      if (pose.letter !== last?.letter) told.textContent = pose.letter;
      last = pose;
      paint(pose);
    },
  };
}

/** As large as the dial, whose middle is the pen's origin. */
function pictureOf(px: number, paint: (pen: Pen) => void): ImageBitmap {
  const easel = new OffscreenCanvas(PICTURE_SCALE * px, PICTURE_SCALE * px);
  const pen = easel.getContext('2d');
  if (pen) {
    pen.scale(easel.width / SIDE, easel.width / SIDE);
    pen.translate(HALF, HALF);
    paint(pen);
  }
  return easel.transferToImageBitmap();
}

function paintLetter(pen: Pen, letter: string): void {
  pen.font = `600 ${LETTER_PX}px "IBM Plex Sans", system-ui, sans-serif`;
  pen.textAlign = 'center';
  pen.fillStyle = LETTER_INK;
  pen.fillText(letter, 0, 0.375 * LETTER_PX);
}

function paintCard(pen: Pen): void {
  const degPx = (TICKS.radius * Math.PI) / 180;
  pen.lineWidth = TICKS.width;
  pen.setLineDash([TICKS.deg * degPx, (TICKS.apartDeg - TICKS.deg) * degPx]);
  pen.lineDashOffset = (TICKS.deg / 2) * degPx;
  pen.beginPath();
  pen.arc(0, 0, TICKS.radius, 0, 2 * Math.PI);
  pen.strokeStyle = TICK_INK;
  pen.stroke();
  triangle(pen, NORTH, -1);
  triangle(pen, SOUTH, 1);
  pen.fillStyle = HUB_INK;
  disc(pen, HUB);
}

function disc(pen: Pen, radius: number): void {
  pen.beginPath();
  pen.arc(0, 0, radius, 0, 2 * Math.PI);
  pen.fill();
}

/** Its tip lies up or down. */
function triangle(pen: Pen, ink: string, side: 1 | -1): void {
  pen.beginPath();
  pen.moveTo(0, 27 * side);
  pen.lineTo(5, 10 * side);
  pen.lineTo(-5, 10 * side);
  pen.fillStyle = ink;
  pen.fill();
}

/** On the glass, from above and a little from the left. */
function paintLight(pen: Pen): void {
  const [right, down] = [Math.sin(SHEEN_RAD), -Math.cos(SHEEN_RAD)];
  const reach = HALF * (Math.abs(right) + Math.abs(down));
  const light = pen.createLinearGradient(
    -right * reach,
    -down * reach,
    right * reach,
    down * reach,
  );
  light.addColorStop(0, 'rgba(255, 255, 255, 0.16)');
  light.addColorStop(0.45, 'rgba(255, 255, 255, 0)');
  pen.fillStyle = light;
  disc(pen, HALF);
}
