// People, phone and network may do anything in any order.
import { expect, test } from 'vitest';
import { type FakeSaves, fakeForecast, fakeSaves, fakeSite, tour } from './fake-saves.ts';

const SEEDS = Number(process.env.SEEDS ?? 20);
const STEPS = 30;
const HEIGHTS = '/terrain/fine/E0110_N0470.nq.gz';

/** From 0 up to 1, the same ones for the same seed. */
function randomFrom(seed: number): () => number {
  let state = seed + 1;
  const next = () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
  for (let i = 0; i < 5; i++) next(); // neighbours begin alike
  return next;
}

/** Files that the index counts on without having them. */
function goneFrom({ disk, store }: FakeSaves): string[] {
  return [...store.copies.index.refs.keys()].filter((blob) => !disk.content.has(`offline/${blob}`));
}

async function walk(seed: number): Promise<void> {
  const random = randomFrom(seed);
  const upTo = (count: number) => Math.floor(random() * count);
  const site = fakeSite();
  let phone = await fakeSaves(site);
  /** Text by id. */
  const kept = new Map<string, string>();
  let day = 20;

  const actions: Readonly<Record<string, (id: string, step: number) => unknown>> = {
    keep(id, step) {
      const document = tour(id, id, 11.05 + 0.01 * upTo(2));
      const text = JSON.stringify({ ...document, step });
      if (phone.saves.keepTour(document, text, '', { pin: true, manual: true })) kept.set(id, text);
    },
    remove(id) {
      kept.delete(id);
      void phone.saves.removeTour(id);
    },
    removeAll() {
      if (upTo(3)) return;
      kept.clear();
      void phone.saves.removeAll();
    },
    open: (id) => phone.saves.keepTour(tour(`opened ${id}`, id), '', ''),
    look() {
      const paths = [...site.keys()];
      void phone.store.fetch(paths[upTo(paths.length)]!).catch(() => {});
    },
    clear: () => void phone.saves.clearAutomatic(),
    refresh: () => void phone.saves.refreshStale({ all: true }),
    newDay() {
      day = Math.min(30, day + 1);
      const files = fakeForecast(`2027-01-${day}`, `202701${day}00`, `snow of ${day}`);
      for (const [path, body] of files) site.set(path, body);
    },
    fail: () => site.set(HEIGHTS, 503),
    heal: () => site.set(HEIGHTS, 'heights'),
    fill: () => Object.assign(phone.disk, { isFull: true }),
    empty: () => Object.assign(phone.disk, { isFull: false }),
    disconnect: () => Object.assign(phone.around, { isOnline: false }),
    connect() {
      phone.around.isOnline = true;
      phone.saves.online();
    },
    pass: () => phone.pass(1000),
    passLong: () => phone.pass(30_000),
    async restart() {
      phone.disk.isFull = false;
      await phone.pass();
      await phone.store.copies.flushJournal();
      if (upTo(2)) {
        phone.saves.refreshStale({ all: true });
        phone.disk.killAfter(1 + upTo(12));
        await phone.pass(100);
      }
      phone = await fakeSaves(site, new Map(phone.disk.content));
      check();
    },
  };
  const done: string[] = [];

  function check(): void {
    const { tours } = phone.store.copies.index;
    const saves = [...tours.values()].filter(({ pin }) => pin);
    const texts = Object.fromEntries(saves.map(({ id, tour: text }) => [id, text]));
    const story = `seed ${seed}: ${done.join(', ')}`;
    expect(texts, story).toEqual(Object.fromEntries(kept));
    expect(goneFrom(phone), story).toEqual([]);
  }

  for (let step = 0; step < STEPS; step++) {
    const [name, act] = Object.entries(actions)[upTo(Object.keys(actions).length)]!;
    const id = 'ab'[upTo(2)]!;
    done.push(`${name} ${id}`);
    await act(id, step);
  }
  for (const name of ['heal', 'empty', 'connect', 'restart']) await actions[name]?.('', STEPS);
  void phone.saves.catchUp();
  await phone.pass(3000);
  check();
  const saves = phone.store.copies.index.list();
  expect(saves.filter(({ complete }) => !complete).map(({ name }) => name)).toEqual([]);
}

test('in any order, nothing kept is lost, and nothing counts on a file that is gone', {
  timeout: 10_000 * SEEDS,
}, async () => {
  for (let seed = 0; seed < SEEDS; seed++) await walk(seed);
});
