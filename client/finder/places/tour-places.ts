// The pages of tour places, for the rest of the page. Their code comes when somebody opens one.
import type { MappedHut } from '../../extras/graph/hut-places.ts';
import type { GraphTourRow } from './graph-rows.ts';
import type { PlaceData } from './place-data.ts';
import type { PlacePages } from './place-pages.ts';

/** `folder` names the region's network. False where the tour can't be shown. */
export type TourOpener = (
  tour: Pick<GraphTourRow, 'id' | 'name' | 'lon' | 'lat'>,
  folder: string,
) => Promise<boolean>;

export interface TourPlaces extends Pick<PlacePages, 'openPlacePage' | 'openConnectionPage'> {
  /** What the pages, the search and the suggestions read alike. */
  data(): Promise<PlaceData>;
  /** Whose page is open. */
  readonly place: PlacePages['place'];
  /** Opens a hut's page; null for a hut that the network does not have. */
  hutTours(hut: MappedHut): Promise<(() => void) | null>;
  /** Whatever shows tours on the map takes part here. */
  setTourOpener(open: TourOpener): void;
  /** The map flies to the start of a tour that can't be shown. */
  readonly openGraphTour: TourOpener;
  /** As an address names a page. `hasCamera` false: it has opened the map, and says no place. */
  openNamed(id: string, linked: { readonly hasCamera?: boolean }): Promise<void>;
}
