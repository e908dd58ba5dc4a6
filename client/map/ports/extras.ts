// The map extras: pistes, tours, roads, huts, stops, webcams and the rest, behind one manager.

import type { LABEL_IDS, OverlayId } from '../../core/address/viewhash.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { PassVerdict } from './labels.ts';
import type { OpenedPlace } from './place-navigation.ts';

export type ExtraId = OverlayId;
export type LabelGroup = (typeof LABEL_IDS)[number];

/** A row of the layers box. */
export type ExtraRow = ExtraId | `lbl-${LabelGroup}`;

/** What the bubble beside the pointer says; empty where the map says it already. */
export type HoverWords = readonly (Node | string)[];

export interface WebcamOnMap {
  readonly slug: string;
  readonly title: string;
  readonly lon: number;
  readonly lat: number;
  /** Metres above the sea; NaN where nobody says. */
  readonly elevation: number;
}

/** What the extras have close to some points, whether it is drawn or not. */
export interface NearHut {
  readonly lon: number;
  readonly lat: number;
  /** Name, and metres above the sea; missing where nobody mapped them. */
  readonly n?: string;
  readonly e?: number;
}

export interface HutSign {
  /** For `selectHut`. */
  readonly key: string;
  /** Its card. `isFlownTo`: the map is still on its way there. */
  open(isFlownTo: boolean): void;
}

/** A hut as a page beside the map tells of it. */
export interface HutOnPage {
  /** Whether one can stay there today. */
  readonly facts: readonly Node[];
  /** Its card. */
  open(): void;
}

export interface NearStop {
  readonly lon: number;
  readonly lat: number;
  /** Empty where nobody mapped one. */
  readonly n: string;
  readonly kind: 'train' | 'bus';
}

/** Points are CSS pixels of the window. */
export interface OverlayManager {
  /** Once, when everything that its switches drive is there. */
  init(): void;
  /** The map's first picture is there: what lies over it may load. */
  load(): Promise<void>;
  isOn(id: ExtraRow): boolean;
  /** With `keep` false the choice is neither stored nor written into the address. */
  set(id: ExtraRow, on: boolean, options?: { keep?: boolean }): void;
  shareState(): Partial<Record<ExtraRow, boolean>>;
  syncUrl(): void;
  /** The list of ski passes may be read. */
  menuOpened(): void;
  /** What the chosen ski pass says of a ski area; null without one. */
  skiStatus(sid: string, name: string): PassVerdict | null;

  /** The sign there, and where on the ground it stands; null for none. */
  signAt(
    x: number,
    y: number,
    touch: boolean,
  ): { readonly at: LonLat; readonly open: () => void } | null;
  /**
   * True when the tap was taken: by `beforeLines`, or by a line. Pistes and lifts that `yieldPistes` names are passed
   * over.
   */
  pick(
    x: number,
    y: number,
    touch: boolean,
    options?: { beforeLines?(): boolean; yieldPistes?(feature: object): boolean },
  ): boolean;
  /** Light what is there. Null for nothing. */
  hoverHut(x: number, y: number): HoverWords | null;
  hoverLine(x: number, y: number): HoverWords | null;
  hoverHit(x: number, y: number): boolean;
  clearLine(): void;
  clearHover(): void;

  /** Those of the range, switched on or off; none while they cannot be had. */
  webcams(): Promise<readonly WebcamOnMap[]>;
  openWebcam(slug: string): void;
  /** Within 0.02 degrees of any of the points; without what cannot be read. */
  hutsAround(points: readonly LonLat[]): Promise<readonly NearHut[]>;
  stopsAround(points: readonly LonLat[]): Promise<readonly NearStop[]>;
  /** The hut of that name there; null for none. */
  namedHut(place: OpenedPlace): Promise<HutSign | null>;
  /** The hut that the tours' network has under an id; null for none. */
  networkHut(id: string, at: LonLat): Promise<HutOnPage | null>;
  /** Lights a hut's sign; null lights none. */
  selectHut(key: string | null): void;
  /** Lights a stretch of the tours' network by its id there; null lights none. */
  lightConnection(id: string | number | null): void;

  /** Both close the open card, and answer whether there was one. */
  dismiss(): boolean;
  closeCard(options?: { fromHistory?: boolean }): boolean;
  /** The place panel that showed a card has closed. */
  panelClosed(): void;

  /** A flight has started that ends `dist` metres from there. */
  flyingTo(lon: number, lat: number, dist: number): void;
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
  update(w: number, h: number): void;
  relocate(): void;
  redrape(): void;
  /** Lays the lines close on the ground, in idle time. */
  cutNow(): void;
  cutting(): boolean;
}

export const NO_OVERLAYS: OverlayManager = {
  init: () => {},
  load: async () => {},
  isOn: () => false,
  set: () => {},
  shareState: () => ({}),
  syncUrl: () => {},
  menuOpened: () => {},
  skiStatus: () => null,
  signAt: () => null,
  pick: () => false,
  hoverHut: () => null,
  hoverLine: () => null,
  hoverHit: () => false,
  clearLine: () => {},
  clearHover: () => {},
  webcams: async () => [],
  openWebcam: () => {},
  hutsAround: async () => [],
  stopsAround: async () => [],
  namedHut: async () => null,
  networkHut: async () => null,
  selectHut: () => {},
  lightConnection: () => {},
  dismiss: () => false,
  closeCard: () => false,
  panelClosed: () => {},
  flyingTo: () => {},
  frame: () => {},
  update: () => {},
  relocate: () => {},
  redrape: () => {},
  cutNow: () => {},
  cutting: () => false,
};
