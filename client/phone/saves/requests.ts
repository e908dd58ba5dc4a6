// What people and the map ask of the saves: keep a tour or an area, and bring the kept ones up to date.
import { hash64 } from '../../core/fnv.ts';
import { parsed } from '../../core/foreign-json.ts';
import { routeLines } from '../../route/document/route-lines.ts';
import { linesKeyOf } from '../../route/document/same-tour.ts';
import { checkKeepFits } from '../index/budget.ts';
import { tourId } from '../index/keys.ts';
import type { DownloadJob, OfflineManifest } from '../records.ts';
import { isFresh, pendingStub, retold, writeManifest } from './manifests.ts';
import type { Pump } from './pump.ts';
import type { SavesEnv, SavesState } from './saves-env.ts';

export const AREA_MIN = 300;
export const AREA_MAX = 25_000;
const REFUSAL_MS = 5000;

export interface KeepOptions {
  readonly quiet?: boolean;
  /** Also when the save is fresh. */
  readonly force?: boolean;
  /** Address of the published file that the tour was opened from. */
  readonly link?: string | null;
  /** Missing: as it was, and automatic for a new one. */
  readonly pin?: boolean;
  readonly manual?: boolean;
}

export type PinAnswer = { readonly ok: true } | { readonly ok: false; readonly message: string };

export interface Requests {
  /** The save's id; null for a tour without lines, and for one that doesn't fit. */
  keepTour(doc: unknown, text: string, name: string, options?: KeepOptions): string | null;
  keepArea(center: readonly [lon: number, lat: number], radius: number, name: string): string;
  setTourPin(id: string, on: boolean): PinAnswer;
  /** Tells how many downloads it asked for. */
  refreshStale(options?: { all?: boolean }): number;
  setAreaEstimate(bytes: number): void;
}

export function createRequests(env: SavesEnv, state: SavesState, { line, pump }: Pump): Requests {
  const { store, clock } = env;
  let areaBytes: number | undefined;

  /** Written at once: what the person saved last isn't lost with the app. */
  function write(manifest: OfflineManifest): void {
    writeManifest(env, manifest).catch((error: unknown) => {
      env.note(`${manifest.name}: not written (${error})`);
    });
  }

  function request(job: DownloadJob): void {
    const { running, queue } = state;
    const earlier = store.index.tours.get(job.id);
    if (earlier) write(retold(earlier, job, clock.nowMs()));
    else if (job.pin) write(pendingStub(job, clock.nowMs()));
    if (running?.id === job.id && !running.cancelled) {
      const { name, text, link, pin } = job;
      Object.assign(running, { name, text, link, pin, quiet: running.quiet && job.quiet });
      running.again = running.linesKey === job.linesKey ? undefined : job;
      env.changed();
      return;
    }
    const at = queue.jobs.findIndex(({ id }) => id === job.id);
    const waiting = queue.jobs[at];
    if (waiting && !job.manual) {
      // Opening a tour doesn't take back that it was saved by hand, and asks nothing anew.
      const { manual, quiet, wifiOverride } = waiting;
      queue.jobs[at] = { ...job, manual, quiet, wifiOverride };
      pump();
    } else line(job);
  }

  const busyIds = () => new Set([state.running?.id, ...state.queue.jobs.map(({ id }) => id)]);

  /** A save that has never been whole has not shown yet that it fits. */
  const wasKept = (manifest: OfflineManifest | undefined): boolean =>
    manifest?.pin === true && manifest.refreshedAt > 0;

  /** Toasts why not. */
  function fits(id: string): PinAnswer {
    const { index } = store;
    const { message } = checkKeepFits(index.keptBytes(), store.limit(), index.keepCost(id));
    if (!message) return { ok: true };
    env.toast(message, REFUSAL_MS);
    return { ok: false, message };
  }

  function keepTour(
    doc: unknown,
    text: string,
    name: string,
    { quiet = false, force = false, link = null, pin, manual = false }: KeepOptions = {},
  ): string | null {
    const lines = routeLines(doc);
    if (!lines.length) return null;
    const id = tourId(doc, name);
    const earlier = store.index.tours.get(id);
    const job: DownloadJob = {
      id,
      kind: 'tour',
      pin: pin ?? earlier?.pin ?? false,
      wasKept: wasKept(earlier),
      name: titleOf(doc) || name.replace(/\.tour$/, '') || 'Tour',
      text: text || JSON.stringify(doc),
      lines,
      linesKey: linesKeyOf(lines),
      link: link ?? earlier?.link ?? null,
      center: null,
      radius: null,
      quiet,
      manual,
    };
    if (job.pin && !earlier?.pin && !fits(id).ok) {
      // The copy that was made as it was opened must not fall behind it.
      if (earlier) keepTour(doc, text, name, { link, pin: false, quiet: true });
      return null;
    }
    const now = clock.nowMs();
    const isSame = earlier?.linesKey === job.linesKey && isFresh(earlier, now);
    // A job that is under way has to hear of it as well.
    if (isSame && !force && !busyIds().has(id)) {
      write(retold(earlier, job, now));
      env.changed();
    } else {
      request(job);
    }
    return id;
  }

  function keepArea(
    center: readonly [lon: number, lat: number],
    radius: number,
    name: string,
  ): string {
    const [lon, lat] = center;
    const id = `a${hash64(`${lon.toFixed(5)},${lat.toFixed(5)},${Math.round(radius)}`)}`;
    const lines = [[center]];
    request({
      id,
      kind: 'area',
      pin: true,
      wasKept: wasKept(store.index.tours.get(id)),
      name,
      text: '',
      lines,
      linesKey: linesKeyOf(lines),
      link: null,
      center,
      radius: Math.min(AREA_MAX, Math.max(AREA_MIN, radius)),
      quiet: false,
      manual: true,
      estimateBytes: areaBytes,
    });
    return id;
  }

  function setTourPin(id: string, on: boolean): PinAnswer {
    const manifest = store.index.tours.get(id);
    if (!manifest) return { ok: false, message: 'Not found' };
    if (manifest.pin === on) return { ok: true };
    const answer: PinAnswer = on ? fits(id) : { ok: true };
    if (!answer.ok) return answer;
    write({ ...manifest, pin: on });
    const { running, queue } = state;
    for (const job of [running, running?.again, ...queue.jobs]) if (job?.id === id) job.pin = on;
    if (!on) {
      store.evictAuto({}).catch((error) => env.note(`no room made: ${error}`));
    }
    env.changed();
    return answer;
  }

  function refreshStale({ all = false } = {}): number {
    if (store.forced || store.linkPoor || !env.isOnline()) return 0;
    const busy = busyIds();
    const jobs = store.index
      .list()
      .filter((manifest) => !busy.has(manifest.id) && (all || !isFresh(manifest, clock.nowMs())))
      .flatMap((manifest) => refreshOf(manifest, wasKept(manifest)) ?? []);
    for (const job of jobs) line(job);
    return jobs.length;
  }

  return {
    keepTour,
    keepArea,
    setTourPin,
    refreshStale,
    setAreaEstimate(bytes) {
      areaBytes = Number.isFinite(bytes) && bytes > 0 ? bytes : undefined;
    },
  };
}

/** Null for a save that tells of no place. */
function refreshOf(manifest: OfflineManifest, wasKept: boolean): DownloadJob | null {
  const { id, kind, pin = true, name, tour: text, link, center, radius } = manifest;
  const lines = kind === 'area' ? (center ? [[center]] : []) : routeLines(parsed(text));
  if (!lines.length) return null;
  const linesKey = linesKeyOf(lines);
  const asked = { quiet: true, manual: false };
  return { id, kind, pin, wasKept, name, text, lines, linesKey, link, center, radius, ...asked };
}

function titleOf(doc: unknown): string {
  const title = (doc as { velmora?: { title?: unknown } }).velmora?.title;
  return typeof title === 'string' ? title.trim() : '';
}
