import { beforeEach, expect, test, vi } from 'vitest';
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import { addLeg } from '../../route/document/edit.ts';
import { legs } from '../../route/document/read.ts';
import type { RouteClient } from '../../route/worker/route-client.ts';
import { createHistory } from '../document/history.ts';
import { beside, cone, fakeEditor } from '../fake-editor.ts';
import type { HazardSource } from '../hazards/hazard-source.ts';
import { createReading } from '../reading/reading.ts';
import type { EditorRooms } from '../rooms.ts';
import { createDangerChecks } from './danger-checks.ts';
import { dangerChips } from './danger-words.ts';
import { dangerKnown, unsearchedWords } from './unsearched.ts';

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

/** A tour that is on show, without any panel. */
function showTour() {
  /** What the day and the signal are like. */
  const world = {
    bulletin: 'held',
    day: '20',
    isSignal: true,
    isGround: true,
    isModel: true,
    silence: Promise.resolve(),
  };
  const searched: number[] = [];
  const hazard = vi.fn<RouteClient['hazard']>(({ xs }) => {
    searched.push(xs.length);
    const all = (value: number) => Float32Array.from(xs, () => value);
    const answer = {
      on: all(0),
      msa: all(20),
      under: all(1),
      underDist: all(80),
      below: all(0),
      res: '30 m',
      cells: 9,
    } as unknown as RouteHazards & { res: string; cells: number };
    const nothing = { nofine: false, error: 'there is no terrain model here' };
    const { isSignal, isModel, silence } = world;
    const promise = silence.then(() => {
      if (!isSignal) throw new Error('no code');
      return isModel ? answer : nothing;
    });
    return { promise, cancel: () => {} };
  });
  let landed = () => {};
  const danger = {
    inputsAlong: () => ({ box: [11, 46, 12, 47] }),
    issueKey: () => world.day,
    bulletinState: () => world.bulletin,
    onLanded: (listener: () => void) => void (landed = listener),
  } as unknown as HazardSource;
  const rooms: Partial<EditorRooms> = {};
  const editor = fakeEditor({
    host: { danger },
    rooms,
    heightAt(...at) {
      if (!world.isGround) throw new Error('no signal');
      return cone(...at);
    },
  });
  const ctx = { ...editor, router: { ...editor.router, hazard } };
  const checks = createDangerChecks(ctx);
  Object.assign(rooms, { checks, reading: createReading(ctx), history: createHistory(ctx) });
  editor.state.viewing = true;
  const sampled = () => legs(editor.state.doc).map((leg) => editor.rooms.legs.sample(leg));
  const states = () => sampled().map((leg) => leg.danger);
  const pass = async (ms: number) => {
    for (let i = 0; i < 5; i++) {
      await editor.runtime.advance(ms / 5);
      for (let turn = 0; turn < 50; turn++) await new Promise((done) => setImmediate(done));
    }
  };
  return { ...editor, checks, pass, sampled, searched, states, world, landed: () => landed() };
}

test('follows the lines and the bulletin by itself, and searches nothing twice', async () => {
  const { checks, landed, pass, rooms, runtime, sampled, searched, state, states, world } =
    showTour();
  world.bulletin = 'reading';
  addLeg(state.doc, { coords: [beside(-2500), beside(-1500), beside(-1000)], mode: 'skin' });
  addLeg(state.doc, { coords: [beside(-1000), beside(-1500, 400)], mode: 'lift' });
  checks.follow();
  await pass(5000);
  expect([searched.length, states()]).toEqual([0, ['reading', undefined]]);
  world.bulletin = 'held';
  landed();
  await pass(700);
  expect([searched.length, states()]).toEqual([1, ['known', undefined]]);
  expect(dangerChips(sampled()[0])).toMatchObject([
    { isHigh: true, label: 'High slope risk above (1.5 km)' },
  ]);

  // A line bent in its middle is another one. A press that comes to nothing ends no search.
  const [leg] = legs(state.doc);
  const [, middle] = leg.geometry.coordinates;
  leg.geometry.coordinates[1] = beside(-1500, 30);
  checks.follow();
  await runtime.advance(600);
  rooms.history.withdraw(rooms.history.record());
  checks.follow();
  await pass(700);
  expect([searched.length, states()[0]]).toEqual([2, 'known']);
  leg.geometry.coordinates[1] = middle;
  state.gen++;
  checks.follow();
  await pass(700);
  expect([searched.length, states()[0]]).toEqual([2, 'known']);

  Object.assign(world, { day: '21' });
  landed();
  expect(states()[0]).toBe('reading');
  await pass(700);
  expect([searched.length, states()[0]]).toEqual([3, 'known']);
  Object.assign(world, { bulletin: 'none', day: '' });
  landed();
  expect([states()[0], sampled()[0].hazards]).toEqual(['reading', undefined]);
  await pass(700);
  expect([searched.length, states()[0]]).toEqual([4, 'known']);
});

test('goes on once the signal is back, and tells until then what is not searched', async () => {
  const { checks, pass, sampled, searched, state, states, world } = showTour();
  addLeg(state.doc, { coords: [beside(-3000), beside(-2000)], mode: 'skin' });
  checks.follow();
  await pass(700);
  world.isSignal = false;
  addLeg(state.doc, { coords: [beside(-2000), beside(-1000)], mode: 'skin' });
  checks.follow();
  await pass(700);
  expect([states(), dangerKnown(sampled())]).toEqual([['known', 'search'], 'unread']);
  expect(unsearchedWords(sampled())).toEqual([
    'Not searched for avalanche danger yet: km 1.0–2.0. The search goes on by itself.',
  ]);
  expect(dangerChips(sampled()[1])).toMatchObject([{ label: 'Danger not searched' }]);
  await pass(60_000);
  world.isSignal = true;
  await pass(60_000);
  expect([states(), unsearchedWords(sampled())]).toEqual([['known', 'known'], []]);
  const { length } = searched;
  await pass(600_000);
  expect(searched).toHaveLength(length);
});

test('a search that hears nothing for long is told as not searched yet, and still ends well', async () => {
  const { checks, pass, state, states, world } = showTour();
  let goOn = () => {};
  world.silence = new Promise((done) => void (goOn = done));
  addLeg(state.doc, { coords: [beside(-3000), beside(-2000)], mode: 'skin' });
  checks.follow();
  await pass(15_000);
  expect(states()).toEqual(['reading']);
  await pass(10_000);
  expect(states()).toEqual(['search']);
  goOn();
  await pass(10);
  expect(states()).toEqual(['known']);
});

test('ground that could not be read is searched when it comes, and none where there is no model', async () => {
  const { checks, pass, sampled, searched, state, states, world } = showTour();
  world.isGround = false;
  addLeg(state.doc, { coords: [beside(-2000), beside(-1000)], mode: 'skin' });
  checks.follow();
  await pass(60_000);
  expect([states(), searched.length]).toEqual([['ground'], 1]);
  expect(unsearchedWords(sampled())).toEqual([
    'Not all of the ground could be read yet: the whole route. There may be more avalanche danger than shown.',
  ]);
  world.isGround = true;
  await pass(60_000);
  expect([states(), searched.length]).toEqual([['known'], 2]);
  world.isModel = false;
  addLeg(state.doc, { coords: [beside(-1000), beside(-500)], mode: 'skin' });
  checks.follow();
  await pass(60_000);
  expect([states(), searched.length]).toEqual([['known', 'reach'], 3]);
});

test('of a tour in a range that is not on the map nothing is said to be read', async () => {
  const { checks, pass, searched, state, states } = showTour();
  addLeg(state.doc, {
    coords: [
      [0.65, 42.6],
      [0.66, 42.61],
    ],
    mode: 'skin',
  });
  checks.follow();
  await pass(5000);
  expect([states(), searched]).toEqual([['ground'], []]);
});
