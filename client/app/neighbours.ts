// The subsystems around the shell, each a stand-in until it is built. Whoever builds one puts it in here.
import type { Clock } from '../core/runtime.ts';
import { NO_SKI_PASSES, type SkiPasses } from '../extras/passes/ski-passes.ts';
import { NO_SKI_STATUS, type SkiStatus } from '../extras/status/live-status.ts';
import type { OpenFinder } from '../finder/panel/finder-parts.ts';
import { NO_TOUR_PLACES, type TourPlaces } from '../finder/places/tour-places.ts';
import { type AvalancheCover, NO_AVALANCHE_COVER } from '../map/ports/avalanche.ts';
import { NO_OVERLAYS, type OverlayManager } from '../map/ports/extras.ts';
import { type LayerSelector, NO_LAYER_SELECTOR } from '../map/ports/layer-selector.ts';
import { type MeasureTool, NO_MEASURE_TOOL } from '../map/ports/measure.ts';
import {
  type BorderLayer,
  NO_BORDERS,
  NO_RANGE_PAINTER,
  type RangePainter,
} from '../map/ports/name-layers.ts';
import { NO_PHONE, type PhoneBridge } from '../map/ports/phone.ts';
import {
  NO_PLACE_NAV,
  NO_SEARCH,
  type PlaceNav,
  type PlaceSearch,
} from '../map/ports/place-navigation.ts';
import { NO_PLACES, type Places } from '../map/ports/places.ts';
import { NO_OUTBOX, NO_REPORTS, type Outbox, type Reports } from '../map/ports/reports.ts';
import { noSharedInstant, type SharedInstant } from '../map/ports/shared-instant.ts';
import { NO_SKI_AREAS, type SkiAreas } from '../map/ports/ski-areas.ts';
import { NO_SNOW_RANKING, type SnowRanking } from '../map/ports/snow-ranking.ts';
import { NO_SPOT, type Spot } from '../map/ports/spot.ts';
import { NO_STATIONS, type Stations } from '../map/ports/stations.ts';
import { NO_SUN_CONTROLS, type SunControls } from '../map/ports/sun-controls.ts';
import { NO_TOUR_EDITOR, type TourEditor } from '../map/ports/tour-editor.ts';
import {
  NO_SUGGESTED_TOURS,
  NO_TOUR_VIEW,
  type SuggestedTours,
  type TourView,
} from '../map/ports/tours.ts';
import { NO_WX_PREVIEW, type WxPreview } from '../map/ports/weather-preview.ts';
import type { TrackLine } from '../phone/track/track-line.ts';

export interface Neighbours {
  avalanche: AvalancheCover;
  layerSelector: LayerSelector;
  sunControls: SunControls;
  /** A hold on day and hour for each clock that shows them. */
  timeFor(owner: string): SharedInstant;

  places: Places;
  placeNav: PlaceNav;
  search: PlaceSearch;
  rangePaint: RangePainter;
  map2d: BorderLayer;

  spot: Spot;
  ranking: SnowRanking;
  stations: Stations;
  wxPreview: WxPreview;

  mapOv: OverlayManager;
  skiAreas: SkiAreas;
  skiPasses: SkiPasses;
  skiStatus: SkiStatus;
  measure: MeasureTool;
  tourEd: TourEditor;
  tourView: TourView;
  tourPlaces: TourPlaces;
  /** Its code comes with the first time. */
  openTourFinder(how?: OpenFinder): Promise<void>;
  suggestedTours: SuggestedTours;

  reportsCtl: Reports;
  outbox: Outbox;
  phone: PhoneBridge;
  /** The track that the phone app records, as a line on the map. */
  recordedTrack: Pick<TrackLine, 'frame'>;
}

export const noNeighbours = (clock: Pick<Clock, 'nowMs'>): Neighbours => ({
  avalanche: NO_AVALANCHE_COVER,
  layerSelector: NO_LAYER_SELECTOR,
  sunControls: NO_SUN_CONTROLS,
  timeFor: () => noSharedInstant(clock),

  places: NO_PLACES,
  placeNav: NO_PLACE_NAV,
  search: NO_SEARCH,
  rangePaint: NO_RANGE_PAINTER,
  map2d: NO_BORDERS,

  spot: NO_SPOT,
  ranking: NO_SNOW_RANKING,
  stations: NO_STATIONS,
  wxPreview: NO_WX_PREVIEW,

  mapOv: NO_OVERLAYS,
  skiAreas: NO_SKI_AREAS,
  skiPasses: NO_SKI_PASSES,
  skiStatus: NO_SKI_STATUS,
  measure: NO_MEASURE_TOOL,
  tourEd: NO_TOUR_EDITOR,
  tourView: NO_TOUR_VIEW,
  tourPlaces: NO_TOUR_PLACES,
  openTourFinder: async () => {},
  suggestedTours: NO_SUGGESTED_TOURS,

  reportsCtl: NO_REPORTS,
  outbox: NO_OUTBOX,
  phone: NO_PHONE,
  recordedTrack: { frame: () => {} },
});
