// People, phone and network may do anything in any order.
import { expect, test } from 'vitest';
import { randomFrom } from '../../core/fake-runtime.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { type FakeSaves, fakeForecast, fakeSaves, fakeSite, tour } from './fake-saves.ts';

const SEEDS = Number(process.env.SEEDS ?? 20);
const STEPS = 30;
/** Bytes that hold all there is. */
const PLENTY = 1e6;
const HEIGHTS = '/terrain/fine/E0110_N0470.nq.gz';

/** Files that the index counts on without having them. */
function goneFrom({ disk, store }: FakeSaves): string[] {
  return [...store.copies.index.refs.keys()].filter((blob) => !disk.content.has(`offline/${blob}`));
}

/** Of the text of a tour: what people would miss of it, whichever save it lies in. */
function workIn(text: string): string {
  const { velmora, features } = JSON.parse(text) as TourDocument;
  return JSON.stringify([velmora.title, features]);
}

async function walk(seed: number): Promise<void> {
  const random = randomFrom(seed);
  const upTo = (count: number) => Math.floor(random() * count);
  const site = fakeSite();
  let phone = await fakeSaves(site);
  /** The work that the person has saved, by what they call it. */
  const kept = new Map<string, string>();
  let day = 20;

  async function save(called: string, document: TourDocument): Promise<void> {
    const text = JSON.stringify(document);
    phone.toasts.length = 0;
    const id = phone.saves.keepTour(document, text, '', { pin: true, manual: true });
    kept.set(called, workIn(text));
    await phone.pass(0);
    const written = String(phone.disk.content.get(`offline/tours/${id}.json`));
    const isTold = phone.toasts.some((toast) => toast.startsWith('No room on this phone'));
    if (!isTold) expect(written, story()).toContain(`"name":"${document.velmora.title}"`);
  }

  const lonOf = (id: string) => (id === 'a' ? 11.03 : 11.05);
  const moved = (id: string) => lonOf(id) + 0.01 * upTo(2);
  const open = (document: TourDocument) => void phone.saves.keepTour(document, '', '');
  /** How often the person has saved theirs. Others have saved it far more often, or never again. */
  const saved: Record<string, number> = { a: 0, b: 0 };
  const shared = (id: string) => tour(id, `shared ${id}`, lonOf(id), id === 'a' ? 1000 : 0);

  const actions: Readonly<Record<string, (id: string, step: number) => unknown>> = {
    keep: (id, step) => save(id, tour(id, `${id} ${step}`, moved(id), ++saved[id]!)),
    openShared: (id) => open(shared(id)),
    async keepShared(id) {
      if (!kept.has(id)) return;
      open(shared(id));
      await save(`shared ${id}`, shared(id));
    },
    /** From then on, the person goes on with it. */
    async keepCopy(id, step) {
      const own = kept.get(id);
      if (own) kept.set(`${id} before ${step}`, own);
      const theirs = shared(id);
      open(theirs);
      saved[id] = theirs.velmora.rev + 1;
      await save(id, tour(id, `copy ${step}`, moved(id), saved[id]));
    },
    openMapped: (id, step) => open(tour(`mapped-${step}`, `mapped ${id}`, 11.07)),
    remove(id) {
      const { tours } = phone.store.copies.index;
      const found = [...tours.values()].find(({ tour: text }) => workIn(text) === kept.get(id));
      if (found) void phone.saves.removeTour(found.id);
      kept.delete(id);
    },
    removeAll() {
      if (upTo(3)) return;
      kept.clear();
      void phone.saves.removeAll();
    },
    limit: () => phone.limit(upTo(3) ? upTo(1000) + 1 : PLENTY),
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
      const passedMs = phone.runtime.ticksMs();
      phone = await fakeSaves(site, new Map(phone.disk.content));
      await phone.runtime.advance(passedMs);
      phone.limit(PLENTY);
      check();
    },
  };
  const done: string[] = [];
  const story = () => `seed ${seed}: ${done.join(', ')}`;

  function check(): void {
    const saves = phone.store.copies.index.list();
    const works = saves.filter(({ pin }) => pin).map(({ tour: text }) => workIn(text));
    expect(works.sort(), story()).toEqual([...kept.values()].sort());
    const opened = saves.map(({ tour: text }) => workIn(text));
    expect(opened.length, story()).toBe(new Set(opened).size);
    expect(goneFrom(phone), story()).toEqual([]);
  }

  for (let step = 0; step < STEPS; step++) {
    const [name, act] = Object.entries(actions)[upTo(Object.keys(actions).length)]!;
    const id = 'ab'[upTo(2)]!;
    done.push(`${name} ${id}`);
    await act(id, step);
    check();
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
