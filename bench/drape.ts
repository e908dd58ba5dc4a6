// What it costs to lay lines on the ground anew, as finer heights land, and to cut them to the surface.
import { Scene } from 'three';
import { Frame } from '../client/geo/frame.ts';
import { Draped } from '../client/ground/draped/draped.ts';

const POINTS = 30;
const POINT_GAP_M = 60;
const SLICE_MS = 5;

const frame = new Frame({ lon0: 11, lat0: 47, latRef: 46.5 });

/** Ridges of some hundred metres with humps of some ten on them. */
const ground = (x: number, z: number) =>
  2000 + 300 * Math.sin(x / 900) * Math.cos(z / 700) + 12 * Math.sin(x / 35) * Math.sin(z / 40);

function layerOf(lines: number): Draped {
  const layer = new Draped(new Scene());
  layer.setData(
    Array.from({ length: lines }, (_, line) => {
      const points = Array.from({ length: POINTS }, (_, i) =>
        frame.toGeo((line % 50) * 500 + i * POINT_GAP_M, Math.floor(line / 50) * 400 + i * 20),
      );
      return { lon: points.map(([lon]) => lon), lat: points.map(([, lat]) => lat) };
    }),
  );
  layer.place(frame, ground);
  return layer;
}

export async function benchRedrape(): Promise<{ name: string; value: string }[]> {
  const layer = layerOf(5000);
  const run = (riseM: number) => {
    const startMs = performance.now();
    layer.redrape((x, z) => ground(x, z) + riseM);
    return performance.now() - startMs;
  };
  for (let i = 1; i < 10; i++) run(i);
  return [
    { name: 'Redraping 5000 lines on new ground', value: `${run(20).toFixed(1)} ms` },
    { name: 'Redraping 5000 lines on the same ground', value: `${run(20).toFixed(1)} ms` },
  ];
}

export async function benchSurfaceCut(): Promise<{ name: string; value: string }[]> {
  const cut = async () => {
    const layer = layerOf(2000);
    const slices: number[] = [];
    for (let done = false; !done; ) {
      const startMs = performance.now();
      done = layer.cutStep({ heightAt: ground, tol: 1, epoch: 0 }, null, SLICE_MS).done;
      slices.push(performance.now() - startMs);
      await new Promise((next) => setTimeout(next)); // one a frame, as on the page
    }
    return slices.sort((a, b) => a - b);
  };
  await cut();
  const slices = await cut();
  const total = slices.reduce((a, b) => a + b, 0);
  return [
    { name: 'Cutting 2000 lines', value: `${total.toFixed(0)} ms in ${slices.length} slices` },
    { name: `Longest slice of ${SLICE_MS} ms`, value: `${slices.at(-1)?.toFixed(1)} ms` },
    { name: 'Middle slice', value: `${slices[slices.length >> 1]?.toFixed(1)} ms` },
  ];
}
