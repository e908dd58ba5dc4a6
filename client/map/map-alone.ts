// A map without a page around it: nothing to repaint. The page starts from this and puts
// its own members over it; tests of the map leave it as it is.
import type { MapEnv, MapSettings } from './env.ts';
import { NO_BACKGROUND_CONTROL } from './ports/background.ts';
import { NO_LAYER_FX } from './ports/crossfader.ts';
import { NO_OVERLAYS } from './ports/extras.ts';
import { noLabels } from './ports/labels.ts';
import { NO_REGION_PLACES, NO_TOPO_LABELS } from './ports/name-layers.ts';

export const mapAlone = (settings: MapSettings): MapEnv => ({
  ...settings,

  layerFx: NO_LAYER_FX,
  season: NO_BACKGROUND_CONTROL,
  lowPerf: () => false,

  setLayer: () => {},
  setBackground: () => {},
  setDate: async () => {},

  applyField: async () => {},
  ovEnabled: () => false,
  ovLoad: async () => false,

  updateLegend: () => {},
  updateDayNotice: () => {},
  renderAbout: () => {},
  scheduleDumps: () => {},
  scheduleDepthScale: () => {},
  redrapeOverlays: () => {},
  refreshStationHeights: () => {},

  regionBuilt: () => {},
  winterImageryOn: () => false,
  applyWinter: () => {},

  linesFrame: () => {},
  afterRender: () => {},
  frameAboveCard: () => {},
  dtapDown: () => false,
  dtapAbort: () => {},

  reportingMap: () => false,
  viewUrl: () => new URL(location.href),
  toast: () => {},

  labels: noLabels(),
  topo: NO_TOPO_LABELS,
  regionPlaces: NO_REGION_PLACES,
  mapOv: NO_OVERLAYS,
  follow: { step: () => false },
  frameWatch: { frame: () => {} },
});
