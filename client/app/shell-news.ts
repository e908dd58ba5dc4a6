// What the shell tells its files and their neighbours, and in which order they hear it.

import type { SnowLayer, TerrainCover } from '../core/map-layers.ts';
import type { DayRow } from '../forecast/records.ts';
import type { Region } from '../geo/regions.ts';
import type { LayerSnapshot } from '../map/ports/crossfader.ts';
import { type OrderedSlots, orderedSlots } from './ordered-slots.ts';

export interface NewDay {
  readonly row: DayRow;
  /** Somebody chose it; else a new calendar leads to it, mostly the same day again. */
  readonly fromUser: boolean;
  /** A weather chart shows it for a moment: nothing is committed, stored or written. */
  readonly preview: boolean;
  readonly keepStation: boolean;
}

/** The cells lose the old day's snow before anybody paints the new day's name. */
const DAY_ORDER = [
  'skiArea',
  'stationCard',
  'cells',
  'depthScale',
  'ranking',
  'overview',
  'avalanche',
  'tourEditor',
  'tourView',
  'tourPlace',
  'suggestions',
  'address',
  'instant',
  'datePill',
  'dateList',
  'legend',
  'stationTree',
  'dayNotice',
  'dayArrows',
] as const;

/** The new day's snow has come. */
const DAY_DRAWN_ORDER = ['spot', 'tourEditor', 'tourView'] as const;

/** Before its first frame, the new ground takes on the look of the old. */
const RANGE_ORDER = [
  'look',
  'spot',
  'ranking',
  'labels',
  'measure',
  'gpx',
  'lineDot',
  'overlays',
  'skiArea',
  'tourEditor',
  'dangerMap',
] as const;

export interface NewGround {
  /** False where only the snow on it is another. */
  readonly hasMoved: boolean;
}

/** What lies on the ground is laid anew, then whatever shows the snow along its way. */
const GROUND_ORDER = [
  'stations',
  'overlays',
  'skiArea',
  'spot',
  'measure',
  'gpx',
  'tourEditor',
] as const;

export interface NewLayer {
  readonly layer: SnowLayer;
  readonly terrain: TerrainCover;
  /** What was on before. */
  readonly leaving: { readonly layer: SnowLayer; readonly terrain: TerrainCover };
  /** How that looked; null before a range is built. */
  readonly picture: LayerSnapshot | null;
}

/** The old layer fades once the new one is drawn and named. */
const LAYER_ORDER = [
  'buttons',
  'chrome',
  'address',
  'uniforms',
  'depthScale',
  'landcover',
  'avalanche',
  'legend',
  'crossfade',
  'fields',
  'spot',
  'topo',
  'tourEditor',
] as const;

type Order<Slots extends readonly string[], News> = OrderedSlots<Slots[number], News>;

export interface ShellNews {
  readonly day: Order<typeof DAY_ORDER, NewDay>;
  readonly dayDrawn: Order<typeof DAY_DRAWN_ORDER, DayRow>;
  readonly range: Order<typeof RANGE_ORDER, Region>;
  readonly ground: Order<typeof GROUND_ORDER, NewGround>;
  readonly layer: Order<typeof LAYER_ORDER, NewLayer>;
}

export const shellNews = (): ShellNews => ({
  day: orderedSlots(DAY_ORDER),
  dayDrawn: orderedSlots(DAY_DRAWN_ORDER),
  range: orderedSlots(RANGE_ORDER),
  ground: orderedSlots(GROUND_ORDER),
  layer: orderedSlots(LAYER_ORDER),
});
