import { Scene } from 'three';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { cm, FREEDOM, METRIC, setRef } from '../../core/language/units.ts';
import { Frame } from '../../geo/frame.ts';
import { GPX_EXTENSION } from '../../route/document/gpx.ts';
import type { GpxViewerHost } from './gpx-host.ts';
import { createGpx } from './gpx-viewer.ts';

function element() {
  const parts: unknown[] = [];
  return {
    hidden: false,
    classList: { add() {} },
    parts,
    append: (...more: unknown[]) => void parts.push(...more),
    replaceChildren: (...all: unknown[]) => void parts.splice(0, parts.length, ...all),
    after() {},
  };
}
vi.stubGlobal('document', { createElement: element });
vi.spyOn(console, 'warn').mockImplementation(() => {});

const frame = new Frame({ lon0: 11, lat0: 47, latRef: 46.5 });

/** Degrees north. Beyond it lie no files of the ground. */
const EDGE = 47.1;

/** It looks at the Alps. No forecast lies between the 3rd and the 10th meridian. */
function viewerIn() {
  const clock = fakeRuntime();
  const land = { heightM: Number.NaN, resM: Number.NaN, region: 'alps' };
  const ts = { finestHeightAt: () => land.heightM, finestResAt: () => land.resM, shared: {} };
  const calls = {
    toast: vi.fn(),
    switchRegion: vi.fn(async () => {}),
    opens: () => {},
    set: vi.fn(),
    claim: vi.fn(),
    release: vi.fn(),
    routeTemp: vi.fn(async () => ({ invalidate() {} })),
    flyTo: vi.fn(),
  };
  const host = {
    ...calls,
    scene: new Scene(),
    clock,
    ground: () => ({ ts, frame }),
    covered: (lon: number) => lon >= 10 || lon < 3,
    regionFor: (lon: number) => (lon < 3 ? 'pyrenees' : 'alps'),
    region: () => land.region,
    source: () => ({
      sampleAt: () => ({ h: land.heightM, slope_deg: Number.NaN, aspect_deg: Number.NaN }),
      valueAt: () => ({ depth: 1.27, change: 0 }),
    }),
    fmtSnow: (metres: number) => cm(100 * metres),
    info: element(),
    actions: [],
    strip: () => calls,
    cursor() {},
    poke() {},
    farther: () => 1,
  };
  const told = () => JSON.stringify(host.info.parts);
  /** The ground as its files have it, which are on their way. */
  const files = held();
  const filed = {
    /** Whether all of them could be read. */
    ensureUnder: vi.fn(() => files.ready.then(() => true)),
    forget() {},
    revision: 0,
    sampleAt: (_: number, lat: number) => ({
      h: lat < EDGE ? 2100 : Number.NaN,
      slope_deg: 30,
      aspect_deg: 0,
      isRough: false,
    }),
  };
  const viewer = createGpx(host as unknown as GpxViewerHost, filed);
  return { ...calls, clock, land, told, viewer, filed, readFiles: files.finish };
}
function fileAt(
  lon: number,
  name: string,
  { size = 1000, ready = Promise.resolve(), lats = [47, 47.01] } = {},
) {
  const points = lats
    .map((lat, i) => `<trkpt lon="${lon + (i % 2) / 1e5}" lat="${lat}"/>`)
    .join('');
  const text = `<gpx><trk><name>${name}</name><trkseg>${points}</trkseg></trk></gpx>`;
  return { size, text: () => ready.then(() => text) };
}

/** Longer than the first figures wait for the ground's files. */
const SOON_MS = 600;

function held() {
  let finish = () => {};
  const ready = new Promise<void>((done) => {
    finish = done;
  });
  return { ready, finish: () => finish() };
}

test('keeps the track that is shown when another file is refused', async () => {
  const { viewer, toast, set, clock } = viewerIn();
  expect(await viewer.load(fileAt(11, 'Ridge'))).toBe(true);
  await clock.advance(SOON_MS);
  expect(await viewer.load(fileAt(5, 'Far away'))).toBe(false);
  expect(await viewer.load(fileAt(11, 'Long', { size: 30_000_001 }))).toBe(false);
  expect(toast.mock.calls.map(([text]) => text)).toEqual([
    'Ridge: 1.11 km',
    'that tour is outside the Alps and Pyrenees maps',
    'that file is too large for a tour (30 MB limit)',
  ]);
  expect([viewer.loaded, set.mock.calls.length]).toEqual([true, 1]);
});

test('shows the newest file, and goes to no range for one that took longer to read', async () => {
  const { viewer, switchRegion, set, clock } = viewerIn();
  const { ready, finish } = held();
  const slow = viewer.load(fileAt(1, 'Slow', { ready }));
  expect(await viewer.load(fileAt(11, 'Quick'))).toBe(true);
  finish();
  expect(await slow).toBe(false);
  expect(switchRegion).not.toHaveBeenCalled();
  await clock.advance(SOON_MS);
  expect(set.mock.lastCall?.[1][0].name).toBe('Quick');

  expect(await viewer.load(fileAt(1, 'Pyrenees'))).toBe(true);
  expect(switchRegion).toHaveBeenCalledWith('pyrenees');
});

test('goes to the first tour on the map, however far away the others are', async () => {
  const { viewer, switchRegion, flyTo } = viewerIn();
  const tracks = [5, 11, 1].map((lon) => {
    return `<trkseg><trkpt lon="${lon}" lat="47"/><trkpt lon="${lon}" lat="47.02"/></trkseg>`;
  });
  const text = `<gpx><trk>${tracks.join('')}</trk></gpx>`;
  expect(await viewer.load({ size: 1000, text: async () => text })).toBe(true);
  expect(switchRegion).not.toHaveBeenCalled();
  expect(flyTo).toHaveBeenCalledWith(11, expect.closeTo(47.01), expect.anything());
});

test('leaves its profile to others while the map shows the other range', async () => {
  const { viewer, land, clock, claim, release, set, told } = viewerIn();
  await viewer.load(fileAt(11, 'Ridge'));
  await clock.advance(SOON_MS);
  const numbers = told();
  land.region = 'pyrenees';
  viewer.relocate();
  viewer.redrape();
  await clock.advance(SOON_MS);
  expect([release, claim, set].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
  expect(told()).toBe(numbers);
  land.region = 'alps';
  viewer.relocate();
  await clock.advance(SOON_MS);
  expect([release, claim, set].map(({ mock }) => mock.calls.length)).toEqual([1, 2, 2]);
  // A tour that was opened meanwhile keeps its own.
  expect(claim.mock.calls.map(([, , isUnder]) => isUnder)).toEqual([false, true]);
});

test('shows a file though others that come meanwhile cannot be shown', async () => {
  const { viewer } = viewerIn();
  const { ready, finish } = held();
  const slow = viewer.load(fileAt(11, 'Slow', { ready }));
  expect(await viewer.load({ size: 9, text: async () => 'a picture' })).toBe(false);
  expect(await viewer.load(fileAt(5, 'Far away'))).toBe(false);
  finish();
  expect(await slow).toBe(true);
});

test('offers the snow temperature also after its code could not be read at first', async () => {
  const { viewer, routeTemp, clock } = viewerIn();
  routeTemp.mockRejectedValueOnce(new Error('offline'));
  await viewer.load(fileAt(11, 'Ridge'));
  await clock.advance(60_000);
  expect(routeTemp).toHaveBeenCalledTimes(2);
});

test('reads a track again on ground that loads or grows finer under it, and leaves still ground alone', async () => {
  const { viewer, land, clock, set } = viewerIn();
  await viewer.load(fileAt(11, 'Ridge'));
  await clock.advance(SOON_MS);
  const shown = () => {
    const [{ h }] = set.mock.lastCall![1];
    return [h.length, h[0]];
  };
  expect(shown()).toEqual([113, Number.NaN]);
  Object.assign(land, { heightM: 2000, resM: 10 });
  viewer.redrape();
  await clock.advance(SOON_MS);
  expect(shown()).toEqual([113, 2000]);
  land.resM = 5;
  viewer.redrape();
  await clock.advance(SOON_MS);
  expect(shown()).toEqual([224, 2000]);

  const reads = set.mock.calls.length;
  viewer.redrape();
  await clock.advance(1000);
  expect(set).toHaveBeenCalledTimes(reads);
  await clock.advance(1000);
  expect(set).toHaveBeenCalledTimes(reads + 1); // the snow may be new
});

test('tells the snow along a track in a new unit', async () => {
  const { viewer, clock, told } = viewerIn();
  await viewer.load(fileAt(11, 'Ridge'));
  await clock.advance(SOON_MS);
  expect(told()).toContain('127 cm');
  onTestFinished(() => setRef(METRIC));
  setRef(FREEDOM);
  await clock.advance(SOON_MS);
  expect(told()).toContain('50 d');
});

test('tells a track from the ground as it is drawn from afar, and how coarse that is, until its files have come', async () => {
  const { viewer, land, clock, told, set, readFiles } = viewerIn();
  Object.assign(land, { heightM: 2000, resM: 52 });
  await viewer.load(fileAt(11, 'Ridge', { lats: [EDGE - 0.01, EDGE + 0.01] }));
  await clock.advance(SOON_MS);
  const heightM = () => set.mock.lastCall![1][0].h[0];
  expect([heightM(), told()]).toEqual([
    2000,
    expect.stringMatching(/steepest.*over 52 m.*a sample about every 52 m/),
  ]);
  readFiles();
  await clock.advance(SOON_MS);
  expect([heightM(), told()]).toEqual([
    2100,
    expect.stringMatching(/steepest.*over 20 m.*a sample about every 10 m/),
  ]);
});

test('a track over ground that is read in part may be steeper than what is told of it', async () => {
  const { viewer, clock, told, readFiles } = viewerIn();
  readFiles();
  await viewer.load(fileAt(11, 'Ridge', { lats: [EDGE - 0.01, EDGE + 0.01] }));
  await clock.advance(SOON_MS);
  expect(told()).toMatch(/loaded under 50 %/);
  expect(told()).toMatch(/average · steepest[^%]*30°[^%]*at least 30°/);
});

test('waits a moment for the files of the ground, so that figures and profile need not change', async () => {
  const { viewer, land, clock, set, readFiles } = viewerIn();
  Object.assign(land, { heightM: 2000, resM: 52 });
  await viewer.load(fileAt(11, 'Ridge'));
  await clock.advance(100);
  expect(set).not.toHaveBeenCalled();
  readFiles();
  await clock.advance(1000);
  expect(set.mock.calls.map(([, [{ h }]]) => h[0])).toEqual([2100]);
});

test('tells what the author of a tour warns of, and no lift as a climb', async () => {
  const { viewer, clock, told, set, filed, readFiles } = viewerIn();
  const steep = (_: number, lat: number) => ({ h: 2000 + 40_000 * (lat - 47), slope_deg: 30 });
  Object.assign(filed, { sampleAt: steep });
  readFiles();
  const part = (mode: string, ...lats: number[]) => {
    const points = lats.map(
      (lat) => `<trkpt lon="11" lat="${lat}"><ele>${lat * 1e4}</ele></trkpt>`,
    );
    const own = `<extensions><v:mode>${mode}</v:mode><v:ref>Gipfelbahn</v:ref></extensions>`;
    return `<trkseg>${points.join('')}${own}</trkseg>`;
  };
  const show = async (root: string) => {
    const note = '<wpt lon="11" lat="47.015"><name>Crevasses!</name><type>note</type></wpt>';
    const track = `<trk>${part('lift', 47, 47.01)}${part('skin', 47.01, 47.02)}</trk>`;
    await viewer.load({ size: 9, text: async () => `<${root}>${note}${track}</gpx>` });
    await clock.advance(SOON_MS);
    const [, [lift], , marks] = set.mock.lastCall!;
    return [told().match(/[+−]\d+ m|Crevasses!/g), lift.name, marks.length];
  };
  const own = ['+400 m', '+100 m', 'Crevasses!'];
  expect(await show(`gpx xmlns:v="${GPX_EXTENSION}"`)).toEqual([own, 'Gipfelbahn', 1]);
  expect(await show('gpx')).toEqual([['+800 m', '+200 m'], '', 0]);
});

test('asks for the ground that could not be read until it has come, and no longer than for that track', async () => {
  const { viewer, clock, set, filed } = viewerIn();
  filed.ensureUnder.mockResolvedValue(false);
  await viewer.load(fileAt(11, 'Ridge'));
  await clock.advance(SOON_MS);
  const reads = set.mock.calls.length;
  filed.revision++;
  await clock.advance(2000);
  expect(set).toHaveBeenCalledTimes(reads + 1);
  const asked = filed.ensureUnder.mock.calls.length;
  filed.ensureUnder.mockResolvedValue(true);
  await viewer.load(fileAt(11, 'Next'));
  await clock.advance(100_000);
  expect(filed.ensureUnder).toHaveBeenCalledTimes(asked + 1);
});

test('stays as long in the profile when it is drawn finer, so that a walk along it goes on', async () => {
  const { viewer, land, clock, set } = viewerIn();
  // Every four metres, a little to and fro.
  await viewer.load(
    fileAt(11, 'Ridge', { lats: Array.from({ length: 200 }, (_, i) => 47 + i / 27_000) }),
  );
  const lengths: number[] = [];
  for (const resM of [10, 2]) {
    land.resM = resM;
    viewer.redrape();
    await clock.advance(SOON_MS);
    const [{ s }] = set.mock.lastCall![1];
    lengths.push(s.length, s.at(-1));
  }
  const [coarse, metres, fine, sameMetres] = lengths as [number, number, number, number];
  expect(fine).toBeGreaterThan(coarse);
  expect(sameMetres).toBeCloseTo(metres, 3);
});
