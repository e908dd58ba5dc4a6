/*
 * Drives the history of a fake editor and compares the tour before and after steps are taken back
 * or forth. `record` comes before the change it belongs to, since `undo` brings back the state at
 * that call. The tests change the document of the shared `state` in place, so they read it from
 * there again after each step. Beside the order of steps they check their limit of sixty, their
 * memory, and what the history asks of its host, the reading and the drafts.
 */
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, addVariant, removeLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addStroke } from '../../route/document/paint.ts';
import { legs, strokes, variant } from '../../route/document/read.ts';
import { beside, fakeEditor } from '../fake-editor.ts';
import { replaceTour } from '../state.ts';
import type { TourDrafts } from './drafts.ts';
import { createHistory } from './history.ts';

function openEditor() {
  const editor = fakeEditor();
  const history = createHistory(editor);
  // One step that can be counted: each call adds just one leg, so the number of legs tells which
  // state the tour is in.
  const grow = (metres = 1000) => {
    history.record();
    addLeg(editor.state.doc, { coords: [beside(0), beside(-metres)], mode: 'ski' });
  };
  return { ...editor, history, grow };
}

test('the way back and forth ends in the very same tour, whatever was done', () => {
  const editor = fakeEditor();
  const { runtime, state } = editor;
  const oneOf = (count: number) => Math.floor(runtime.random() * count);
  const now = () => JSON.stringify([state.doc, state.start]);

  function change(): void {
    const drawn = legs(state.doc);
    // One past the end is drawn too and finds no leg: with three legs, one in four changes adds
    // another, and an empty tour always gets its first.
    const leg = drawn[oneOf(drawn.length + 1)];
    if (!leg) addLeg(state.doc, { coords: [beside(0), beside(-100 - oneOf(900))], mode: 'ski' });
    else if (oneOf(2)) removeLeg(state.doc, leg.id);
    else leg.properties.mode = leg.properties.mode === 'ski' ? 'boot' : 'ski';
  }

  // Runs are collected instead of failing at once, so that the message names each one that went
  // wrong.
  const wrong = new Set<number>();
  for (let run = 0; run < 500; run++) {
    const history = createHistory(editor);
    replaceTour(state, { doc: newRoute() });
    const steps = [now()];
    let at = 0;
    const went = (by: number) => {
      at += by;
      if (now() !== steps[at]) wrong.add(run);
    };
    // At most 60 rounds with one `record` each, so the limit of sixty steps never cuts off the way
    // to the start.
    for (let step = oneOf(60); step >= 0; step--) {
      // Of eight, 0 goes back, 1 forth and 2 withdraws; the rest draw, and so do 0 and 1 when
      // there is nowhere to go.
      const what = oneOf(8);
      if (what === 0 && history.undo()) went(-1);
      else if (what === 1 && at < steps.length - 1) {
        history.redo();
        went(1);
      } else if (what === 2) history.withdraw(history.record());
      else {
        history.record();
        change();
        at++;
        // Whatever lay ahead goes: with four states and `at` moved from 1 to 2, the first two and
        // the new one remain.
        steps.splice(at, Infinity, now());
      }
    }
    while (history.undo()) went(-1);
    if (at) wrong.add(run);
    while (at < steps.length - 1) {
      history.redo();
      went(1);
    }
  }
  expect([...wrong]).toEqual([]);
});

test('sixty steps can be taken back, and a new one ends the way forth', () => {
  const { history, grow, state } = openEditor();
  for (let i = 0; i < 61; i++) grow();
  let taken = 0;
  while (history.undo()) taken++;
  // The first of 61 steps has fallen out, so its leg can't be taken back.
  expect([taken, legs(state.doc).length]).toEqual([60, 1]);
  grow();
  history.redo();
  expect(legs(state.doc)).toHaveLength(2);
});

test('however long somebody draws, no more than these steps fill the memory', () => {
  setFlagsFromString('--expose-gc');
  // The flag gives `gc` only to contexts made after it, hence the new one.
  const collect = runInNewContext('gc');
  const usedMb = () => {
    collect();
    return process.memoryUsage().heapUsed / 1e6;
  };
  const { history, state } = openEditor();
  state.doc.velmora.description = 'x'.repeat(2e5);
  const before = usedMb();
  for (let i = 0; i < 400; i++) {
    // Now and then a press comes to nothing, or steps are taken back before the next one.
    if (i % 7 === 0) history.withdraw(history.record());
    // The last time is at 359: 55 steps are left, and the 41 records from there on fill them up to
    // 60 again.
    if (i % 50 === 9) for (let back = 0; back < 5; back++) history.undo();
    history.record();
  }
  expect(history.undoSteps).toBe(60);
  // At a byte a letter, sixty copies of the description take 12 MB, below these 16; all 400 would
  // take 80.
  expect(usedMb() - before).toBeLessThan(80 * 0.2);
});

test('a press that comes to nothing leaves both ways as they were', () => {
  const { history, grow, state } = openEditor();
  for (let i = 0; i < 60; i++) grow();
  history.undo();
  grow();
  history.undo();
  const step = history.record();
  history.withdraw(step);
  // A second time it must do nothing, or a real step would go and only 59 could be taken back.
  history.withdraw(step);
  history.redo();
  expect(legs(state.doc)).toHaveLength(60);
  let taken = 0;
  while (history.undo()) taken++;
  expect(taken).toBe(60);
});

test('all steps since the tour was opened can be taken back, however many there were before', () => {
  const { history, grow } = openEditor();
  for (let i = 0; i < 60; i++) grow();
  history.opened();
  expect(history.tourSteps).toBe(0);
  for (let i = 0; i < 3; i++) grow();
  history.withdraw(history.record());
  expect(history.tourSteps).toBe(3);
  // One more than were drawn since: the fourth goes behind the opening, and the count stays at 0.
  for (let i = 0; i < 4; i++) history.undo();
  expect(history.tourSteps).toBe(0);
});

test('a step that was taken while the tour was being read is read again', () => {
  const asked: string[] = [];
  const reading = {
    isRunning: false,
    cancel: () => {},
    rebuild: async () => void asked.push('all'),
    rebuildStale: async () => {},
  };
  const editor = fakeEditor({ rooms: { reading: reading as never } });
  const history = createHistory(editor);
  history.record();
  reading.isRunning = true;
  history.record();
  reading.isRunning = false;
  // Back to the step recorded while the reading ran, which asks for all of it; the next one was
  // recorded at rest and adds nothing.
  history.undo();
  expect(asked).toEqual(['all']);
  history.undo();
  expect(asked).toEqual(['all']);
});

test('a step back to a tour of another range brings that range', () => {
  const shown: unknown[] = [];
  const showRange = (starts: readonly LonLat[]) => shown.push(...starts) > 0;
  const editor = fakeEditor({ host: { showRange } });
  const history = createHistory(editor);
  const path = [beside(0), beside(-900)];
  addStroke(editor.state.doc, { path, radius: 80 });
  history.record();
  replaceTour(editor.state, { doc: newRoute() });
  const far = path.map(([lon, lat]): LonLat => [lon - 10.5, lat - 4.4]);
  addStroke(editor.state.doc, { path: far, radius: 80 });
  history.record();
  history.undo();
  // This step was recorded with the far tour already in place, so the range is still the same.
  expect(shown).toEqual([]);
  history.undo();
  expect(shown).toEqual([strokes(editor.state.doc)[0].path[0]]);
});

test('a name and a reason that were typed outlive the stroke before them', () => {
  const { history, grow, state } = openEditor();
  grow();
  const vid = addVariant(state.doc, { brush: 'B' });
  grow();
  // Typed after the last `record`, so the state that `undo` returns to has neither text.
  state.doc.velmora.title = 'Sunday';
  variant(state.doc, vid)!.condition = 'if the gully is icy';
  history.undo();
  expect(state.doc.velmora.title).toBe('Sunday');
  expect(variant(state.doc, vid)?.condition).toBe('if the gully is icy');
});

test('whoever may lose a tour is told: at each change without room, and once where storage does not last', async () => {
  for (const [isKept, expected] of [
    [false, ['no room left', 'no room left']],
    [true, ['seven days']],
  ] as const) {
    const drafts = { write: async () => isKept } as unknown as TourDrafts;
    const editor = fakeEditor({ host: { drafts, isForgetful: () => true } });
    const history = createHistory(editor);
    addLeg(editor.state.doc, { coords: [beside(0), beside(-1000)], mode: 'ski' });
    for (let change = 0; change < 2; change++) history.saveDraft();
    // `write` answers later: only now have its results become toasts.
    await editor.runtime.advance(0);
    expect(editor.toasts).toEqual(expected.map((words) => expect.stringContaining(words)));
  }
});
