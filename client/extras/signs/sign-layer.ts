// Huts, stops, webcams, car parks and toilets stand on the map as small round signs. Each kind has a layer of
// this shape; the manager of the extras orders their frames, finds the sign that is meant and opens its card.
import type { Clock } from '../../core/runtime.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { GroundMark } from '../../ground/readouts/line-of-sight.ts';
import type { HoverWords } from '../../map/ports/extras.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import type { LabelEngine } from '../../map/ports/labels.ts';
import type { CardContent } from '../../places/card/card-frame.ts';
import type { LayerHost } from '../layer-host.ts';
import type { SignFrame } from './sign-frame.ts';

/** What one sign stands for. Its kind adds what it knows of it. */
export interface Sign extends GroundMark {
  readonly lon: number;
  readonly lat: number;
  /** Its tile and its place there: unique within a range. */
  readonly _k: string;
  /** The higher one gets the room. */
  readonly sc: number;
}

export interface SignHost extends LayerHost {
  readonly clock: LayerHost['clock'] & Pick<Clock, 'nowMs'>;
  /** Null until a range is built. */
  ts(): Pick<
    CellStore,
    'shared' | 'surface' | 'drawnRev' | 'finestHeightAt' | 'finestResAt' | 'sightHeightAt'
  > | null;
  /** A field report has the map for itself. */
  reporting(): boolean;
  /** Where names and panels leave no room, and which signs names keep clear of. */
  readonly labels: Pick<
    LabelEngine,
    'avoid' | 'avoidGlass' | 'pin' | 'placed' | 'insetTop' | 'insetBottom' | 'signs' | 'poke'
  >;
  toast(text: string): void;
}

/** As it was drawn last. Lengths are CSS pixels of the window. */
export interface PlacedSign<Item extends Sign = Sign> {
  readonly s: Item;
  readonly sx: number;
  readonly sy: number;
  readonly r: number;
  /** From its middle down to where its mast ends, if it has one: on the ground, or on a name that stands there. */
  readonly mastPx: number;
  /** Metres above the sea, exaggerated as the picture is. */
  readonly y: number;
  readonly alpha: number;
  readonly sel: boolean;
  /** Where its name stands beside it. */
  readonly caption?: ScreenBox;
}

export interface SignLayer<Item extends Sign = Sign> {
  readonly on: boolean;
  /** In the order in which they got their places; empty while nothing is drawn. */
  readonly placed: readonly PlacedSign<Item>[];
  setOn(on: boolean): void;
  /** Another range: forgets all, and loads what is wanted there. */
  relocate(): void;
  /** Takes its signs' room in the frame that was just rendered; all are drawn later. Null: there is no ground. */
  update(frame: SignFrame | null): void;
  /** The sign whose card is open: drawn wherever it lies. */
  select(key: string | null): void;
  setHover(key: string | null): void;
}

export interface SignCard extends Omit<CardContent, 'at'> {
  /** It stands on the page: what it has to load may start. */
  readonly opened?: () => void;
}

/** A kind of signs as the manager knows it. */
export interface SignKind<Item extends Sign = Sign> {
  readonly layer: SignLayer<Item>;
  /** For the bubble beside the pointer; empty where the map says it already. */
  words(sign: Item): HoverWords;
  card(sign: Item): SignCard;
}
