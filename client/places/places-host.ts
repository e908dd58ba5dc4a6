// What the places need of the page, and of neighbours that may come later.
import type { Runtime } from '../core/runtime.ts';
import type { Region, RegionId } from '../geo/regions.ts';
import type { AppState } from '../map/app-state.ts';
import type { WantedPose } from '../map/camera/pose.ts';
import type { MapHandle } from '../map/map-handle.ts';
import type { OverlayManager } from '../map/ports/extras.ts';
import type { LabelEngine, PassVerdict } from '../map/ports/labels.ts';
import type { PlaceNav, PlaceSearch } from '../map/ports/place-navigation.ts';
import type { PlaceRow } from '../map/ports/places.ts';
import type { SkiAreas } from '../neighbours/ski-areas.ts';

export interface PlacesHost {
  readonly S: AppState;
  readonly runtime: Runtime;
  readonly roots: { readonly SITE: string };
  $(id: 'urlBanner'): HTMLElement;
  readonly map: Pick<
    MapHandle,
    'poke' | 'target' | 'viewDistance' | 'groundFootprint' | 'flyTo' | 'setLoadFocus'
  >;
  readonly env: { readonly labels: LabelEngine };
  readonly neighbours: {
    readonly mapOv: Pick<OverlayManager, 'isOn' | 'namedHut' | 'selectHut' | 'skiStatus'>;
    readonly search: Pick<PlaceSearch, 'items' | 'setRegion' | 'setRegionIndex'>;
    readonly placeNav: PlaceNav;
    readonly skiAreas: Pick<SkiAreas, 'skiAreaLabelTap'>;
  };
  /** Above 0 what opens adds no entry to the history. */
  readonly overlays: { quiet: number };
  readonly news: {
    readonly range: { on(slot: 'labels', listener: (region: Region) => void): void };
  };
  /** The range stands when the call returns; the answer settles when its first plan has. */
  switchRegion(id: RegionId, options: { from: WantedPose }): Promise<void>;
}

/** What other subsystems do for places. */
export interface PlaceParts {
  /** `status`: of a name that was tapped. Without it the map is on its way to the place. */
  openCard(place: PlaceRow, status?: PassVerdict | null): void;
}
