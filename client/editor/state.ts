// What the tour editor edits, and how it stands. One record for all of its rooms: each field is written by the
// room that its comment names, and read by any.
import type { LonLat } from '../geo/lon-lat.ts';
import { newRoute } from '../route/document/new-route.ts';
import type { Brush, TourDocument } from '../route/document/types.ts';
import type { TourSource } from '../tour/view/tour-record.ts';
import type { SampledRoute } from './legs/leg-desk.ts';

export type EditorTool = 'paint' | 'click' | 'split' | 'note';

export interface EditorState {
  /** Open for editing, and showing a tour without its panels: `lifecycle`. */
  active: boolean;
  viewing: boolean;
  /** With "result" the route is shown, and not how it was drawn: `history`. */
  view: 'edit' | 'result';
  /** Of a published tour that is only looked at; null for any other: `files`. */
  source: TourSource | null;

  /** The tour: `history` and whoever has recorded a step there. A reading replaces its features. */
  doc: TourDocument;
  /** Where a tour without legs begins. */
  start: LonLat | null;

  /** What the left button does, and which brush it holds: `panel`. */
  tool: EditorTool;
  brush: Brush;
  /** The selected variant, "main" for the main line: follows the brush. */
  vid: string;
  /** The leg that is picked in the panel. */
  sel: string | null;

  /** What was read of each leg, by its id. Raise `gen` to have all read again. */
  readonly samples: Map<string, SampledRoute>;
  gen: number;

  /** A finger or a pen has been seen: `hand`. */
  touchSeen: boolean;
  penSeen: boolean;
  /** A waypoint is being dragged: `hand`. */
  handBusy: boolean;
}

export const newEditorState = (): EditorState => ({
  active: false,
  viewing: false,
  view: 'edit',
  source: null,
  doc: newRoute(),
  start: null,
  tool: 'paint',
  brush: 'A',
  vid: 'main',
  sel: null,
  samples: new Map(),
  gen: 0,
  touchSeen: false,
  penSeen: false,
  handBusy: false,
});
