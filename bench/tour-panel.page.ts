// Runs in the page: the tour editor's panel with a long tour whose last leg is bent again and again.
import { beside } from '../client/editor/fake-editor.ts';
import { addLeg } from '../client/route/document/edit.ts';
import { legs } from '../client/route/document/read.ts';
import { editorNow, open } from '../e2e/editor/panel.page.ts';

const POINTS = 60;
const TIMES = 31;

/** Milliseconds in the middle. The bent leg has been read along the ground before. */
export async function redraw(legCount: number): Promise<number> {
  await open('#fff', 'empty');
  const { rooms, state } = editorNow();
  const lineAt = (k: number, bendM = 0) =>
    Array.from({ length: POINTS }, (_, i) => beside(40 * k + (i === 30 ? bendM : 0), 20 * i));
  for (let k = 0; k < legCount; k++) {
    addLeg(state.doc, { coords: lineAt(k), mode: k % 2 ? 'ski' : 'skin' });
  }
  const last = legs(state.doc)[legCount - 1]!;
  const times = Array.from({ length: TIMES }, (_, k) => {
    last.geometry.coordinates = lineAt(legCount, k);
    rooms.legs.sample(last);
    const startMs = performance.now();
    rooms.panel.render();
    return performance.now() - startMs;
  });
  return times.sort((a, b) => a - b)[TIMES >> 1]!;
}
