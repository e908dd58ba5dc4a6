import { expect, test, vi } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addWaypoint } from '../../route/document/paint.ts';
import { legs, nodes } from '../../route/document/read.ts';
import { serialize } from '../../route/document/text.ts';
import type { SavedMapView, TourDocument } from '../../route/document/types.ts';
import { asRecorded } from '../../tour/gpx/gpx-legs.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { tourOfLines } from '../files/read-tour-file.ts';
import { createTourFiles } from '../files/tour-files.ts';
import { createLegs } from '../legs/legs.ts';
import type { EditorContext, EditorRooms } from '../rooms.ts';
import { replaceTour } from '../state.ts';
import { createHistory } from './history.ts';
import { createToursOnShow } from './on-show.ts';

vi.stubGlobal('dispatchEvent', () => true);

function drawn(title: string, from = beside(-2500)) {
  const doc = newRoute({ title });
  addLeg(doc, { coords: [from, SUMMIT], mode: 'skin' });
  return doc;
}

function editorWith(change: (editor: EditorContext) => Partial<EditorContext> = () => ({})) {
  const rooms: { -readonly [Room in keyof EditorRooms]?: EditorRooms[Room] } = {};
  const plain = fakeEditor({ rooms });
  const changed = vi.fn(() => rooms.history!.saveDraft());
  const editor = { ...plain, changed, ...change(plain) };
  rooms.legs = createLegs(editor);
  rooms.history = createHistory(editor);
  rooms.onShow = createToursOnShow(editor);
  const { history, onShow } = rooms;
  const { drafts } = editor.host;
  const title = () => editor.state.doc.velmora.title;
  /** Of all that is stored. */
  const titles = async () => (await drafts.list()).map(({ draft }) => draft.doc.velmora.title);
  return { ...editor, changed, drafts, history, onShow, title, titles };
}

test('the reader’s own tour outlives looks at others, with its steps', async () => {
  const { changed, drafts, history, onShow, state, title, titles } = editorWith();
  history.record();
  replaceTour(state, { doc: drawn('Own') });
  changed();
  await onShow.put({ doc: drawn('A friend’s') });
  await onShow.put({ doc: drawn('Another’s') });
  expect([title(), drafts.last()?.doc.velmora.title]).toEqual(['Another’s', 'Own']);
  state.viewing = false;
  onShow.takeOff();
  expect([title(), await titles()]).toEqual(['Own', ['Own']]);
  history.undo();
  expect(legs(state.doc)).toEqual([]);
});

test('a tour that is edited takes the place of the reader’s own once something is changed in it', async () => {
  const { changed, drafts, history, onShow, state, title, titles } = editorWith();
  await drafts.write({ key: Symbol(), doc: drawn('Own'), start: null }); // on an earlier visit
  const edit = async () => {
    await onShow.put({ doc: drawn('A friend’s') });
    onShow.takeOver();
    Object.assign(state, { active: true, viewing: false });
    changed();
  };
  await edit();
  expect(await titles()).toEqual(['Own']);
  onShow.takeOff();
  expect([legs(state.doc), history.undoSteps]).toEqual([[], 0]);

  await edit();
  history.record();
  const { to } = legs(state.doc)[0].properties;
  addLeg(state.doc, { coords: [SUMMIT, beside(900)], mode: 'ski', from: to });
  changed();
  onShow.takeOff();
  expect([title(), ...(await titles())]).toEqual(['A friend’s', 'A friend’s', 'Own']);
  history.undo();
  history.undo();
  expect(title()).toBe('Own');
});

test('a copy that is published as it is stays on the device, under the id that its link goes by', async () => {
  const published: string[] = [];
  const editor = editorWith(({ host }) => ({
    host: {
      ...host,
      viewState: () => ({}) as SavedMapView,
      publishTour: async (_, { velmora }) => void published.push(velmora.id),
    },
  }));
  const { drafts, onShow, state } = editor;
  await onShow.put({ doc: drawn('Mapped') });
  onShow.takeOver();
  Object.assign(state, { active: true, viewing: false });
  await createTourFiles(editor).publish();
  const kept = await drafts.list();
  expect(published).toEqual(kept.map(({ draft }) => draft.doc.velmora.id));
});

type Editor = ReturnType<typeof editorWith>;
const open = ({ history }: Editor, doc: TourDocument) => history.replace({ doc });

test.each<[string, (editor: Editor, doc: TourDocument) => unknown]>([
  ['opened', open],
  [
    'shared, and is edited',
    async ({ onShow }, doc) => {
      await onShow.put({ doc });
      onShow.takeOver();
    },
  ],
  [
    'left by a step back, and come back to',
    (editor, doc) => {
      open(editor, doc);
      editor.history.undo();
      editor.history.redo();
    },
  ],
])('steps tell where they leave a tour that was %s', async (_, bring) => {
  const editor = editorWith();
  const { history, state, title } = editor;
  const draw = () => {
    history.record();
    addLeg(state.doc, { coords: [SUMMIT, beside(900)], mode: 'ski' });
  };
  replaceTour(state, { doc: drawn('Own, newer') });
  draw();
  const published = drawn('Own');
  published.velmora.id = state.doc.velmora.id;
  await bring(editor, published);
  expect(history.tourSteps).toBe(0);
  draw();
  expect(history.tourSteps).toBe(1);
  history.undo();
  expect([history.tourSteps, title()]).toEqual([0, 'Own']);
  history.undo();
  expect([history.tourSteps, title()]).toEqual([0, 'Own, newer']);
  draw();
  expect(history.tourSteps).toBe(1);
  history.undo();
  history.undo();
  draw();
  expect(history.tourSteps).toBe(1);
  history.opened(); // the editor once more, maybe only to look at the tour
  expect(history.tourSteps).toBe(0);
});

test('a drag in a tour that is edited counts before its way is found', async () => {
  const { changed, onShow, state, titles } = editorWith();
  await onShow.put({ doc: drawn('A friend’s') });
  onShow.takeOver();
  Object.assign(state, { active: true, viewing: false });
  addWaypoint(state.doc, { at: beside(-1000), to: beside(-1000, 200) });
  changed();
  expect([onShow.isUntouched(), await titles()]).toEqual([false, ['A friend’s']]);
});

test('a file that is still being read leaves alone what is on show by then', async () => {
  const editor = editorWith();
  const { onShow, state, title } = editor;
  replaceTour(state, { doc: drawn('Own') });
  const source = { traverse: false, difficulty: '', credit: null };
  const text = async () => {
    await onShow.put({ doc: drawn('Mapped'), source });
    return serialize(drawn('Slow'));
  };
  await createTourFiles(editor).open({ name: 'slow.tour', text });
  expect([title(), state.source]).toEqual(['Mapped', source]);
  onShow.takeOff();
  expect([title(), state.source]).toEqual(['Own', null]);
});

test('a tour that is closed while its ground comes stays away', async () => {
  const { changed, onShow, title } = editorWith();
  const putting = onShow.put({ doc: drawn('Closed') });
  onShow.takeOff();
  await putting;
  expect([title(), changed.mock.calls]).toEqual(['', []]);
});

test.each([
  {
    what: 'the network, with its parts',
    isCutByGround: true,
    make: async () => drawn('Far'),
    before: ['skin'],
    after: ['skin climb'],
  },
  {
    what: 'a mere line, with its way down',
    isCutByGround: false,
    make: (editor: EditorContext) => {
      const way = [beside(-2500), SUMMIT, beside(1500)];
      const line = asRecorded({ lon: way.map(([lon]) => lon), lat: way.map(([, lat]) => lat) });
      return tourOfLines('Far', [line], editor);
    },
    before: ['skin'],
    after: ['skin', 'ski'],
  },
])('a tour that was opened without a signal is cut once that is back: $what', async (tour) => {
  let isOnline = false;
  const editor = editorWith(({ terrain }) => ({
    terrain: {
      ...terrain,
      ensure: async (at: readonly LonLat[]) => (isOnline ? terrain.ensure(at) : false),
      ensureUnder: async (lines) => (isOnline ? terrain.ensureUnder(lines) : false),
    },
  }));
  const { changed, onShow, runtime, state } = editor;
  await onShow.put({ doc: await tour.make(editor), isCutByGround: tour.isCutByGround });
  const told = () =>
    legs(state.doc).map(({ properties: { mode, part } }) => [mode, part].join(' ').trim());
  await runtime.advance(10_000);
  expect([told(), changed.mock.calls.length]).toEqual([tour.before, 1]);
  isOnline = true;
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(2));
  expect(told()).toEqual(tour.after);
});

test('the parts of a tour are those of the finest ground, but never at the cost of names or of own work', async () => {
  let isLate = true;
  const { onShow, runtime, state } = editorWith(({ terrain }) => ({
    terrain: {
      ...terrain,
      standIns: () => Number(isLate),
      heightAt: (lon, lat) => (isLate ? 2000 : terrain.heightAt(lon, lat)),
    },
  }));
  const partsOf = () => legs(state.doc).map(({ properties }) => properties.part);
  const far = drawn('Far');
  addLeg(far, { coords: [SUMMIT, beside(900)], mode: 'lift' });
  await onShow.put({ doc: far, isCutByGround: true });
  expect(partsOf()).toEqual(['slog', undefined]);
  nodes(state.doc)[0].properties.name = 'Parking';
  legs(state.doc)[1].properties.ref = { src: 'gpx', kind: 'lift', name: 'Ice' };
  isLate = false;
  await runtime.advance(10_000);
  await vi.waitFor(() => expect(partsOf()).toEqual(['climb', undefined]));
  expect(nodes(state.doc)[0].properties.name).toBe('Parking');
  expect(legs(state.doc)[1].properties.ref?.name).toBe('Ice');

  isLate = true;
  await onShow.put({ doc: drawn('Edited, then looked at again'), isCutByGround: true });
  onShow.takeOver();
  const { to } = legs(state.doc)[0].properties;
  addLeg(state.doc, { coords: [SUMMIT, beside(900)], mode: 'ski', from: to });
  isLate = false;
  await runtime.advance(10_000);
  expect(legs(state.doc)).toHaveLength(2);
});
