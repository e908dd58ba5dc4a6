import { expect, test, vi } from 'vitest';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import { addLeg } from '../../route/document/edit.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import type { RouteOnMap } from '../rooms.ts';
import { hoverWords, tourAt } from './hover-words.ts';

test('the whole line answers the pointer, also where its samples lie far apart on the screen', () => {
  /** Ten pixels a metre, along the meridian. */
  const toScreen = (_: number, lat: number) => [0, (SUMMIT[1] - lat) * METRES_PER_DEGREE * 10];
  const editor = fakeEditor({ rooms: { route: { toScreen } as unknown as RouteOnMap } });
  addLeg(editor.state.doc, { coords: [beside(0), beside(-500)], mode: 'ski' });
  for (let metres = 0; metres <= 500; metres += 7) {
    const found = tourAt(editor, 13, 10 * metres);
    expect(Math.abs(found!.s - metres)).toBeLessThan(6);
    expect(found!.total).toBeCloseTo(500, 0);
  }
  expect(tourAt(editor, 15, 2000)).toBeNull();
});

test.each([
  [0.5, 'snow 1 m · fresh +0.5 m in 3 days'],
  [0.003, 'snow 1 m'],
])('snow that has grown by %d m reads "%s"', (change, words) => {
  vi.stubGlobal('document', { createElement: () => ({ append() {} }) });
  const editor = fakeEditor({
    host: { snowAt: () => ({ depth: 1, change }), fmtSnow: (metres) => `${metres} m` },
    rooms: { route: { toScreen: () => [0, 0] } as unknown as RouteOnMap },
  });
  addLeg(editor.state.doc, { coords: [beside(0), beside(-500)], mode: 'ski' });
  expect(hoverWords(editor, tourAt(editor, 0, 0)!).at(-1)).toBe(words);
});
