/*
 * Drives the outbox through its own methods, with a backend in memory and a server whose answers
 * are scripted, and then tries the choice of backend itself. The sending tests compare two things:
 * the counts that flush returns, and the ids that the server held, in order of arrival. One scene
 * may open two outboxes over the same runtime and backend, which is how a reloaded page is played.
 * The storage tests make the database or the text store refuse, and look at what is chosen and
 * what is still kept.
 */
import { describe, expect, test } from 'vitest';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { fakeReport } from '../fake-report.ts';
import type { FieldReport } from '../record/field-report.ts';
import { chooseBackend, localBackend, memoryBackend, type OutboxBackend } from './backends.ts';
import { createOutbox } from './outbox.ts';
import { LOCAL_KEY } from './where-kept.ts';

/**
 * Takes a single digit, so that the last group keeps its twelve characters and the id passes the
 * uuid check in enqueue.
 */
const reportOf = (n: number): FieldReport =>
  fakeReport(undefined, { id: `00000000-0000-4000-8000-00000000000${n}` });
const [FIRST, SECOND] = [reportOf(1), reportOf(2)];

/** A server that answers each report in turn, and holds what it took. */
function fakeServer(...statuses: number[]) {
  const held: string[] = [];
  // Each call uses up one status, and 201 follows once they run out. Status 0 stands for a lost
  // link and throws as fetch does; only answers below 300 are held.
  const post = async (_: unknown, init?: RequestInit) => {
    const status = statuses.shift() ?? 201;
    if (status === 0) throw new TypeError('no link');
    if (status < 300) held.push((JSON.parse(String(init?.body)) as FieldReport).id);
    return new Response(null, { status });
  };
  return { held, post };
}

interface Scene {
  runtime?: FakeRuntime;
  backend?: OutboxBackend;
  post?: typeof fetch;
  endpoint?: string | null;
}

const open = ({
  runtime = fakeRuntime(),
  backend = memoryBackend(),
  post = fakeServer().post,
  endpoint = 'http://reports.test',
}: Scene = {}) =>
  createOutbox({
    chooseBackend: async () => backend,
    local: runtime.local,
    endpoint,
    post,
    // No lock here, so what keeps two flushes from overlapping is the outbox's own shared promise.
    alone: (run) => run(),
  });

test('a wrong report is refused, and the one that was there stays', async () => {
  const outbox = open();
  await outbox.enqueue(FIRST);
  // The same id again replaces the first, so the list below still has one entry.
  await outbox.enqueue(FIRST);
  await expect(outbox.enqueue({ ...FIRST, id: 'x' })).rejects.toThrow(
    'invalid field report: id is not a uuid',
  );
  await expect(outbox.amend(FIRST.id, { pow_quality: 6 })).rejects.toThrow('detail.pow_quality');
  await expect(outbox.amend(SECOND.id, {})).rejects.toThrow('report not found');
  expect(await outbox.list()).toEqual([FIRST]);

  // Answers that are not given become null, because amend writes all four members of the detail.
  await outbox.amend(FIRST.id, { wind: 'loaded' });
  const detail = { pow_quality: null, pow_on: null, surface: null, wind: 'loaded' };
  expect(await outbox.list()).toEqual([{ ...FIRST, detail }]);
});

describe('sending', () => {
  test('what the server did not take waits for the next time', async () => {
    // First run: FIRST gets 500 and SECOND 201. Second run: FIRST meets the lost link. Third run:
    // FIRST gets 201, so SECOND arrives before it.
    const { held, post } = fakeServer(500, 201, 0, 201);
    const outbox = open({ post });
    await outbox.enqueue(FIRST);
    await outbox.enqueue(SECOND);
    expect(await outbox.flush()).toEqual({ sent: 1, queued: 1, failed: 1 });
    expect(await outbox.flush()).toEqual({ sent: 0, queued: 1, failed: 1 });
    expect(await outbox.flush()).toEqual({ sent: 1, queued: 0, failed: 0 });
    expect(held).toEqual([SECOND.id, FIRST.id]);
  });

  test('who asks meanwhile shares the run, and what is filed meanwhile goes with it', async () => {
    const { held, post } = fakeServer();
    const outbox = open({ post });
    await outbox.enqueue(FIRST);
    // SECOND is filed while the first run is busy. sendAll reads the list anew after each report
    // and so finds it, and the second flush gets the promise of the run under way: both tell of
    // two sent.
    const runs = [outbox.flush(), outbox.enqueue(SECOND).then(() => outbox.flush())];
    expect(await Promise.all(runs)).toEqual(Array(2).fill({ sent: 2, queued: 0, failed: 0 }));
    expect(held).toEqual([FIRST.id, SECOND.id]);
  });

  test('a page that ends between the answer and the removal sends nothing twice', async () => {
    const runtime = fakeRuntime();
    const backend = memoryBackend();
    const { held, post } = fakeServer();
    // A removal that never settles stops takeOut before it forgets the mark, so the id stays
    // written in the text store that both outboxes share.
    const remove = () => new Promise<void>(() => {}); // the page ends here
    const dying = open({ runtime, backend: { ...backend, remove }, post });
    await dying.enqueue(FIRST);
    void dying.flush();
    await runtime.advance(0);
    expect(held).toEqual([FIRST.id]);

    const next = open({ runtime, backend, post });
    // The backend still has FIRST, but list leaves out marked ids. The flush below first finishes
    // the old removal, then sends SECOND alone.
    expect(await next.count()).toBe(0);
    await next.enqueue(SECOND);
    await next.flush();
    expect(held).toEqual([FIRST.id, SECOND.id]);
    expect(await backend.list()).toEqual([]);
  });

  test('without a server nothing is asked', async () => {
    const { held, post } = fakeServer();
    const outbox = open({ post, endpoint: null });
    await outbox.enqueue(FIRST);
    // A report that was never tried counts as queued, not as failed.
    expect(await outbox.flush()).toEqual({ sent: 0, queued: 1, failed: 0 });
    expect(held).toEqual([]);
  });
});

describe('where reports are kept', () => {
  const closed = {
    open() {
      throw new DOMException('not here', 'SecurityError');
    },
  };

  test('as text where the database does not open', async () => {
    const { local } = fakeRuntime();
    // Text that is not JSON reads as an empty list, and the first put overwrites it.
    local.write(LOCAL_KEY, 'no list');
    const backend = await chooseBackend(closed, local);
    await backend.put(FIRST);
    await backend.put(SECOND);
    await backend.put(FIRST);
    expect([backend.kind, await localBackend(local).list()]).toEqual([
      'localstorage',
      [SECOND, FIRST],
    ]);
    await backend.remove(FIRST.id);
    await backend.remove(SECOND.id);
    expect(local.read(LOCAL_KEY)).toBeNull();
  });

  test('in the page alone where nothing may be stored', async () => {
    // The probe write fails too, which leaves only memory.
    const local = { ...fakeRuntime().local, write: () => false };
    expect((await chooseBackend(closed, local)).kind).toBe('memory');
  });

  test('a full storage never counts as saved', async () => {
    const { local } = fakeRuntime();
    const full = {
      ...local,
      // The one-character probe fits, so the text store is chosen; the report's JSON is longer
      // than eight characters and is refused.
      write: (key: string, text: string) => text.length < 9 && local.write(key, text),
    };
    const outbox = open({ backend: await chooseBackend(undefined, full) });
    await expect(outbox.enqueue(FIRST)).rejects.toThrow('storage on this phone refused the write');
    expect(await outbox.count()).toBe(0);
  });
});
