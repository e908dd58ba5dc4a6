// What it costs to lay lines on the ground anew, as finer heights land, and to cut them to the surface.
import { PerformanceObserver } from 'node:perf_hooks';
import { Scene } from 'three';
import { Frame } from '../client/geo/frame.ts';
import { Draped } from '../client/ground/draped/draped.ts';

const POINTS = 30;
const POINT_GAP_M = 60;
const SLICE_MS = 5;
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

interface Slice {
  startMs: number;
  ms: number;
  /** Of the whole process: less than `ms` when other processes held it up. */
  cpuMs: number;
}

async function cut(layer: Draped, tol: number): Promise<Slice[]> {
  const slices: Slice[] = [];
  for (let done = false; !done; ) {
    const cpu = process.cpuUsage();
    const startMs = performance.now();
    done = layer.cutStep({ heightAt: ground, tol, epoch: 0 }, null, SLICE_MS).done;
    const ms = performance.now() - startMs;
    const { user, system } = process.cpuUsage(cpu);
    slices.push({ startMs, ms, cpuMs: (user + system) / 1000 });
    await new Promise((next) => setTimeout(next)); // one a frame, as on the page
  }
  return slices;
}

/** The first of the cuts counts too: it runs before anything is compiled. */
async function benchCuts(name: string, makeLayer: () => Draped, tol = 1) {
  const pauses: PerformanceEntry[] = [];
  const observer = new PerformanceObserver((list) => pauses.push(...list.getEntries()));
  observer.observe({ entryTypes: ['gc'] });
  const slices: Slice[] = [];
  for (let i = 0; i < CUTS; i++) slices.push(...(await cut(makeLayer(), tol)));
  await new Promise((next) => setTimeout(next, 50)); // the last pauses are told late
  observer.disconnect();

  const pausedMs = ({ startMs, ms }: Slice) =>
    pauses
      .filter(({ startTime }) => startTime >= startMs && startTime < startMs + ms)
      .reduce((sum, { duration }) => sum + duration, 0);
  slices.sort((a, b) => a.ms - b.ms);
  const over = slices.filter(({ ms }) => ms > SLICE_MS);
  const collected = over.filter((slice) => slice.ms - pausedMs(slice) <= SLICE_MS);
  const heldUp = over.filter((slice) => !collected.includes(slice) && slice.cpuMs <= SLICE_MS);
  const longest = slices.at(-1) as Slice;
  const total = slices.reduce((sum, { ms }) => sum + ms, 0);
  return [
    {
      name: `Cutting ${name}`,
      value: `${(total / CUTS).toFixed(0)} ms in ${Math.round(slices.length / CUTS)} slices`,
    },
    { name: '  Middle slice', value: `${slices[slices.length >> 1]?.ms.toFixed(1)} ms` },
    {
      name: '  Longest slice',
      value: `${longest.ms.toFixed(1)} ms, ${pausedMs(longest).toFixed(1)} of them garbage collection; ${longest.cpuMs.toFixed(1)} ms of CPU time`,
    },
    {
      name: `  Slices over ${SLICE_MS} ms`,
      value: `${over.length} of ${slices.length}; ${collected.length} by garbage collection, ${heldUp.length} by waiting for a processor`,
    },
  ];
}

export async function benchSurfaceCut(): Promise<{ name: string; value: string }[]> {
  return [
    ...(await benchCuts('2000 lines', () => layerOf(2000))),
    ...(await benchCuts('2000 lines to 20 cm', () => layerOf(2000), 0.2)),
    ...(await benchCuts('a line of 50000 points', () => layerOf(1, () => 50_000))),
  ];
}
