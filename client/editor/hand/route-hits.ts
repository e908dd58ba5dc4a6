// What of the tour lies under the pointer: its line, the circles on it, and variants that are not selected.
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { toSegment } from '../../geo/segment.ts';
import { isRide } from '../../route/document/modes.ts';
import { path } from '../../route/document/path.ts';
import { legs, nodeById, variantBrush, waypoints } from '../../route/document/read.ts';
import type { Brush, TourLeg, TourNode, TourWaypoint } from '../../route/document/types.ts';
import { densifyPoints } from '../../route/line/densify.ts';
import { lineOf, metresApart } from '../../route/line/polyline.ts';
import { ownCount } from '../../route/strokes/anchors.ts';
import { geomSig } from '../legs/leg-samples.ts';
import { endPoint } from '../legs/leg-writer.ts';
import type { EditorContext } from '../rooms.ts';
import { type Input, REACH } from './touch-rules.ts';

const STEP_M = 40;
const MOST_POINTS = 3000;
/** The tour's last point and the circle on it are one. */
const SAME_PX = 1;
/** Around a summit, where the ground close behind it is not meant. */
const SUMMIT_PX = 10;
const STOPS: ReadonlySet<string> = new Set(['summit', 'hut', 'bus', 'train']);

interface ScreenPart {
  readonly leg: TourLeg;
  readonly isOnWay: boolean;
  /** Null where the line can't be seen, which breaks it. */
  readonly points: readonly (readonly [x: number, y: number] | null)[];
  readonly at: readonly LonLat[];
}

export interface RouteHit {
  readonly leg: TourLeg;
  readonly at: LonLat;
}

/** A circle on the route: where it was bent, or a stop that it was put on. */
export interface Dot {
  readonly waypoint: TourWaypoint | null;
  readonly stop: TourNode | null;
}

export const NO_DOT: Dot = { waypoint: null, stop: null };

export interface RouteHits {
  /** A stretch that can be bent: of the main line, read from paint that is read again. The tour's ends go first. */
  bendAt(x: number, y: number, px: number): RouteHit | null;
  /** A place on the way on show, whether or not it can be bent there. */
  wayAt(x: number, y: number, px: number): LonLat | null;
  dotAt(x: number, y: number, px: number): Dot;
  /** Whether the next leg starts there, and `dot`, the circle that was hit, lies no nearer. */
  isAtEnd(x: number, y: number, px: number, dot?: LonLat): boolean;
  /** The place whose name or sign is there, or the summit: a tour may begin or end at it. */
  placeAt(x: number, y: number, input: Input): LonLat | null;
  /** The same right there: a painted way may also end close by. */
  markAt(x: number, y: number): LonLat | null;
  /** Summits, huts and bus stops that the paint of the shown way was put on. */
  stops(): readonly TourNode[];
  /** Lifts end where pistes begin, and are looked for before them. */
  liftAt(x: number, y: number, px: number): LineFeature | null;
  /** The brush of a variant that a click would select. */
  otherVariantAt(x: number, y: number, px: number): Brush | null;
  /** The ground is another, and all places on the screen with it. */
  forget(): void;
}

export function createRouteHits({ host, rooms, state }: EditorContext): RouteHits {
  let key = '';
  let parts: readonly ScreenPart[] = [];

  const viewKey = () => [
    [host.canvas.clientWidth, host.canvas.clientHeight, host.exag()],
    host.camera.matrixWorld.elements.map((value) => value.toFixed(3)),
    host.camera.projectionMatrix.elements.map((value) => value.toFixed(5)),
  ];

  /** Projected anew only when the camera or the tour is another. */
  function onScreen(): readonly ScreenPart[] {
    const drawn = legs(state.doc);
    const now = JSON.stringify([
      ...viewKey(),
      state.vid,
      drawn.map((leg) => [leg.id, geomSig(leg)]),
    ]);
    if (now === key) return parts;
    key = now;
    const way = new Set(path(state.doc, state.vid));
    parts = drawn.map((leg) => {
      const at = lineOf(densifyPoints(leg.geometry.coordinates, STEP_M, MOST_POINTS));
      const points = at.map((each) => rooms.route.toScreen(...each));
      return { leg, at, points, isOnWay: way.has(leg) };
    });
    return parts;
  }

  let liftKey = '';
  let lifts: readonly { readonly lift: LineFeature; readonly points: ScreenPart['points'] }[] = [];

  function liftsOnScreen(): typeof lifts {
    const pistes = host.pistes();
    const drawn = pistes.visible ? pistes.feats.filter(({ type }) => type === 'lift') : [];
    const now = JSON.stringify([...viewKey(), drawn.length, drawn[0]?.id]);
    if (now === liftKey) return lifts;
    liftKey = now;
    lifts = drawn.map((lift) => ({
      lift,
      points: Array.from(lift.lon, (lon, i) => rooms.route.toScreen(lon, lift.lat[i])),
    }));
    return lifts;
  }

  function routeAt(
    x: number,
    y: number,
    px: number,
    wanted: (part: ScreenPart) => boolean = () => true,
  ): RouteHit | null {
    const near: (RouteHit & { readonly d: number })[] = [];
    for (const part of onScreen()) {
      if (!wanted(part)) continue;
      for (let i = 1; i < part.points.length; i++) {
        const [a, b] = [part.points[i - 1], part.points[i]];
        if (!a || !b) continue;
        const { t, d } = toSegment([x, y], a, b);
        if (d >= px) continue;
        const [p, q] = [part.at[i - 1], part.at[i]];
        const at: LonLat = [p[0] + t * (q[0] - p[0]), p[1] + t * (q[1] - p[1])];
        near.push({ leg: part.leg, at, d });
      }
    }
    if (!near.length) return null;
    // Where the way up and the way down look alike, the ground tells which is meant.
    const hit = host.pick(x, y);
    const ground = hit && host.frame()?.toGeo(hit.x, hit.z);
    const far = ({ at, d }: (typeof near)[number]) => (ground ? metresApart(at, ground) : d);
    near.sort((a, b) => far(a) - far(b) || a.d - b.d);
    return near.find(({ at }) => rooms.route.isSeen(at)) ?? null;
  }

  /** Its paint is read again after each change. */
  const isRead = ({ properties: { by, after, variant } }: TourLeg) =>
    by === 'paint' && (variant !== 'main' || after === ownCount(state.doc));

  function canBend(leg: TourLeg): boolean {
    const { variant, back, ref } = leg.properties;
    const isOpen = !back && !isRide(leg.properties) && (!ref || ref.kind === 'road');
    return variant === 'main' && isOpen && isRead(leg);
  }

  function awayPx(place: LonLat, [x, y]: readonly [number, number]): number {
    const at = rooms.route.toScreen(...place);
    return at ? Math.hypot(at[0] - x, at[1] - y) : Infinity;
  }

  function nearest<Thing>(
    things: readonly Thing[],
    placeOf: (thing: Thing) => LonLat,
    pointer: readonly [number, number],
    px: number,
  ): Thing | null {
    let [best, bestPx]: [Thing | null, number] = [null, px];
    for (const thing of things) {
      const d = awayPx(placeOf(thing), pointer);
      if (d < bestPx) [best, bestPx] = [thing, d];
    }
    return best;
  }

  function summitAt(x: number, y: number, px: number): LonLat | null {
    const peaks = host.places().filter(({ kind }) => kind === 'peak');
    const peak = nearest(peaks, ({ lon, lat }) => [lon, lat], [x, y], px);
    if (!peak || !rooms.route.isSeen([peak.lon, peak.lat])) return null;
    return [peak.lon, peak.lat];
  }

  function stops(): readonly TourNode[] {
    const ids = new Set(
      path(state.doc, state.vid)
        .filter(isRead)
        .flatMap(({ properties: { from, to } }) => [from, to]),
    );
    return [...ids].flatMap((id) => {
      const node = nodeById(state.doc, id);
      return node && STOPS.has(node.properties.kind) ? [node] : [];
    });
  }

  /** The tour's start or end, also of a lift or a piste. Seen from afar, its dot is wider than a step along the line. */
  function tipAt(x: number, y: number, px: number): RouteHit | null {
    const way = path(state.doc, state.vid);
    const tips = [0, -1].flatMap((end) => {
      const leg = legs(state.doc, 'main').at(end);
      const isTip = leg && leg === way.at(end) && isRead(leg);
      return isTip ? [{ leg, at: leg.geometry.coordinates.at(end)! }] : [];
    });
    return tips.find(({ at }) => awayPx(at, [x, y]) < px && rooms.route.isSeen(at)) ?? null;
  }

  return {
    stops,
    bendAt: (x, y, px) =>
      tipAt(x, y, px) ?? routeAt(x, y, px, ({ leg, isOnWay }) => isOnWay && canBend(leg)),
    wayAt: (x, y, px) => routeAt(x, y, px, ({ isOnWay }) => isOnWay)?.at ?? null,

    dotAt(x, y, px) {
      if (!state.active) return NO_DOT;
      const waypoint = nearest(waypoints(state.doc), ({ to }) => to, [x, y], px);
      if (waypoint) return { waypoint, stop: null };
      const stop = nearest(stops(), ({ geometry }) => geometry.coordinates, [x, y], px);
      return { waypoint, stop };
    },

    isAtEnd(x, y, px, dot) {
      const end = endPoint(rooms.legs.desk);
      if (!end) return false;
      const endPx = awayPx(end.at, [x, y]);
      return endPx < px && (!dot || endPx <= awayPx(dot, [x, y]) + SAME_PX);
    },

    placeAt: (x, y, input) =>
      host.signAt(x, y, input !== 'mouse') ?? summitAt(x, y, REACH[input].dot),

    markAt: (x, y) => host.signAt(x, y, false) ?? summitAt(x, y, SUMMIT_PX),

    liftAt(x, y, px) {
      let [best, bestPx]: [LineFeature | null, number] = [null, px];
      for (const { lift, points } of liftsOnScreen()) {
        for (let i = 1; i < points.length; i++) {
          const [a, b] = [points[i - 1], points[i]];
          const d = a && b ? toSegment([x, y], a, b).d : Infinity;
          if (d < bestPx) [best, bestPx] = [lift, d];
        }
      }
      return best;
    },

    forget() {
      key = '';
      liftKey = '';
    },

    otherVariantAt(x, y, px) {
      const hit = routeAt(x, y, px, ({ isOnWay }) => !isOnWay);
      return hit ? (variantBrush(state.doc, hit.leg.properties.variant) ?? null) : null;
    },
  };
}
