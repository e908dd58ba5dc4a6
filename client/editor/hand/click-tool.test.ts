import { expect, test } from 'vitest';
import { legs } from '../../route/document/read.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { createHistory } from '../document/history.ts';
import { beside, type FakeEditor, fakeEditor, SUMMIT } from '../fake-editor.ts';
import type { RouteReading, TourHistory } from '../rooms.ts';
import { createClickTool } from './click-tool.ts';

test('clicks lead a route from its start to a summit, and one into the sky is no step', async () => {
  const places = [beside(-1500), SUMMIT];
  let history: TourHistory | null = null;
  const editor: FakeEditor = fakeEditor({
    host: {
      pick(x) {
        const at = places[x];
        const [worldX, z] = at ? editor.host.frame()!.toWorld(...at) : [];
        return worldX === undefined ? null : { x: worldX, y: 0, z: z!, h: 0 };
      },
    },
    rooms: {
      reading: { isRunning: false, cancel: () => {}, rebuildStale: async () => {} } as RouteReading,
      get history() {
        return history!;
      },
    },
  });
  history = createHistory(editor);
  const click = createClickTool(editor, { liftAt: () => null });
  await click(0, 0, false);
  await click(9, 0, false);
  expect(legs(editor.state.doc)).toEqual([]);
  await click(1, 0, false);
  const [leg] = legs(editor.state.doc);
  expect(leg.properties.mode).toBe('skin');
  const line = leg.geometry.coordinates;
  expect(metresApart(line[0], places[0])).toBeLessThan(2);
  expect(metresApart(line.at(-1)!, SUMMIT)).toBeLessThan(2);
  expect([history.undo(), history.undo(), history.undo()]).toEqual([true, true, false]);
});
