// For tests: a map without a page around it. There is nothing to repaint.
import { FAR_MAP_D } from '../geo/farmap.ts';
import type { MapEnv, MapSettings } from './env.ts';
import { NO_OVERLAYS } from './ports/extras.ts';
import type { LabelEngine } from './ports/labels.ts';

/** A map without names. What is added is not held. */
export const noLabels = (): LabelEngine => ({
  moving: false,
  curve: null,
  fog: null,
  flat: 0,
  viewD: 0,
  overview: false,
  insetTop: 0,
  insetBottom: 0,
  avoid: null,
  avoidGlass: null,
  signs: [],
  pin: null,
  kindCap: {},
  curated: false,
  curFrom: FAR_MAP_D,
  curT2: Infinity,
  measure: null,
  poke: null,
  heightAt: () => Number.NaN,
  sightHeightAt: null,
  items: [],
  placed: [],
  curves: [],
  drawn: [],
  stalkPx: 0,
  hov: null,
  add: (x, z) => ({ x, y: 0, z, node: null, shown: false, force: false }),
  remove: () => {},
  clear: () => {},
  restyle: () => {},
  setHover: () => {},
  hitTest: () => null,
  sightTo: () => 1,
  place: () => {},
  update: () => {},
});

export const mapAlone = (settings: MapSettings): MapEnv => ({
  ...settings,

  layerFx: { target: () => {}, cross: () => {}, tick: () => false },
  season: {
    mode: 'satellite',
    shown: 'satellite',
    auto: false,
    setAuto: () => {},
    set: () => {},
    startSlow: () => false,
    syncUrl: () => {},
  },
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
  deviceMemoryGB: () => undefined,

  labels: noLabels(),
  regionPlaces: { start: () => {}, update: () => {}, relocate: () => {} },
  mapOv: NO_OVERLAYS,
  follow: { state: 'off', step: () => false, isTracking: () => false },
  frameWatch: { frame: () => {} },
});
