// The blue dot where the user stands, with the beam of their compass and a disc as wide as the position is
// uncertain. The dot is a label, the disc lies on the ground.
import type { Frame } from '../../geo/frame.ts';
import { angleDiff } from '../../map/camera/angles.ts';
import type { LabelItem } from '../../map/ports/labels.ts';
import type { ShellContext } from '../shell-context.ts';
import './me-marker.css';

const DOT = '<span class="me-w"><span class="me-cone" hidden></span><i></i></span>';
const REACH_M = 1e9;
/** Degrees that the beam may be off before a frame is drawn for it. */
const SEEN_DEG = 1;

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
  /** Degrees clockwise from north that the device points to. */
  onHeading(degrees: number): void;
  /** After every drawn frame. */
  paintMe(): void;
}

export function createMeMarker(
  { $, S, env, map }: Pick<ShellContext, '$' | 'S' | 'env' | 'map'>,
  headingLive: () => boolean,
): MeMarker {
  let at: Place | null = null;
  let meMark: LabelItem | null = null;
  let hasPulsed = false;
  let meHeading = Number.NaN;
  let askedHeading = Number.NaN;
  /** The beam as it was last written: its angle, or "-" for none. */
  let meKey = '';

  const isThere = () => at !== null && at.frame === S.frame;

  function put(x: number, z: number, acc: number): void {
    at = { x, z, acc, frame: S.frame };
    meKey = '';
  }

  function addLabel({ x, z }: Place): void {
    meMark = env.labels.add(x, z, DOT, hasPulsed ? 'lbl me still' : 'lbl me', REACH_M, 0);
    meMark.force = true;
    meKey = '';
  }

  /** Names are laid out anew when their file comes, and the dot goes with them. */
  function keepLabel(): void {
    if (!at || !isThere() || (meMark && env.labels.items.includes(meMark))) return;
    addLabel(at);
    map.pokeLabels();
  }

  function paintDisc(isDotShown: boolean): void {
    if (at && at.acc > 0 && isDotShown && !env.reportingMap())
      map.setPositionDisc(at.x, at.z, at.acc);
    else map.setPositionDisc(0, 0, 0);
  }

  function paintBeam(node: HTMLElement): void {
    const isLive = Number.isFinite(meHeading) && headingLive();
    const key = isLive ? String(Math.round(meHeading + map.compassAngle())) : '-';
    if (key === meKey) return;
    meKey = key;
    const cone = node.querySelector<HTMLElement>('.me-cone');
    if (cone) cone.hidden = !isLive;
    if (isLive) node.style.setProperty('--hd', `${key}deg`);
  }

  // A label that is hidden and shown again would start its animation anew.
  $('labels').addEventListener('animationend', ({ animationName }) => {
    if (animationName !== 'mepulse' || !meMark) return;
    hasPulsed = true;
    env.labels.restyle(meMark, 'lbl me still');
  });

  return {
    get isThere() {
      return isThere();
    },

    dropMeMarker(x, z, acc = Number.NaN) {
      if (meMark) env.labels.remove(meMark);
      hasPulsed = false;
      put(x, z, acc);
      if (at) addLabel(at);
    },

    move(x, z, acc) {
      put(x, z, acc);
      if (meMark) Object.assign(meMark, { x, z });
    },

    onHeading(degrees) {
      meHeading = degrees;
      const isSeen = !(Math.abs(angleDiff(degrees, askedHeading)) < SEEN_DEG);
      if (!isThere() || !isSeen) return;
      askedHeading = degrees;
      map.poke();
    },

    paintMe() {
      keepLabel();
      const node = isThere() && meMark?.shown ? meMark.node : null;
      paintDisc(node !== null);
      if (node) paintBeam(node);
    },
  };
}
