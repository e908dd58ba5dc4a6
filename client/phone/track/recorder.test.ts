/*
 * Runs the recorder against a made-up phone: fake files, a fake clock and a position watch that
 * the tests feed by hand. `phone` builds one run of the app, and `reopened` builds the next from
 * the files' content and the same runtime, which shows what outlives a closed app. `anyOrder`
 * plays seeded random stories and compares the tracks with its own model of what must be there;
 * the other tests follow one case each. Saves run beside the test, so it has to advance the clock,
 * if only by 0, before it looks at files.
 */
import { expect, test } from 'vitest';
import { type FakeRuntime, fakeRuntime, randomFrom } from '../../core/fake-runtime.ts';
import type { TextStore } from '../../core/runtime.ts';
import { createFakeFiles, type FakeFiles } from '../index/fake-files.ts';
import { createRecorder } from './recorder.ts';
import { createTrackFiles } from './track-file.ts';
import { pillText } from './track-text.ts';

const STEP_MS = 2000;
/**
 * A story can be played again only if its seed is reached: seeds count from 0, so a failure in
 * seed 57 needs SEEDS to be at least 58.
 */
const SEEDS = Number(process.env.SEEDS ?? 40);

/** A phone whose app can be killed and opened again: files and storage stay. */
function phone(
  files: FakeFiles = createFakeFiles(),
  runtime: FakeRuntime = fakeRuntime(),
  { hasPosition = true, hasCopies = false } = {},
) {
  // Undefined while no watch runs; `hear` then drops the position, as a phone would.
  let heard: PositionCallback | undefined;
  let fail: PositionErrorCallback | null | undefined;
  const toasts: string[] = [];
  const listed: number[] = [];
  const position = {
    // A new watch replaces the callbacks of the one before. This is how `wake` reconnects a
    // recorder after `fail` has cut it off.
    watchPosition(hear: PositionCallback, failed?: PositionErrorCallback | null) {
      [heard, fail] = [hear, failed];
      return 1;
    },
    clearWatch() {
      heard = undefined;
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
    heard: () => {},
    onFix: () => {},
    onPoint: () => {},
    onSwitch: () => {},
    async onTracks() {
      const tracks = await recorder.list();
      // Changed in place, because the test holds this same array from the moment `phone` returned
      // it.
      listed.splice(0, listed.length, ...tracks.map(({ points }) => points.length));
    },
  });
  // Latitude counts from this fixed moment, so a position heard 2000 ms later lies at 47.0001, and
  // a reopened app goes on north from there instead of jumping back.
  const startMs = Date.UTC(2027, 0, 20, 9);
  /** Some 11 m to the north with each step. */
  function hear(t: number, more: object = {}): void {
    const latitude = 47 + (1e-4 * (t - startMs)) / STEP_MS;
    // `more` comes last, so a test can replace the latitude or the accuracy.
    const coords = { longitude: 11, latitude, accuracy: 4.6, ...more };
    heard?.({ timestamp: t, coords } as GeolocationPosition);
  }
  return {
    files,
    runtime,
    recorder,
    toasts,
    /** How many points each track had when the recorder last told of other ones. */
    listed,
    hear,
    /** The phone tells this watch nothing more. */
    fail(code?: number) {
      // With a code the recorder learns of the failure; without one the watch just falls silent.
      // Either way positions are lost until `watchPosition` is called again.
      if (code) fail?.({ code } as GeolocationPositionError);
      heard = undefined;
    },
    async walk(count: number, ageMs = 0) {
      for (let i = 0; i < count; i++) {
        await runtime.advance(STEP_MS);
        hear(runtime.nowMs() - ageMs);
      }
      // Moves no time, but gives the save begun by the last position its turn.
      await runtime.advance(0);
    },
    // A full phone, a replaced `write` or the `hasCopies` option do not come along: the new files
    // and options start from their defaults. Timers of the old app stay in the shared runtime.
    reopened: () => phone(createFakeFiles(files.content), runtime),
  };
}

/**
 * Newest track first. Stopped tracks that are still unsaved count too, so ask a reopened app to
 * learn what the files really hold.
 */
const pointsKept = async ({ recorder }: ReturnType<typeof phone>) =>
  (await recorder.list()).map(({ points }) => points.length);

/** Whatever happens, each point that the phone has taken stays, and only its person ends a recording. */
async function anyOrder(seed: number): Promise<void> {
  // Every choice draws from this one source, so one more or one fewer draw changes the rest of the
  // story for a seed.
  const random = randomFrom(seed);
  // Gives 0 to count - 1, so `!upTo(5)` is true about once in five.
  const upTo = (count: number) => Math.floor(random() * count);
  /** Browsers write their storage late: what came since then is gone with the app. */
  let [texts, written] = [new Map<string, string>(), new Map<string, string>()];
  // The app reads and writes `texts` at once; only the snapshot in `written` is there after a
  // reopening.
  const local: TextStore = {
    read: (key) => texts.get(key) ?? null,
    write: (key, text) => Boolean(texts.set(key, text)),
    remove: (key) => void texts.delete(key),
  };
  const runtime = { ...fakeRuntime(), local };
  let app = phone(createFakeFiles(), runtime);
  /** By id: the times of all points, and how many of them the phone must have by now. */
  const walked = new Map<string, { times: number[]; sure: number }>();
  /** The recording that nobody has stopped. */
  let on: string | null = null;
  /** The app is about to start or stop one: killed now, it may do either. */
  let switching: Promise<unknown> | null = null;
  // The change is not awaited, since a killed phone may never finish it. `switching` then stays
  // set, and `reopen` accepts either outcome.
  async function switched(change: Promise<unknown>): Promise<void> {
    switching = change;
    void change.then(() => {
      // An older change that ends late must not clear the mark of a newer one.
      if (switching === change) switching = null;
    });
    await runtime.advance(0);
  }
  let roomySinceMs = runtime.nowMs();
  const done: string[] = [];
  const story = () => `seed ${seed}: ${done.join(', ')}`;

  /** A position comes in time, late, twice, far too inexact, or without a place. */
  async function step(): Promise<void> {
    await runtime.advance(STEP_MS);
    // About one in five is 3 s late, which makes it older than a punctual position of the step
    // before, 2 s ago. Such a position must not become a point.
    const t = runtime.nowMs() - (upTo(5) ? 0 : 1.5 * STEP_MS);
    // One in six is bad: half of these have no latitude, the others an accuracy of 900 m.
    const isBad = !upTo(6);
    const place = isBad && upTo(2) ? { latitude: Number.NaN } : isBad ? { accuracy: 900 } : {};
    app.hear(t, place);
    if (!upTo(5)) app.hear(t, place);
    const track = on && walked.get(on);
    if (!track) return;
    // The model's own rule for keeping a point: good, and later than the last one. A position
    // heard twice therefore counts once.
    if (!isBad && t > (track.times.at(-1) ?? 0)) track.times.push(t);
    await runtime.advance(0);
    // A refused recording is tried again only after 20 s, so points count as surely saved once
    // there has been room for more than 30 s.
    const isRoomy = !app.files.isFull && runtime.nowMs() - roomySinceMs > 30_000;
    if (isRoomy && !app.files.isKilled) track.sure = track.times.length;
  }

  const actions: Readonly<Record<string, () => unknown>> = {
    async walk() {
      for (let steps = upTo(20); steps && !app.files.isKilled; steps--) await step();
    },
    async start() {
      // Ids are made from the start time in milliseconds. Without this step, a start right after a
      // stop could get the same id.
      await runtime.advance(STEP_MS);
      if (on) return;
      await switched(app.recorder.start());
      // Already set even if the first save hangs, because the recorder notes its recording before
      // it saves.
      on = app.recorder.recording!.id;
      if (!walked.has(on)) walked.set(on, { times: [], sure: 0 });
    },
    async stop() {
      if (!on) return;
      await switched(app.recorder.stop());
      on = null;
    },
    hide: () => app.recorder.saveNow(),
    writeStorage() {
      written = new Map(texts);
    },
    fill: () => Object.assign(app.files, { isFull: true }),
    empty() {
      // Only a phone that was full starts the 30 s anew; emptying a roomy one changes nothing.
      if (app.files.isFull) roomySinceMs = runtime.nowMs();
      app.files.isFull = false;
    },
    killSoon: () => app.files.killAfter(1 + upTo(6)),
    async reopen() {
      // Read before the app is replaced, because the new fake files would otherwise begin with
      // room.
      const { isFull } = app.files;
      app.files.killAfter(0);
      // Back to the last snapshot, copied so that the new app's writes do not reach `written`.
      texts = new Map(written);
      await runtime.advance(upTo(2) * 3_600_000);
      app = app.reopened();
      app.files.isFull = isFull;
      await app.recorder.resume();
      const id = app.recorder.recording?.id ?? null;
      // A kill during a start or stop may leave the recording running or not; at other times the
      // reopened app must agree with the model.
      if (!switching) expect(id !== null, story()).toBe(on !== null);
      // If the last track could not be read, `resume` begins a new one, which the model meets here
      // for the first time.
      if (id && !walked.has(id)) walked.set(id, { times: [], sure: 0 });
      [on, switching] = [id, null];
      for (const [id, track] of walked) {
        const kept = (await app.recorder.read(id))?.points.map(({ t }) => t) ?? [];
        // What is left must be the beginning of what was walked, without gaps or strangers. With
        // 12 times and 9 sure, the first 9 to 12 points pass.
        expect(kept, story()).toEqual(track.times.slice(0, kept.length));
        expect(kept.length, story()).toBeGreaterThanOrEqual(track.sure);
        // Points lost with the app are lost for good, so the next comparison starts from what was
        // kept.
        track.times.length = kept.length;
      }
    },
  };
  for (let turn = 0; turn < 40; turn++) {
    // A killed app can do nothing but be opened again.
    const names = app.files.isKilled ? ['reopen'] : Object.keys(actions);
    const name = names[upTo(names.length)]!;
    done.push(name);
    await actions[name]!();
  }
  // Checks what the last turns left, also when the story did not end in a reopening.
  await actions.reopen!();
}

test('in any order, each point that was written stays, and only its person ends a recording', async () => {
  for (let seed = 0; seed < SEEDS; seed++) await anyOrder(seed);
});

test('a recording goes on in the app that is opened again', async () => {
  const app = phone();
  const { id, name, startedAt } = await app.recorder.start();
  await app.walk(12);
  app.recorder.saveNow();
  await app.runtime.advance(60_000);

  const next = app.reopened();
  await next.recorder.resume();
  // The gap is counted from the last point, which came 60 s before the reopening.
  expect(next.toasts).toEqual([`Still recording "${name}" · 1:00 min missing`]);
  expect(next.recorder.recording).toMatchObject({ id, name, startedAt });
  await next.walk(3);
  // A start during a recording hands back the running one instead of beginning a second.
  expect(await next.recorder.start()).toBe(next.recorder.recording);
  await next.recorder.stop();
  expect(await pointsKept(next)).toEqual([15]);
  // Shows the rounding: accuracy 4.6 becomes 5 and ground height 2100.04 becomes 2100. The fake
  // position has no altitude, hence null.
  expect((await next.recorder.list())[0]?.points[0]).toEqual({
    t: startedAt + STEP_MS,
    lon: 11,
    lat: 47.0001,
    alt: null,
    acc: 5,
    dem: 2100,
  });
});

test('a track that the full phone refuses is kept until there is room', async () => {
  const app = phone();
  const { write } = app.files;
  const recording = await app.recorder.start();
  await app.walk(10);
  app.files.write = async () => {
    throw new Error('no space left');
  };
  await app.walk(5);
  expect(pillText(recording, app.runtime.nowMs())).toBe('not saved: the phone is full');
  await app.recorder.stop();
  expect(app.toasts).toEqual(['The track could not be saved: the phone is full']);
  // The app still lists all 15 from memory, while the files hold the 10 from before the refusals.
  expect(await pointsKept(app)).toEqual([15]);
  expect(await pointsKept(app.reopened())).toEqual([10]);

  // The first retry still fails, without a second toast, and sets the next one 20 s later, which
  // finds room.
  await app.runtime.advance(20_000);
  app.files.write = write;
  await app.runtime.advance(20_000);
  expect(await pointsKept(app.reopened())).toEqual([15]);
  // 15 points make 14 steps: 14 times about 11.1 m is 156 m, and 14 times 2 s is 0:28.
  expect(app.toasts.slice(1)).toEqual([
    'Track saved: 156 m, 0:28 min · Menu > Record track to share it as GPX',
  ]);
  // Once nothing is unsaved, no retry may stay scheduled.
  expect(app.runtime.waiting()).toBe(0);
});

test('a phone that had no room is asked again, also after its clock was set back', async () => {
  const runtime = fakeRuntime();
  const { nowMs } = runtime;
  const app = phone(createFakeFiles(), runtime);
  await app.recorder.start();
  app.files.isFull = true;
  await app.walk(5);
  app.files.isFull = false;
  // The last try now seems to lie an hour ahead. The recorder compares the distance in time, not
  // its sign, and so asks again instead of waiting out that hour.
  runtime.nowMs = () => nowMs() - 3_600_000;
  await app.walk(5);
  expect(await pointsKept(app.reopened())).toEqual([10]);
});

test('a track that is on the phone is saved, though there is no room for another copy of it', async () => {
  const app = phone();
  await app.recorder.start();
  await app.walk(5);
  app.files.isFull = true;
  await app.recorder.stop();
  expect(app.toasts).toEqual([expect.stringContaining('Track saved')]);
  const next = app.reopened();
  await next.recorder.resume();
  // The end of the track was kept too, or `resume` would go on with it.
  expect(next.recorder.recording).toBeNull();
  expect(await pointsKept(next)).toEqual([5]);
});

test('on a full phone, copies of the map make room for a track', async () => {
  const app = phone(createFakeFiles(), fakeRuntime(), { hasCopies: true });
  await app.recorder.start();
  // The test never empties the phone itself; only the callback given to `createTrackFiles` can, as
  // `hasCopies` is set.
  app.files.isFull = true;
  await app.walk(10);
  await app.runtime.advance(0);
  expect(await pointsKept(app.reopened())).toEqual([10]);
});

test('a stopped track is listed while the phone still writes it', async () => {
  const app = phone();
  await app.recorder.start();
  await app.walk(5);
  app.files.killAfter(0);
  // Not awaited, because the killed files would hold it up. The list must be told before the write
  // ends.
  void app.recorder.stop();
  await app.runtime.advance(0);
  expect(app.listed).toEqual([5]);
});

test('a track deleted while another is written stays deleted', async () => {
  const app = phone();
  const ids: string[] = [];
  for (let i = 0; i < 2; i++) {
    ids.push((await app.recorder.start()).id);
    app.files.isFull = true;
    await app.walk(5);
    await app.recorder.stop();
    app.files.isFull = false;
  }
  // Not awaited either: the first track is being written when the second is removed, and the loop
  // must notice that before it gets there.
  app.recorder.saveNow();
  await app.recorder.remove(ids[1]!);
  // Long enough for several retries, any of which could bring the deleted track back.
  await app.runtime.advance(60_000);
  expect((await app.reopened().recorder.list()).map(({ id }) => id)).toEqual([ids[0]]);
});

test('a stopped track does not go on when the web view has lost that it was stopped', async () => {
  const app = phone();
  const { id } = await app.recorder.start();
  await app.walk(5);
  await app.recorder.stop();
  // The key under which the recorder looks for a running track now names one whose file says it
  // has ended; the file has to win.
  app.runtime.local.write('velmora.track.active', id);
  const next = app.reopened();
  await next.recorder.resume();
  expect(next.recorder.recording).toBeNull();
});

test('a recording that began in an earlier build goes on', async () => {
  const app = phone();
  app.runtime.local.write('velmora.track.active', 'trk1');
  const point = { t: app.runtime.nowMs(), lon: 11, lat: 47, alt: null, acc: 5, dem: 2100 };
  const track = { v: 1, id: 'trk1', name: 'Ridge', startedAt: 1, endedAt: null, points: [point] };
  app.files.content.set('tracks/trk1.json', JSON.stringify(track));
  // Resuming also removes the old note from storage, so the next app must find the recording
  // through the files alone.
  await app.recorder.resume();
  await app.walk(3);

  const next = app.reopened();
  await next.recorder.resume();
  expect(next.recorder.recording).toMatchObject({ id: 'trk1', name: 'Ridge', startedAt: 1 });
  expect(await pointsKept(next)).toEqual([4]);
});

test('a recording goes on though the phone could not list its tracks at first', async () => {
  const app = phone();
  await app.recorder.start();
  await app.walk(5);
  const files = createFakeFiles(app.files.content);
  const { list } = files;
  // Fails once and then puts the real `list` back, so the track is found only if the phone is
  // asked again.
  files.list = async () => {
    files.list = list;
    throw new Error('busy');
  };
  const next = phone(files, app.runtime);
  await next.recorder.resume();
  expect(next.recorder.recording?.points).toHaveLength(5);
});

test('a recording that the phone cannot read at a start goes on in a new track', async () => {
  const app = phone();
  await app.recorder.start();
  await app.walk(5);
  const next = app.reopened();
  const { read } = next.files;
  next.files.read = async () => Promise.reject(new Error('busy'));
  await next.recorder.resume();
  next.files.read = read;
  await next.walk(3);
  await next.recorder.stop();

  const last = next.reopened();
  await last.recorder.resume();
  expect(last.recorder.recording).toBeNull();
  // The new track of 3 points comes first, and the 5 points that could not be read at the time are
  // still there.
  expect(await pointsKept(last)).toEqual([3, 5]);
});

test('a track does not begin where the phone was last, nor wait for clocks that agree', async () => {
  const app = phone();
  const recording = await app.recorder.start();
  // The first position is an hour old, so it counts as remembered and gives no point. That check
  // is made once per recording, so clocks that differ by a minute do no harm afterwards.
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
  // 20 steps are 40 s, past the 30 s of silence after which `wake` no longer believes in a watch
  // without an error.
  await app.walk(20);
  app.recorder.wake();
  await app.walk(5);
  expect(recording.points).toHaveLength(15);

  // After code 3 the recorder wakes itself 30 s later, so the last steps of this 40 s walk are
  // heard again.
  app.fail(3);
  await app.walk(20);
  expect(recording.points.length).toBeGreaterThan(15); // nobody has to come back for it
});

test('a watch that ended unsaid before its first position begins again with who comes back', async () => {
  const app = phone();
  const recording = await app.recorder.start();
  app.fail();
  await app.runtime.advance(600_000);
  // With no position so far there is nothing to show that the watch lives, so `wake` renews it.
  app.recorder.wake();
  await app.walk(5);
  expect(recording.points).toHaveLength(5);
});

test('a recording without a position leaves nothing behind', async () => {
  const app = phone();
  const start = app.recorder.start();
  // Lets `start` get past its first await, so that the watch exists and can fail while the save is
  // still running.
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
