// The subsystems around the shell. They need each other in a ring, so each is asked for when somebody runs.
import type { OpenFinder } from '../finder/panel/finder-parts.ts';
import type { TourPlaces } from '../finder/places/tour-places.ts';
import type { MapEnv } from '../map/env.ts';
import type { AvalancheCover } from '../map/ports/avalanche.ts';
import type { OverlayManager } from '../map/ports/extras.ts';
import { NO_TOPO_LABELS, type TopoLabels } from '../map/ports/name-layers.ts';
import type { PhoneBridge } from '../map/ports/phone.ts';
import type { PlaceNav, PlaceSearch } from '../map/ports/place-navigation.ts';
import type { Places } from '../map/ports/places.ts';
import { NO_SNOW_RANKING, type SnowRanking } from '../map/ports/snow-ranking.ts';
import { NO_STATIONS, type Stations } from '../map/ports/stations.ts';
import type { LayerSelector } from '../neighbours/layer-selector.ts';
import { type MeasureTool, NO_MEASURE_TOOL } from '../neighbours/measure.ts';
import { NO_REPORTS, type Reports } from '../neighbours/reports.ts';
import type { SkiAreas } from '../neighbours/ski-areas.ts';
import { NO_SPOT, type Spot } from '../neighbours/spot.ts';
import type { SunControls } from '../neighbours/sun-controls.ts';
import type { TourEditor } from '../neighbours/tour-editor.ts';
import { NO_TOUR_VIEW, type TourView } from '../neighbours/tours.ts';
import { NO_WX_PREVIEW, type WxPreview } from '../neighbours/weather-preview.ts';
import type { OpenNames } from './sheets/open-names.ts';

/** Their code comes after the first picture, or when somebody wants it. Whoever makes one puts it in here. */
export interface LateNeighbours {
  spot: Spot;
  ranking: SnowRanking;
  stations: Stations;
  wxPreview: WxPreview;
  measure: MeasureTool;
  tourView: TourView;
  reportsCtl: Reports;
  /** Heights on the contour lines. */
  topo: TopoLabels;
  pointing: Pick<MapEnv, 'dtapDown' | 'dtapAbort' | 'reportingMap'>;
  linesOnGround: Pick<MapEnv, 'linesFrame'>;
}

export interface Neighbours extends LateNeighbours {
  readonly avalanche: AvalancheCover;
  readonly layerSelector: LayerSelector;
  readonly sunControls: SunControls;

  readonly places: Places;
  readonly placeNav: PlaceNav;
  readonly search: PlaceSearch;

  readonly mapOv: OverlayManager;
  readonly skiAreas: SkiAreas;
  readonly tourEd: TourEditor;
  readonly tourPlaces: TourPlaces;
  readonly openNames: OpenNames;
  openTourFinder(how?: OpenFinder): Promise<void>;

  readonly phone: PhoneBridge;
}

/** Until its code is there, a late one has nothing to show, and is told nothing. */
export const withoutLateOnes = (): LateNeighbours => ({
  spot: NO_SPOT,
  ranking: NO_SNOW_RANKING,
  stations: NO_STATIONS,
  wxPreview: NO_WX_PREVIEW,
  measure: NO_MEASURE_TOOL,
  tourView: NO_TOUR_VIEW,
  reportsCtl: NO_REPORTS,
  topo: NO_TOPO_LABELS,
  pointing: { dtapDown: () => false, dtapAbort: () => {}, reportingMap: () => false },
  linesOnGround: { linesFrame: () => {} },
});
