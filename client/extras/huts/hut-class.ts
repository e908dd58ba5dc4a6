// The classes of huts: how each is called, drawn, and from how far away.
import { SIGN_DARK, type SignFace, type SignPen } from '../signs/sign-face.ts';

/**
 * For staffed huts `reachM` is only a start: `hutReach` takes 0.35 of it for a restaurant and 1.5
 * times as much from 60 beds on. The other classes use it as it is.
 */
export interface HutClass {
  readonly label: string;
  /** Metres of ground between the camera and a hut, up to which its sign and its name are drawn. */
  readonly reachM: number;
  /**
   * A selected hut is named beyond this distance too.
   */
  readonly nameReachM: number;
  /** CSS pixels. */
  readonly r: number;
  /** The lower gets the room. */
  readonly rank: number;
  readonly face: SignFace;
}

const RING = '#fdba74';
/** Twelve times round the ring. */
const DASH = [3.3, (22 * Math.PI) / 12 - 3.3];

/**
 * The symbols share one frame: they are drawn around 0, 0 with y growing downwards, so the roof's
 * tip is at -6.4.
 */
function staffed(pen: SignPen): void {
  pen.beginPath();
  pen.moveTo(-6.6, -0.3);
  pen.lineTo(0, -6.4);
  pen.lineTo(6.6, -0.3);
  pen.closePath();
  pen.fill();
  pen.fillRect(-4.4, -0.6, 8.8, 5.8);
  // The door goes over the wall and so comes after it. Roof and wall take the colour that the pen
  // came with.
  pen.fillStyle = SIGN_DARK;
  pen.fillRect(-1.4, 1.7, 2.8, 3.5);
}

/**
 * Roof, walls and door are three open lines of one path, each begun by a `moveTo`, and a single
 * stroke draws them all.
 */
function selfCatering(pen: SignPen): void {
  pen.beginPath();
  pen.moveTo(-6.4, -0.2);
  pen.lineTo(0, -6.2);
  pen.lineTo(6.4, -0.2);
  pen.moveTo(-4.4, -1);
  pen.lineTo(-4.4, 5.2);
  pen.lineTo(4.4, 5.2);
  pen.lineTo(4.4, -1);
  pen.moveTo(-1.3, 5.2);
  pen.lineTo(-1.3, 2);
  pen.lineTo(1.3, 2);
  pen.lineTo(1.3, 5.2);
  pen.stroke();
}

function bivouac(pen: SignPen): void {
  pen.beginPath();
  pen.moveTo(0, -5);
  pen.lineTo(-5.6, 4.6);
  pen.lineTo(5.6, 4.6);
  pen.closePath();
  // `closePath` has put the pen back at the tip, 0, -5, so this line runs from there straight down
  // to the middle of the base.
  pen.lineTo(0, 4.6);
  pen.stroke();
}

function shelter(pen: SignPen): void {
  pen.beginPath();
  pen.moveTo(-6.2, -1.2);
  pen.lineTo(0, -5.6);
  pen.lineTo(6.2, -1.2);
  pen.closePath();
  pen.fill();
  // The posts join the path of the roof after its fill, and the stroke below draws them together
  // with the roof's outline.
  for (const x of [-3.8, 3.8]) {
    pen.moveTo(x, -1.2);
    pen.lineTo(x, 5);
  }
  pen.stroke();
}

/**
 * The keys are the kinds that a record may have: `HutKind` is made from them, and `readHut` takes
 * a kind that is not here for "s". In `hutScore` a step in rank weighs 10,000 and beds at most
 * 9999, so no number of beds lifts a hut over a better class.
 */
export const CLASSES = {
  s: {
    label: 'Staffed hut',
    reachM: 60_000,
    nameReachM: 16_000,
    r: 11,
    rank: 0,
    face: { name: 's', ring: RING, ringPx: 2, symbol: staffed },
  },
  c: {
    label: 'Self-catering or unstaffed hut',
    reachM: 26_000,
    nameReachM: 9500,
    r: 10,
    rank: 1,
    face: { name: 'c', ring: RING, ringPx: 1.7, dash: DASH, symbol: selfCatering },
  },
  b: {
    label: 'Bivouac',
    reachM: 14_000,
    nameReachM: 6000,
    r: 9,
    rank: 2,
    face: { name: 'b', ring: RING, ringPx: 1.7, symbol: bivouac },
  },
  e: {
    label: 'Open shelter',
    reachM: 8500,
    nameReachM: 3800,
    r: 8.5,
    rank: 3,
    face: { name: 'e', ring: RING, ringPx: 1.7, symbol: shelter },
  },
} as const satisfies Readonly<Record<string, HutClass>>;

export type HutKind = keyof typeof CLASSES;

/** A flake at the sign's shoulder. */
function winterRoom(pen: SignPen): void {
  pen.translate(8.6, -8.6);
  pen.beginPath();
  pen.arc(0, 0, 4.6, 0, 2 * Math.PI);
  pen.fillStyle = '#7dd3fc';
  pen.fill();
  pen.strokeStyle = SIGN_DARK;
  pen.lineWidth = 1;
  pen.stroke();
  pen.beginPath();
  // Three lines through the middle, 60 degrees apart, make the six arms.
  for (const angle of [0, Math.PI / 3, (2 * Math.PI) / 3]) {
    const [x, y] = [2.85 * Math.cos(angle), 2.85 * Math.sin(angle)];
    pen.moveTo(-x, -y);
    pen.lineTo(x, y);
  }
  pen.stroke();
}

/**
 * Ring and dash stay those of the class. The name gets a "w", as "s" becomes "sw", so that the two
 * faces can be told apart.
 */
const withWinterRoom = ({ name, symbol, ...face }: SignFace): SignFace => ({
  ...face,
  name: `${name}w`,
  symbol(pen) {
    // The symbol has to come first: `winterRoom` moves the pen's origin and changes its colours,
    // and puts neither back.
    symbol(pen);
    winterRoom(pen);
  },
});

/**
 * Made once, so that `hutFace` gives the same object for the same kind each time.
 */
const WINTER_FACES = Object.fromEntries(
  Object.entries(CLASSES).map(([kind, { face }]) => [kind, withWinterRoom(face)]),
) as Record<HutKind, SignFace>;

export const hutFace = (kind: HutKind, hasWinterRoom: boolean): SignFace =>
  hasWinterRoom ? WINTER_FACES[kind] : CLASSES[kind].face;
