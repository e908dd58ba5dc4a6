import { expect, test } from 'vitest';
import { randomFrom } from '../../core/fake-runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { sampleBefore } from '../../route/bends/route-profile.ts';
import { legs, pointsAlong, waypoints } from '../../route/document/read.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { metresApart, project } from '../../route/line/polyline.ts';
import { beside } from '../fake-editor.ts';
import { runsThrough } from '../hand/touched-legs.ts';
import { drawingEditor, mapped, type Place, placeOf } from './fake-drawing.ts';

interface Painted {
  readonly strokes: readonly (readonly LonLat[])[];
  readonly brushM?: number;
  readonly world?: Parameters<typeof drawingEditor>[0];
}

const placed = ([lon, lat]: LonLat) => ({ lon, lat });
const TOURS: Readonly<Record<string, Painted>> = {
  'up, and down beside it': {
    strokes: [
      [beside(-2500, -30), beside(-100, -20)],
      [beside(-100, 20), beside(-2500, 30)],
    ],
  },
  'round to its car park': {
    strokes: [
      [beside(-2500), beside(-1300, -200), beside(-60)],
      [beside(-60), beside(-1300, 500), beside(-2500)],
    ],
  },
  'of two laps': {
    strokes: [
      [beside(-1600), beside(-100, -30)],
      [beside(-100, 20), beside(-800, 350), beside(-1500, 60)],
      [beside(-1500, 60), beside(-60, 40)],
      [beside(-60, -60), beside(-800, -400), beside(-1600, -300)],
    ],
  },
  'with a loop at the end of its valley': {
    strokes: [
      [beside(-2800, -20), beside(-1600), beside(-900, -350), beside(-80)],
      [beside(-80), beside(-900, 350), beside(-1600, 30), beside(-2800, 20)],
    ],
  },
  // So wide a brush, as from far away, tells the two visits apart only by what was read before.
  'twice past its hut': {
    strokes: [
      [beside(-2500), beside(-1300, -60)],
      [beside(-1300, -60), beside(-60)],
      [beside(-60), beside(-700, 200), beside(-1300, 20)],
      [beside(-1300, 20), beside(-1900, 300), beside(-2500)],
    ],
    brushM: 450,
    world: {
      huts: [{ kind: 'hut', name: 'Karhütte', ...placed(beside(-1300, -20)) }],
      stops: [{ kind: 'bus', name: 'Kar', ...placed(beside(-2540, 40)) }],
      feats: [mapped('run', 'Talabfahrt', [beside(-1900, 700), beside(-2450, 60)])],
    },
  },
};
const SEEDS = Number(process.env.SEEDS ?? 6);
const BRUSH_M = 60;
/** As near as a hand places it. */
const NEAR_M = 25;
/** A way that is found anew may be so much longer. */
const SLACK_M = 100;

/** Metres along to where a line passes a place, of several times the one nearest to `about`. */
function metresTo(line: readonly LonLat[], place: LonLat, about: number): number {
  const along = metresAlong(line);
  const passes = line.slice(1).flatMap((next, i) => {
    const { at, d } = project([line[i], next], place)!;
    return d <= NEAR_M ? [along[i] + metresApart(line[i], at)] : [];
  });
  return passes.reduce((a, b) => (Math.abs(b - about) < Math.abs(a - about) ? b : a), Infinity);
}

test.each(
  Object.entries(TOURS).flatMap(([kind, painted]) =>
    Array.from({ length: SEEDS }, (_, k) => ({ kind, painted, seed: k + 1 })),
  ),
)('a tour $kind stays whole, whatever is dragged ($seed)', async ({ painted, seed }) => {
  const { strokes, brushM = BRUSH_M, world } = painted;
  const random = randomFrom(seed);
  const oneOf = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
  const { drag, reading, state } = drawingEditor(world);
  for (const path of strokes) await reading.paintDone(path, brushM);
  const main = () => legs(state.doc, 'main');
  const drawn = () => pointsAlong(main());

  let line = drawn();
  const paintedM = metresAlong(line).at(-1)!;
  const ends = [line[0], line.at(-1)!];
  /** Metres along to each circle. */
  const circles = new Map<string, number>();

  for (let step = 0; step < 5; step++) {
    const along = metresAlong(line);
    const lengthM = along.at(-1)!;
    const dice = random();
    const circle = dice < 0.5 ? oneOf(waypoints(state.doc)) : undefined;
    const heldM = circle ? circles.get(circle.id)! : oneOf(dice < 0.7 ? [0, lengthM] : along);
    const i = sampleBefore(along, heldM + 0.1);
    const from = circle?.to ?? line[i];
    const isOnCircle = waypoints(state.doc).some(({ to }) => metresApart(to, from) < BRUSH_M);
    if (!circle && isOnCircle) continue;

    const end = [0, lengthM].findIndex(
      (metres, k) => Math.abs(metres - heldM) < 2 * NEAR_M && metresApart(from, ends[k]) < NEAR_M,
    );
    const dragM = oneOf([5 + 20 * random(), 40 + 260 * random(), end < 0 ? 100 : 1500 * random()]);
    const turn = 2 * Math.PI * random();
    const [north, east] = placeOf(from);
    const to: Place = [north + dragM * Math.sin(turn), east + dragM * Math.cos(turn)];
    // Where the way up and the way down both run past a bend's circle, the hand may find either.
    const under = main().filter((leg) =>
      circle?.span ? runsThrough(leg, circle) : leg.geometry.coordinates.includes(line[i]),
    );
    // What nobody has touched.
    const later = main()
      .slice(Math.ceil(main().length / 2))
      .map(({ geometry }) => geometry);
    await drag(oneOf(under), [north, east], to, circle);
    if (end === 0 && later.length) {
      expect(
        main()
          .slice(-later.length)
          .map(({ geometry }) => geometry),
      ).toEqual(later);
    }
    circles.set((circle ?? waypoints(state.doc).at(-1)!).id, heldM);
    if (end >= 0) ends[end] = beside(...to);

    line = drawn();
    const nowM = metresAlong(line).at(-1)!;
    const mostM = 2 * dragM + SLACK_M;
    expect(nowM).toBeLessThan(Math.max(lengthM, paintedM) + mostM);
    expect(metresApart(line[0], ends[0])).toBeLessThan(NEAR_M);
    expect(metresApart(line.at(-1)!, ends[1])).toBeLessThan(NEAR_M);
    for (const { id, to: place } of waypoints(state.doc)) {
      const wasM = circles.get(id)!;
      const isM = metresTo(line, place, wasM > heldM ? wasM + nowM - lengthM : wasM);
      expect(Math.abs(isM - wasM)).toBeLessThan(Math.abs(nowM - lengthM) + mostM);
      circles.set(id, isM);
    }
  }
});
