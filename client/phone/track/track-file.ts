// Recorded tracks as the phone keeps them, a file each. One that is being recorded grows by a line with each point, so
// that an app that is killed loses the last of them at most.
import { isRecord, parsed } from '../../core/foreign-json.ts';
import type { TrackPoint } from '../../tour/recorded/track-gpx.ts';
import { type OfflineFiles, SafeFiles } from '../index/safe-files.ts';
import { withRoom } from '../index/with-room.ts';

const FOLDER = 'tracks';
const ENDED = '.json';
/** Told by the name, since a start has no time to read all tracks, and a full phone can still rename. */
const RUNNING = '.running';

export interface TrackFile {
  readonly id: string;
  readonly name: string;
  /** Milliseconds since 1970; the end is null while it is being recorded. */
  readonly startedAt: number;
  readonly endedAt: number | null;
  readonly points: readonly TrackPoint[];
}

export interface GrowingTrack extends TrackFile {
  /** How many of its points are on the phone. */
  saved: number;
}

export interface TrackFiles {
  /** Adds the points that are not on the phone yet. */
  grow(track: GrowingTrack): Promise<void>;
  /** Whatever comes of the write, the track does not go on at the next start. */
  end(track: GrowingTrack): Promise<void>;
  /** The track that nobody has ended, if any. `noted`: the one that ran in an earlier build. */
  running(noted: string | null): Promise<TrackFile | 'unreadable' | null>;
  /** Null for none that can be read. */
  read(id: string): Promise<TrackFile | null>;
  ids(): Promise<string[]>;
  remove(id: string): Promise<void>;
}

const trackText = ({ id, name, startedAt, endedAt, points }: TrackFile) =>
  JSON.stringify({ v: 1, id, name, startedAt, endedAt, points });

/** Each line starts anew: the one before it may be torn. */
function linesSince(track: GrowingTrack): string {
  const head = track.saved ? [] : [trackText({ ...track, points: [] })];
  const points = track.points.slice(track.saved).map((point) => JSON.stringify(point));
  return [...head, ...points].map((line) => `\n${line}`).join('');
}

/** The track as it was when its file began, and the points since then. */
function trackOf(text: string): TrackFile | null {
  // A phone that had no room for all lines got the first of them again.
  const entries = [...new Set(text.split('\n'))].map(parsed).filter(isRecord);
  const head = entries.find(({ points }) => Array.isArray(points));
  if (typeof head?.id !== 'string') return null;
  const { id, name, startedAt, endedAt } = head;
  return {
    id,
    name: typeof name === 'string' ? name : '',
    startedAt: typeof startedAt === 'number' ? startedAt : 0,
    endedAt: typeof endedAt === 'number' ? endedAt : null,
    points: entries.flatMap((entry) => (entry.points ?? entry) as TrackPoint | TrackPoint[]),
  };
}

const ignore = () => {};

/** Whether a start has a recording to go on with. */
export async function hasRunning(files: Pick<OfflineFiles, 'list'>): Promise<boolean> {
  const found = await files.list(FOLDER).catch(() => []);
  return found.some(({ name }) => name.endsWith(RUNNING));
}

/** `makeRoom` is asked when the phone takes no more. */
export function createTrackFiles(
  files: OfflineFiles,
  makeRoom: () => Promise<unknown>,
): TrackFiles {
  const safe = new SafeFiles(files);
  const placeOf = (id: string, ending: string) => `${FOLDER}/${id}${ending}`;
  /** What a killed app had begun to write is there from then on. A phone may be busy while it starts. */
  const recovered = safe
    .recover(FOLDER)
    .catch(() => safe.recover(FOLDER))
    .catch(() => new Set<string>());

  let last: Promise<unknown> = recovered;
  /** One after the other: a point that comes late must not begin an ended track anew. */
  function inTurn<Answer>(run: () => Promise<Answer>): Promise<Answer> {
    const turn = last.then(run);
    last = turn.catch(ignore);
    return turn;
  }

  const idsIn = (names: readonly string[], ending: string) =>
    names.filter((name) => name.endsWith(ending)).map((name) => name.slice(0, -ending.length));
  /** False for a track that was not running. */
  const end = (id: string): Promise<boolean> =>
    files.rename(placeOf(id, RUNNING), placeOf(id, ENDED)).then(
      () => true,
      () => false,
    );

  async function read(id: string): Promise<TrackFile | null> {
    for (const ending of [RUNNING, ENDED]) {
      const text = await files.read(placeOf(id, ending), { text: true }).catch(() => null);
      if (text !== null) return trackOf(text);
    }
    return null;
  }

  return {
    read: (id) => inTurn(() => read(id)),

    grow: (track) =>
      inTurn(async () => {
        const lines = linesSince(track);
        const count = track.points.length;
        const place = placeOf(track.id, RUNNING);
        if (lines) await withRoom(() => files.write(place, lines, { append: true }), makeRoom);
        track.saved = count;
      }),

    end: (track) =>
      inTurn(async () => {
        const isKept = (await end(track.id)) && track.saved === track.points.length;
        const write = () => safe.replace(placeOf(track.id, ENDED), trackText(track));
        // Without room for the track as one text, its lines do as well.
        await (isKept ? write().catch(ignore) : withRoom(write, makeRoom));
      }),

    running: (noted) =>
      inTurn(async () => {
        const names = [...(await recovered)].map((path) => path.slice(FOLDER.length + 1));
        const ids = idsIn(names, RUNNING);
        if (!ids.length && noted && (await read(noted))?.endedAt === null) {
          await files.rename(placeOf(noted, ENDED), placeOf(noted, RUNNING));
          ids.push(noted);
        }
        // Ids begin with the time. There are more where a new track took the place of one that could not be read.
        const [newest, ...older] = ids.sort().reverse();
        for (const id of older) await end(id);
        if (!newest) return null;
        const track = await read(newest);
        if (!track) await end(newest);
        return track ?? 'unreadable';
      }),

    ids: () =>
      inTurn(async () => {
        const names = (await files.list(FOLDER).catch(() => [])).map(({ name }) => name);
        return [...idsIn(names, ENDED), ...idsIn(names, RUNNING)];
      }),

    remove: (id) =>
      inTurn(async () => {
        await files.remove(placeOf(id, RUNNING)).catch(ignore);
        await safe.remove(placeOf(id, ENDED));
      }),
  };
}
