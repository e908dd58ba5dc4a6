// What the tour editor edits, and how it stands: one record, which all of its rooms read. A part of it belongs to the
// tour, and `replaceTour` alone makes it anew. Otherwise a field is written by the rooms that its comment names.
import type { LonLat } from '../geo/lon-lat.ts';
import { newRoute } from '../route/document/new-route.ts';
import { brushVariant, legs } from '../route/document/read.ts';
import type { Brush, TourDocument } from '../route/document/types.ts';
import type { TourSource } from '../tour/view/tour-record.ts';
import type { SampledRoute } from './legs/leg-desk.ts';

export type EditorTool = 'paint' | 'click' | 'split' | 'note';

/** What another tour brings its own of. */
interface TourInPlace {
  /** One for each tour that comes into the editor. Two may share an id: a published one, and a newer draft of it. */
  readonly key: symbol;
  /** Changed in place by whoever has recorded a step with `history`. */
  readonly doc: TourDocument;
  /** Of a mapped tour that is only looked at; null for any other. */
  readonly source: TourSource | null;
  /** Where a tour without legs begins: `legs`, and `reading` once there are some. */
  start: LonLat | null;
  /** The selected variant, "main" for the main line. Follows the brush: `panel`, `reading`, the editor at each change. */
  vid: string;
  /** The leg that is picked in the list: `panel`, and `reading` when that leg is gone. */
  sel: string | null;
  /** What was read of each leg, by its id: `legs`. Emptied wherever other legs or other ground have come. */
  readonly samples: Map<string, SampledRoute>;
}

/** What stays with the reader, whichever tour comes. */
interface ReaderAtWork {
  /** Open for editing: the editor itself. */
  active: boolean;
  /** A tour shows without the editor's panels: `onShow`, and the editor itself. */
  viewing: boolean;

  /** What the left button does, and which brush it holds: `panel`. Another tour begins with A. */
  tool: EditorTool;
  brush: Brush;
  /** A finger or a pen has been seen: `hand`, and the editor as it opens. */
  touchSeen: boolean;
  penSeen: boolean;
  /** A waypoint is being dragged: `hand`. */
  handBusy: boolean;

  /** Counts what has come to lie on the ground. Each new number has all legs read again: `legs`. */
  gen: number;
}

export interface EditorState extends TourInPlace, ReaderAtWork {}

export type NewTour = Pick<TourInPlace, 'doc'> &
  Partial<Pick<TourInPlace, 'key' | 'start' | 'source'>>;

const inPlace = (
  { key = Symbol(), doc, start = null, source = null }: NewTour,
  brush: Brush,
): TourInPlace => ({
  key,
  doc,
  start,
  source,
  sel: null,
  vid: variantOfBrush({ doc, brush }),
  samples: new Map(),
});

export const newEditorState = (): EditorState => ({
  ...inPlace({ doc: newRoute() }, 'A'),
  active: false,
  viewing: false,
  tool: 'paint',
  brush: 'A',
  touchSeen: false,
  penSeen: false,
  handBusy: false,
  gen: 0,
});

/**
 * Another tour takes the place of the one in the editor. A step back to that one has to be recorded before. Its plan
 * comes first, so that brush A is chosen; the same tour, as it was before a step, comes with its key and leaves the
 * brush in the hand.
 */
export function replaceTour(state: EditorState, tour: NewTour): void {
  if (tour.key !== state.key) state.brush = 'A';
  Object.assign(state, inPlace(tour, state.brush));
}

export const variantOfBrush = ({ doc, brush }: Pick<EditorState, 'doc' | 'brush'>): string =>
  brush === 'A' ? 'main' : (brushVariant(doc, brush)?.id ?? 'main');

/** No way was found with it yet, also where all its paint lies on A: what the map shows is another's. */
export function isNewBrush({ doc, brush }: Pick<EditorState, 'doc' | 'brush'>): boolean {
  const own = brushVariant(doc, brush);
  return !own || !legs(doc, own.id).length;
}

/** On show, and not open for editing. */
export const isLookedAt = ({ active, viewing }: EditorState): boolean => viewing && !active;
