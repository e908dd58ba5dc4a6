// The blue dot where the user stands, with the beam of their compass and a disc as wide as the position is
// uncertain. The dot is a label, the disc lies on the ground. Where the user was some time ago, a grey dot is left.
import { MathUtils } from 'three';
import type { Frame } from '../../geo/frame.ts';
import type { LabelItem } from '../../map/ports/labels.ts';
import type { ShellContext } from '../shell-context.ts';
import './me-marker.css';

const { degToRad, radToDeg } = MathUtils;

const DOT = '<span class="me-w"><span class="me-cone" hidden></span><i></i></span>';
const REACH_M = 1e9;
/** CSS pixels from its middle that a finger may miss it by; it is 20 wide. */
const TOUCH_PX = 14;

interface Place {
  readonly x: number;
  readonly z: number;
  /** Metres. */
  readonly acc: number;
  /** The range that it lies in. */
  readonly frame: Frame | null;
}

export interface MeMarker {
  /** It stands in the range on the screen. */
  readonly isThere: boolean;
  /** Puts it there anew, so that it pulses; `move` lets it be. */
  dropMeMarker(x: number, z: number, acc?: number): void;
  move(x: number, z: number, acc: number): void;
  remove(): void;
  /** Its place, where a point of the window lies on it. */
  dotAt(x: number, y: number): Pick<Place, 'x' | 'z'> | null;
  /** Degrees clockwise from north that the device points to. */
  onHeading(degrees: number): void;
  /** After every drawn frame. */
  paintMe(): void;
}

export interface MeMarkerParts {
  /** The user is still there, as far as anybody knows. */
  isPresent(): boolean;
  headingLive(): boolean;
}

export function createMeMarker(
  { $, S, env, map }: Pick<ShellContext, '$' | 'S' | 'env' | 'map'>,
  { isPresent, headingLive }: MeMarkerParts,
): MeMarker {
  let at: Place | null = null;
  let meMark: LabelItem | null = null;
  let hasPulsed = false;
  let meHeading = Number.NaN;
  /** The dot as it was last written: its beam's angle, "-" for none, or "was". */
  let meKey = '';

  const isThere = () => at !== null && at.frame === S.frame;

  function put(x: number, z: number, acc: number): void {
    at = { x, z, acc, frame: S.frame };
    meKey = '';
  }

  function addLabel({ x, z }: Place): void {
    meMark = env.labels.add(x, z, DOT, hasPulsed ? 'lbl me still' : 'lbl me', REACH_M, 0);
    meMark.force = true;
    $('labels').classList.add('with-me');
    meKey = '';
  }

  /** Names are laid out anew when their file comes, and the dot goes with them. */
  function keepLabel(): void {
    if (!at || !isThere() || (meMark && env.labels.items.includes(meMark))) return;
    addLabel(at);
    map.pokeLabels();
  }

  function paintDisc(isDotShown: boolean): void {
    if (at && at.acc > 0 && isDotShown && isPresent() && !env.reportingMap())
      map.setPositionDisc(at.x, at.z, at.acc);
    else map.setPositionDisc(0, 0, 0);
  }

  /** Degrees clockwise from straight up the screen, to where the ground in the heading lies on a leaning map. */
  function beamAngle({ x, y, z }: LabelItem): number {
    const heading = degToRad(meHeading);
    const from = map.projectPoint(x, y, z);
    const to = map.projectPoint(x + Math.sin(heading), y, z - Math.cos(heading));
    return radToDeg(Math.atan2((to.x - from.x) * innerWidth, (to.y - from.y) * innerHeight));
  }

  function paintDot(mark: LabelItem, node: HTMLElement): void {
    const isLive = isPresent() && Number.isFinite(meHeading) && headingLive();
    const still = isPresent() ? '-' : 'was';
    const key = isLive ? String(Math.round(beamAngle(mark))) : still;
    if (key === meKey) return;
    meKey = key;
    node.toggleAttribute('data-was', key === 'was');
    const cone = node.querySelector<HTMLElement>('.me-cone');
    if (cone) cone.hidden = !isLive;
    if (isLive) node.style.setProperty('--hd', `${key}deg`);
  }

  function paintMe(): void {
    keepLabel();
    const node = isThere() && meMark?.shown ? meMark.node : null;
    paintDisc(node !== null);
    if (meMark && node) paintDot(meMark, node);
  }

  // A label that is hidden and shown again would start its animation anew.
  $('labels').addEventListener('animationend', ({ animationName }) => {
    if (animationName !== 'mepulse' || !meMark) return;
    hasPulsed = true;
    env.labels.restyle(meMark, 'lbl me still');
  });

  function remove(): void {
    if (meMark) env.labels.remove(meMark);
    $('labels').classList.remove('with-me');
    meMark = null;
    at = null;
  }

  return {
    remove,
    paintMe,

    get isThere() {
      return isThere();
    },

    dropMeMarker(x, z, acc = Number.NaN) {
      remove();
      hasPulsed = false;
      put(x, z, acc);
      if (at) addLabel(at);
    },

    move(x, z, acc) {
      put(x, z, acc);
      if (meMark) Object.assign(meMark, { x, z });
    },

    dotAt(x, y) {
      const box = isThere() && meMark?.shown ? meMark.node?.getBoundingClientRect() : null;
      if (!box) return null;
      const [left, top] = [box.x + box.width / 2, box.y + box.height / 2];
      return Math.hypot(x - left, y - top) <= TOUCH_PX ? at : null;
    },

    onHeading(degrees) {
      meHeading = degrees;
      paintMe(); // the beam is the page's own: the map need not be drawn for it
    },
  };
}
