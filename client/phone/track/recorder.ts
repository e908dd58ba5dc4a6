// Records where the person goes. What was recorded outlives a killed app and a full phone.
import { locale, t } from '../../core/language/i18n.ts';
import type { Runtime } from '../../core/runtime.ts';
import { keepFix, type TrackPoint } from '../../tour/recorded/track-gpx.ts';
import { refusalWords } from '../refusal.ts';
import type { PhonePositionOptions } from '../sensors/geolocation.ts';
import type { TrackFile, TrackFiles } from './track-file.ts';
import { NOT_ALLOWED, savedText } from './track-text.ts';

const ACTIVE_KEY = 'velmora.track.active';
/** A save is due after so many points, or with the next one after this time. */
const SAVE_EVERY = 10;
const SAVE_MS = 20_000;
const RETRY_MS = 20_000;
/** Some phones first tell where they were last, whatever they are asked. */
const REMEMBERED_MS = 10_000;
const LONG_TOAST_MS = 5000;
/** How long a phone may look for its position. */
const SILENT_MS = 30_000;
const WATCH: PhonePositionOptions = {
  enableHighAccuracy: true,
  maximumAge: 0,
  timeout: SILENT_MS,
  interval: 2000,
};

export interface ActiveRecording extends TrackFile {
  readonly points: TrackPoint[];
  /** Null on a device that can't tell where it is. */
  watch: number | null;
  /** How many points there were at the last save, and when it was. */
  saved: number;
  savedAt: number;
  /** Kept or not. */
  lastFix: TrackPoint | null;
  /** Why no position comes; null again with the next one. */
  err: string | null;
  endedAt: number | null;
}

export interface RecorderEnv {
  readonly runtime: Pick<Runtime, 'nowMs' | 'after' | 'local'>;
  readonly tracks: TrackFiles;
  readonly position: Geolocation | undefined;
  /** Metres, NaN where the map has no ground. */
  heightAt(lon: number, lat: number): number;
  toast(text: string, ms?: number): void;
  /** A line for the phone's log. */
  note(text: string): void;
  /** A position or an error has come. */
  onFix(): void;
  onPoint(): void;
  /** A recording has begun, or ended. */
  onSwitch(): void;
  /** Other tracks are kept than before. */
  onTracks(): void;
}

export interface Recorder {
  readonly recording: ActiveRecording | null;
  /** Goes on with the recording that was running when the app was closed. Before all else, and once. */
  resume(): Promise<void>;
  start(options?: { resume?: TrackFile }): Promise<ActiveRecording>;
  stop(): Promise<ActiveRecording | null>;
  /** The app may be closed at any moment from now on. */
  saveNow(): void;
  /** The person is back, and may have allowed or switched on what positions need. */
  wake(): void;
  ids(): Promise<string[]>;
  /** Null for none that can be read. */
  read(id: string): Promise<TrackFile | null>;
  /** The newest first. Many of them take much memory. */
  list(): Promise<TrackFile[]>;
  remove(id: string): Promise<void>;
}

const ignore = () => {};
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

function rounded(value: number | null | undefined, steps = 1): number | null {
  return Number.isFinite(value) ? Math.round(steps * value!) / steps : null;
}

function nameOf(startMs: number): string {
  const begun = new Date(startMs).toLocaleString(locale, {
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
  });
  return t('Track {when}', { when: begun });
}

export function createRecorder(env: RecorderEnv): Recorder {
  const { runtime, tracks, toast } = env;
  let running: ActiveRecording | null = null;
  let resuming: Promise<void> | undefined;
  /** Stopped, and not on the phone yet as they are. */
  const unsaved = new Map<string, ActiveRecording>();
  let cancelRetry = ignore;

  function save(recording: ActiveRecording): Promise<void> {
    recording.saved = recording.points.length;
    recording.savedAt = runtime.nowMs();
    return tracks.save(recording);
  }

  async function saveStopped(failed: (reason: string) => void = ignore): Promise<void> {
    for (const track of [...unsaved.values()]) {
      if (!unsaved.has(track.id)) continue; // deleted while the one before was written
      try {
        await save(track);
      } catch (error) {
        env.note(`not saved: ${messageOf(error)}`);
        failed(refusalWords(error));
        continue;
      }
      // Another try was faster, or the person has deleted it.
      if (!unsaved.delete(track.id)) continue;
      env.onTracks();
      toast(savedText(track), LONG_TOAST_MS);
    }
    cancelRetry();
    cancelRetry = unsaved.size ? runtime.after(RETRY_MS, () => void saveStopped()) : ignore;
  }

  function onFix({ timestamp, coords }: GeolocationPosition): void {
    if (!running) return;
    const { longitude: lon, latitude: lat, altitude, accuracy } = coords;
    const fix: TrackPoint = {
      t: timestamp || runtime.nowMs(),
      lon,
      lat,
      alt: rounded(altitude, 10),
      acc: rounded(accuracy),
      dem: null,
    };
    // Once only: the clocks of phone and satellites may differ.
    const isRemembered = !running.lastFix && runtime.nowMs() - fix.t > REMEMBERED_MS;
    running.lastFix = fix;
    running.err = null;
    if (!isRemembered && keepFix(running.points.at(-1), fix)) {
      running.points.push({ ...fix, dem: rounded(env.heightAt(lon, lat), 10) });
      const isDue =
        running.points.length - running.saved >= SAVE_EVERY ||
        runtime.nowMs() - running.savedAt > SAVE_MS;
      if (isDue) save(running).catch((error) => env.note(`not saved: ${messageOf(error)}`));
      env.onPoint();
    }
    env.onFix();
  }

  function onFixError({ code }: GeolocationPositionError): void {
    if (!running) return;
    running.err = code === 1 ? NOT_ALLOWED : 'no GPS fix yet';
    env.onFix();
  }

  function watch(): number | null {
    if (env.position) return env.position.watchPosition(onFix, onFixError, WATCH);
    toast(t('No location on this device'));
    return null;
  }

  function endWatch({ watch }: ActiveRecording): void {
    if (watch !== null) env.position?.clearWatch(watch);
  }

  async function begin(earlier?: TrackFile): Promise<ActiveRecording> {
    if (running) return running;
    const nowMs = runtime.nowMs();
    const startedAt = earlier?.startedAt || nowMs;
    const points = [...(earlier?.points ?? [])];
    const recording: ActiveRecording = {
      id: earlier?.id ?? `trk${nowMs.toString(36)}`,
      name: earlier?.name || nameOf(startedAt),
      startedAt,
      endedAt: null,
      points,
      watch: null,
      saved: points.length,
      savedAt: nowMs,
      lastFix: null,
      err: null,
    };
    running = recording;
    runtime.local.write(ACTIVE_KEY, recording.id);
    recording.watch = watch();
    env.onSwitch();
    await save(recording).catch(ignore);
    env.note(`${earlier ? 'continuing' : 'recording'} ${recording.id}`);
    return recording;
  }

  async function resume(): Promise<void> {
    const id = runtime.local.read(ACTIVE_KEY);
    if (!id) return;
    const track = await tracks.read(id);
    // A web view writes its storage seconds later: the key of a track that was stopped may still be there.
    if (!track || track.endedAt !== null) {
      runtime.local.remove(ACTIVE_KEY);
      return;
    }
    const { name } = await begin(track);
    toast(t('Still recording "{name}"', { name }), 3500);
  }

  const ids = async () => [...new Set([...(await tracks.ids()), ...unsaved.keys()])];
  const read = async (id: string) => unsaved.get(id) ?? (await tracks.read(id));

  return {
    ids,
    read,

    get recording() {
      return running;
    },

    resume() {
      resuming ??= resume();
      return resuming;
    },

    async start({ resume: earlier } = {}) {
      await resuming;
      return begin(earlier);
    },

    async stop() {
      const track = running;
      if (!track) return null;
      running = null;
      endWatch(track);
      track.endedAt = runtime.nowMs();
      runtime.local.remove(ACTIVE_KEY);
      env.onSwitch();
      if (track.points.length) {
        unsaved.set(track.id, track);
        await saveStopped((reason) =>
          toast(t('The track could not be saved: {reason}', { reason }), LONG_TOAST_MS),
        );
      } else await tracks.remove(track.id);
      env.onTracks();
      return track;
    },

    saveNow() {
      if (running) save(running).catch(ignore);
      if (unsaved.size) void saveStopped();
    },

    wake() {
      if (!running) return;
      const { err, lastFix } = running;
      // A watch that failed may be over for good, and some phones end it unsaid while the app is away.
      if (!err && !(lastFix && runtime.nowMs() - lastFix.t > SILENT_MS)) return;
      endWatch(running);
      running.err = null;
      running.watch = watch();
    },

    async list() {
      const all = await Promise.all((await ids()).map(read));
      return all.filter((each) => each !== null).sort((a, b) => b.startedAt - a.startedAt);
    },

    async remove(id) {
      unsaved.delete(id);
      await tracks.remove(id);
    },
  };
}
