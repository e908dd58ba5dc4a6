// Drawing a ski tour.
import type { LonLat } from '../geo/lon-lat.ts';
import type { HoverWords } from '../map/ports/extras.ts';

/** Where the map was tapped, in CSS pixels of the window. */
export type MapTap = Pick<MouseEvent, 'clientX' | 'clientY'>;

export interface TourEditor {
  /** Open for editing. */
  readonly active: boolean;
  /** Another one for each tour whose line lies on the map, also once the editor has closed; null for none. */
  readonly lineKey: symbol | null;
  /** A way is drawn on the map, whether to be edited or looked at. */
  readonly hasTour: boolean;
  /** The path of its link, while it is as it was last published from here. */
  readonly sharedPath: string | null;
  readonly tool: string;
  /** How many can be taken back before another tour comes: no back button is pressed for that. */
  readonly undoSteps: number;
  readonly touchUsed: boolean;
  /** Opens for a new tour from there, and on to a first target. */
  startTourAt(lon: number, lat: number, to?: LonLat): Promise<void>;
  /** Opens with the tour of a file. */
  openFile(file: File): Promise<void>;
  close(): void;
  /** True when a step was taken back. */
  undo(): boolean;
  /** True when the click was the editor's, or found something of its own; the second is for a tour on show. */
  consume(event: MapTap, mouse: boolean): boolean;
  viewTap(event: MapTap): boolean;
  /** While it is closed: true where another variant of its tour runs, which is told from now on. */
  chooseVariantAt(event: MapTap, mouse: boolean): boolean;
  /** CSS pixels of the window. */
  hoverInfo(x: number, y: number): HoverWords | null;
  hoverClear(): void;
  /** Day, fields or window of the change are others. */
  refreshSnow(): void;
  relocate(): void;
  redrape(groundChanged?: boolean): void;
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
}

export const NO_TOUR_EDITOR: TourEditor = {
  active: false,
  lineKey: null,
  hasTour: false,
  sharedPath: null,
  tool: '',
  undoSteps: 0,
  touchUsed: false,
  startTourAt: async () => {},
  openFile: async () => {},
  close: () => {},
  undo: () => false,
  consume: () => false,
  viewTap: () => false,
  chooseVariantAt: () => false,
  hoverInfo: () => null,
  hoverClear: () => {},
  refreshSnow: () => {},
  relocate: () => {},
  redrape: () => {},
  frame: () => {},
};
