import { expect, test, vi } from 'vitest';
import type { RouteProfile } from '../../route/bends/route-profile.ts';
import { addLeg } from '../../route/document/edit.ts';
import { legs, waypoints } from '../../route/document/read.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { createHistory } from '../document/history.ts';
import { beside, type FakeEditor, fakeEditor } from '../fake-editor.ts';
import type { EditorRooms, RouteOnMap, RouteReading } from '../rooms.ts';
import { NO_DOT, type RouteHits } from './route-hits.ts';
import { startDrag } from './waypoint-drag.ts';

/** A route that leads north, on which hands find no dots. Ten metres a pixel, from the summit. */
function openEditor() {
  const rooms: Partial<EditorRooms> = {
    reading: {
      isRunning: false,
      cancel: () => {},
      rebuild: async () => {},
    } as unknown as RouteReading,
    route: {
      bent: null as RouteProfile | null,
      bend(route: RouteProfile) {
        Object.assign(this, { bent: route });
      },
    } as unknown as RouteOnMap,
  };
  const editor: FakeEditor = fakeEditor({
    host: {
      pick(x, y) {
        const [worldX, z] = editor.host.frame()!.toWorld(...beside(-10 * y, 10 * x));
        return { x: worldX, y: 0, z, h: 0 };
      },
    },
    rooms,
  });
  Object.assign(rooms, { history: createHistory(editor) });
  addLeg(editor.state.doc, { coords: [beside(-3000), beside(-200)], mode: 'skin', by: 'paint' });
  const [leg] = legs(editor.state.doc);
  const hits = {
    dotAt: () => NO_DOT,
    liftAt: () => null,
    bendAt: (x: number, y: number) => ({ leg, at: beside(-10 * y, 10 * x) }),
  } as unknown as RouteHits;
  const press = (x: number, y: number) =>
    startDrag(x, y, { ctx: editor, hits, input: 'mouse', drawn() {}, chosen() {} })!;
  return { ...editor, press };
}

test('a second drag goes on from the first one, whose way is still being found', async () => {
  const { press, rooms, runtime, state } = openEditor();
  for (const [y, to] of [
    [80, 40],
    [220, -40],
  ]) {
    const drag = press(0, y);
    const { bent } = rooms.route;
    await vi.waitFor(async () => {
      drag.move(to, y);
      await runtime.advance(50);
      expect(rooms.route.bent).not.toBe(bent);
    });
    await drag.release();
  }
  const { lon, lat } = rooms.route.bent!;
  const awayM = waypoints(state.doc).map(({ to }) =>
    Math.min(...Array.from(lon, (x, i) => metresApart([x, lat[i]], to))),
  );
  expect(awayM.map(Math.round)).toEqual([0, 0]);
});
