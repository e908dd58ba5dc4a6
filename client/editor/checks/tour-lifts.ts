// Lifts of a tour that comes from the tours' network, which has but their numbers. Their names, and the resorts that
// tell of them, are on the map.
import { untilAnswered } from '../../core/net/until-answered.ts';
import { hasStationAt } from '../../extras/lifts/lift-at.ts';
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { legs, liftTopAt } from '../../route/document/read.ts';
import type { LegRef, TourDocument, TourLeg, TourNode } from '../../route/document/types.ts';
import { lineOf, metresApart } from '../../route/line/polyline.ts';
import { refOf } from '../legs/leg-refs.ts';
import type { EditorContext } from '../rooms.ts';

export interface TourLifts {
  /** Into the tour's legs. Settles once all are found, or another tour is in its place. */
  find(doc: TourDocument): Promise<void>;
  /** Those that lead up to where the way starts, as far as they are found. */
  before(way: readonly TourLeg[]): readonly LegRef[];
}

/** Null once the map has told of it. */
function numberOnly({ properties: { ref } }: TourLeg) {
  const isLift = ref?.src === 'openskimap' && ref.kind === 'lift';
  return isLift && ref.type === undefined ? ref.id : null;
}

export function createTourLifts({ host, rooms, state, terrain }: EditorContext): TourLifts {
  const leadingTo = new WeakMap<TourNode, readonly LegRef[]>();

  async function leadingUpTo(top: LonLat, lifts: readonly LineFeature[]): Promise<LineFeature[]> {
    const [lon, lat] = top;
    const near = lifts.filter((lift) => hasStationAt(lift, { lon, lat }));
    /** The one at the top first: some are mapped from there. */
    const stationsOf = (lift: LineFeature) => {
      const line = lineOf(lift);
      return [line[0], line[line.length - 1]].sort(
        (a, b) => metresApart(a, top) - metresApart(b, top),
      );
    };
    await terrain.ensure(near.flatMap(stationsOf));
    return near.filter((lift) => {
      const [here, there] = stationsOf(lift).map((at) => terrain.heightAt(...at));
      return here > there;
    });
  }

  async function look(doc: TourDocument): Promise<void> {
    const bare = legs(doc).filter((leg) => numberOnly(leg) !== null);
    const top = liftTopAt(doc, legs(doc, 'main'));
    if (!bare.length && !top) return;
    const places = bare.map(({ geometry }) => geometry.coordinates[0]);
    if (top) places.push(top.geometry.coordinates);
    const lifts = await host.liftsAt(places);
    const before = top && (await leadingUpTo(top.geometry.coordinates, lifts));
    if (state.doc !== doc) return;
    if (top && before) leadingTo.set(top, before.map(refOf));
    for (const leg of bare) {
      const lift = lifts.find(({ id }) => id === numberOnly(leg));
      if (lift) leg.properties.ref = refOf(lift);
      state.samples.delete(leg.id);
    }
    rooms.panel.render();
    if (before?.length === 0 || bare.some((leg) => numberOnly(leg) !== null)) {
      throw new Error('some lifts of the tour are not there yet');
    }
  }

  return {
    before(way) {
      const top = liftTopAt(state.doc, way);
      return (top && leadingTo.get(top)) ?? [];
    },

    async find(doc) {
      const isWanted = () => state.doc === doc;
      // Rejects when the tour is no longer on show.
      await untilAnswered(() => look(doc), { clock: host.runtime, isWanted }).catch(() => {});
    },
  };
}
