/*
 * Tries out the keeping of drafts in a fake browser whose tabs share one text store, one database
 * shelf and one clock. editorOn() joins a tab's drafts to the history, the tours on show and the
 * files. A random test walks through what a person can do there and keeps its own account of what
 * must still be listed; the others trace single cases. Time stands still in the fake browser, so a
 * write is started, the clock is advanced past it, and only then is its promise awaited.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { TextStore } from '../../core/runtime.ts';
import { addLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addStroke } from '../../route/document/paint.ts';
import { legs, strokes } from '../../route/document/read.ts';
import { workKey } from '../../route/document/same-tour.ts';
import { serialize } from '../../route/document/text.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { createTourFiles } from '../files/tour-files.ts';
import type { EditorContext, EditorRooms } from '../rooms.ts';
import { replaceTour } from '../state.ts';
import { createDrafts, type KeptDraft, type TourDraft, type TourDrafts } from './drafts.ts';
import { fakeShelf } from './fake-shelf.ts';
import { createHistory } from './history.ts';
import { createToursOnShow } from './on-show.ts';
import { openDrafts } from './open-drafts.ts';

vi.stubGlobal('dispatchEvent', () => true);

/**
 * How long the fake database takes for a change. Tests advance by 4 times that, 200 ms, to let a
 * write land, and by 40 times, 2000 ms, to let several follow each other.
 */
const WRITING_MS = 50;

const edited = (doc: TourDocument) => ({ key: Symbol(), doc, start: null });

/** Its tabs share what is stored. Its sudden end takes the texts that have not come to the disk. */
function fakeBrowser(mostLetters = Number.POSITIVE_INFINITY, hasDatabase = true) {
  const device = fakeRuntime();
  const shelf = fakeShelf(mostLetters);
  // The map is replaced and never changed, so `onDisk = texts` is a snapshot: end() goes back to
  // it, and what was written since is gone.
  let texts: ReadonlyMap<string, string> = new Map();
  let onDisk = texts;
  const local: TextStore = {
    read: (key) => texts.get(key) ?? null,
    write(key, text) {
      const next = new Map(texts).set(key, text);
      // The limit is on the sum of all texts as it would be after the write. With room for 2500
      // letters and 1500 stored under one key, 1200 under another make 2700 and are refused, while
      // 1200 under the same key fit. A refused write changes nothing.
      const letters = [...next.values()].reduce((sum, each) => sum + each.length, 0);
      if (letters > mostLetters) return false;
      texts = next;
      return true;
    },
    remove: (key) => void (texts = new Map([...texts].filter(([name]) => name !== key))),
  };
  return {
    device,
    local,
    bringToDisk: () => void (onDisk = texts),
    end: () => void (texts = onDisk),

    /** What a tab was writing when it closed is not in the database. `tab`: what a reload leaves of it. */
    async openTab(tab = fakeRuntime().tab): Promise<{ drafts: TourDrafts; close(): void }> {
      let isOpen = true;
      const drafts = createDrafts(
        { ...device, local, tab },
        {
          list: hasDatabase ? shelf.list : () => Promise.reject(new Error('none')),
          async change(put, take) {
            if (!hasDatabase) throw new Error('none');
            // Whether the tab is still open is asked after the wait: a change that was on its way
            // when the tab closed never reaches the shelf, and its promise never settles, so the
            // tab hears neither success nor failure.
            await new Promise<void>((written) => void device.after(WRITING_MS, written));
            await (isOpen ? shelf.change(put, take) : new Promise(() => {}));
          },
        },
      );
      // Awaited only after the advance, as a change made by recall() needs the clock to move. A
      // rejection is let go, because list() gives one where there is no database.
      const recalling = drafts.recall().catch(() => {});
      await device.advance(4 * WRITING_MS);
      await recalling;
      return { drafts, close: () => void (isOpen = false) };
    },
  };
}

function editorOn(drafts: TourDrafts, tell: (id: string) => void) {
  // Filled only at the end: history, onShow and files each need the editor, and the editor's
  // changed() needs the history. It may not be called before Object.assign() has run.
  const rooms: { -readonly [Room in keyof EditorRooms]?: EditorRooms[Room] } = {};
  const room = () => ({ l: 0, t: 0, r: 1000, b: 700 });
  /** Another tour may be open by the time that one is told of. */
  const refused: string[] = [];
  // Takes the ids in the order of the refusals. write() below queues an id before its caller
  // learns of the failure, so it is there when the toast comes.
  const toast = (text: string) => {
    if (text.includes('no room left')) tell(refused.shift()!);
  };
  const told: TourDrafts = {
    ...drafts,
    async write(draft) {
      const { id } = draft.doc.velmora;
      const isKept = await drafts.write(draft);
      if (!isKept) refused.push(id);
      return isKept;
    },
  };
  const plain = fakeEditor({ rooms, host: { drafts: told, room, toast, flyTo: () => {} } });
  const { terrain } = plain;
  const editor: EditorContext = {
    ...plain,
    terrain: { ...terrain, ensure: async () => true },
    changed: () => rooms.history!.saveDraft(),
  };
  const history = createHistory(editor);
  const onShow = createToursOnShow(editor);
  const files = createTourFiles(editor);
  Object.assign(rooms, { history, onShow, files, panel: { busy: () => {} } });
  return { ...editor, history, onShow, files };
}

test.each<[string, mostLetters: number, hasDatabase: boolean, only?: string]>([
  [
    'whatever is done in several tabs, though the browser is killed, no drawing is lost',
    Infinity,
    true,
  ],
  ['no drawing goes without a word from a full device', 2500, true],
  ['no drawing goes without a word from a browser without a database', 2500, false],
  [
    'whoever has one tour in several windows finds each line that was drawn, and goes on with the last',
    Infinity,
    true,
    'draw drawOn undo redo close otherTab reload edit editAnew choose',
  ],
])('%s', async (_, mostLetters, hasDatabase, only) => {
  const { random } = fakeRuntime();
  const oneOf = (count: number) => Math.floor(random() * count);
  // What counts as the same drawing: the first leg's id and the strokes, but not the tour's id,
  // since a version kept beside another has a new one. Tours without legs and strokes all give
  // '[null,[]]'.
  const workIn = (doc: TourDocument) => JSON.stringify([legs(doc)[0]?.id, strokes(doc)]);
  const withLine = (title: string) => {
    const doc = newRoute({ title });
    addLeg(doc, { coords: [beside(-2500, oneOf(900)), SUMMIT], mode: 'skin' });
    return doc;
  };
  const lost = new Set<string>();
  const wrong = new Set<string>();

  for (let run = 0; run < 150; run++) {
    const browser = fakeBrowser(mostLetters, hasDatabase);
    const friends = withLine('A friend’s');
    /** The person's own, by the ids of their tours. */
    const own = new Map<string, string>();
    /** What was drawn last; more than one where a step has led from it to another tour. */
    let latest = new Set([workIn(newRoute())]);
    const told = new Set<string>();
    const did: string[] = [];
    const open = async () => {
      const { drafts, close } = await browser.openTab();
      return { ...editorOn(drafts, (id) => told.add(id)), drafts, close };
    };
    const tabs = [await open(), await open(), await open()];
    let at = 0;

    // Keeps the account in `own`. With the same key after the act, the tour was drawn on and its
    // earlier work may go; with another key, another tour took its place and the earlier work must
    // stay. Only works with strokes are entered, so blank tours and mere files may get lost.
    const change = async (make: () => unknown) => {
      const { state } = tabs[at];
      const { doc, key } = state;
      const before = workIn(doc);
      await make();
      const now = workIn(state.doc);
      if (now === before) return;
      if (key === state.key) own.delete(before);
      if (strokes(state.doc).length) own.set(now, state.doc.velmora.id);
    };
    // After a drawing, that one alone should open next. Where room is short, a spare tour may not
    // have been kept, and what was latest before it is accepted too.
    const drawn = async (make: () => unknown, { isSpare = false } = {}) => {
      await change(make);
      // A blank tour or a mere file makes way where room is short.
      const mayLack = isSpare && mostLetters < Infinity;
      latest = new Set([...(mayLack ? latest : []), workIn(tabs[at].state.doc)]);
    };
    // For undo and redo. A step within one tour makes its result the latest; a step that led to
    // another tour leaves the earlier ones acceptable as well.
    const step = async (make: () => unknown) => {
      const { state } = tabs[at];
      const { doc, key } = state;
      await change(make);
      if (doc !== state.doc) {
        latest = new Set([...(key === state.key ? [] : latest), workIn(state.doc)]);
      }
    };
    const edit = (chosen?: TourDraft) => {
      const { changed, onShow, state } = tabs[at];
      // Worked out before takeOver() changes the state. A chosen draft must open as itself;
      // without one, the tour in this tab or one of the latest will do.
      const mayBe = chosen ? [workIn(chosen.doc)] : [workIn(state.doc), ...latest];
      state.viewing = false;
      onShow.takeOver(chosen);
      state.active = true;
      changed();
      const isKnown = chosen || latest.size > 0; // or it was deleted
      if (isKnown && !mayBe.includes(workIn(state.doc)) && !told.size) wrong.add(did.join());
    };
    const choose = async () => {
      const all = await tabs[at].drafts.list();
      if (all.length) edit(all[oneOf(all.length)].draft);
    };
    const close = () => {
      Object.assign(tabs[at].state, { active: false, viewing: false });
      tabs[at].onShow.takeOff();
    };
    const otherTab = () => {
      at = oneOf(tabs.length);
    };
    const reload = async () => {
      tabs[at].close();
      tabs[at] = await open();
    };
    const kill = async () => {
      // The wait lets changes that are on their way reach the database. end() then puts the shared
      // texts back to the last bringToDisk(), so older texts meet newer drafts when the tabs open
      // again.
      await browser.device.advance(5000);
      if (!hasDatabase) browser.bringToDisk(); // nothing else keeps the last seconds
      browser.end();
      for (at = 0; at < tabs.length; at++) await reload();
      at = 0;
    };
    const openFiles = () =>
      drawn(
        async () => {
          for (let file = 0; file < 6; file++) {
            await browser.device.advance(4 * WRITING_MS);
            const text = serialize(withLine('File'));
            await tabs[at].files.open({ name: '', text: async () => text });
          }
        },
        { isSpare: true },
      );
    const draw = () =>
      drawn(() => {
        const { changed, history, state } = tabs[at];
        history.record();
        addStroke(state.doc, { path: [SUMMIT, beside(oneOf(1e5) / 100)], radius: 80 });
        changed();
      });
    const clear = () =>
      drawn(
        () => {
          const { changed, history, state } = tabs[at];
          history.record();
          replaceTour(state, { doc: newRoute() });
          changed();
        },
        { isSpare: true },
      );
    const keptBeside = async () => {
      const { drafts, state } = tabs[at];
      const all = await drafts.list({ without: state });
      return all[oneOf(all.length)];
    };
    const openKept = () =>
      change(async () => {
        const kept = await keptBeside();
        if (kept) await tabs[at].files.openKept(kept.draft);
      });
    const remove = async () => {
      const { drafts, state } = tabs[at];
      await browser.device.advance(40 * WRITING_MS); // or another tab may still be writing it
      const kept = await keptBeside();
      if (!kept) return;
      own.delete(workIn(kept.draft.doc));
      // If the deleted draft was among the latest, it is open which tour should come next, so the
      // set is emptied and edit() accepts any.
      if (latest.delete(workIn(kept.draft.doc))) latest.clear();
      void drafts.remove(kept);
      await browser.device.advance(40 * WRITING_MS);
      const left = await drafts.list({ without: state });
      const key = workKey(kept.draft.doc);
      // Every draft that is left is compared by its work, since an older copy may come up in the
      // place of the removed one.
      if (left.some(({ draft }) => workKey(draft.doc) === key)) lost.add(`${did.join()} is back`);
    };
    /** Until the editor would close. */
    const back = () =>
      step(async () => {
        const { drafts, history, state } = tabs[at];
        const works = (some: readonly KeptDraft[]) => some.map(({ draft }) => workIn(draft.doc));
        // Going back may not cost any other draft. These are noted first, then all steps are
        // undone. The second list leaves nothing out, because a step may have opened one of them.
        const others = works(await drafts.list({ without: state }));
        while (history.tourSteps) history.undo();
        const now = works(await drafts.list());
        if (others.some((work) => !now.includes(work))) lost.add(`${did.join()} changes another`);
      });
    // The keys are the names that `did` collects and `only` chooses from. `drawOn` is `draw` once
    // more, which doubles its chance, as `editAnew` does for `edit`.
    const whileDrawing = {
      back,
      draw,
      drawOn: draw,
      openFiles,
      otherTab,
      close,
      kill,
      clear,
      openKept,
      remove,
      undo: () => step(() => tabs[at].history.undo()),
      redo: () => step(() => tabs[at].history.redo()),
      show: () => Object.assign(tabs[at].state, { active: false, viewing: true }),
    };
    const otherwise = {
      look: () => tabs[at].onShow.put({ doc: structuredClone(friends) }),
      edit: () => edit(),
      editAnew: () => edit(),
      choose,
      otherTab,
      close,
      reload,
      kill,
    };

    for (let step = 0; step < 24; step++) {
      const all = Object.entries(tabs[at].state.active ? whileDrawing : otherwise);
      const can = all.filter(([act]) => !only || only.split(' ').includes(act));
      const [name, act] = can[oneOf(can.length)];
      did.push(name);
      await act();
      // About two times in three the next act begins without this wait, so changes of several tabs
      // can be under way together.
      if (oneOf(3) === 0) await browser.device.advance(4 * WRITING_MS);
      if (oneOf(6) === 0) browser.bringToDisk();
      const isSafe = async () => {
        const all = await tabs[at].drafts.list();
        const kept = new Set(all.map(({ draft }) => workIn(draft.doc)));
        return [...own].every(([work, id]) => kept.has(work) || told.has(id));
      };
      // A write that is still on its way is no loss. Only if a work is neither listed nor told
      // after another 2000 ms is the run noted and given up.
      if (await isSafe()) continue;
      await browser.device.advance(40 * WRITING_MS); // until it is written, or told
      if (await isSafe()) continue;
      lost.add(did.join());
      break;
    }
    // Where there is room, nothing may be excused by saying that there was none.
    if (mostLetters === Infinity) expect([...told], did.join()).toEqual([]);
  }
  const shortest = (all: ReadonlySet<string>) =>
    [...all].sort((a, b) => a.length - b.length).slice(0, 5);
  expect([shortest(lost), shortest(wrong)]).toEqual([[], []]);
});

/** The editor as far as drafts go: reads the last one, and draws on. */
async function drawIn(browser: ReturnType<typeof fakeBrowser>) {
  const { drafts, close } = await browser.openTab();
  const doc = drafts.last()?.doc ?? newRoute();
  const tour = edited(doc);
  const draw = async () => {
    addStroke(doc, { path: [SUMMIT, beside(browser.device.ticksMs())], radius: 80 });
    const writing = drafts.write(tour);
    await browser.device.advance(4 * WRITING_MS);
    expect(await writing).toBe(true);
  };
  const all = async () =>
    (await drafts.list()).map(({ draft }) => ({
      id: draft.doc.velmora.id,
      strokes: strokes(draft.doc).length,
    }));
  return { all, close, doc, draw, drafts, tour };
}

/** Two windows of one browser, each with an editor that is opened and closed. */
async function twoWindows() {
  const browser = fakeBrowser();
  // Given the `tab` of an earlier window, this opens as that window loaded anew; otherwise as a
  // new one.
  const open = async (tab = fakeRuntime().tab) => {
    const { drafts } = await browser.openTab(tab);
    const editor = editorOn(drafts, () => {});
    const { changed, history, onShow, state } = editor;
    return {
      ...editor,
      drafts,
      tab,
      strokes: () => strokes(state.doc).length,
      close: () => void (state.active = false),
      open(tour?: TourDraft) {
        if (!onShow.takeOver(tour)) return;
        state.active = true;
        history.opened();
        changed();
      },
      async draw(count = 1) {
        for (let i = 0; i < count; i++) {
          history.record();
          const path = [SUMMIT, beside(browser.device.ticksMs())];
          addStroke(state.doc, { path, radius: 80 });
          changed();
          await browser.device.advance(4 * WRITING_MS);
        }
      },
    };
  };
  return { browser, windows: [await open(), await open()] as const, open };
}

test('a window goes on with what another one has made of its tour, and one step leads back', async () => {
  const { browser, open, windows } = await twoWindows();
  const [first, second] = windows;
  first.open();
  await first.draw(2);
  first.close();
  second.open();
  await second.draw(2);
  second.close();
  first.open();
  // The second window's 2 strokes came on top of the first's 2. They are no drawing steps here, so
  // tourSteps is 0, and the undo below goes back over both at once, from 4 to 2.
  expect([first.strokes(), first.history.tourSteps]).toEqual([4, 0]);
  expect(strokes((await open()).drafts.last()!.doc)).toHaveLength(4);
  first.history.undo();
  await browser.device.advance(4 * WRITING_MS);
  first.close();
  first.open();
  expect(first.strokes()).toBe(2);
  const kept = await first.drafts.list();
  expect(kept.map(({ draft }) => strokes(draft.doc).length)).toEqual([2, 4]);
});

test('whoever draws two ways of one tour side by side keeps both, each in its window', async () => {
  const { open, windows } = await twoWindows();
  const [first, second] = windows;
  first.open();
  await first.draw();
  second.open();
  await second.draw(3);
  // Here the ways part: the second window has 1 + 3 = 4 strokes, and the first goes on from its
  // own 1 to 2.
  await first.draw();
  for (const window of [first, second, first, second]) {
    window.close();
    window.open();
  }
  expect([first.strokes(), second.strokes()]).toEqual([2, 4]);

  // Loaded anew, each opens what was drawn last: the second one's own has given way.
  const isOwnBeside = async ({ tab }: typeof first) => {
    const { drafts } = await open(tab);
    return drafts.isOwnBeside(drafts.last()!);
  };
  // The first window drew last, so the last draft is its own. For the second it is the other's,
  // and its own 4 strokes lie beside it.
  expect([await isOwnBeside(first), await isOwnBeside(second)]).toEqual([false, true]);
});

test('a tour that is chosen again from an earlier list leaves what was drawn on it since', async () => {
  const { open, windows } = await twoWindows();
  const [first, second] = windows;
  first.open();
  await first.draw();
  const [{ draft }] = await second.drafts.list();
  second.open(draft);
  await second.draw();
  second.history.undo();
  await second.draw(3);
  second.open({ doc: newRoute(), start: null });
  second.open(draft);
  await second.draw();
  const kept = await (await open()).drafts.list();
  // The 4 are one stroke, another that was undone, and three more. The tour chosen for the second
  // time is an entry of its own, and the first one as it is the newest.
  expect(kept.map((each) => strokes(each.draft.doc).length)).toEqual([3, 4]);
});

test('each version that other tabs have made of a tour stays, with the same id each time', async () => {
  const browser = fakeBrowser();
  const first = await drawIn(browser);
  await first.draw();
  // The other window goes on from the last draft each time. It starts with 1 stroke and draws 2,
  // which makes 3, and the first window then gets to 2. The next one starts with these 2 and draws
  // 4, which makes 6, and the first ends with 3. Hence 3, 6, 3.
  for (const more of [2, 4]) {
    const other = await drawIn(browser);
    for (let i = 0; i < more; i++) await other.draw();
    other.close();
    await first.draw();
  }
  const versions = await first.all();
  expect(versions.map((version) => version.strokes)).toEqual([3, 6, 3]);
  expect(versions[0].id).toBe(first.doc.velmora.id);
  expect(new Set(versions.map(({ id }) => id)).size).toBe(3);
  expect(await (await drawIn(browser)).all()).toEqual(versions);
});

test('a tour that is drawn on, also after the browser was killed, leaves no older versions', async () => {
  const browser = fakeBrowser();
  // Odd visits are brought to disk and even ones end suddenly. The third thus starts with the
  // texts of the first, while the database has the 2 strokes of the second: it must go on from
  // those, and the outdated text may not show up as a draft.
  for (let visit = 1; visit <= 4; visit++) {
    const { all, close, draw } = await drawIn(browser);
    await draw();
    expect((await all()).map((tour) => tour.strokes)).toEqual([visit]);
    close();
    if (visit % 2) browser.bringToDisk();
    else browser.end();
  }
});

test('what earlier versions of the page have stored is there, and what its owner deletes is not', async () => {
  const browser = fakeBrowser();
  const { device, local } = browser;
  const stored = (title: string) => {
    const doc = newRoute({ title });
    addStroke(doc, { path: [SUMMIT, beside(title.length)], radius: 80 });
    return { doc, start: null };
  };
  const last = stored('Last');
  // Same id and same strokes, but another title: both have to be listed, so the id alone may not
  // decide what is a copy.
  const before = structuredClone(last);
  before.doc.velmora.title = 'Last, at first';
  local.write('velmora.route.draft', JSON.stringify(last));
  local.write('velmora.route.drafts', JSON.stringify([before, { doc: {} }, stored('One')]));
  const { drafts } = await browser.openTab();
  const titles = async (of: TourDrafts) =>
    (await of.list()).map(({ draft }) => draft.doc.velmora.title);
  expect(drafts.last()?.doc.velmora.title).toBe('Last');
  expect((await titles(drafts)).sort()).toEqual(['Last', 'Last, at first', 'One']);
  for (const kept of await drafts.list()) {
    if (kept.draft.doc.velmora.title === 'One') continue;
    const removing = drafts.remove(kept);
    await device.advance(4 * WRITING_MS);
    await removing;
  }
  expect(await titles((await browser.openTab()).drafts)).toEqual(['One']);
  // Broken JSON, a tour with nothing in it and values of the wrong shape: each has to count as no
  // draft, so that the last one is found among the others.
  for (const text of ['', '{', '{"doc":{}}', '[]', 'null']) {
    local.write('velmora.route.draft', text);
    expect((await browser.openTab()).drafts.last()?.doc.velmora.title).toBe('One');
  }
});

test('a draft that named one version before it opens as it was, and is drawn on in its place', async () => {
  const browser = fakeBrowser();
  const doc = newRoute({ title: 'Saturday' });
  const drawn = (at: number, more: object = {}) => {
    // One document grows and is copied each time, so the first version has 1 stroke and the second
    // 2. `more` adds the single mark in `after`, which may also be a list.
    addStroke(doc, { path: [SUMMIT, beside(100 * at)], radius: 80 });
    return {
      key: `key ${at}`,
      at,
      isSpare: false,
      doc: structuredClone(doc),
      start: null,
      ...more,
    };
  };
  browser.local.write('velmora.route.drafts', JSON.stringify([drawn(1)]));
  const last = drawn(2, { after: { key: 'key 1', at: 1 } });
  browser.local.write('velmora.route.draft', JSON.stringify(last));
  const { all, doc: opened, draw } = await drawIn(browser);
  expect(opened).toEqual(last.doc);
  await draw();
  expect(await all()).toEqual([{ id: doc.velmora.id, strokes: 3 }]);
});

test('a drawing that is deleted while it is being written stays away', async () => {
  const browser = fakeBrowser();
  const { doc, drafts, tour } = await drawIn(browser);
  // Two changes are under way, 1 ms apart, and after 2 ms neither has reached the shelf. The list
  // must have the drawing all the same, and its deletion must outlast both.
  for (const northM of [100, 200]) {
    addStroke(doc, { path: [SUMMIT, beside(northM)], radius: 80 });
    void drafts.write(tour);
    await browser.device.advance(1);
  }
  const [kept] = await drafts.list();
  void drafts.remove(kept);
  await browser.device.advance(4 * WRITING_MS);
  expect(await drafts.list()).toEqual([]);
});

test('a tour that is deleted takes its older copies along', async () => {
  const browser = fakeBrowser();
  const remove = async (drafts: TourDrafts, kept: KeptDraft) => {
    const removing = drafts.remove(kept);
    await browser.device.advance(4 * WRITING_MS);
    await removing;
  };
  const first = await drawIn(browser);
  await first.draw();
  browser.bringToDisk();
  first.close();
  await (await drawIn(browser)).draw();
  browser.end(); // and the first text is back
  const { drafts } = await browser.openTab();
  // The draft with 2 strokes is removed, and the text with 1 stroke that came back from the disk
  // may not take its place.
  await remove(drafts, (await drafts.list())[0]);
  expect(await drafts.list()).toEqual([]);

  // Only so many files are listed.
  for (const title of ['Twice', 'B', 'C', 'D', 'E', 'Twice']) {
    const doc = newRoute({ title });
    addLeg(doc, { coords: [SUMMIT, beside(100)], mode: 'ski' });
    drafts.noteFile(doc);
    void drafts.write(edited(doc));
    await browser.device.advance(4 * WRITING_MS);
  }
  // This is the second 'Twice'. The first has the same title and line, and must not move up into
  // the list once the newer one is gone.
  await remove(drafts, (await drafts.list())[0]);
  const titles = (await drafts.list()).map(({ draft }) => draft.doc.velmora.title);
  expect(titles).toEqual(['E', 'D', 'C', 'B']);
});

test('a database that never answers keeps nobody from opening another tour', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const device = fakeRuntime();
  // Starts the work, lets 5000 ms pass so that waits on the fake clock can run out, and only then
  // awaits the answer.
  const settled = async <Answer>(work: Promise<Answer>) => {
    await device.advance(5000);
    return work;
  };
  const silent = { open: () => ({}) as IDBOpenDBRequest };
  const drafts = await settled(openDrafts(device, silent));
  const [first, second] = ['First', 'Second'].map((title) => edited(newRoute({ title })));
  for (const tour of [first, second]) {
    addStroke(tour.doc, { path: [SUMMIT, beside(100)], radius: 80 });
    void drafts.write(tour);
  }
  const others = await settled(drafts.list({ without: second }));
  expect(others.map(({ draft }) => draft.doc.velmora.title)).toEqual(['First']);
});

test('a page that stood still hears of its tours before it gives them up', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const request = { error: new Error('an answer') } as IDBOpenDBRequest;
  // Takes one real timer more than `turns`: answer(3) calls onerror after the fourth. The `after`
  // below ignores its delay and is due after a single one, so the time limit runs out before the
  // database answers.
  const answer = (turns: number): void =>
    void setTimeout(() => (turns ? answer(turns - 1) : request.onerror?.({} as Event)));
  const open = () => {
    answer(3);
    return request;
  };
  // By then any timer is due.
  const after = (_: number, run: () => void) => clearTimeout.bind(null, setTimeout(run));
  await openDrafts({ ...fakeRuntime(), after }, { open });
  // The warning carries the database's own error, so the page has waited for the answer although
  // its timer was due earlier.
  expect(warn.mock.lastCall).toContain(request.error);
});
