/*
 * Tests the piste layer against a fake api whose files, clock, view and heights are set by hand.
 * Each test puts an index and its tiles in place, switches the layer on and advances the clock,
 * since loading and drawing happen in slices on that clock. What is checked is which of rope and
 * ground line glows, which heights a line reports, and how closed lifts and a pass change the
 * styles.
 */
import { expect, test } from 'vitest';
import { createPass } from '../passes/pass.ts';
import { NO_SKI_STATUS, type ToldLine } from '../status/live-status.ts';
import { fakeLineApi } from './fake-line-api.ts';
import type { LineFeature } from './line-feature.ts';
import { PisteLayer } from './piste-layer.ts';

/**
 * The line holds a start in hundred-thousandths of a degree and then a step: for 11.3 that is
 * 1130000, then 1000 to the east, which is 0.01°, and none to the north.
 */
const lift = (id: number, lon: number) => ({
  id,
  line: [Math.round(lon * 1e5), 4_720_000, 1000, 0],
  type: 'chair_lift',
});

// A highlight is given by place in the list, and places shift when a further tile comes in. Ropes
// are found by id, so the glow must stay with its lift.
test('a lift that glows is the same one when the map draws more lifts', async () => {
  const api = fakeLineApi([11.3, 47.2]);
  const folder = './places/overlays/pistes/alps';
  const tiles = { E0105_N0470: { bytes: 500 }, E0110_N0470: { bytes: 500 } };
  api.files.set(`${folder}/index.json`, { tiles });
  api.files.set(`${folder}/E0110_N0470.json`, { lifts: [lift(1, 11.3), lift(2, 11.31)] });
  api.files.set(`${folder}/E0105_N0470.json`, { lifts: [lift(3, 10.98)] });
  // Every look at the clock costs time, so that the work takes many slices, each in a millisecond of its own.
  const { after } = api.clock;
  let ticks = 0;
  // Waits of 0 become 1 ms. Otherwise a single step of the clock could run many slices, and the
  // state between lines and ropes could not be caught.
  Object.assign(api.clock, {
    ticksMs: () => ticks++,
    after: (waitMs: number, slice: () => void) => after(Math.max(1, waitMs), slice),
  });
  const layer = new PisteLayer(api);
  layer.setOn(true);
  await api.clock.advance(1000);
  const last = layer.feats.length - 1;
  expect(layer.feats[last]?.id).toBe('lift2');
  layer.setHover(last);
  const glowing = () => layer.line.hlOn;
  expect(glowing()).toBe(false); // its rope does, and no line on the ground

  // The lines are in place, and the ropes are still to come.
  api.view.lon = 11.05;
  const before = layer.feats;
  layer.frame(800, 600, 1, 1);
  // The list is replaced as soon as the new lines are in place, so its identity tells the moment
  // before the ropes are built.
  while (layer.feats === before) await api.clock.advance(1);
  const light = (lit: string) => layer.setHover(layer.feats.findIndex(({ id }) => id === lit));
  light('lift2');
  expect([layer.feats.length, glowing()]).toEqual([3, false]);

  // This lift came with the second tile and has no rope yet, so its line on the ground glows
  // instead. Once the ropes are built the glow moves over to the rope.
  light('lift3');
  expect(glowing()).toBe(true);
  await api.clock.advance(1000);
  expect(glowing()).toBe(false);
});

// Run and lift follow the same course, so only their kind can make the difference.
test('a lift keeps the heights of its stations once the ground between them is known', async () => {
  const api = fakeLineApi([11.3, 47.2]);
  const folder = './places/overlays/pistes/alps';
  api.files.set(`${folder}/index.json`, { tiles: { E0110_N0470: { bytes: 500 } } });
  api.files.set(`${folder}/E0110_N0470.json`, { runs: [lift(1, 11.3)], lifts: [lift(2, 11.3)] });
  // They are 760 m long.
  const start = api.target().x;
  // A ridge of 2500 m stands from 180 m to 580 m along the line, and both ends lie at 2000 m. Only
  // points added between the ends can find it.
  api.heightAt = (x) => (Math.abs(x - start - 380) < 200 ? 2500 : 2000);
  const layer = new PisteLayer(api);
  layer.setOn(true);
  await api.clock.advance(1000);
  const tops = () => layer.feats.map(({ type }, i) => [type, layer.describe(i)?.top]);
  const flat = [
    ['run', 2000],
    ['lift', 2000],
  ];
  expect(tops()).toEqual(flat);
  // The limit of 100 keeps a cut that never finishes from hanging the test.
  for (let slice = 0; slice < 100 && layer.cutOwed(); slice++) {
    layer.cutSlice();
    await api.clock.advance(10);
  }
  expect(tops()).toEqual([['run', 2500], flat[1]]);
});

test('lines are drawn anew when a lift closes and when another pass is chosen', async () => {
  const api = fakeLineApi([11.3, 47.2]);
  const folder = './places/overlays/pistes/alps';
  // Place 0 in the tile's list of areas gives these lines the sid 'abc', and k is what the fake
  // status knows them by.
  const told = (id: number) => ({ ...lift(id, 11.3), a: 0, k: `k${id}` });
  api.files.set(`${folder}/index.json`, { tiles: { E0110_N0470: { bytes: 500 } } });
  api.files.set(`${folder}/E0110_N0470.json`, {
    ar: [['abc', 'Talberg']],
    runs: [
      { ...told(1), difficulty: 'easy' },
      { ...told(2), difficulty: 'expert' },
    ],
    lifts: [told(3)],
  });
  const layer = new PisteLayer(api);
  const closed = new Set<string>();
  const wanted = new Set<string>();
  let changed = () => {};
  const status = {
    ...NO_SKI_STATUS,
    closed: ({ k }: ToldLine) => closed.has(k),
    want: (sid: string) => void wanted.add(sid),
    onChange(tell: () => void) {
      changed = tell;
    },
  };
  layer.setOn(true);
  const drawn = async () => {
    await api.clock.advance(1000);
    return layer.line.polys.map(({ color, wmul, halo }) => [color, wmul, halo]);
  };
  const easy = [0x60a5fa, 1, 0];
  const rope = [0xf8fafc, 0, 0];
  expect(await drawn()).toEqual([easy, [0x111827, 1.15, 1], rope]);
  layer.setStatus(status);
  await api.clock.advance(1000);
  expect([...wanted]).toEqual(['abc']);

  closed.add('k2').add('k3');
  // Without a new revision the layer takes the news for what it already shows and does not
  // restyle.
  status.revision++;
  changed();
  const grey = 0x8a94a3;
  // The open run is untouched. The closed one loses its halo and narrows to 1.15 × 0.85; the
  // lift's width on the ground stays 0, so its narrowing shows in the cable alone.
  expect(await drawn()).toEqual([easy, [grey, 1.15 * 0.85, 0], [grey, 0, 0]]);
  expect(layer.styleOf(layer.feats[2] as LineFeature).cable).toBe(0.85);

  closed.clear();
  layer.setPass({
    ...createPass({ id: 'other', name: 'Other' }),
    // Lifts get no verdict and so keep their own style, though a pass is chosen.
    featureStatus: ({ type }) => (type === 'run' ? { access: 'not_included', text: '' } : null),
    draw: () => ({ color: 0x334455, wmul: 0.5 }),
  });
  // Black would hardly change by a tint.
  expect(await drawn()).toEqual([[0x334455, 0.5, 0], [0x4b5563, 0.575, 1], rope]);
});
