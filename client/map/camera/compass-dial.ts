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

const SIDE = 64;
const HALF = SIDE / 2;
const HUB = 10.5;
const TICKS = { radius: 26, width: 3, deg: 1.4, apartDeg: 30 } as const;
const LETTER_PX = 12;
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
  const light = lightOnGlass(pen);
  let last: CompassPose | undefined;
  let scale = 0;
  /** Pictures as large as the dial: text that turns would be set anew in every frame. */
  const letters = new Map<string, ImageBitmap>();

  const turn = (degrees: number) => pen.rotate((degrees * Math.PI) / 180);

  const paint = ({ needle, letterTurn, sheen, bob, letter }: CompassPose): void => {
    if (!scale) return;
    pen.setTransform(scale, 0, 0, scale, HALF * scale, HALF * scale);
    pen.clearRect(-HALF, -HALF, SIDE, SIDE);
    turn(sheen);
    pen.fillStyle = light;
    disc(pen, HALF);
    turn(-sheen);

    pen.translate(0, bob);
    turn(needle);
    pen.beginPath();
    pen.arc(0, 0, TICKS.radius, 0, 2 * Math.PI);
    pen.strokeStyle = TICK_INK;
    pen.stroke();
    triangle(pen, NORTH, -1);
    triangle(pen, SOUTH, 1);
    pen.fillStyle = HUB_INK;
    disc(pen, HUB);
    turn(letterTurn);
    const picture = letters.get(letter) ?? paintLetter(letter, canvas.width);
    letters.set(letter, picture);
    pen.drawImage(picture, -HALF, -HALF, SIDE, SIDE);
  };

  const fit = (): void => {
    const px = Math.round(canvas.clientWidth * devicePixelRatio);
    canvas.width = px;
    canvas.height = px;
    scale = px / SIDE;
    // A new size forgets them.
    const degPx = (TICKS.radius * Math.PI) / 180;
    pen.lineWidth = TICKS.width;
    pen.setLineDash([TICKS.deg * degPx, (TICKS.apartDeg - TICKS.deg) * degPx]);
    pen.lineDashOffset = (TICKS.deg / 2) * degPx;
    letters.clear();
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

function paintLetter(letter: string, px: number): ImageBitmap {
  const easel = new OffscreenCanvas(px, px);
  const pen = easel.getContext('2d');
  if (pen) {
    pen.scale(px / SIDE, px / SIDE);
    pen.font = `600 ${LETTER_PX}px "IBM Plex Sans", system-ui, sans-serif`;
    pen.textAlign = 'center';
    pen.fillStyle = LETTER_INK;
    pen.fillText(letter, HALF, HALF + 0.375 * LETTER_PX);
  }
  return easel.transferToImageBitmap();
}

function disc(pen: CanvasRenderingContext2D, radius: number): void {
  pen.beginPath();
  pen.arc(0, 0, radius, 0, 2 * Math.PI);
  pen.fill();
}

/** Its tip lies up or down. */
function triangle(pen: CanvasRenderingContext2D, ink: string, side: 1 | -1): void {
  pen.beginPath();
  pen.moveTo(0, 27 * side);
  pen.lineTo(5, 10 * side);
  pen.lineTo(-5, 10 * side);
  pen.fillStyle = ink;
  pen.fill();
}

/** From above, a little from the left. */
function lightOnGlass(pen: CanvasRenderingContext2D): CanvasGradient {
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
  return light;
}
