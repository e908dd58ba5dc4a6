// White circles on the tour: where it was bent, and the stops that it was put on. The chosen one has a button that
// takes it away.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { Draped } from '../../ground/draped/draped.ts';
import { WP } from '../../route/bends/waypoint-rules.ts';
import { removeWaypoint } from '../../route/document/paint.ts';
import { rounded } from '../../route/document/position.ts';
import { legs, unsnappedObjectives, waypoints } from '../../route/document/read.ts';
import type { TourNode, TourWaypoint } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { createDrawnGround } from '../map/drawn-ground.ts';
import type { EditorContext } from '../rooms.ts';
import { type Dot, NO_DOT, type RouteHits } from './route-hits.ts';
import { legsThrough } from './touched-legs.ts';
import type { WaypointDrag } from './waypoint-drag.ts';

/** From a circle's middle to its button's, to the right and up. */
const BUTTON_PX = { mouse: 20, touch: 32 };
const KEEP_PX = 24;
const DOT_PX = { usual: 16, swollen: 22 };
const SAME_M = 5;
const MOVED_M = 1;

export interface WaypointDots {
  choose(dot: Dot): void;
  draw(drag?: WaypointDrag | null): void;
  /** From 0 to 1. */
  swell(share: number): void;
  isNearButton(x: number, y: number): boolean;
  remove(dot: Dot): void;
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
  redrape(): void;
}

export function createWaypointDots(ctx: EditorContext, hits: RouteHits): WaypointDots {
  const { host, rooms, state } = ctx;
  const layer = new Draped(host.scene, {
    width: 1,
    dots: [0xffffff, 0x38bdf8],
    dotSize: DOT_PX.usual,
  });
  layer.dots.renderOrder = 13;
  const { heightAt } = createDrawnGround(host);
  const button = h('button', 'te-x', '×');
  button.hidden = true;
  host.canvas.after(button);
  let chosen = NO_DOT;
  let dragged: WaypointDrag | null = null;

  function place(): void {
    const { waypoint, stop } = chosen;
    const at = waypoint?.to ?? stop?.geometry.coordinates;
    const isShown = state.active && !dragged;
    const shownAt = at && isShown ? rooms.route.toScreen(...at) : null;
    button.hidden = !shownAt;
    if (!shownAt) return;
    const offset = BUTTON_PX[state.touchSeen ? 'touch' : 'mouse'];
    button.style.left = `${Math.round(shownAt[0] + offset)}px`;
    button.style.top = `${Math.round(shownAt[1] - offset)}px`;
    button.title = waypoint ? t('Delete this waypoint') : t('Unsnap this stop');
    button.ariaLabel = button.title;
  }

  function draw(drag: WaypointDrag | null = null): void {
    dragged = drag;
    const own = state.active ? waypoints(state.doc) : [];
    const stops = state.active ? hits.stops() : [];
    const marks = [
      ...own.map((waypoint) => ({
        at: (waypoint === drag?.waypoint && drag.aim) || waypoint.to,
        isLit: waypoint === drag?.waypoint || waypoint === chosen.waypoint,
      })),
      ...stops
        .filter(
          ({ geometry }) => !own.some(({ to }) => metresApart(to, geometry.coordinates) <= SAME_M),
        )
        .map((stop) => ({
          at: (stop.id === drag?.stop?.id && drag.aim) || stop.geometry.coordinates,
          isLit: stop.id === drag?.stop?.id || stop.id === chosen.stop?.id,
        })),
      ...(drag?.aim && !drag.waypoint && !drag.stop ? [{ at: drag.aim, isLit: true }] : []),
    ];
    const frame = host.frame();
    layer.setData(
      [],
      marks.map(({ at: [lon, lat], isLit }) => ({ lon, lat, kind: isLit ? 1 : 0 })),
    );
    if (frame && marks.length) layer.place(frame, heightAt);
    place();
    host.poke();
  }

  function deleteWaypoint(waypoint: TourWaypoint): void {
    if (!waypoints(state.doc).includes(waypoint)) return;
    const { id, at, to, span, road, offRoad, roadId } = waypoint;
    const isBent = Boolean(span || road || offRoad) || metresApart(at, to) > MOVED_M;
    const isUnread = isBent || rooms.reading.isRunning;
    if (isUnread) rooms.route.hold('main');
    rooms.history.record();
    const { doc } = state;
    const touched = legsThrough(doc, waypoint);
    removeWaypoint(doc, id);
    const isLeft = waypoints(doc).some((other) => other.offRoad && other.roadId === roadId);
    if (offRoad && !isLeft) {
      const rest = doc.velmora.unsnappedRoads?.filter((left) => left.id !== roadId) ?? [];
      if (rest.length) doc.velmora.unsnappedRoads = rest;
      else delete doc.velmora.unsnappedRoads;
    }
    chosen = NO_DOT;
    ctx.changed();
    if (isUnread) void rooms.reading.rebuild('main', touched);
  }

  function dismissStop(stop: TourNode): void {
    const { kind, name } = stop.properties;
    const [lon, lat] = rounded(stop.geometry.coordinates);
    const { doc } = state;
    const touched = legs(doc).filter(({ properties: { from, to } }) =>
      [from, to].includes(stop.id),
    );
    const ways = new Set(touched.map(({ properties }) => properties.variant));
    for (const vid of ways) rooms.route.hold(vid);
    rooms.history.record();
    const known = unsnappedObjectives(doc);
    const isKnown = known.some(
      (each) => each.kind === kind && metresApart([each.lon, each.lat], [lon, lat]) <= WP.UNBAG_M,
    );
    if (!isKnown) doc.velmora.unsnapped = [...known, { kind, ...(name && { name }), lon, lat }];
    chosen = NO_DOT;
    ctx.changed();
    const ids = touched.map(({ id }) => id);
    for (const vid of ways) void rooms.reading.rebuild(vid, ids);
  }

  function remove({ waypoint, stop }: Dot): void {
    if (waypoint) deleteWaypoint(waypoint);
    else if (stop) dismissStop(stop);
  }

  button.addEventListener('pointerdown', (event) => event.stopPropagation());
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    remove(chosen);
  });

  return {
    draw,

    swell(share) {
      const { usual, swollen } = DOT_PX;
      layer.dotMat.uniforms.size.value = usual + (swollen - usual) * share;
    },

    remove,

    choose(dot) {
      if (dot.waypoint === chosen.waypoint && dot.stop?.id === chosen.stop?.id) return;
      chosen = dot;
      draw(dragged);
    },

    isNearButton(x, y) {
      if (button.hidden) return false;
      const { left, top, width, height } = button.getBoundingClientRect();
      return Math.hypot(x - left - width / 2, y - top - height / 2) <= KEEP_PX;
    },

    frame(...view) {
      layer.frame(...view);
      if (!button.hidden) place();
    },

    redrape() {
      if (layer.redrape(heightAt)) host.poke();
      place();
    },
  };
}
