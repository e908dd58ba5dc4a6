import { expect, test } from 'vitest';
import { fakeLineApi } from './fake-line-api.ts';
import { PisteLayer } from './piste-layer.ts';

const lift = (id: number, lon: number) => ({
  id,
  line: [Math.round(lon * 1e5), 4_720_000, 1000, 0],
  type: 'chair_lift',
});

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
  while (layer.feats === before) await api.clock.advance(1);
  const light = (lit: string) => layer.setHover(layer.feats.findIndex(({ id }) => id === lit));
  light('lift2');
  expect([layer.feats.length, glowing()]).toEqual([3, false]);

  light('lift3');
  expect(glowing()).toBe(true);
  await api.clock.advance(1000);
  expect(glowing()).toBe(false);
});
