import { Vector3 } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { NO_SKI_STATUS, type SkiStatus } from '../../extras/status/live-status.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { CAM_FLAT_D1, cameraRamps } from '../../geo/view-ramps.ts';
import { wantedTilt } from '../../map/far/tilt.ts';
import type { FlyToOptions } from '../../map/map-handle.ts';
import { addLeg, addVariant, splitLeg } from '../../route/document/edit.ts';
import { exampleTour } from '../../route/document/example-tour.ts';
import { toGpx } from '../../route/document/gpx.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addNote, noteAnchor, notes } from '../../route/document/notes.ts';
import { legs, nodes } from '../../route/document/read.ts';
import { isSameWork } from '../../route/document/same-tour.ts';
import { serialize } from '../../route/document/text.ts';
import type { LegRef, SavedMapView } from '../../route/document/types.ts';
import { validate } from '../../route/document/validate.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { classifyGraphParts } from '../../tour/parts/by-slope.ts';
import { beside, cone, fakeEditor, SUMMIT } from '../fake-editor.ts';
import type { TourEditorHost } from '../host.ts';
import type { EditorPanel, GroundBrush, RouteOnMap, RouteReading, ToursOnShow } from '../rooms.ts';
import { replaceTour } from '../state.ts';
import { readSharedTour, readTourFile } from './read-tour-file.ts';
import { createTourFiles } from './tour-files.ts';

// The page reads GPX itself where no worker can start, and says so.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const gpxOf = (line: readonly LonLat[]) =>
  `<gpx><trk><name>Sunday</name><trkseg>${line
    .map(([lon, lat]) => `<trkpt lon="${lon}" lat="${lat}"/>`)
    .join('')}</trkseg></trk></gpx>`;

const [hutLon, hutLat] = beside(-1000, 40);
const places = {
  huts: async () => [{ kind: 'hut', name: 'Karhütte', lon: hutLon, lat: hutLat }],
  stops: async () => [],
  places: () => [{ kind: 'peak', name: 'Karspitze', lon: SUMMIT[0], lat: SUMMIT[1] }],
};

test('a recorded track is cut where it turns from climb to descent, and names what it touches', async () => {
  const editor = fakeEditor({ host: places });
  const track = gpxOf([beside(-2500), beside(-1200), beside(-600), SUMMIT, beside(1500)]);
  const doc = await readTourFile(new File([track], 'track.gpx'), editor);
  expect(legs(doc).map(({ properties }) => properties.mode)).toEqual(['skin', 'skin', 'ski']);
  expect(nodes(doc).map(({ properties }) => properties.name)).toContain('Karhütte');
  expect(doc.velmora).toMatchObject({ title: 'Sunday', titleAuto: false });
});

test.each([
  { when: 'while it opens', isBackSoon: true, isDrawnOn: false, last: 'ski' },
  { when: 'later', isBackSoon: false, isDrawnOn: false, last: 'ski' },
  { when: 'once somebody has drawn on it', isBackSoon: false, isDrawnOn: true, last: 'boot' },
])('a track is cut by ground that comes $when, but never at the cost of own work', async (way) => {
  vi.stubGlobal('dispatchEvent', () => true);
  let isOnline = false;
  const heightAt: typeof cone = (...at) => {
    if (!isOnline) throw new TypeError('Failed to fetch');
    return cone(...at);
  };
  const room = () => ({ l: 0, t: 0, r: 1000, b: 700 });
  const showRange = () => {
    isOnline = way.isBackSoon;
    return true;
  };
  const editor = fakeEditor({ heightAt, host: { ...places, flyTo() {}, room, showRange } });
  const changed = vi.spyOn(editor, 'changed');
  const { host, rooms, runtime, state } = editor;
  state.active = true;
  state.doc.velmora.title = 'Before';
  const text = async () => gpxOf([beside(-2500), SUMMIT, beside(1500)]);
  await createTourFiles(editor).open({ name: 'track.gpx', text });
  if (way.isDrawnOn) addLeg(state.doc, { coords: [beside(1500), beside(900)], mode: 'boot' });
  if (!way.isBackSoon) {
    isOnline = true;
    changed.mockClear();
    await vi.waitFor(async () => {
      await runtime.advance(10_000);
      expect(changed).toHaveBeenCalled();
    });
  }
  const modes = legs(state.doc).map(({ properties }) => properties.mode);
  expect(modes).toEqual(['skin', 'skin', way.last]);
  await host.drafts.write(state);
  expect(host.drafts.isFile(state.doc)).toBe(!way.isDrawnOn);
  rooms.history.undo();
  expect(state.doc.velmora.title).toBe('Before');
});

test('a tour is told as known in part until its ground has come', async () => {
  const editor = fakeEditor();
  const line = [beside(-2000), beside(-1000)];
  addLeg(editor.state.doc, { coords: line, mode: 'skin' });
  const files = createTourFiles(editor);
  expect(files.summary()).toMatchObject({ isGroundUnread: true, sum: { hmax: Number.NaN } });
  await editor.terrain.ensure(line);
  editor.state.samples.clear();
  expect(files.summary()).toMatchObject({ isGroundUnread: false });
});

test('whoever looks at a tour reads that a slide would go over a cliff', () => {
  const editor = fakeEditor();
  addLeg(editor.state.doc, { coords: [beside(-2000), beside(-1000)], mode: 'skin' });
  const [leg] = legs(editor.state.doc).map((each) => editor.rooms.legs.sample(each));
  const all = (value: number) => new Float32Array(leg.s.length).fill(value);
  const found = { on: all(0), msa: all(30), under: all(0), underDist: all(0), below: all(38) };
  Object.assign(leg, { hazards: found });
  expect(createTourFiles(editor).summary().cliff).toMatch(/^On 1000 m .* cliff .* 40 m/);
});

test('a track over all the Alps is refused before its ground is asked for', async () => {
  const rows = Array.from({ length: 20 }, (_, row): LonLat[] => {
    const [west, east]: LonLat[] = [6, 16].map((lon) => [lon, 47.5 - row / 10]);
    return row % 2 ? [east, west] : [west, east];
  });
  const ensure = () => Promise.reject(new Error('more ground than a device can hold'));
  const terrain = { ensure, heightAt: () => Number.NaN };
  const reading = readTourFile(new File([gpxOf(rows.flat())], 'wide.gpx'), {
    host: places,
    terrain,
  });
  await expect(reading).rejects.toThrow('could not read that file');
});

test('what the page has written as GPX comes back leg by leg', async () => {
  const tour = newRoute({ title: 'Own' });
  const ref = { src: 'gpx', kind: 'lift', name: 'Karbahn' } as const;
  addLeg(tour, { coords: [beside(-2500), beside(-1500)], mode: 'lift', ref });
  addLeg(tour, { coords: [beside(-1500), SUMMIT], mode: 'boot' });
  const [start, , , top] = nodes(tour);
  Object.assign(start.properties, { kind: 'bus', name: 'Vent Ortsmitte' });
  top.properties.kind = 'summit';
  addNote(tour, { coords: [beside(-900), beside(-700)], text: 'Cornice: stay left' });
  const doc = await readTourFile(
    { name: 'own.gpx', text: async () => toGpx(tour) },
    fakeEditor({ host: places }),
  );
  expect(legs(doc).map(({ properties: { mode, ref: own } }) => [mode, own?.name])).toEqual([
    ['lift', 'Karbahn'],
    ['boot', undefined],
  ]);
  expect(nodes(doc).map(({ properties: { kind, name } }) => [kind, name])).toEqual([
    ['bus', 'Vent Ortsmitte'],
    ['via', undefined],
    ['summit', undefined],
  ]);
  const [note, ...others] = notes(doc);
  expect([note.properties.text, others]).toEqual(['Cornice: stay left', []]);
  expect(metresApart(noteAnchor(note)!, beside(-800))).toBeLessThan(1);
  expect(validate(doc)).toEqual([]);
});

test('a tour that comes back as a file is the same work, and takes the place of none', async () => {
  const tour = newRoute({ title: 'Ridge' });
  addLeg(tour, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  const file = { name: 'ridge.tour', text: async () => serialize(tour) };
  const doc = await readTourFile(file, fakeEditor({ host: places }));
  expect([isSameWork(doc, tour), doc.velmora.id === tour.velmora.id]).toEqual([true, false]);
});

test('a tour tells of the gaps on its chosen way, whoever has kept or copied it', () => {
  const editor = fakeEditor();
  const { doc } = editor.state;
  const { summary } = createTourFiles(editor);
  addLeg(doc, { coords: [beside(-2500), beside(-3000)], mode: 'skin', back: true });
  const afterPause = { coords: [beside(-2475), beside(-2000)], mode: 'skin', brk: true } as const;
  addLeg(doc, afterPause);
  expect(summary().hasGaps).toBe(false);
  const last = addLeg(doc, { coords: [beside(-900), SUMMIT], mode: 'skin', brk: true });
  expect(summary().hasGaps).toBe(true);

  const from = legs(doc)[1].properties.to;
  const to = splitLeg(doc, last, 0, beside(-500))!.node;
  const variant = addVariant(doc, { from, to });
  addLeg(doc, { coords: [beside(-2000), beside(-500)], mode: 'skin', variant, from, to });
  editor.state.vid = variant;
  expect(summary().hasGaps).toBe(false);
});

test('whoever looks at a tour gets its ways, with the words on when to take them', () => {
  const editor = fakeEditor();
  replaceTour(editor.state, { doc: exampleTour() });
  const { variants } = createTourFiles(editor).summary();
  expect(variants?.map(({ condition }) => condition)).toEqual(['', 'in firn', '']);
});

test('whoever looks at a tour reads what of it is closed, as soon as the resort tells', async () => {
  let open: boolean | null = null;
  let tell = () => {};
  const status = { stale: false, name: '', url: '', updated: '', savedAt: 0, fail: null };
  const resort: SkiStatus = {
    ...NO_SKI_STATUS,
    of: ({ k }) => ({ ...status, open: k === 'ice' || open }),
    onChange(changed) {
      tell = changed;
    },
  };
  let read: string | undefined;
  const render = () => {
    read = createTourFiles(editor).summary().closed;
  };
  const panel = { render } as EditorPanel;
  const editor = fakeEditor({ host: { skiStatus: () => resort }, rooms: { panel } });
  editor.state.viewing = true;
  const lift = { src: 'openskimap', kind: 'lift' } as const;
  const run = { src: 'openskimap', kind: 'run' } as const;
  for (const [kind, k, name] of [
    [lift, 'kar', 'Karbahn'],
    [run, 'nord', 'Kar Nord'],
    [lift, 'kar', 'Karbahn'],
    [lift, 'ice', 'Eisbahn'],
  ] as const) {
    const ref: LegRef = { ...kind, id: k, name, area: ['kar', 'Kar'], k };
    const mode = kind === lift ? 'lift' : 'piste';
    addLeg(editor.state.doc, { coords: [beside(-2500), beside(-1500)], mode, ref });
  }
  render();
  await editor.runtime.advance(1000);
  expect(read).toBe('');
  open = false;
  tell();
  await editor.runtime.advance(1000);
  expect(read).toBe('Karbahn, Kar Nord: Closed.');
});

test('a tour that somebody has shared passes for none that a club has mapped', () => {
  const tour = newRoute({ title: 'Nice' });
  tour.velmora.mapped = { traverse: false, difficulty: '', credit: [{ text: 'Alpine club' }] };
  expect(serialize(readSharedTour(serialize(tour)))).not.toContain('Alpine club');
});

test('a file that holds no tour leaves the present one untouched, and says why', async () => {
  const editor = fakeEditor({ host: places });
  const before = serialize(editor.state.doc);
  const files = createTourFiles(editor);
  const broken = ['', '{"type":"FeatureCollection"}', '<gpx/>', serialize(newRoute()), '<html>'];
  for (const text of broken) await files.open({ name: 'x.tour', text: async () => text });
  const text = () => Promise.reject(new Error('nobody reads so much'));
  await files.open({ name: 'huge.gpx', size: 31e6, text });
  expect(editor.toasts.pop()).toContain('30 MB');
  expect(serialize(editor.state.doc)).toBe(before);
  expect(editor.toasts).toHaveLength(broken.length);
  expect(editor.toasts.every((text) => text.length > 10)).toBe(true);
});

test('a tour opens though a file that came while it was read holds none', async () => {
  const flyTo = () => {};
  const room = () => ({ l: 0, t: 0, r: 1000, b: 700 });
  const editor = fakeEditor({ host: { ...places, flyTo, room } });
  vi.stubGlobal('dispatchEvent', () => true);
  const tour = newRoute({ title: 'Slow' });
  addLeg(tour, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  const files = createTourFiles(editor);
  let finish: (text: string) => void = () => {};
  const read = new Promise<string>((done) => {
    finish = done;
  });
  const slow = files.open({ name: 'slow.tour', text: () => read });
  await files.open({ name: 'x.tour', text: async () => '<html>' });
  finish(serialize(tour));
  await slow;
  expect(editor.state.doc.velmora.title).toBe('Slow');
});

test('who keeps a mapped tour gets the parts that the ground gave it, and its file those of the network', async () => {
  const [lon, lat] = SUMMIT;
  const places = new Map([['s', { id: 's', kind: 'summit', lon, lat }]]);
  const tourGraph = () => ({ places, connections: new Map(), rules: null }) as never;
  const handOver = vi.fn<(name: string, text: string) => void>();
  const onShow = { isUntouched: () => true } as ToursOnShow;
  const editor = fakeEditor({ host: { tourGraph, handOver }, rooms: { onShow } });
  const keep = vi.fn<(event: CustomEvent<{ text: string }>) => void>();
  vi.stubGlobal('dispatchEvent', keep);
  const { doc } = Object.assign(editor.state, { viewing: true });
  addLeg(doc, { coords: [SUMMIT, beside(-2500)], mode: 'ski' });
  Object.assign(legs(doc)[0]!.properties, { part: 'glide' });
  await createTourFiles(editor).save();

  const partIn = (text = '') => legs(JSON.parse(text))[0]?.properties.part;
  const [kept, file] = [keep.mock.lastCall?.[0].detail.text, handOver.mock.lastCall?.[1]];
  expect([partIn(kept), partIn(file)]).toEqual(['glide', 'ski']);
});

test('the climb of a mapped tour is one leg in a GPX file and in the editor, in however many the slope cuts it', async () => {
  const handOver = vi.fn<(name: string, text: string) => void>();
  const editor = fakeEditor({ host: { handOver } });
  const { doc } = editor.state;
  addLeg(doc, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  classifyGraphParts(doc, (_, lat) => Math.max(0, 4e4 * (lat - beside(-1200)[1])));
  expect(legs(doc).map(({ properties }) => properties.part)).toEqual(['slog', 'climb']);
  const files = createTourFiles(editor);
  await files.exportGpx();

  const gpx = handOver.mock.lastCall?.[1];
  expect(gpx).toContain('<cmt>Skin up</cmt>');
  expect(gpx?.match(/<trkseg>/g)).toHaveLength(1);
  expect(gpx).not.toContain('transition');
  expect(legs(doc)).toHaveLength(2);
  await files.open({ name: 'x.tour', text: async () => serialize(doc) });
  expect(legs(editor.state.doc)).toHaveLength(1);
});

test('what goes out is the tour whose button was pressed, or none', async () => {
  const publishTour = vi.fn<TourEditorHost['publishTour']>(async () => {});
  const finish = async () => replaceTour(editor.state, { doc: other });
  const reading = { isBehind: true, finish } as unknown as RouteReading;
  const editor = fakeEditor({
    host: { publishTour, viewState: () => ({}) as SavedMapView },
    rooms: { reading },
  });
  const other = newRoute({ title: "Nobody's business" });
  for (const doc of [editor.state.doc, other]) {
    addLeg(doc, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  }
  await createTourFiles(editor).publish();
  expect(publishTour).not.toHaveBeenCalled();
  expect(editor.toasts).toEqual(['that did not work']);
  await createTourFiles(editor).publish();
  expect(publishTour.mock.lastCall?.[1].velmora.id).toBe(other.velmora.id);
});

test('the paint of an opened tour takes the place of the paint before it', async () => {
  const painted: string[] = [];
  const drawPaint = () => painted.push(editor.state.doc.velmora.title);
  const flyTo = () => {};
  const room = () => ({ l: 0, t: 0, r: 1000, b: 700 });
  const route = { drawPaint, square: () => {} } as unknown as RouteOnMap;
  const editor = fakeEditor({ host: { ...places, flyTo, room }, rooms: { route } });
  vi.stubGlobal('dispatchEvent', () => true);
  const tour = newRoute({ title: 'Painted' });
  addLeg(tour, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  const file = { name: 'x.tour', text: async () => serialize(tour) };
  await createTourFiles(editor).open(file);
  expect(new Set(painted)).toEqual(new Set(['Painted']));
});

test('on a slow link the map goes to an opened tour before its ground comes, and stays with who draws by then', async () => {
  const tour = newRoute();
  addLeg(tour, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  for (const isDrawnOn of [false, true]) {
    const flyTo = vi.fn<TourEditorHost['flyTo']>();
    const room = () => ({ l: 0, t: 0, r: 1000, b: 700 });
    const brush = { active: false } as GroundBrush;
    const plain = fakeEditor({ host: { flyTo, room }, rooms: { brush } });
    plain.state.active = true;
    const { after, advance } = plain.runtime;
    const ensure = () => new Promise<boolean>((come) => void after(9000, () => come(true)));
    const terrain = { ...plain.terrain, ensure };
    void createTourFiles({ ...plain, terrain }).openKept({ doc: tour, start: null });
    await advance(2000);
    expect(flyTo).toHaveBeenCalledTimes(1);
    if (isDrawnOn) plain.rooms.history.record();
    await advance(9000);
    expect(flyTo).toHaveBeenCalledTimes(isDrawnOn ? 1 : 2);
  }
});

test('a tour is framed for the ground near by, also from where the map lies flat', async () => {
  for (const exag of [0, 1, 3]) {
    const flyTo = vi.fn<(lon: number, lat: number, options: FlyToOptions) => void>();
    const room = () => ({ l: 0, t: 0, r: 1000, b: 700 });
    const editor = fakeEditor({ host: { flyTo, room, exag: () => exag } });
    addLeg(editor.state.doc, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
    await editor.terrain.ensure([beside(-2500), SUMMIT]);
    createTourFiles(editor).fit();
    const [lon, lat, { dist = 0, y = 0 }] = flyTo.mock.calls[0];
    expect([lon, lat].every(Number.isFinite)).toBe(true);
    expect(dist).toBeGreaterThan(2000);
    expect(dist).toBeLessThan(12_000);
    expect(y).toBeGreaterThan(1900);
  }
});

test('a long tour stands in the room that a panel leaves, though the map lies flat from so far away', async () => {
  const flyTo = vi.fn<(lon: number, lat: number, options: FlyToOptions) => void>();
  const room = { l: 0, t: 124, r: 400, b: 380 };
  const editor = fakeEditor({ host: { flyTo, room: () => room } });
  const line = [beside(-8000, -6000), beside(0, -1000), beside(8000, 5000)];
  addLeg(editor.state.doc, { coords: line, mode: 'skin' });
  await editor.terrain.ensure(line);
  createTourFiles(editor).fit();

  const [lon, lat, { dist = 0, az = 0 }] = flyTo.mock.calls[0];
  expect(dist).toBeGreaterThan(CAM_FLAT_D1);
  const { camera } = editor.host;
  const { clientWidth: width, clientHeight: height } = editor.host.canvas;
  camera.aspect = width / height;
  camera.updateProjectionMatrix();
  const frame = editor.host.frame()!;
  const [x, z] = frame.toWorld(lon, lat);
  const flat = wantedTilt(1, 1, cameraRamps(dist), 0, 0);
  const bearing = (az * Math.PI) / 180;
  const back = dist * Math.sin(flat);
  camera.position.set(
    x - back * Math.sin(bearing),
    dist * Math.cos(flat),
    z + back * Math.cos(bearing),
  );
  camera.lookAt(x, 0, z);
  camera.updateMatrixWorld();
  for (const at of line) {
    const [east, south] = frame.toWorld(...at);
    const seen = new Vector3(east, 0, south).project(camera);
    const [right, down] = [((1 + seen.x) * width) / 2, ((1 - seen.y) * height) / 2];
    expect(right).toBeGreaterThan(room.l);
    expect(right).toBeLessThan(room.r);
    expect(down).toBeGreaterThan(room.t);
    expect(down).toBeLessThan(room.b);
  }
});
