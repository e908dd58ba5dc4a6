// What the bubble says of the ground: the snow shown there, and what the terrain cover tells.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { signedCm } from '../../core/language/units.ts';
import type { CoverId, SnowId, TerrainCover } from '../../core/map-layers.ts';
import { compass8 } from '../../geo/compass.ts';
import { cellOf } from '../../geo/frame.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import { fmt } from '../../look/format.ts';
import type { AppState } from '../../map/app-state.ts';
import type { AvalancheHover } from '../../map/ports/avalanche.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { AVY_CLASSES } from '../../shading/avy-classes.ts';
import { ASPECT_WHEEL, HALF_FLOAT_M, LANDCOVER } from '../../shading/ramps.ts';
import { SLOPE_BANDS, slopeBarPos } from '../../shading/slope.ts';
import { stationName } from '../../stations/names.ts';
import { fmtSnow } from '../snow-text.ts';
import type { ToldGround } from '../spot-ground.ts';
import type { SpotReading } from '../spot-reading.ts';

/** A value with its word. */
export type Part = readonly (Node | string)[];

export interface TerrainWords {
  readonly part: Part | null;
  /** It is told of far coarser ground than there is. */
  readonly isCoarse?: boolean;
  /** On the legend's bar; null for no mark. */
  readonly bar: number | null;
  /** Markup of the avalanche layer. */
  readonly card?: string;
}

/** Flatter ground faces nowhere. */
const LEAST_FACING_DEG = 5;

const bold = (text: string) => h('b', '', text);
const capitalised = (text: string) => text[0].toUpperCase() + text.slice(1);

interface CoverWords {
  /** Where the legend's bar ends, if the pointer has a place on it. */
  readonly barTop?: number;
  at(hit: GroundHit, ts: CellStore, ask: AskGround): TerrainWords | null;
}

interface AskGround {
  groundAt(hit: GroundHit): ToldGround;
  dangerAt(hit: GroundHit): AvalancheHover | null;
}

const COVER_WORDS: Readonly<Record<CoverId, CoverWords>> = {
  slope: {
    barTop: SLOPE_BANDS.length,
    at(hit, _, { groundAt }) {
      const { slope, isCoarse } = groundAt(hit);
      if (!slope) return null;
      return {
        part: [bold(String(Math.round(slope.slope_deg))), `° ${t('slope')}`],
        isCoarse,
        bar: slopeBarPos(slope.slope_deg),
      };
    },
  },
  aspect: {
    barTop: ASPECT_WHEEL.length,
    at(hit, _, { groundAt }) {
      const { slope, isCoarse } = groundAt(hit);
      if (!slope || slope.slope_deg < LEAST_FACING_DEG) return null;
      const aspect = slope.aspect_deg;
      return {
        part: [`${t('faces')} `, bold(t(compass8(aspect)))],
        isCoarse,
        bar: ((aspect + 22.5) % 360) / 45,
      };
    },
  },
  landcover: {
    at({ x, z }, ts) {
      const code = ts.landcoverAt(x, z);
      const kind = code > 0 && LANDCOVER[code];
      if (kind) return { part: [bold(capitalised(t(kind.name)))], bar: null };
      return ts.landCover.isMissing(x, z) ? { part: [t('no data here')], bar: null } : null;
    },
  },
  avalanche: {
    barTop: AVY_CLASSES.length - 1,
    at(hit, _, { dangerAt }) {
      const found = dangerAt(hit);
      return found && { part: null, ...found };
    },
  },
};

export const coverBarTop = (terrain: TerrainCover): number | undefined =>
  terrain === 'off' ? undefined : COVER_WORDS[terrain].barTop;

export const terrainHover = (
  { ts, terrain }: Pick<AppState, 'ts' | 'terrain'>,
  ask: AskGround,
  hit: GroundHit,
): TerrainWords | null => (ts && terrain !== 'off' ? COVER_WORDS[terrain].at(hit, ts, ask) : null);

/** Ground outside the forecast's area is not bare. */
export function lacksForecast({ ts }: Pick<AppState, 'ts'>, { x, z }: GroundHit): boolean {
  if (!ts?.terrain.index) return false;
  return !Object.hasOwn(ts.terrain.index.coarse, cellOf(...ts.frame.toGeo(x, z)));
}

interface SnowWords {
  /** Metres; NaN where it is not known. */
  value(reading: SpotReading): number;
  part(metres: number): Part;
}

const SNOW_WORDS: Readonly<Record<SnowId, SnowWords>> = {
  snow: {
    value: ({ depth }) => depth,
    part: (metres) => [bold(fmtSnow(metres)), ` ${t('snow')}`],
  },
  powder: {
    value: ({ change }) => change,
    part: (metres) => [bold(signedCm(100 * metres)), ` ${t('powder')}`],
  },
};

/** Under the threshold no depth is drawn, so none is told. A change is drawn anywhere. */
export function snowPart(
  { layer, snowFloor }: Pick<AppState, 'layer' | 'snowFloor'>,
  reading: SpotReading | null,
): { readonly part: Part | null; readonly value: number | null } {
  const none = { part: null, value: null };
  if (!reading || layer === 'off') return none;
  if (layer === 'snow' && reading.depth + HALF_FLOAT_M < snowFloor / 100) return none;
  const words = SNOW_WORDS[layer];
  const value = words.value(reading);
  return Number.isFinite(value) ? { part: words.part(value), value } : none;
}

export const elevationPart = (metres: number): Part => [
  bold(fmt(metres, 0, ' m')),
  ` ${t('elevation')}`,
];

export function stationWords(station: StationRecord): Part {
  const { err_converted_cm: error, err_raw_cm: raw } = station;
  const isRaw = error == null && raw != null;
  const miss = isRaw ? raw : error;
  const grade =
    miss == null
      ? t('not graded yet')
      : `${t('error')} ${signedCm(miss)}${isRaw ? ` (${t('raw')})` : ''}`;
  return [bold(stationName(station)), ` · ${grade}`];
}
