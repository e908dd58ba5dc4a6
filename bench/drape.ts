// What it costs to lay lines on the ground anew, as finer heights land, and to cut them to the surface.
import { Scene } from 'three';
import { Frame } from '../client/geo/frame.ts';
import { Draped } from '../client/ground/draped/draped.ts';
import { figuresOf, SLICE_MS, type Slice, timeSlice, withPauses } from './lab/slices.ts';
import type { Bench, Figure } from './lab/take.ts';

/**
 * Times two jobs of a layer of draped lines: laying them on changed ground, and cutting them to a
 * surface in slices. Both get their layers from `layerOf`, which places made-up lines on a ground
 * given by a formula. Redraping reuses one warmed-up layer, while each cut needs a new one,
 * because a cut goes on from step to step until the layer says it is done.
 */
const POINTS = 30;
const POINT_GAP_M = 60;
const CUTS = 20;

const frame = new Frame({ lon0: 11, lat0: 47, latRef: 46.5 });

/** Ridges of some hundred metres with humps of some ten on them. */
const ground = (x: number, z: number) =>
  2000 + 300 * Math.sin(x / 900) * Math.cos(z / 700) + 12 * Math.sin(x / 35) * Math.sin(z / 40);

function layerOf(lines: number, pointsOf = (_line: number) => POINTS): Draped {
  const layer = new Draped(new Scene());
  layer.setData(
    Array.from({ length: lines }, (_, line) => {
      const points = Array.from({ length: pointsOf(line) }, (_, i) =>
        frame.toGeo((line % 50) * 500 + i * POINT_GAP_M, Math.floor(line / 50) * 400 + i * 20),
      );
      return { lon: points.map(([lon]) => lon), lat: points.map(([, lat]) => lat) };
    }),
  );
  layer.place(frame, ground);
  return layer;
}

async function redrape(): Promise<Figure[]> {
  const layer = layerOf(5000);
  const run = (riseM: number) => {
    const startMs = performance.now();
    layer.redrape((x, z) => ground(x, z) + riseM);
    return performance.now() - startMs;
  };
  // Warms up with a rise that differs each time, ending at 9 m. Below, the first run(20) therefore
  // changes every height by 11 m and the second changes none, so their order matters.
  for (let i = 1; i < 10; i++) run(i);
  return [
    { name: 'Redraping 5000 lines on new ground', value: `${run(20).toFixed(1)} ms` },
    { name: 'Redraping 5000 lines on the same ground', value: `${run(20).toFixed(1)} ms` },
  ];
}

async function cut(layer: Draped, tol: number): Promise<Slice[]> {
  const slices: Slice[] = [];
  for (let done = false; !done; ) {
    slices.push(
      timeSlice(() => {
        // Each step gets SLICE_MS as its budget, and the loop ends only once a step reports that
        // it is done.
        done = layer.cutStep({ heightAt: ground, tol, epoch: 0 }, null, SLICE_MS).done;
      }),
    );
    await new Promise((next) => setTimeout(next)); // one a frame, as on the page
  }
  return slices;
}

/** The first of the cuts counts too: it runs before anything is compiled. */
async function benchCuts(name: string, makeLayer: () => Draped, tol = 1) {
  const [slices, pauses] = await withPauses(async () => {
    const all: Slice[] = [];
    // A new layer for each cut, since a finished one has nothing left to do. Making it is not part
    // of any slice.
    for (let i = 0; i < CUTS; i++) all.push(...(await cut(makeLayer(), tol)));
    return all;
  });
  const total = slices.reduce((sum, { ms }) => sum + ms, 0);
  return [
    {
      name: `Cutting ${name}`,
      value: `${(total / CUTS).toFixed(0)} ms in ${Math.round(slices.length / CUTS)} slices`,
    },
    ...figuresOf(slices, pauses),
  ];
}

/**
 * The first two cut 2000 lines of 30 points, 60,000 in all; the last has 50,000 points in a single
 * line.
 */
async function cutToSurface(): Promise<Figure[]> {
  return [
    ...(await benchCuts('2000 lines', () => layerOf(2000))),
    ...(await benchCuts('2000 lines to 20 cm', () => layerOf(2000), 0.2)),
    ...(await benchCuts('a line of 50000 points', () => layerOf(1, () => 50_000))),
  ];
}

export const benchRedrape: Bench = (take) => take(redrape);

export const benchSurfaceCut: Bench = (take) => take(cutToSurface);
