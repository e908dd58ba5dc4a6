// Ski areas as ground: finds the one under a tap or the pointer, lights its outline, and opens its panel.
import { Matrix4, Vector4 } from 'three';
import { clamp } from '../../core/clamp.ts';
import { fetchVec } from '../../core/net/downloads.ts';
import { farMapFade } from '../../geo/farmap.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import type { SkiAreaPick } from '../../neighbours/ski-areas.ts';
import type { LineFeature } from '../lines/line-feature.ts';
import type { LineLayerApi } from '../lines/line-layer-api.ts';
import { createAreaFile } from './area-file.ts';
import { createOutlines } from './outlines.ts';
import { outlineTakesTap, type Project } from './screen-share.ts';
import { areaAt, featureInArea, type SkiArea } from './ski-area.ts';

/** Around the look point, so many metres for each metre of view distance, and within these limits. */
const REACH = { share: 0.9, leastM: 8000, mostM: 90_000 };
/** Fainter outlines are not found. */
const FOUND_ALPHA = 0.05;
/** The camera looks at an area from so many times its width, within these limits. */
const FLIGHT = { share: 1.5, leastM: 4500, mostM: 24_000 };

export interface SkiAreasApi extends Omit<LineLayerApi, 'cutNow' | 'fade' | 'tellMissing'> {
  /** Vertical exaggeration of the ground. */
  exag(): number;
  /** A field report has the map for itself. */
  reporting(): boolean;
  /** Pistes or the names of ski areas are on the map. */
  wanted(): boolean;
  flyTo(lon: number, lat: number, distM: number): void;
  /** In place of the open one. */
  openPanel(area: SkiArea): void;
  closePanel(): void;
}

export interface SkiAreaController {
  /** Reads the areas of the range on the map. Never rejects. */
  load(): Promise<void>;
  /** The areas of the range on the map are there. */
  readonly loaded: boolean;
  /** Whose panel is open. */
  readonly selected: SkiArea | null;
  /** Before each drawn frame; the size in CSS pixels. */
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
  redrape(): void;
  /** Another range has come onto the map. */
  relocate(): void;
  pickGround(hit: GroundHit): SkiAreaPick | null;
  hoverAt(x: number, z: number): void;
  hoverClear(): void;
  /** A click would open the panel of the area under the pointer. */
  readonly hovering: boolean;
  /** The one that a name on the map or a found place means. */
  areaOf(place: PlaceRow): SkiArea | null;
  /** False for none. */
  openLabel(place: PlaceRow): boolean;
  /** By its address, now or as soon as its range is on the map. */
  openBy(options: { readonly slug: string; readonly fly?: boolean }): Promise<boolean>;
  flyToArea(area: SkiArea): void;
  /** False when no panel was open. */
  dismiss(): boolean;
  /** The panel has closed. */
  closed(): void;
}

export function createSkiAreas(api: SkiAreasApi): SkiAreaController {
  const { camera, clock, root, read = fetchVec, region } = api;
  const file = createAreaFile({ root, clock, read, region });
  const outlines = createOutlines(api);
  let selected: SkiArea | null = null;
  /** Whose panel came last. Who then taps one of its runs means the run. */
  let told: SkiArea | null = null;
  let hovered: SkiArea | null = null;
  /** Whether the hovered outline takes taps, as seen from there. */
  const seen = { from: new Matrix4(), area: hovered, takesTap: false };
  /** Asked for by its address, and in none of the ranges so far. */
  let awaited: string | null = null;

  const canFind = () =>
    api.wanted() && !api.reporting() && farMapFade(api.viewDist()) > FOUND_ALPHA;

  /** Far behind the look point nobody means an area. */
  function isInReach({ bb: [west, south, east, north] }: SkiArea): boolean {
    const frame = api.frame();
    if (!frame) return false;
    const { x, z } = api.target();
    const [lon, lat] = frame.toGeo(x, z);
    const [nearX, nearZ] = frame.toWorld(clamp(lon, west, east), clamp(lat, south, north));
    const reachM = clamp(REACH.share * api.viewDist(), REACH.leastM, REACH.mostM);
    return Math.hypot(nearX - x, nearZ - z) <= reachM;
  }

  function find(x: number, z: number): SkiArea | null {
    const frame = api.frame();
    const area = frame && canFind() ? areaAt(file.areas, ...frame.toGeo(x, z)) : null;
    return area && isInReach(area) ? area : null;
  }

  function hover(area: SkiArea | null): void {
    hovered = area;
    outlines.hover(area);
  }

  const groundAt = (x: number, z: number) => api.ts()?.finestHeightAt(x, z) ?? Number.NaN;

  function viewNow(): Matrix4 {
    camera.updateMatrixWorld();
    return new Matrix4().multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  }

  /** Onto the ground as it is drawn; `height` where none is loaded. */
  function projection(view: Matrix4, height: number): Project {
    const point = new Vector4();
    return (lon, lat) => {
      const [x, z] = api.frame()?.toWorld(lon, lat) ?? [Number.NaN, Number.NaN];
      const ground = groundAt(x, z);
      const metres = Number.isNaN(ground) ? height : ground;
      return point
        .set(x, metres * api.exag(), z, 1)
        .applyMatrix4(view)
        .toArray();
    };
  }

  /** Asked with each move of the pointer, mostly with nothing changed. */
  function takesClick(area: SkiArea): boolean {
    const view = viewNow();
    if (seen.area !== area || !seen.from.equals(view)) {
      const { x, z } = api.target();
      const takesTap = outlineTakesTap(area.rings, projection(view, groundAt(x, z)));
      Object.assign(seen, { from: view, area, takesTap });
    }
    return seen.takesTap;
  }

  function open(area: SkiArea, fly = false): void {
    selected = area;
    told = area;
    if (fly) flyToArea(area);
    api.openPanel(area);
    outlines.open(area);
  }

  function flyToArea({ c: [lon, lat], bb: [west, south, east, north] }: SkiArea): void {
    const wide = (east - west) * Math.cos((lat * Math.PI) / 180);
    const spanM = METRES_PER_DEGREE * Math.max(wide, north - south);
    api.flyTo(lon, lat, clamp(FLIGHT.share * spanM, FLIGHT.leastM, FLIGHT.mostM));
  }

  async function load(): Promise<void> {
    await file.load();
    const area = awaited === null ? null : file.bySlug(awaited);
    if (!area) return;
    awaited = null;
    open(area, true);
  }

  return {
    load,
    get loaded() {
      return file.areas.length > 0;
    },
    get selected() {
      return selected;
    },
    get hovering() {
      return hovered !== null && takesClick(hovered);
    },

    frame(w, h, pixelRatio, exag) {
      const alpha = api.reporting() ? 0 : farMapFade(api.viewDist());
      outlines.frame(w, h, pixelRatio, exag, alpha, canFind());
      if (canFind() && !file.areas.length) void load();
    },

    redrape: outlines.redrape,

    relocate() {
      hover(null);
      if (selected) api.closePanel();
      if (awaited !== null) void load();
    },

    pickGround({ x, z, h }) {
      const area = find(x, z);
      return (
        area && {
          area,
          openPanel: outlineTakesTap(area.rings, projection(viewNow(), h)),
          standsFor: (feature) => area !== told && featureInArea(feature as LineFeature, area),
        }
      );
    },

    hoverAt: (x, z) => hover(find(x, z)),
    hoverClear: () => hover(null),

    areaOf: file.byPlace,

    openLabel(place) {
      const area = file.byPlace(place);
      if (area) open(area);
      return area !== null;
    },

    async openBy({ slug, fly = true }) {
      // At once if it can be: others close with the same press, and the panel has to be open by then.
      if (!file.areas.length) await load();
      const area = file.bySlug(slug);
      if (area) open(area, fly);
      else awaited = slug;
      return area !== null;
    },

    flyToArea,

    dismiss() {
      const hasPanel = selected !== null;
      if (hasPanel) api.closePanel();
      return hasPanel;
    },

    closed() {
      selected = null;
      outlines.open(null);
    },
  };
}
