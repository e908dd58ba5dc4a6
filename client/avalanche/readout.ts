// What the layer says of a place: its class with the very arithmetic of the ground's shader, so that the
// card tells the colour under the pointer, and what the bulletin says there.
import { type CoarseReading, coarseAvalancheAt } from '../bulletins/card/coarse-reading.ts';
import type { RegionRecord } from '../bulletins/danger/region-index.ts';
import { aofOf, dceOf, regionRows } from '../bulletins/inputs/bulletin-inputs.ts';
import { type BulletinInputsRow, FLAG } from '../bulletins/inputs-row.ts';
import type { MeasuredPlace, SteepGround } from '../bulletins/matching/bulletin-says.ts';
import { treelineAtMap, treelineOf } from '../bulletins/site/treeline.ts';
import type { TreelineEstimate } from '../bulletins/statement.ts';
import { type CoverageClass, coverageClass } from '../core/mobile-coverage/words.ts';
import type {
  AvyRegionRaster,
  AvySpot,
  AvyTerrainRaster,
  AvyReadout as GroundReadout,
} from '../ground/avy-layer.ts';
import type { HeightFunction } from '../ground/ground-questions.ts';
import { AVY_CLASSES, lnRR, riskClass } from '../shading/avy-classes.ts';
import type { BulletinDay } from './day/bulletin-day.ts';
import type { AvyLayer } from './layer.ts';
import { type CliffFacts, cliffFacts, spotFallLine } from './route/fall-line.ts';
import type { ServiceWords } from './service-words.ts';
import { WALL, WALL_DEG } from './terrain/features.ts';
import { type FineReading, interpFine, interpTerrain } from './terrain/read-raster.ts';

interface Place extends GroundReadout {
  readonly cov: CoverageClass;
  /** The finest heights' own reading, where the tile has one. */
  readonly fine: FineReading | null;
  /** Degrees over the ground around; NaN for no data, `WALL` on a rock wall. */
  readonly msa: number;
  /** What the bulletin's statements are asked about. */
  readonly around: SteepGround;
}

/** Ground that has no class: unread terrain, a region without a rating, or a day that rates nothing. */
export interface UnratedPlace extends Place {
  readonly inputs: null;
  /** The colours tell the steepness alone. */
  readonly terrainOnly?: true;
  readonly wall: boolean;
}

/** Too steep to hold snow, so it is not coloured. */
export interface WallPlace extends Place {
  readonly inputs: BulletinInputsRow;
  readonly wall: true;
  readonly wallDeg: number;
  readonly estimated: boolean;
}

export interface RatedPlace extends Place {
  /** The row that makes the place most dangerous. */
  readonly inputs: BulletinInputsRow;
  readonly wall: false;
  /** Relative risk, its class from 0, and the class's name. */
  readonly rr: number;
  readonly cls: number;
  readonly label: string;
  readonly estimated: boolean;
  /** Read from 30 m heights, on which slopes come out too flat. */
  readonly coarse: boolean;
}

export type AvyPlace = UnratedPlace | WallPlace | RatedPlace;

const MOST_CLIFFS = 64;
const MOST_TREELINES = 128;
const CLIFF_GRID_M = 2;
const TREELINE_GRID_M = 40;

/** The nearest sample, as the shader takes it; (u, v) runs over the cell from its north-west. */
const texelAt = ({ n }: AvyRegionRaster, u: number, v: number) =>
  4 * (Math.round(v * (n - 1)) * n + Math.round(u * (n - 1)));

function regionNumberAt(region: AvyRegionRaster, u: number, v: number): number {
  const at = texelAt(region, u, v);
  return region.u8[at] + 256 * region.u8[at + 1];
}

type ReadLayer = Pick<AvyLayer, 'ids' | 'summary' | 'treelineOf'> & {
  readonly days: Pick<
    BulletinDay,
    'daily' | 'sides' | 'state' | 'periodShown' | 'period' | 'otherHalf' | 'overviewFor'
  >;
};

export class AvyReader {
  readonly #layer: ReadLayer;
  /** Sentences of the bulletin exist in English and German. */
  readonly #lang: string;
  readonly #cliffs = new Map<string, CliffFacts | null>();
  readonly #treelines = new Map<string, TreelineEstimate>();

  constructor(layer: ReadLayer, lang: string) {
    this.#layer = layer;
    this.#lang = lang;
  }

  at(
    terrain: AvyTerrainRaster | null,
    region: AvyRegionRaster | null,
    u: number,
    v: number,
    cu: number,
    cv: number,
    z: number,
    spot?: AvySpot,
  ): AvyPlace | null {
    const { ids, days, summary } = this.#layer;
    if (!terrain || !region || !ids) return null;
    const id = ids[regionNumberAt(region, cu, cv)];
    if (!id) return null;

    const period = days.periodShown ?? days.period();
    const terrainOnly = summary?.terrainOnly;
    const regionTl = this.#layer.treelineOf(id);
    const rows = terrainOnly ? [] : regionRows(days.daily, id, { period, regionTl });
    const { u8, n, w, fn, fineY, coarse } = terrain;
    const read = (aspMask: number) =>
      interpTerrain(u8, n, u, v, (mask) => aofOf(mask, aspMask), w || n);
    const { msa, mask } = read(0);
    const fine = fn > 0 ? interpFine(u8, w, fineY, fn, u, v) : null;
    const cov = coverageClass(region.u8[texelAt(region, cu, cv) + 2]);
    const wall = msa === WALL || fine?.wall === true;
    const around = {
      mask,
      // What was not measured must not rule out a warning of steep slopes.
      msa: wall ? WALL_DEG : msa,
      isCoarse: coarse,
      landcover: spot?.landcoverAt(spot.x, spot.z),
      treeline: this.#treelineAt(regionTl, spot),
    };
    const place = { region: id, cov, fine, msa, around };
    if (Number.isNaN(msa) || !rows.length) {
      return { ...place, inputs: null, wall, ...(terrainOnly && { terrainOnly }) };
    }
    const [first] = rows;
    const estimated = (row: BulletinInputsRow) => (row.flags & FLAG.ESTIMATED) !== 0;
    if (wall) {
      return { ...place, inputs: first, wall, wallDeg: WALL_DEG, estimated: estimated(first) };
    }
    const risks = rows.map((row) => lnRR(msa, row.dl, dceOf(row, z), read(row.aspMask).aof));
    const worst = risks.indexOf(Math.max(...risks));
    const cls = riskClass(risks[worst]);
    return {
      ...place,
      inputs: rows[worst],
      wall: false,
      rr: Math.exp(risks[worst]),
      cls,
      label: AVY_CLASSES[Math.max(0, cls)].label,
      estimated: estimated(rows[worst]),
      coarse,
    };
  }

  /** What the bulletin says of a region, or of one place in it as far as that is known. */
  atCoarse(
    region: Pick<RegionRecord, 'id'> | null,
    at: Partial<MeasuredPlace> & { readonly loadingRegions?: boolean },
  ): CoarseReading<ServiceWords> {
    const { days } = this.#layer;
    const { daily, sides, state, otherHalf } = days;
    return coarseAvalancheAt({
      daily,
      advice: sides.advice,
      conditions: sides.conditions,
      state,
      region,
      ...at,
      period: days.periodShown ?? days.period(),
      other: otherHalf,
      treeline: this.#layer.treelineOf(region?.id ?? ''),
      lang: this.#lang,
      overviewFor: (id) => days.overviewFor(id, this.#lang),
    });
  }

  /** The fall line is followed once for a place, and anew on finer ground: `ground` tells which. */
  cliffBelow(
    x: number,
    z: number,
    heightAt: HeightFunction,
    dx: number,
    dz: number,
    ground = '',
  ): CliffFacts | null {
    const key = [Math.round(x / CLIFF_GRID_M), Math.round(z / CLIFF_GRID_M), dx.toFixed(2), ground];
    const place = key.join();
    let facts = this.#cliffs.get(place);
    if (facts === undefined) {
      facts = cliffFacts(spotFallLine(heightAt, x, z, dx, dz));
      if (this.#cliffs.size >= MOST_CLIFFS) this.#cliffs.clear();
      this.#cliffs.set(place, facts);
    }
    return facts;
  }

  /** Land cover and heights may have come since. */
  forget(): void {
    this.#treelines.clear();
  }

  /** By the forest around the place, or where there is none by the region's own. */
  #treelineAt(regional: number, spot?: AvySpot): TreelineEstimate {
    if (!spot) return treelineOf([], { regional });
    const square = [spot.x, spot.z].map((metres) => Math.round(metres / TREELINE_GRID_M));
    const place = [...square, regional].join();
    let estimate = this.#treelines.get(place);
    if (!estimate) {
      estimate = treelineAtMap(spot, spot.x, spot.z, { regional });
      const [oldest] = this.#treelines.keys();
      if (this.#treelines.size > MOST_TREELINES) this.#treelines.delete(oldest);
      // Land cover that is still on its way would be remembered as none.
      if (estimate.seen) this.#treelines.set(place, estimate);
    }
    return estimate;
  }
}
