import { expect, test, vi } from 'vitest';
import { type ParsedGpx, parseGpx } from '../../route/document/parse-gpx.ts';
import { answerGpx, type GpxQuestion } from './gpx-answer.ts';
import { gpxLegs } from './gpx-legs.ts';
import { outlineOf } from './gpx-outline.ts';
import { makeTrack } from './gpx-track.ts';
import { type GpxWorker, readGpx } from './read-gpx.ts';

/** A walk due north of so many points, each 11.1 m on and 10 m up. */
function walk(points: number, withHeights = points): ParsedGpx['segs'][number] {
  const all = Array.from({ length: points }, (_, i) => i);
  return {
    lon: all.map(() => 11),
    lat: all.map((i) => 47 + i / 10_000),
    ele: all.map((i) => (i < withHeights ? 1000 + 10 * i : Number.NaN)),
  };
}

test('tells the gain of a file only when enough of its points have a height', () => {
  const gainOf = (known: number) =>
    outlineOf({ name: '', notes: [], segs: [walk(100, known)] }).fileGain;
  expect(gainOf(79)).toBeNull();
  expect(gainOf(80)).toEqual({ up: 790, down: 0 });
});

test('draws a track of any number of points with some thousands, short parts with enough', () => {
  const outline = outlineOf({ name: '', notes: [], segs: [walk(40_000), walk(3)] });
  const { dense, length } = makeTrack(outline, 10);
  const counts = dense.map(({ lon }) => lon.length);
  expect(counts[0]).toBeGreaterThan(4000);
  expect(counts[0]).toBeLessThanOrEqual(5002);
  expect(counts[1]).toBeGreaterThanOrEqual(3);
  expect(dense[0]!.L / length).toBeCloseTo(1, 2);
});

test('draws the longest of very many parts, also when all are as long', () => {
  const segs = [...Array.from({ length: 1200 }, () => walk(2)), walk(5)];
  const { stretches } = outlineOf({ name: '', notes: [], segs });
  expect([stretches.length, stretches.at(-1)!.lat.length]).toEqual([1000, 5]);
});

test('the editor gets every tour of many winters, also of few points, and no endless lines', () => {
  const read = (count: number, points: number, apartDeg: number) => {
    const line = Array.from({ length: points }, (_, i) => {
      return `<trkpt lon="11" lat="${46 + ((i * apartDeg) % 40)}"/>`;
    }).join('');
    return gpxLegs(`<gpx><trk>${`<trkseg>${line}</trkseg>`.repeat(count)}</trk></gpx>`).lines;
  };
  for (const lines of [read(1000, 150, 0.0009), read(1000, 15, 0.01)]) {
    expect(lines).toHaveLength(1000);
    expect(lines.reduce((sum, { s }) => sum + s.length, 0)).toBeLessThan(500_000);
  }
  expect(read(1000, 2, 1).length).toBeLessThan(200);
  expect(() => read(1, 1000, 17)).toThrow('no tour in that file');
});

test('a rest adds nothing to a tour, and a zigzag up a steep slope takes nothing from it', () => {
  // A position each 10 seconds: 5 m on, in 40 turns of 30 m, each 8 m above the last.
  const zigzag = Array.from({ length: 241 }, (_, i) => {
    const inTurn = i % 12;
    return [5 * (inTurn < 6 ? inTurn : 12 - inTurn), (i * 8) / 6];
  });
  const rest = Array.from({ length: 270 }, (_, i) => [
    6 * Math.sin(i),
    160 + 6 * Math.cos(1.7 * i),
  ]);
  const lengthsOf = (metres: number[][]) => {
    const points = metres.map(([east = 0, north = 0]) => {
      const [lon, lat] = [11 + east / 75_920, 47 + north / 111_320];
      return `<trkpt lon="${lon}" lat="${lat}"/>`;
    });
    const text = `<gpx><trk><trkseg>${points.join('')}</trkseg></trk></gpx>`;
    return [outlineOf(parseGpx(text)).length, gpxLegs(text).lines[0]!.L];
  };
  const walkedM = 240 * Math.hypot(5, 8 / 6);
  for (const line of [zigzag, zigzag.toSpliced(120, 0, ...rest)]) {
    const [shown = 0, edited] = lengthsOf(line);
    expect(Math.abs(shown - walkedM)).toBeLessThan(30);
    expect(edited).toBeCloseTo(shown, 3);
  }
});

test('asks about some dozens of places of all parts', () => {
  const probesOf = (...segs: ParsedGpx['segs']) => outlineOf({ name: '', notes: [], segs }).probes;
  expect(probesOf(walk(5), walk(4))).toHaveLength(9);
  expect(probesOf(walk(3000), walk(3000))).toHaveLength(60);
});

const workerThat =
  (answer: (worker: GpxWorker, question: GpxQuestion) => void) => (): GpxWorker => {
    const worker: GpxWorker = {
      onmessage: null,
      onerror: null,
      terminate: () => {},
      postMessage: (question) => answer(worker, question),
    };
    return worker;
  };
test.each<[string, () => GpxWorker]>([
  [
    'a worker',
    workerThat(async (worker, question) =>
      worker.onmessage?.({ data: await answerGpx(question) } as MessageEvent),
    ),
  ],
  [
    'the page when its worker breaks',
    workerThat((worker) => worker.onerror?.(new Event('error') as ErrorEvent)),
  ],
  [
    'the page when none can start',
    () => {
      throw new Error('no workers here');
    },
  ],
])('reads a track with %s, and tells why it refuses one', async (_, spawn) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const ask = (text: string) =>
    readGpx({ reading: 'outline', file: { text: async () => text } }, spawn);
  const text = '<gpx><rte><rtept lon="11" lat="47"/><rtept lon="11" lat="48"/></rte></gpx>';
  const { stretches } = await ask(text);
  expect(stretches.map(({ lat }) => lat)).toEqual([[47, 48]]);
  await expect(ask('<kml/>')).rejects.toThrow('that file is not a GPX file');
});
