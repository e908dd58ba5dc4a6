// Where a tour is that somebody opened to look at it. Pure.
import type { TourOnShow } from './tour-view.ts';

export type TourViewState =
  | { readonly kind: 'none' }
  /** The panel tells that it is being read, or why it can't be. */
  | { readonly kind: 'awaited'; readonly tour: TourOnShow; readonly unread?: string }
  /** One that was changed in the editor is the reader's own: what its source told of it no longer holds. */
  | { readonly kind: 'shown'; readonly tour?: TourOnShow }
  /** Taken into the editor, under its document's id. */
  | { readonly kind: 'edited'; readonly id: string };

/** The panel at the map's foot is its own. */
export const isOnShow = ({ kind }: TourViewState): boolean =>
  kind === 'awaited' || kind === 'shown';

export const tourOf = (tv: TourViewState): TourOnShow | undefined =>
  'tour' in tv ? tv.tour : undefined;

/** What the button of a spot offers. */
export function drawWords(tv: TourViewState): string {
  // One that is still being read, or can't be, is nothing to draw on.
  if (tv.kind === 'none' || tv.kind === 'awaited') return 'Draw a tour';
  return tourOf(tv)?.source ? 'Edit a copy' : 'Edit this tour';
}
