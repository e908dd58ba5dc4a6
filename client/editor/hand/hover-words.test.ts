import { expect, test, vi } from 'vitest';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, addNode } from '../../route/document/edit.ts';
import { path } from '../../route/document/path.ts';
import type { Mode } from '../../route/document/types.ts';
import { classifyGraphParts, joinGraphParts } from '../../tour/parts/by-slope.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import type { RouteOnMap } from '../rooms.ts';
import { hoverWords, tourAt } from './hover-words.ts';

const routeOnMap = (toScreen: unknown, isSeen = (_: LonLat) => true) =>
  ({ toScreen, isSeen }) as RouteOnMap;

test('the whole line answers the pointer, also where its samples lie far apart on the screen', () => {
  /** Ten pixels a metre, along the meridian. */
  const toScreen = (_: number, lat: number) => [0, (SUMMIT[1] - lat) * METRES_PER_DEGREE * 10];
  const editor = fakeEditor({ rooms: { route: routeOnMap(toScreen) } });
  addLeg(editor.state.doc, { coords: [beside(0), beside(-500)], mode: 'ski' });
  for (let metres = 0; metres <= 500; metres += 7) {
    const [found] = tourAt(editor, 13, 10 * metres);
    expect(Math.abs(found.s - metres)).toBeLessThan(6);
    expect(found.total).toBeCloseTo(500, 0);
  }
  expect(tourAt(editor, 15, 2000)).toEqual([]);
});

/** Two metres a pixel. */
const fromAbove = (lon: number, lat: number) => [
  ((lon - SUMMIT[0]) / (beside(0, 1)[0] - SUMMIT[0])) * 0.5,
  (SUMMIT[1] - lat) * METRES_PER_DEGREE * 0.5,
];

test('where the way down lies on the way up, both are told, and beside it the nearer one', () => {
  const editor = fakeEditor({ rooms: { route: routeOnMap(fromAbove) } });
  const { doc } = editor.state;
  addLeg(doc, { coords: [beside(-1503), SUMMIT], mode: 'skin' });
  addLeg(doc, { coords: [SUMMIT, beside(-1000), beside(-1200, 60)], mode: 'ski' });
  /** Metres after the summit, in steps of 20. */
  const told = (x: number, y: number) =>
    tourAt(editor, x, y).map(({ s }) => 20 * Math.round((s - 1503) / 20));
  for (let metres = 20; metres <= 1000; metres += 20) {
    expect(told(0, metres / 2)).toEqual([-metres, metres]);
  }
  expect([told(0, 600), told(30, 600)]).toEqual([[-1200], [1200]]);
});

test('a way behind the mountain does not answer for the ground before it', () => {
  const isSeen = ([, lat]: LonLat) => lat < beside(-500)[1];
  const editor = fakeEditor({ rooms: { route: routeOnMap(fromAbove, isSeen) } });
  addLeg(editor.state.doc, { coords: [beside(-1000), SUMMIT], mode: 'skin' });
  expect([100, 400].map((y) => tourAt(editor, 0, y).length)).toEqual([0, 1]);
});

test('a dip of a few pixels is passed once on the way up and once on the way home', () => {
  const editor = fakeEditor({ rooms: { route: routeOnMap(fromAbove) } });
  const ends = [-900, -506, -500, 0, -500, -506, -900];
  for (const [i, to] of ends.slice(1).entries()) {
    const coords = [beside(ends[i]), beside(to)];
    addLeg(editor.state.doc, { coords, mode: i % 2 ? 'ski' : 'skin' });
  }
  for (let y = 0; y < 450; y++) {
    const isHome = tourAt(editor, 0, y).map(({ k }) => k > 2);
    expect(isHome).toEqual(y ? [false, true] : [true]); // on the summit, the climb is over
  }
});

test.each([
  [0.5, 'snow 1 m · fresh +0.5 m in 3 days'],
  [0.003, 'snow 1 m'],
])('snow that has grown by %d m reads "%s"', (change, words) => {
  vi.stubGlobal('document', { createElement: () => ({ append() {} }) });
  const editor = fakeEditor({
    host: { snowAt: () => ({ depth: 1, change }), fmtSnow: (metres) => `${metres} m` },
    rooms: { route: routeOnMap(() => [0, 0]) },
  });
  addLeg(editor.state.doc, { coords: [beside(0), beside(-500)], mode: 'ski' });
  expect(hoverWords(editor, tourAt(editor, 0, 0)).at(-1)).toBe(words);
});

test('a published tour tells as much climb and descent as a copy in the editor', async () => {
  vi.stubGlobal('document', { createElement: () => ({ append() {} }) });
  const lengthM = 800 * Math.PI;
  /** Steps with a dip above each, and so steep between that skis are carried. */
  const editor = fakeEditor({
    host: { fmtSnow: (metres) => `${metres} m` },
    heightAt(_, lat) {
      const m = (SUMMIT[1] - lat) * METRES_PER_DEGREE;
      return 3000 - 0.35 * m - 60 * Math.sin(m / 100);
    },
  });
  const { doc } = editor.state;
  const [lon, lat] = SUMMIT;
  const summit = addNode(doc, { lon, lat, kind: 'summit', name: 'Kogel 3000 m' });
  addLeg(doc, { coords: [beside(-lengthM), SUMMIT], mode: 'skin', to: summit });
  addLeg(doc, { coords: [SUMMIT, beside(-60)], mode: 'walk', from: summit });
  addLeg(doc, { coords: [beside(-60), beside(-lengthM)], mode: 'ski' });
  await editor.terrain.ensure([SUMMIT, beside(-lengthM)]);
  const told = () => {
    editor.state.gen++;
    const way = path(doc);
    const sampled = way.map((leg) => editor.rooms.legs.sample(leg));
    const onTop = way.findIndex(({ properties }) => properties.from === summit);
    return [0, onTop].map(
      (k) => hoverWords(editor, [{ way, sampled, k, i: 0, s: 0, total: 0 }])[4],
    );
  };
  const whole = ['880 m up to Kogel 3,000 m', '880 m down to go'];
  expect(told()).toEqual(whole);
  classifyGraphParts(doc, editor.terrain.heightAt);
  expect(path(doc).length).toBeGreaterThan(10);
  expect(told()).toEqual(whole);
  joinGraphParts(doc);
  expect(told()).toEqual(whole);
});

const by = (mode: Mode, ...to: Parameters<typeof beside>) => ({ mode, to: beside(...to) });

/** From 450 m below the summit, whose tip falls between two of the ground's heights. */
test.each([
  ['442 m up to the top of this climb', 'over a pass on skins', [by('skin', 700), by('ski', 2000)]],
  ['442 m up to the top of this climb', 'and down to deeper ground', [by('skin', 1500)]],
  [
    '135 m up to the top of this climb · 532 m up to the highest point',
    'with a dip on the way up',
    [by('skin', -700), by('ski', -900), by('skin', 0)],
  ],
  ['450 m down to go', 'level on foot at first', [by('walk', 0, 1000), by('ski', 0, 2000)]],
  ['450 m down to go', 'with a rise at the end', [by('ski', -2000), by('ski', -1500)]],
  ['450 m down to the next climb', 'and up again', [by('ski', -2000), by('skin', -1500)]],
])('the bubble says "%s" of a way %s', async (words, _, legs) => {
  vi.stubGlobal('document', { createElement: () => ({ append() {} }) });
  const editor = fakeEditor({ host: { fmtSnow: (metres) => `${metres} m` } });
  let from = beside(-1000);
  for (const { mode, to } of legs) {
    addLeg(editor.state.doc, { coords: [from, to], mode });
    from = to;
  }
  await editor.terrain.ensure([from, beside(-1000), SUMMIT]);
  const way = path(editor.state.doc);
  const sampled = way.map((leg) => editor.rooms.legs.sample(leg));
  expect(hoverWords(editor, [{ way, sampled, k: 0, i: 0, s: 0, total: 0 }])[4]).toBe(words);
});
