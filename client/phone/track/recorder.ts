// Records where the person goes. What was recorded outlives a killed app and a full phone.
import { locale, t } from '../../core/language/i18n.ts';
import type { Runtime } from '../../core/runtime.ts';
import { REMEMBERED_MS } from '../../map/follow/position-fix.ts';
import { keepFix, type TrackPoint } from '../../tour/recorded/track-gpx.ts';
import { refusalWords } from '../refusal.ts';
import type { PhonePositionOptions } from '../sensors/geolocation.ts';
import type { GrowingTrack, TrackFile, TrackFiles } from './track-file.ts';
import { fmtT, NOT_ALLOWED, savedText } from './track-text.ts';

/** Earlier builds noted here which track was being recorded. */
const ACTIVE_KEY = 'velmora.track.active';
/** A full phone is asked again after this time. */
const RETRY_MS = 20_000;
const LONG_TOAST_MS = 5000;
/** How long a phone may look for its position. */
const SILENT_MS = 30_000;
const WATCH: PhonePositionOptions = {
  enableHighAccuracy: true,
  maximumAge: 0,
  timeout: SILENT_MS,
  interval: 2000,
};

export interface ActiveRecording extends GrowingTrack {
  readonly points: TrackPoint[];
  /** Null on a device that can't tell where it is. */
  watch: number | null;
  /** When the phone was last given points to keep. */
  savedAt: number;
  /** Why it did not take them; null again once it has. */
  refused: string | null;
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
  /** Where the person is now. */
  heard(position: GeolocationPosition): void;
  /** A position or an error has come. */
  onFix(): void;
  onPoint(): void;
  /** A recording has begun, or ended. */
  onSwitch(): void;
  /** Other tracks can be read than before. */
  onTracks(): void;
}

export interface Recorder {
  readonly recording: ActiveRecording | null;
  /** Stopped, and not on the phone yet as they are. */
  readonly unsaved: ReadonlyMap<string, TrackFile>;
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
  const unsaved = new Map<string, ActiveRecording>();
  let cancelRetry = ignore;
  let cancelLook = ignore;

  /** Also after the clock was set back. */
  const isOld = (atMs: number, ageMs: number) => Math.abs(runtime.nowMs() - atMs) >= ageMs;

  async function save(recording: ActiveRecording): Promise<void> {
    recording.savedAt = runtime.nowMs();
    try {
      await tracks.grow(recording);
      recording.refused = null;
    } catch (error) {
      env.note(`not saved: ${messageOf(error)}`);
      recording.refused = refusalWords(error);
    }
  }

  async function saveStopped(failed: (reason: string) => void = ignore): Promise<void> {
    for (const track of [...unsaved.values()]) {
      if (!unsaved.has(track.id)) continue; // deleted while the one before was written
      try {
        await tracks.end(track);
      } catch (error) {
        env.note(`not saved: ${messageOf(error)}`);
        failed(refusalWords(error));
        continue;
      }
      // Another try was faster, or the person has deleted it.
      if (unsaved.delete(track.id)) toast(savedText(track), LONG_TOAST_MS);
    }
    cancelRetry();
    cancelRetry = unsaved.size ? runtime.after(RETRY_MS, () => void saveStopped()) : ignore;
  }

  function onFix(position: GeolocationPosition): void {
    if (!running) return;
    const { timestamp, coords } = position;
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
    if (!isRemembered) env.heard(position);
    if (!isRemembered && keepFix(running.points.at(-1), fix)) {
      running.points.push({ ...fix, dem: rounded(env.heightAt(lon, lat), 10) });
      if (!running.refused || isOld(running.savedAt, RETRY_MS)) void save(running);
      env.onPoint();
    }
    env.onFix();
  }

  function onFixError({ code }: GeolocationPositionError): void {
    if (!running) return;
    running.err = code === 1 ? NOT_ALLOWED : 'no GPS fix yet';
    env.onFix();
    cancelLook();
    // A phone whose location is off or refused might ask its person each time.
    if (code === 3) cancelLook = runtime.after(SILENT_MS, wake);
  }

  function watch(): number | null {
    if (env.position) return env.position.watchPosition(onFix, onFixError, WATCH);
    toast(t('No location on this device'));
    return null;
  }

  function endWatch({ watch }: ActiveRecording): void {
    cancelLook();
    if (watch !== null) env.position?.clearWatch(watch);
  }

  function wake(): void {
    if (!running || running.watch === null) return;
    const { err, lastFix } = running;
    // A watch that failed may be over for good, and some phones end it unsaid while the app is away.
    if (!err && lastFix && !isOld(lastFix.t, SILENT_MS)) return;
    endWatch(running);
    running.err = null;
    running.watch = watch();
  }

  /** `saved`: how many points of the earlier track lie in the file that grows. */
  async function begin(earlier?: TrackFile, saved = 0): Promise<ActiveRecording> {
    if (running) return running;
    const nowMs = runtime.nowMs();
    const startedAt = earlier?.startedAt || nowMs;
    const recording: ActiveRecording = {
      id: earlier?.id ?? `trk${nowMs.toString(36)}`,
      name: earlier?.name || nameOf(startedAt),
      startedAt,
      endedAt: null,
      points: [...(earlier?.points ?? [])],
      watch: null,
      saved,
      savedAt: nowMs,
      refused: null,
      lastFix: null,
      err: null,
    };
    running = recording;
    recording.watch = watch();
    env.onSwitch();
    await save(recording);
    env.note(`${earlier ? 'continuing' : 'recording'} ${recording.id}`);
    return recording;
  }

  async function resume(): Promise<void> {
    const earlier = await tracks.running(runtime.local.read(ACTIVE_KEY));
    runtime.local.remove(ACTIVE_KEY);
    if (!earlier) return;
    if (earlier === 'unreadable') {
      toast(t('Recording goes on in a new track: the last one could not be read'), LONG_TOAST_MS);
      await begin();
      return;
    }
    const { name, startedAt, points } = earlier;
    const time = fmtT(runtime.nowMs() - (points.at(-1)?.t ?? startedAt));
    toast(t('Still recording "{name}" · {time} missing', { name, time }), LONG_TOAST_MS);
    await begin(earlier, points.length);
  }

  const ids = async () => [...new Set([...(await tracks.ids()), ...unsaved.keys()])];
  const read = async (id: string) => unsaved.get(id) ?? (await tracks.read(id));

  return {
    unsaved,
    ids,
    read,

    get recording() {
      return running;
    },

    resume() {
      // Whatever the phone refuses, a new recording can start.
      resuming ??= resume().catch((error) => env.note(`not resumed: ${messageOf(error)}`));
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
      env.onSwitch();
      if (!track.points.length) {
        await tracks.remove(track.id);
        env.onTracks();
        return track;
      }
      unsaved.set(track.id, track);
      env.onTracks(); // a phone may take a minute to write it
      await saveStopped((reason) =>
        toast(t('The track could not be saved: {reason}', { reason }), LONG_TOAST_MS),
      );
      return track;
    },

    saveNow() {
      if (running) void save(running);
      if (unsaved.size) void saveStopped();
    },

    wake,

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
