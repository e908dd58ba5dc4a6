// People, phone and network may do anything in any order.
import { expect, test } from 'vitest';
import { randomFrom } from '../../core/fake-runtime.ts';
import { routeLines } from '../../route/document/route-lines.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { OfflineManifest } from '../records.ts';
import {
  type FakeSaves,
  type FakeSite,
  fakeForecast,
  fakeSaves,
  fakeSite,
  tour,
} from './fake-saves.ts';
import { panelFacts, panelView } from './screens/panel-view.ts';

const SEEDS = Number(process.env.SEEDS ?? 20);
const STEPS = 30;
/** Bytes that hold all there is. */
const PLENTY = 1e6;
const HEIGHTS = '/terrain/fine/E0110_N0470.nq.gz';
/** A save's row that owns up to missing something. */
const LACKS = / there|waiting|downloading|incomplete|no room/;
/** Where the two tours run, each on ground of its own. */
const LON: Readonly<Record<string, number>> = { a: 11.03, b: 11.15 };
const CELLS = ['E0110_N0470', 'E0111_N0470'];

/** A newer forecast, over the ground of both tours. */
function publish(site: FakeSite, day: number): void {
  const run = `202701${day}00`;
  for (const [path, body] of fakeForecast(`2027-01-${day}`, run, '')) site.set(path, body);
  site.set(`/data/${run}/index.json`, JSON.stringify({ cells: CELLS }));
  for (const cell of CELLS) site.set(`/data/${run}/cells/${cell}.nq.gz`, `snow of ${day}`);
}

function twoTours(): FakeSite {
  const site = fakeSite();
  const fine = Object.fromEntries(CELLS.map((cell) => [cell, {}]));
  site.set('/terrain/index.json', JSON.stringify({ fine }));
  for (const cell of CELLS) site.set(`/terrain/fine/${cell}.nq.gz`, 'heights');
  publish(site, 20);
  return site;
}

/** What the map reads around a saved tour, and the phone doesn't keep for it. */
function lackedBy({ disk }: FakeSaves, { tour: text, entries }: OfflineManifest): string[] {
  const [[[lon]]] = routeLines(JSON.parse(text));
  const cell = CELLS[lon < 11.1 ? 0 : 1];
  const there = entries.flatMap(([key, blob]) => (disk.content.has(`offline/${blob}`) ? key : []));
  return [
    '/terrain/index.json',
    `/terrain/fine/${cell}`,
    '/data/current.json',
    '/data/[0-9]+/index.json',
    `/data/[0-9]+/cells/${cell}`,
  ].filter((path) => !there.some((key) => new RegExp(path).test(key)));
}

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
  const site = twoTours();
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

  /** As the map has it at once; nothing for what it would wait for. */
  async function read(path: string): Promise<string> {
    let text = 'nothing';
    void phone.store.fetch(path).then(
      async (answer) => void (text = await answer.text()),
      () => {},
    );
    await phone.pass(0);
    return text;
  }
  const moved = (id: string) => LON[id]! + 0.01 * upTo(2);
  const open = (document: TourDocument) => void phone.saves.keepTour(document, '', '');
  /** How often the person has saved theirs. Others have saved it far more often, or never again. */
  const saved: Record<string, number> = { a: 0, b: 0 };
  const shared = (id: string) => tour(id, `shared ${id}`, LON[id], id === 'a' ? 1000 : 0);

  const actions: Readonly<Record<string, (id: string, step: number) => unknown>> = {
    keep: (id, step) => save(id, tour(id, `${id} ${step}`, moved(id), ++saved[id]!)),
    openPublished: (id) => open(shared(id)),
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
      kept.delete(id);
      return found && phone.saves.removeTour(found.id);
    },
    removeAll() {
      if (upTo(3)) return;
      kept.clear();
      return phone.saves.removeAll();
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
      publish(site, day);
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
    // The phone takes the link for a good one all the time.
    silence: () => Object.assign(phone.around, { isSilent: true }),
    answer: () => Object.assign(phone.around, { isSilent: false }),
    /** The newest list still came. From then on the phone shows bars, and nothing comes: the map has what was kept. */
    async goOut() {
      // A full phone takes no newer list, and leaves that to the network.
      if (phone.disk.isFull) return;
      const wasSilent = phone.around.isSilent;
      await phone.pass(61_000);
      actions.newDay!('', 0);
      await read('/data/current.json');
      phone.around.isSilent = true;
      await phone.pass(61_000);
      const whole = phone.store.copies.index.list().filter((save) => !lackedBy(phone, save).length);
      const list = await read('/data/current.json');
      await phone.pass(20_000);
      const run = /"path":"(\d+)"/.exec(list)?.[1];
      for (const { tour: text } of whole) {
        const [[[lon]]] = routeLines(JSON.parse(text));
        const cell = CELLS[lon < 11.1 ? 0 : 1];
        expect(await read(`/data/${run}/cells/${cell}.nq.gz`), story()).toContain('snow');
        expect(await read(`/terrain/fine/${cell}.nq.gz`), story()).toBe('heights');
      }
      phone.around.isSilent = wasSilent;
    },
    pass: () => phone.pass(1000),
    passLong: () => phone.pass(30_000),
    async restart() {
      phone.disk.isFull = false;
      // Or in the middle of a download.
      if (upTo(2)) await phone.pass();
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
      listen();
      check();
    },
  };
  const done: string[] = [];
  const untrue: string[] = [];
  const story = () => `seed ${seed}: ${done.join(', ')}`;

  /** Whoever reads that a tour is saved goes out without a signal. */
  function doubt(text: string, save: OfflineManifest | undefined): void {
    const lacked = save ? lackedBy(phone, save) : ['the tour'];
    if (lacked.length) untrue.push(`"${text}" without ${lacked}; ${story()}`);
  }

  /** All that the phone says meanwhile. */
  function listen(): void {
    phone.around.heard = (text) => {
      if (!/\bsaved\b/i.test(text)) return;
      const saves = phone.store.copies.index.list().filter(({ name }) => text.includes(name));
      doubt(text, saves.sort((one, other) => other.name.length - one.name.length)[0]);
    };
    phone.around.changed = () => {
      const { kept, automatic } = panelView(panelFacts(phone.store.copies, phone.saves, true));
      for (const { id, text } of [...kept, ...automatic]) {
        if (!LACKS.test(text)) doubt(text, phone.manifest(id));
      }
    };
  }

  function check(): void {
    phone.around.changed();
    expect(untrue).toEqual([]);
    const saves = phone.store.copies.index.list();
    const works = saves.filter(({ pin }) => pin).map(({ tour: text }) => workIn(text));
    expect(works.sort(), story()).toEqual([...kept.values()].sort());
    const opened = saves.map(({ tour: text }) => workIn(text));
    expect(opened.length, story()).toBe(new Set(opened).size);
    expect(goneFrom(phone), story()).toEqual([]);
  }

  listen();
  for (let step = 0; step < STEPS; step++) {
    const [name, act] = Object.entries(actions)[upTo(Object.keys(actions).length)]!;
    const id = 'ab'[upTo(2)]!;
    done.push(`${name} ${id}`);
    await act(id, step);
    check();
  }
  // The rest is the phone's: a person doesn't know what is missing.
  for (const name of ['heal', 'empty', 'answer']) actions[name]?.('', STEPS);
  if (upTo(2)) {
    await actions.restart?.('', STEPS);
    void phone.saves.catchUp();
  }
  phone.limit(PLENTY);
  done.push('all is well again');
  actions.connect?.('', STEPS);
  const missing = () =>
    phone.store.copies.index.list().flatMap(({ complete, name }) => (complete ? [] : name));
  for (let tries = 0; tries < 60 && missing().length; tries++) await phone.pass(10_000);
  check();
  expect(missing(), story()).toEqual([]);
}

test('in any order, nothing kept is lost, nothing is called saved too early, and all ends complete by itself', {
  timeout: 10_000 * SEEDS,
}, async () => {
  for (let seed = 0; seed < SEEDS; seed++) await walk(seed);
});
