import { expect, test } from 'vitest';
import { addLeg } from '../../route/document/edit.ts';
import { fakeEditor } from '../fake-editor.ts';
import type { RouteOnMap } from '../rooms.ts';
import { isTourInView } from './whole-tour.ts';

/** Of a window of 1000 by 700. */
const ROOM = { l: 300, t: 80, r: 940, b: 400 };

test.each([
  ['on the free map', [350, 200], [900, 300], true],
  ['reaching a little under the profile', [600, 100], [600, 500], true],
  ['for the most part under the profile', [600, 350], [600, 650], false],
  ['under the column at the left', [50, 200], [250, 300], false],
  ['beside the window', [1100, 200], [1900, 300], false],
])('a kept tour %s', (_, from, to, isInView) => {
  const along = (share: number) => from.map((start, axis) => start + share * (to[axis] - start));
  // Its places are shares of its way across the screen.
  const toScreen = ((share: number) => along(share)) as unknown as RouteOnMap['toScreen'];
  const editor = fakeEditor({
    host: { room: () => ROOM },
    rooms: { route: { toScreen } as RouteOnMap },
  });
  const coords = Array.from({ length: 11 }, (_, i) => [i / 10, 0] as const);
  addLeg(editor.state.doc, { coords, mode: 'skin' });
  expect(isTourInView(editor)).toBe(isInView);
});
