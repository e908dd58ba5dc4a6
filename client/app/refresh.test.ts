/*
 * Plays news of a freshly stored snow file through the refresh listeners, the forecast in force
 * and the drawing of one tile. A first reading puts 80 into the tile; the news then starts, after
 * the quiet time, a second reading that brings 110. Answers are given by hand, so the test decides
 * when each reading goes on.
 */
import { expect, test, vi } from 'vitest';
import { createCorrectedTree } from '../forecast/corrected-tree.ts';
import { createForecastInForce, type ForecastPage } from '../forecast/in-force.ts';
import { dayIndex } from '../map/plan/fake-plan-map.ts';
import { CELL, entryOf, fakeForecast } from './days/fake-forecast.ts';
import { fakeNeighbours } from './fake-neighbours.ts';
import { installRefresh } from './refresh.ts';

test('a phone draws corrected snow anew that has changed since it was copied', async () => {
  const { ctx, S, ts, env, net, runtime, asked, answer } = fakeForecast([CELL]);
  const entry = { ...entryOf('2027-01-19'), root: 'corrected' };
  const tile = ts.tile(CELL);
  const draw = async () => env.applyField(tile, await env.loadIndex(entry), null, S.dateGen);

  const roots = { DATA_ST: 'corrected' } as never;
  const tree = createCorrectedTree({ S, roots, runtime }, () => new Promise(() => {}));
  const forecast = createForecastInForce(
    { S, q: new URLSearchParams(), roots, runtime, net, tree },
    { snowForgotten: () => void draw() } as ForecastPage,
  );
  // The check for a manifest takes its base from the global document, not from the page handed to
  // installRefresh.
  vi.stubGlobal('document', { baseURI: 'https://brelkan.example/' });
  const neighbours = fakeNeighbours();
  // Without this, installRefresh returns before it listens for news of stored files.
  neighbours.phone = { nativeOn: () => true } as typeof neighbours.phone;
  const document = Object.assign(new EventTarget(), { visibilityState: 'visible' as const });
  const page = Object.assign(new EventTarget(), { document });
  installRefresh({ ...ctx, neighbours }, forecast, page);

  async function read(cm: number): Promise<void> {
    await answer('index.json', dayIndex('dezorozer_30m', [CELL], 1));
    await answer('cells/', cm);
  }
  void draw();
  await read(80);
  const detail = { key: asked.at(-1) };
  page.dispatchEvent(new CustomEvent('velmora:offline-fresh', { detail }));
  await runtime.advance(10_000);
  // The renewed drawing still waits for its answers, so the old field stays until they come.
  expect(tile.fieldA?.u16[0]).toBe(80);
  await read(110);
  expect(tile.fieldA?.u16[0]).toBe(110);
});
