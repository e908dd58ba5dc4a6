// What the bubble says of the ground: the snow shown there, and what the terrain cover tells.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { signedCm } from '../../core/language/units.ts';
import { compass8 } from '../../geo/compass.ts';
import { cellOf } from '../../geo/frame.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import { isCoarseAt, slopeAspectAt } from '../../ground/readouts/slope-readout.ts';
import { fmt } from '../../look/format.ts';
import type { AppState } from '../../map/app-state.ts';
import type { AvalancheCover } from '../../map/ports/avalanche.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { LANDCOVER } from '../../shading/ramps.ts';
import { slopeBarPos } from '../../shading/slope.ts';
import { stationName } from '../../stations/names.ts';
import { fmtSnow } from '../snow-text.ts';
import type { SpotReading } from '../spot-reading.ts';

/** A value with its word. */
export type Part = readonly (Node | string)[];

export interface TerrainWords {
  readonly part: Part | null;
  /** On the legend's bar; null for no mark. */
  readonly bar: number | null;
  /** Markup of the avalanche layer. */
  readonly card?: string;
}

/** Flatter ground faces nowhere. */
const LEAST_FACING_DEG = 5;

const bold = (text: string) => h('b', '', text);
const capitalised = (text: string) => text[0].toUpperCase() + text.slice(1);

export function terrainHover(
  { ts, terrain }: Pick<AppState, 'ts' | 'terrain'>,
  avalanche: Pick<AvalancheCover, 'avalancheHover'>,
  hit: GroundHit,
): TerrainWords | null {
  if (!ts) return null;
  if (terrain === 'slope' || terrain === 'aspect') {
    const ground = slopeAspectAt(ts, hit.x, hit.z);
    if (!ground) return null;
    const { slope_deg: slope, aspect_deg: aspect } = ground;
    const coarse = isCoarseAt(ts, hit.x, hit.z) ? ` · ${t('coarse terrain')}` : '';
    if (terrain === 'slope') {
      return {
        part: [bold(String(Math.round(slope))), `° ${t('slope')}${coarse}`],
        bar: slopeBarPos(slope),
      };
    }
    if (slope < LEAST_FACING_DEG) return null;
    return {
      part: [`${t('faces')} `, bold(t(compass8(aspect))), coarse],
      bar: ((aspect + 22.5) % 360) / 45,
    };
  }
  if (terrain === 'landcover') {
    const code = ts.landcoverAt(hit.x, hit.z);
    const kind = code > 0 && LANDCOVER[code];
    if (kind) return { part: [bold(capitalised(t(kind.name)))], bar: null };
    return ts.landCover.isMissing(hit.x, hit.z) ? { part: [t('no data here')], bar: null } : null;
  }
  if (terrain === 'avalanche') {
    const found = avalanche.avalancheHover(hit);
    return found && { part: null, ...found };
  }
  return null;
}

/** Ground outside the forecast's area is not bare. */
export function lacksForecast({ ts }: Pick<AppState, 'ts'>, { x, z }: GroundHit): boolean {
  if (!ts?.terrain.index) return false;
  return !Object.hasOwn(ts.terrain.index.coarse, cellOf(...ts.frame.toGeo(x, z)));
}

/** Under the threshold no snow is drawn, so none is told. */
export function snowPart(
  { layer, snowFloor }: Pick<AppState, 'layer' | 'snowFloor'>,
  reading: SpotReading | null,
): { readonly part: Part | null; readonly value: number | null } {
  const none = { part: null, value: null };
  if (!reading || 100 * reading.depth < snowFloor) return none;
  const value = layer === 'snow' ? reading.depth : reading.change;
  if (!Number.isFinite(value)) return none;
  const part =
    layer === 'snow'
      ? [bold(fmtSnow(value)), ` ${t('snow')}`]
      : [bold(signedCm(100 * value)), ` ${t('powder')}`];
  return { part, value };
}

export const elevationPart = ({ h: metres }: GroundHit): Part => [
  bold(fmt(metres, 0, ' m')),
  ` ${t('elevation')}`,
];

export function stationWords(station: StationRecord): Part {
  const error = station.err_converted_cm;
  const grade = error == null ? t('not graded yet') : `${t('error')} ${signedCm(error)}`;
  return [bold(stationName(station)), ` · ${grade}`];
}
