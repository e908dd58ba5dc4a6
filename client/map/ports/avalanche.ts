// The avalanche layer as the shell drives it. Its code is loaded when somebody first wants it.
import type { CliffFacts } from '../../avalanche/route/fall-line.ts';
import type { AvyLayer, SpotTerrain } from '../../ground/avy-layer.ts';
import type { GroundHit, HeightFunction, SlopeAspect } from '../../ground/ground-questions.ts';

export interface AvalancheLayer extends AvyLayer {
  /** Slopes from here on count as rock walls. */
  readonly wallDeg: number;
  setDay(iso: string): void;
  /** Asks for the day again when its bulletins may have changed; true when it did. */
  refreshDay(): boolean;
  /** The steep band that a fall from (x, z) would meet; `dx` and `dz` are the ground's spacing. */
  cliffBelow(
    x: number,
    z: number,
    heightAt: HeightFunction,
    dx: number,
    dz: number,
  ): CliffFacts | null;
}

/** A spot's own ground, as it was read from the finest heights that there are. */
export interface SpotGround {
  /** Metres above the sea. */
  readonly heightM: number;
  readonly slope: SlopeAspect;
  /** Null for none; undefined while the ground below the spot could not be read. */
  readonly cliff: CliffFacts | null | undefined;
  /** Around the spot. Null where even the finest ground is too coarse; undefined as above. */
  readonly terrain: SpotTerrain | null | undefined;
}

/** What the card of a place says of its danger, as markup; both are empty where there is nothing to say. */
export interface SpotDanger {
  /** The danger level, or why nobody knows it. */
  readonly head: string;
  readonly body: string;
}

/** What the bubble says of a slope: its card as markup, and where on the legend's bar it lies. */
export interface AvalancheHover {
  readonly card: string;
  readonly bar: number | null;
}

/** Near ground wears the risk of each slope once that is computed, far ground the danger level of its region. */
export type DangerScale = 'slopes' | 'regions';

export interface HalfChoice {
  readonly text: string;
  /** What the danger rises to in this half, anywhere in view; null where it does not. */
  readonly level: number | null;
  readonly isOn: boolean;
  choose(): void;
}

export interface AvalancheLegend {
  /** Which bulletin the colours stand for, or why there is none. */
  readonly note: string;
  /** Its day, and when it came out; "" for no bulletin. */
  readonly issued: string;
  /** What slopes without a colour are where all is read; else "". */
  readonly bare: string;
  /** Whose colours are in sight, from near to far. */
  readonly scales: readonly DangerScale[];
  /** Near ground has both, as not all of its slopes have been computed. */
  readonly areMixed: boolean;
  /** Both halves, where it matters which one is shown. */
  readonly halves: readonly HalfChoice[];
  /** What nobody may overlook, such as another day's danger. */
  readonly warnings: readonly string[];
  /** False while the ground shows no danger. */
  readonly hasColours: boolean;
}

/** A warning region, and where it was pointed at. */
export interface PointedRegion {
  readonly id: string;
  /** In the reader's language. */
  readonly name: string;
  /** Of the window. */
  readonly clientX: number;
  readonly clientY: number;
}

/** All that the shell does for the layer, and what it says of a place. */
export interface AvalancheCover {
  /** Makes the layer: for the whole map, and for the picked place. */
  ensureAvalanche(): void;
  ensureAvalancheForSpot(): void;
  readonly avyLegend: AvalancheLegend;
  stopAvyNearTimer(): void;
  /** Decides anew whether it may work ahead while the page is idle. */
  syncAvyIdleState(): void;
  /** What such work gives way to, and when it may go on. */
  onAvyInput(): void;
  onAvyCameraMove(): void;
  onAvyIdleKick(): void;
  /** The danger map of the whole range may have come or gone. */
  avyOvSync(): void;
  readonly avyOv: { readonly visible: boolean };
  /** The region of the danger map at a point of the window; null while that is not shown. */
  avyOvAt(x: number, y: number): PointedRegion | null;
  /** Its summary as markup: for the bubble, or in full. */
  avyRegionHTML(region: PointedRegion, full: boolean): string;
  /** Opens the region's card; null closes it. */
  avyRegionCard(region: PointedRegion | null): void;
  /** `ground` is null until it has been read. */
  avySpotAll(hit: GroundHit, ground: SpotGround | null): SpotDanger;
  /** `ground` as above. */
  avalancheHover(hit: GroundHit, ground: SpotGround | null): AvalancheHover | null;
}

/** Before there is a bulletin to tell of. */
export const NO_DANGER = {
  issued: '',
  bare: '',
  scales: [],
  areMixed: false,
  halves: [],
  hasColours: false,
} as const;
