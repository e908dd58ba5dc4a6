// A name on the map, as the engine keeps it.
import type { ScreenBox } from '../../map/ports/glass.ts';
import type { DrawnName, LabelItem } from '../../map/ports/labels.ts';
import type { SightKey } from './sight.ts';

/** Lengths on the screen are CSS pixels of the window, all others metres of the range's frame. */
export interface Label extends LabelItem, DrawnName {
  node: HTMLElement | null;
  shown: boolean;
  words: DrawnName['words'];
  /** Of its anchor, exaggerated; NaN until known. */
  y: number;
  html: string;
  cls: string;
  /** How far away it can be seen. */
  maxDist: number;
  /** From the ground to the anchor; never exaggerated. */
  lift: number;
  prio: number;
  /** As laid out unscaled; 0 until measured. */
  w: number;
  h: number;
  isMeasured: boolean;
  /** Its element's transform as last written. */
  tx: string;
  /** Counts labels in the order added. */
  seq: number;
  /** What the chosen ski pass adds to its importance. With any, it is named from anywhere. */
  passLead: number;

  /** Share of its fade-in. */
  pa: number;
  /** It had room in the last update. */
  won: boolean;
  /** Distance over reach, where that fades and shrinks it. */
  rr: number;
  sx: number;
  sy: number;
  /** Where a peak's summit is seen. */
  gsy: number;
  /** What distance leaves of its opacity. */
  fo: number;
  /** What the terrain leaves of it; null before the first look. */
  occ: number | null;
  /** Its box and scale in the last update. */
  bx0: number;
  by0: number;
  bx1: number;
  by1: number;
  scl: number;
  alpha: number;
  /** Of a name along a line: the boxes of its letters there. */
  letters: readonly ScreenBox[] | null;

  /** Written over, since a moving view asks for thousands anew. */
  ground: { revision: unknown; x: number; z: number; h: number } | null;
  sight: {
    readonly key: SightKey;
    readonly x: number;
    readonly y: number;
    readonly z: number;
    readonly v: number;
  } | null;
  /** Font size that widths and pins were made for, the pins' places x, z, x, z, … and the name's width. */
  advPx: number;
  pins: readonly number[];
  pinW: number;
}

/** Somebody searched for the place, or stands there. Its name is set straight, to be seen from anywhere. */
export const isOnAxis = ({ axis, force }: Pick<LabelItem, 'axis' | 'force'>): boolean =>
  !!axis && !force;

type Given = Pick<Label, 'x' | 'z' | 'html' | 'cls' | 'maxDist' | 'lift' | 'prio' | 'seq'>;

/** Written out, since a range has thousands of labels and an object that grows is slow to make. */
export const createLabel = ({ x, z, html, cls, maxDist, lift, prio, seq }: Given): Label => ({
  x,
  z,
  html,
  cls,
  maxDist,
  lift,
  prio,
  seq,
  y: Number.NaN,
  force: false,
  ovr: false,
  globe: false,
  passLead: 0,
  node: null,
  shown: false,
  words: null,
  tx: '',
  w: 0,
  h: 0,
  isMeasured: false,
  pa: 0,
  won: false,
  rr: 0,
  sx: 0,
  sy: 0,
  gsy: 0,
  fo: 1,
  occ: null,
  bx0: 0,
  by0: 0,
  bx1: 0,
  by1: 0,
  scl: 1,
  alpha: 1,
  letters: null,
  ground: null,
  sight: null,
  advPx: 0,
  pins: [],
  pinW: 0,
});
