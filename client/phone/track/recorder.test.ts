import { expect, test } from 'vitest';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { createFakeFiles, type FakeFiles } from '../index/fake-files.ts';
import { createRecorder } from './recorder.ts';
import { createTrackFiles } from './track-file.ts';
import { pillText } from './track-text.ts';

const STEP_MS = 2000;

/** A phone whose app can be killed and opened again: files and storage stay. */
function phone(
  files: FakeFiles = createFakeFiles(),
  runtime: FakeRuntime = fakeRuntime(),
  { hasPosition = true, hasCopies = false } = {},
) {
  let hear: PositionCallback | undefined;
  let fail: PositionErrorCallback | null | undefined;
  const toasts: string[] = [];
  const position = {
    watchPosition(heard: PositionCallback, failed?: PositionErrorCallback | null) {
      [hear, fail] = [heard, failed];
      return 1;
    },
    clearWatch() {
      hear = undefined;
    },
  };
  const recorder = createRecorder({
    runtime,
    tracks: createTrackFiles(files, async () => {
      if (hasCopies) files.isFull = false;
    }),
    position: hasPosition ? (position as unknown as Geolocation) : undefined,
    heightAt: () => 2100.04,
    toast: (text) => void toasts.push(text),
    note: () => {},
    onFix: () => {},
    onPoint: () => {},
    onSwitch: () => {},
    onTracks: () => {},
  });
  let steps = 0;
  return {
    ...{ files, runtime, recorder, toasts },
    /** The phone tells this watch nothing more. */
    fail(code?: number) {
      if (code) fail?.({ code } as GeolocationPositionError);
      hear = undefined;
    },
    /** Some 11 m to the north with each fix. */
    async walk(count: number, ageMs = 0) {
      for (let i = 0; i < count; i++) {
        await runtime.advance(STEP_MS);
        const coords = { longitude: 11, latitude: 47 + 1e-4 * steps++, accuracy: 4.6 };
        hear?.({ timestamp: runtime.nowMs() - ageMs, coords } as GeolocationPosition);
      }
      await runtime.advance(0);
    },
    reopened: () => phone(createFakeFiles(files.content), runtime),
  };
}

const pointsKept = async ({ recorder }: ReturnType<typeof phone>) =>
  (await recorder.list()).map(({ points }) => points.length);

test('an app killed while it writes keeps all that was written before', async () => {
  const after: unknown[] = [];
  for (let changes = 1; changes <= 9; changes++) {
    const app = phone();
    app.files.killAfter(changes);
    void app.recorder.start();
    await app.walk(25);
    if (!app.files.isKilled) void app.recorder.stop();
    await app.runtime.advance(0);

    const next = app.reopened();
    const kept = await pointsKept(next);
    await next.recorder.resume();
    after.push([...kept, next.recorder.recording?.points.length ?? 'stopped']);
  }
  // Saved at the start, at 10 and 20 points and at the end: each writes a new file, then renames it.
  expect(after).toEqual([
    ['stopped'],
    [0, 0],
    [0, 0],
    [10, 10],
    [10, 10],
    [20, 20],
    [20, 'stopped'],
    [25, 'stopped'],
    [25, 'stopped'],
  ]);
});

test('a recording goes on in the app that is opened again', async () => {
  const app = phone();
  const { id, name, startedAt } = await app.recorder.start();
  await app.walk(12);
  app.recorder.saveNow();
  await app.runtime.advance(60_000);

  const next = app.reopened();
  await next.recorder.resume();
  expect(next.toasts).toEqual([`Still recording "${name}"`]);
  expect(next.recorder.recording).toMatchObject({ id, name, startedAt });
  await next.walk(3);
  expect(await next.recorder.start()).toBe(next.recorder.recording);
  await next.recorder.stop();
  expect(await pointsKept(next)).toEqual([15]);
  expect((await next.recorder.list())[0]?.points[0]).toEqual({
    ...{ t: startedAt + STEP_MS, lon: 11, lat: 47 },
    ...{ alt: null, acc: 5, dem: 2100 },
  });
});

test('a track that the full phone refuses is kept until there is room', async () => {
  const app = phone();
  const { write } = app.files;
  await app.recorder.start();
  await app.walk(15);
  app.files.write = async () => {
    throw new Error('no space left');
  };
  await app.recorder.stop();
  expect(app.toasts).toEqual(['The track could not be saved: the phone is full']);
  expect(await pointsKept(app)).toEqual([15]);
  expect(await pointsKept(app.reopened())).toEqual([10]);

  await app.runtime.advance(20_000);
  app.files.write = write;
  await app.runtime.advance(20_000);
  expect(await pointsKept(app.reopened())).toEqual([15]);
  expect(app.toasts.slice(1)).toEqual([
    'Track saved: 156 m, 0:28 min · Menu > Record track to share it as GPX',
  ]);
  expect(app.runtime.waiting()).toBe(0);
});

test('on a full phone, copies of the map make room for a track', async () => {
  const app = phone(createFakeFiles(), fakeRuntime(), { hasCopies: true });
  await app.recorder.start();
  app.files.isFull = true;
  await app.walk(10);
  await app.runtime.advance(0);
  expect(await pointsKept(app.reopened())).toEqual([10]);
});

test('a track deleted while another is written stays deleted', async () => {
  const app = phone();
  const ids: string[] = [];
  for (let i = 0; i < 2; i++) {
    ids.push((await app.recorder.start()).id);
    await app.walk(5);
    app.files.isFull = true;
    await app.recorder.stop();
    app.files.isFull = false;
  }
  app.recorder.saveNow();
  await app.recorder.remove(ids[1]!);
  await app.runtime.advance(60_000);
  expect((await app.reopened().recorder.list()).map(({ id }) => id)).toEqual([ids[0]]);
});

test('a stopped track does not go on when the web view has lost that it was stopped', async () => {
  const app = phone();
  const { id } = await app.recorder.start();
  await app.walk(5);
  await app.recorder.stop();
  app.runtime.local.write('velmora.track.active', id);
  const next = app.reopened();
  await next.recorder.resume();
  expect(next.recorder.recording).toBeNull();
});

test('a track does not begin where the phone was last, nor wait for clocks that agree', async () => {
  const app = phone();
  const recording = await app.recorder.start();
  await app.walk(1, 3_600_000);
  expect(recording.points).toHaveLength(0);
  await app.walk(2, 60_000);
  expect(recording.points).toHaveLength(2);
});

test('a position that was refused on the way is told, and asked for again by who comes back', async () => {
  const app = phone();
  const recording = await app.recorder.start();
  await app.walk(5);
  app.fail(1);
  await app.walk(5);
  expect(pillText(recording, app.runtime.nowMs())).toBe('location is not allowed for Velmora');
  app.recorder.wake();
  await app.walk(5);
  expect(recording.points).toHaveLength(10);
  expect(pillText(recording, app.runtime.nowMs())).toMatch(/ km · | m · /);

  app.fail(); // without a word
  await app.walk(20);
  app.recorder.wake();
  await app.walk(5);
  expect(recording.points).toHaveLength(15);
});

test('a recording without a position leaves nothing behind', async () => {
  const app = phone();
  const start = app.recorder.start();
  await null;
  app.fail(1);
  expect(app.recorder.recording?.err).toBe('location is not allowed for Velmora');
  // While the first save is still under way.
  await Promise.all([app.recorder.stop(), start]);
  expect([...app.files.content.keys()]).toEqual([]);
  expect(app.toasts).toEqual([]);

  const blind = phone(createFakeFiles(), fakeRuntime(), { hasPosition: false });
  await blind.recorder.start();
  expect(blind.toasts).toEqual(['No location on this device']);
});
