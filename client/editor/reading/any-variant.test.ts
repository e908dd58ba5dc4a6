import { expect, test } from 'vitest';
import { randomFrom } from '../../core/fake-runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg } from '../../route/document/edit.ts';
import { hasGaps, path } from '../../route/document/path.ts';
import { brushVariant, legs, pointsAlong } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { beside, cone } from '../fake-editor.ts';
import type { NearRoad } from '../legs/roads-near.ts';
import { drawingEditor, placeOf } from './fake-drawing.ts';

const KINDS = ['as it was mapped', 'along a road', 'on one line', 'side by side'] as const;
const SEEDS = Number(process.env.SEEDS ?? 4);
const BRUSH_M = 60;
/** As near as a route comes to the ends of its paint; and in height to a summit that a drag has rounded off. */
const NEAR_M = 100;
const ROUNDED_M = 30;

/** Winds up to the summit, from 2.6 km to the south. */
const WINDING = Array.from({ length: 60 }, (_, i) => beside(43 * i - 2600, 25 * Math.sin(i)));
const ROAD: NearRoad = {
  id: 1,
  cls: 't',
  group: 'track',
  sac: 0,
  name: 'Alpweg',
  restricted: false,
  noMotor: false,
  lon: Float64Array.from(WINDING.slice(0, 38), ([lon]) => lon),
  lat: Float64Array.from(WINDING.slice(0, 38), ([, lat]) => lat),
};

const placesOf = (way: readonly TourLeg[]) => pointsAlong(way);
const topOf = (line: readonly LonLat[]) => Math.max(...line.map((at) => cone(...at)));

test.each(
  KINDS.flatMap((kind) => Array.from({ length: SEEDS }, (_, k) => ({ kind, seed: k + 1 }))),
)('other ways of a tour up and down $kind go over its summit ($seed)', async ({ kind, seed }) => {
  const random = randomFrom(seed);
  const between = (least: number, most: number) => least + (most - least) * random();
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
  const side = () => (random() < 0.5 ? -1 : 1);
  const { drag, reading, state } = drawingEditor({ roads: kind === 'along a road' ? [ROAD] : [] });
  const main = () => legs(state.doc, 'main');
  const gapM = kind === 'side by side' ? side() * between(40, 150) : 0;
  if (kind === 'as it was mapped') {
    addLeg(state.doc, { coords: WINDING, mode: 'skin' });
    const { to: from } = main()[0].properties;
    addLeg(state.doc, { coords: WINDING.toReversed(), mode: 'ski', from });
  } else {
    await reading.paintDone([beside(-2600), beside(-60)], BRUSH_M);
    await reading.paintDone([beside(-60, gapM), beside(-2600, gapM)], BRUSH_M);
  }

  /** Beside the tour, or from or to a place of its own. */
  const ways = (['B', 'C'] as const).map((brush) => {
    const isUp = brush === 'B';
    const east = isUp ? 0 : gapM;
    const [low, high] = [between(-2300, -1500), between(-1200, -300)];
    const isOwn = random() < 0.5;
    const far = beside(isUp ? between(-2500, 300) : -1800, side() * 1500);
    const paint = isOwn
      ? [far, beside(high, east)]
      : [beside(low, east), beside((low + high) / 2, side() * 600), beside(high, east)];
    return { brush, own: isOwn ? far : null, paint: isUp ? paint : paint.reverse() };
  });
  for (const { brush, paint } of ways) await reading.paintDone(paint, BRUSH_M, 0, brush);

  const expectWholeWays = () => {
    for (const { brush, own } of ways) {
      const way = path(state.doc, brushVariant(state.doc, brush)!.id);
      const [line, tour] = [placesOf(way), placesOf(main())];
      const begin = (brush === 'B' && own) || tour[0];
      const end = (brush === 'C' && own) || tour.at(-1)!;
      expect(topOf(line)).toBeGreaterThan(topOf(tour) - ROUNDED_M);
      expect(metresApart(line[0], begin)).toBeLessThan(NEAR_M);
      expect(metresApart(line.at(-1)!, end)).toBeLessThan(NEAR_M);
      expect(hasGaps(way)).toBe(false);
    }
  };
  expectWholeWays();
  if (kind === 'as it was mapped') return; // its legs are the person's own: no drag bends them
  for (let step = 0; step < 3; step++) {
    const leg = oneOf(main());
    const [north, east] = placeOf(oneOf(leg.geometry.coordinates));
    if (north < -2300 || north > -300) continue; // the summit and the car park stay
    await drag(leg, [north, east], [north, east + side() * between(40, 300)]);
    await reading.finish();
    expectWholeWays();
  }
});
