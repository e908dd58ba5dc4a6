import { expect, test, vi } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addStroke } from '../../route/document/paint.ts';
import { legs, strokes } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import type { EditorContext, EditorRooms } from '../rooms.ts';
import { continueDraft, keptDrafts, readDraft, writeDraft } from './draft.ts';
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
  rooms.history = createHistory(editor);
  rooms.onShow = createToursOnShow(editor);
  const { history, onShow } = rooms;
  const title = () => editor.state.doc.velmora.title;
  return { ...editor, changed, history, onShow, title };
}

test('the reader’s own tour outlives looks at others, with its steps', async () => {
  const { changed, history, onShow, runtime, state, title } = editorWith();
  history.record();
  state.doc = drawn('Own');
  changed();
  await onShow.put({ doc: drawn('A friend’s') });
  await onShow.put({ doc: drawn('Another’s') });
  expect([title(), readDraft(runtime)?.doc.velmora.title]).toEqual(['Another’s', 'Own']);
  state.viewing = false;
  onShow.takeOff();
  expect([title(), state.view, keptDrafts(runtime)]).toEqual(['Own', 'edit', []]);
  history.undo();
  expect(legs(state.doc)).toEqual([]);
});

test('a tour that is edited takes the place of the reader’s own once something is changed in it', async () => {
  const { changed, history, onShow, runtime, state, title } = editorWith();
  writeDraft(runtime, { doc: drawn('Own'), start: null }); // on an earlier visit
  const edit = async () => {
    await onShow.put({ doc: drawn('A friend’s') });
    onShow.takeOver();
    Object.assign(state, { active: true, viewing: false, view: 'edit' });
    changed();
  };
  const stored = () =>
    [readDraft(runtime), ...keptDrafts(runtime)].map((each) => each?.doc.velmora.title);
  await edit();
  expect(stored()).toEqual(['Own']);
  onShow.takeOff();
  expect([legs(state.doc), history.undoSteps]).toEqual([[], 0]);

  await edit();
  history.record();
  const { to } = legs(state.doc)[0].properties;
  addLeg(state.doc, { coords: [SUMMIT, beside(900)], mode: 'ski', from: to });
  changed();
  onShow.takeOff();
  expect([title(), ...stored()]).toEqual(['A friend’s', 'A friend’s', 'Own']);
  history.undo();
  history.undo();
  expect(title()).toBe('Own');
});

test('a tour that is closed while its ground comes stays away', async () => {
  const { changed, onShow, title } = editorWith();
  const putting = onShow.put({ doc: drawn('Closed') });
  onShow.takeOff();
  await putting;
  expect([title(), changed.mock.calls]).toEqual(['', []]);
});

test('a tour that was opened without a signal has its ground and its parts once that is back', async () => {
  let isOnline = false;
  const { changed, onShow, runtime, state } = editorWith(({ terrain }) => ({
    terrain: {
      ...terrain,
      ensure: async (at: readonly LonLat[]) => (isOnline ? terrain.ensure(at) : false),
    },
  }));
  await onShow.put({ doc: drawn('Far'), isCutByGround: true });
  const partsOf = () => legs(state.doc).map(({ properties }) => properties.part);
  await runtime.advance(10_000);
  expect([partsOf(), changed.mock.calls.length]).toEqual([[undefined], 1]);
  isOnline = true;
  await runtime.advance(20_000);
  await vi.waitFor(() => expect(changed).toHaveBeenCalledTimes(2));
  expect(partsOf()).toEqual(['climb']);
});

test('whatever is looked at, edited, opened or taken back between reloads, no drawing is lost', async () => {
  let editor = editorWith();
  const { runtime } = editor;
  const oneOf = (count: number) => Math.floor(runtime.random() * count);
  const workIn = (doc: TourDocument) => JSON.stringify([legs(doc)[0]?.id, strokes(doc)]);
  const lost = new Set<string>();
  const reload = () => {
    editor = editorWith(({ terrain }) => ({ terrain: { ...terrain, ensure: async () => true } }));
    Object.assign(editor.runtime, { local: runtime.local });
  };

  for (let run = 0; run < 1000; run++) {
    for (const name of ['velmora.route.draft', 'velmora.route.drafts'])
      runtime.local.write(name, '');
    const friends = drawn('A friend’s');
    /** The person's own, the one that was drawn last at the end. */
    let own: string[] = [];
    reload();
    const did: string[] = [];

    const open = () => {
      editor.state.viewing = false;
      editor.onShow.takeOver();
      Object.assign(editor.state, { active: true, view: 'edit' });
      continueDraft(runtime, editor.state.doc);
      editor.changed();
    };
    const close = () => {
      Object.assign(editor.state, { active: false, viewing: false });
      editor.onShow.takeOff();
    };
    const change = (make: () => void) => {
      const { doc } = editor.state;
      const before = workIn(doc);
      make();
      const now = workIn(editor.state.doc);
      const isSame = doc.velmora.id === editor.state.doc.velmora.id;
      if (now === before) return;
      own = own.filter((work) => work !== now && !(isSame && work === before));
      if (strokes(editor.state.doc).length) own.push(now);
    };
    const whileDrawing = {
      draw: () =>
        change(() => {
          editor.history.record({ isEdit: true });
          addStroke(editor.state.doc, { path: [SUMMIT, beside(oneOf(1e5) / 100)], radius: 80 });
          editor.changed();
        }),
      undo: () => change(() => void editor.history.undo()),
      redo: () => change(() => editor.history.redo()),
      show: () => Object.assign(editor.state, { active: false, viewing: true, view: 'result' }),
      close,
    };
    const otherwise = {
      look: () => editor.onShow.put({ doc: structuredClone(friends) }),
      close,
      open,
      reload,
    };
    for (let step = 0; step < 16; step++) {
      const can = Object.entries(editor.state.active ? whileDrawing : otherwise);
      const [name, act] = can[oneOf(can.length)]!;
      did.push(name);
      await act();
      const kept = [readDraft(runtime) ?? [], keptDrafts(runtime)]
        .flat()
        .map(({ doc }) => workIn(doc));
      if (own.some((work) => !kept.includes(work))) {
        lost.add(did.join());
        break;
      }
    }
  }
  expect([...lost].sort((a, b) => a.length - b.length).slice(0, 5)).toEqual([]);
});
