// For tests of what is drawn: an editor that reads paint, and a hand that drags what came of it.
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { PisteLayer } from '../../extras/lines/piste-layer.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { legs, pointsAlong } from '../../route/document/read.ts';
import type { TourLeg, TourWaypoint } from '../../route/document/types.ts';
import { lineOf, metresApart, project } from '../../route/line/polyline.ts';
import type { HeightAt } from '../../route/terrain/made-up-tiles.ts';
import type { NamedPlace } from '../../tour/name/labels.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import type { RouteHits } from '../hand/route-hits.ts';
import { startDrag } from '../hand/waypoint-drag.ts';
import type { NearRoad } from '../legs/roads-near.ts';
import type { EditorRooms, RouteOnMap } from '../rooms.ts';
import { createReading } from './reading.ts';

export type Place = readonly [northM: number, eastM: number];

/** A sign is hit from so near. */
const NEAR_M = 16;

const [EAST, NORTH] = beside(1, 1).map((deg, k) => deg - SUMMIT[k]);
export const placeOf = ([lon, lat]: LonLat): Place => [
  (lat - SUMMIT[1]) / NORTH,
  (lon - SUMMIT[0]) / EAST,
];

export const mapped = (
  type: 'lift' | 'run',
  id: string,
  coords: readonly LonLat[],
): LineFeature => ({
  id,
  type,
  name: id,
  lift: type === 'lift' ? 'chair_lift' : '',
  difficulty: 'easy',
  sid: 'abc',
  area: 'Kar',
  k: id,
  ref: '',
  tunnel: false,
  lon: Float64Array.from(coords, ([lon]) => lon),
  lat: Float64Array.from(coords, ([, lat]) => lat),
});

/** A pixel is a metre, from the summit. */
export function drawingEditor({
  heightAt,
  feats = [],
  places = [],
  huts = [],
  stops = [],
  roads = [],
}: {
  readonly heightAt?: HeightAt;
  readonly feats?: readonly LineFeature[];
  readonly places?: readonly PlaceRow[];
  readonly huts?: readonly NamedPlace[];
  readonly stops?: readonly NamedPlace[];
  readonly roads?: readonly NearRoad[];
} = {}) {
  const pistes = { visible: true, feats, linesAt: async () => feats } as unknown as PisteLayer;
  const ignore = () => {};
  const route = {
    bend: ignore,
    hold: ignore,
    settle: ignore,
    pulse: ignore,
    drawPaint: ignore,
    unbend: ignore,
  };
  const rooms: Partial<EditorRooms> = {
    route: { ...route, bent: null } as unknown as RouteOnMap,
  };
  const editor = fakeEditor({
    heightAt,
    rooms,
    host: {
      places: () => places,
      huts: async () => huts,
      stops: async () => stops,
      pistes: () => pistes,
      pick(x, y) {
        const [worldX, z] = editor.host.frame()!.toWorld(...beside(y, x));
        return { x: worldX, y: 0, z, h: 0 };
      },
    },
  });
  Object.assign(rooms, { legs: { ...editor.rooms.legs, near: async () => roads } });
  const reading = createReading(editor);
  Object.assign(rooms, { reading });

  /** Takes hold of a leg where it is nearest to a place, or of a circle there, and drags it to another. */
  async function drag(
    leg: TourLeg,
    [north, east]: Place,
    to: Place,
    waypoint: TourWaypoint | null = null,
  ): Promise<void> {
    const { at } = project(leg.geometry.coordinates, beside(north, east))!;
    const hits: Partial<RouteHits> = {
      dotAt: () => ({ waypoint, stop: null }),
      liftAt: (x, y, px) =>
        feats.find((feat) => feat.type === 'lift' && project(lineOf(feat), beside(y, x))!.d < px) ??
        null,
      bendAt: () => ({ leg, at }),
      wayAt(x, y, px) {
        const way = project(pointsAlong(legs(editor.state.doc, 'main')), beside(y, x));
        return way && way.d < px ? way.at : null;
      },
      placeAt: (x, y) =>
        [...stops, ...huts]
          .map(({ lon, lat }): LonLat => [lon, lat])
          .find((place) => metresApart(place, beside(y, x)) < NEAR_M) ?? null,
    };
    const held = startDrag(0, 0, {
      ctx: editor,
      hits: hits as RouteHits,
      input: 'mouse',
      drawn: ignore,
      chosen: ignore,
    })!;
    held.move(to[1], to[0]);
    await editor.runtime.advance(2000);
    await held.release();
    await reading.rebuildStale();
  }
  return { ...editor, reading, drag };
}
