// What people and the map ask of the saves: keep a tour or an area, and bring the kept ones up to date.
import { hash64 } from '../../core/fnv.ts';
import { asText, parsed } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import { routeLines } from '../../route/document/route-lines.ts';
import { linesKeyOf } from '../../route/document/same-tour.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { tourId } from '../index/keys.ts';
import { removeUnnamed } from '../index/named-files.ts';
import type { DownloadJob, OfflineManifest } from '../records.ts';
import { hasRoom, isFresh, pendingStub, retold } from './manifests.ts';
import type { Pump } from './pump.ts';
import type { SaveNews } from './save-news.ts';
import type { SavesEnv, SavesState } from './saves-env.ts';
import { placeOpened, placeSaved, textUnder } from './versions.ts';

export const AREA_MIN = 300;
export const AREA_MAX = 25_000;
const TOLD_MS = 5000;

export interface KeepOptions {
  readonly quiet?: boolean;
  /** Also when the save is fresh. */
  readonly force?: boolean;
  /** Address of the published file that the tour was opened from. */
  readonly link?: string | null;
  /** The person saves the tour. One that was only opened changes nothing that they have saved. */
  readonly pin?: boolean;
  readonly manual?: boolean;
}

export type PinAnswer = { readonly ok: true } | { readonly ok: false; readonly message: string };

export interface Requests {
  /** The save's id; null for a tour without lines. */
  keepTour(tour: TourDocument, text: string, name: string, options?: KeepOptions): string | null;
  keepArea(center: readonly [lon: number, lat: number], radius: number, name: string): string;
  setTourPin(id: string, on: boolean): PinAnswer;
  /** Tells how many downloads it asked for. */
  refreshStale(options?: { all?: boolean }): number;
  setAreaEstimate(bytes: number): void;
}

export function createRequests(
  env: SavesEnv,
  state: SavesState,
  { line, pump }: Pump,
  news: SaveNews,
): Requests {
  const { store, clock } = env;
  let areaBytes: number | undefined;
  // Tail of the chain of writes. Each new write hangs on it, so records reach the store in the
  // order in which they were asked for.
  let lastWritten: Promise<unknown> = Promise.resolve();

  /**
   * At once, and one after the other: what the person saved last isn't lost with the app. `isAsked`: they hear of it.
   */
  function write(manifest: OfflineManifest, isAsked = false): void {
    const { id, name } = manifest;
    // Read before put replaces the entry. These older files are offered for removal only after the
    // new record is written; if that write fails, the error branch leaves them alone.
    const before = store.index.tours.get(id)?.entries ?? [];
    store.index.put(manifest);
    lastWritten = lastWritten
      .then(() => store.writeSave(id))
      .then(
        () => {
          // A complete save is told of here, after its write; an incomplete one is told of by the
          // caller at once. So the two never both speak for one request.
          if (isAsked && manifest.complete) news.asked(id);
          const blobs = before.map((row) => row[1]);
          return removeUnnamed(env.files, () => store.index, blobs);
        },
        (error: unknown) => {
          env.note(`${name}: not written (${error})`);
          if (!isAsked) return;
          env.toast(t('No room on this phone to save {name}', { name }), TOLD_MS);
          news.awaited(id);
        },
      );
  }

  // Puts the save in the index and starts its write first, then settles the download. A running
  // job is changed in place, a waiting one is replaced in its slot, and otherwise the job is lined
  // up if it has room and is stale or forced.
  function request(job: DownloadJob, force = false): void {
    const { running, queue } = state;
    const now = clock.nowMs();
    const earlier = store.index.tours.get(job.id);
    const save = earlier ? retold(earlier, job, now) : pendingStub(job, now);
    write(save, job.manual);
    const at = queue.jobs.findIndex(({ id }) => id === job.id);
    const waiting = queue.jobs[at];
    if (running?.id === job.id && !running.cancelled) {
      const { name, text, link, pin } = job;
      const manual = running.manual || job.manual;
      Object.assign(running, { name, text, link, pin, manual });
      // With the same lines the running download already fetches the right files. With other lines
      // the new job is kept for a further run, and while it is set the save record doesn't count
      // the current run as complete.
      running.again = running.linesKey === job.linesKey ? undefined : job;
    } else if (waiting && !job.manual) {
      // Opening a tour doesn't take back that it was saved by hand, and asks nothing anew.
      const { manual, wifiOverride } = waiting;
      // Written to the same slot, so the job keeps its turn in the queue as well as its approval
      // for this connection.
      queue.jobs[at] = { ...job, manual, wifiOverride };
      pump();
    } else if (waiting || (hasRoom(save, store) && (force || !isFresh(save, now)))) {
      // Force only skips the freshness check, not the one for room. A job that already waits and
      // is now asked for by hand gets here without either.
      line(job);
    }
    if (job.manual && !save.complete) news.asked(job.id);
    env.changed();
  }

  const busyIds = () => new Set([state.running?.id, ...state.queue.jobs.map(({ id }) => id)]);

  /** The id under which the person's save of it lies. */
  function makePlace(tour: TourDocument, known: Parameters<typeof placeSaved>[2]): string {
    const { id, aside } = placeSaved(store.index.tours, tour, known);
    if (aside) {
      // Goes into the index before request runs, because request looks up the earlier save there
      // and builds on it.
      store.index.put(aside);
      const job = refreshOf(aside);
      if (job) request(job);
    }
    return id;
  }

  function keepTour(
    tour: TourDocument,
    text: string,
    name: string,
    { quiet = false, force = false, link = null, pin = false, manual = false }: KeepOptions = {},
  ): string | null {
    const lines = routeLines(tour);
    if (!lines.length) return null;
    const known = { id: tourId(tour, name), linesKey: linesKeyOf(lines) };
    const id = pin ? makePlace(tour, known) : placeOpened(store.index.tours, tour, known, link);
    const earlier = store.index.tours.get(id);
    // Set when a tour that is already pinned is merely opened. The job then keeps the saved name,
    // text and pin.
    const own = !pin && earlier?.pin ? earlier : null;
    const title = asText(tour.velmora.title).trim();
    // Names the job when no pinned save does: a blank title with the file name "lake.tour" gives
    // "lake", and with nothing left it is "Tour".
    const job: DownloadJob = {
      id,
      kind: 'tour',
      pin: pin || own !== null,
      name: own?.name ?? (title || name.replace(/\.tour$/, '') || 'Tour'),
      text: own?.tour ?? ((id === known.id && text) || textUnder(id, tour)),
      lines,
      linesKey: known.linesKey,
      link: link ?? earlier?.link ?? null,
      center: null,
      radius: null,
      manual,
    };
    request(job, force);
    // A manual request was already told of through asked, so only the others are followed from
    // here.
    if (!quiet && !manual) news.awaited(id);
    return id;
  }

  function keepArea(
    center: readonly [lon: number, lat: number],
    radius: number,
    name: string,
  ): string {
    const [lon, lat] = center;
    // Rounding lets nearly equal requests share one save: a longitude of 7.123456 counts as
    // 7.12346, and a radius of 999.6 as 1000.
    const id = `a${hash64(`${lon.toFixed(5)},${lat.toFixed(5)},${Math.round(radius)}`)}`;
    // An area is a single line of one point, so it gets a lines key just as a tour does. refreshOf
    // builds the same shape.
    const lines = [[center]];
    // The radius is held between AREA_MIN and AREA_MAX: 100 becomes 300, and 40,000 becomes
    // 25,000.
    const job: DownloadJob = {
      id,
      kind: 'area',
      pin: true,
      name,
      text: '',
      lines,
      linesKey: linesKeyOf(lines),
      link: null,
      center,
      radius: Math.min(AREA_MAX, Math.max(AREA_MIN, radius)),
      manual: true,
      estimateBytes: areaBytes,
    };
    request(job, true);
    return id;
  }

  function setTourPin(id: string, on: boolean): PinAnswer {
    const manifest = store.index.tours.get(id);
    if (!manifest) return { ok: false, message: 'Not found' };
    if (manifest.pin === on) return { ok: true };
    const save = { ...manifest, pin: on };
    write(save, on);
    const { running, queue } = state;
    // The running job, its follow-up and the waiting ones each carry their own flags, so all that
    // match must change along with the record.
    for (const job of [running, running?.again, ...queue.jobs]) {
      if (job?.id === id) Object.assign(job, { pin: on, manual: on });
    }
    if (on && !save.complete) {
      const job = hasRoom(save, store) && !busyIds().has(id) && refreshOf(save);
      // refreshOf gives an automatic job, so manual is set here. If there is no room, the save is
      // busy or it has no lines, nothing is added and the pump only runs again, with the flags
      // changed above.
      if (job) line({ ...job, manual: true });
      else pump();
      news.asked(id);
    }
    // Not awaited: the pin change is answered at once, and a failure here is only noted.
    if (!on) store.evictAuto({}).catch((error) => env.note(`no room made: ${error}`));
    env.changed();
    return { ok: true };
  }

  function refreshStale({ all = false } = {}): number {
    if (store.forced || store.linkPoor || !env.isOnline()) return 0;
    const busy = busyIds();
    // Asking for all skips the freshness check only. Busy saves and those without room stay out.
    const isDue = (save: OfflineManifest) =>
      !busy.has(save.id) && hasRoom(save, store) && (all || !isFresh(save, clock.nowMs()));
    // Saves without lines yield no job and drop out here, so the returned count covers only
    // downloads that were really lined up.
    const jobs = store.index
      .list()
      .filter(isDue)
      .flatMap((manifest) => refreshOf(manifest) ?? []);
    for (const job of jobs) {
      if (job.pin) news.awaited(job.id);
      line(job);
    }
    return jobs.length;
  }

  return {
    keepTour,
    keepArea,
    setTourPin,
    refreshStale,
    setAreaEstimate(bytes) {
      // Zero, a negative number, NaN or Infinity clears the estimate; later areas then carry none.
      // Jobs already made keep theirs.
      areaBytes = Number.isFinite(bytes) && bytes > 0 ? bytes : undefined;
    },
  };
}

/** Null for a save that tells of no place. */
function refreshOf(manifest: OfflineManifest): DownloadJob | null {
  // A record without a pin field counts as pinned.
  const { id, kind, pin = true, name, tour: text, link, center, radius } = manifest;
  const lines = kind === 'area' ? (center ? [[center]] : []) : routeLines(parsed(text));
  if (!lines.length) return null;
  const linesKey = linesKeyOf(lines);
  const own = { id, kind, pin, name, text, link, center, radius };
  // Automatic unless the caller overrides it, so a refresh on mobile data waits instead of asking
  // the person.
  return { ...own, lines, linesKey, manual: false };
}
