// For tests: a tour with something of everything in it.
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, addVariant } from './edit.ts';
import { newRoute } from './new-route.ts';
import { addNote } from './notes.ts';
import { addStroke, addWaypoint } from './paint.ts';
import { byId } from './read.ts';
import type { TourDocument, TourNode } from './types.ts';

const START: LonLat = [11.1, 46.9];
const SUMMIT: LonLat = [11.12, 46.92];
const HUT: LonLat = [11.14, 46.91];

/**
 * Up to a summit (l1), down to a hut (l2), and by a lift from another valley (l3). Variant v1 goes down
 * another way from the summit n2, and v2 is a lap at the hut n3.
 */
export function exampleTour(): TourDocument {
  const tour = newRoute({ title: 'Rock & <Ice>', author: 'Mia' });
  addLeg(tour, {
    coords: [START, [11.11, 46.905], SUMMIT],
    mode: 'skin',
    anchors: [START, SUMMIT],
    router: { profile: 'skin', risk: 1, v: 1 },
    by: 'paint',
    after: 0,
    auto: 'skin',
  });
  const summit = byId(tour, 'n2') as TourNode;
  Object.assign(summit.properties, { kind: 'summit', name: 'Rotspitz' });
  addLeg(tour, {
    coords: [SUMMIT, [11.13, 46.915], HUT],
    mode: 'ski',
    from: 'n2',
    times: [0, 60, 150],
    t0: '2027-01-20T11:00:00Z',
  });
  addLeg(tour, {
    coords: [
      [11.2, 46.95],
      [11.21, 46.96],
    ],
    mode: 'lift',
    brk: true,
    ref: {
      src: 'openskimap',
      kind: 'lift',
      id: 'lift7',
      name: 'Gletscherbahn',
      area: ['a', 'Ice'],
    },
  });

  const descent = addVariant(tour, { brush: 'B', from: 'n2', to: 'n3', condition: 'in firn' });
  addLeg(tour, { coords: [SUMMIT, HUT], variant: descent, from: 'n2', to: 'n3', mode: 'ski' });
  const lap = addVariant(tour, { brush: 'C', from: 'n3', to: 'n3' });
  addLeg(tour, {
    coords: [HUT, [11.15, 46.92], [11.16, 46.92]],
    variant: lap,
    from: 'n3',
    to: 'n3',
    back: true,
    mode: 'boot',
  });

  addNote(tour, { coords: [START, SUMMIT], text: 'Rockfall "late"' });
  addNote(tour, { coords: [START, SUMMIT, HUT], area: true, text: 'Crevasses' });
  addStroke(tour, { path: [START, SUMMIT], radius: 80 }).after = 0;
  addStroke(tour, { path: [SUMMIT, HUT], radius: 80, brush: 'B' });
  addWaypoint(tour, { at: START, lift: { id: 'lift7', name: 'Gletscherbahn' } });
  addWaypoint(tour, { at: SUMMIT, to: HUT, span: { r: 30, back: 9, fwd: 9, bands: [[HUT]] } });
  return tour;
}
