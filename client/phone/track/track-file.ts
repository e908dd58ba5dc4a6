// Recorded tracks as the phone keeps them, a file each.
import { isRecord } from '../../core/foreign-json.ts';
import type { TrackPoint } from '../../tour/recorded/track-gpx.ts';
import { type OfflineFiles, SafeFiles } from '../index/safe-files.ts';
import { withRoom } from '../index/with-room.ts';

const FOLDER = 'tracks';
const ENDING = '.json';

export interface TrackFile {
  readonly id: string;
  readonly name: string;
  /** Milliseconds since 1970; the end is null while it is being recorded. */
  readonly startedAt: number;
  readonly endedAt: number | null;
  readonly points: readonly TrackPoint[];
}

export interface TrackFiles {
  /** Writes what the track holds when its turn has come. */
  save(track: TrackFile): Promise<void>;
  /** Null for none that can be read. */
  read(id: string): Promise<TrackFile | null>;
  ids(): Promise<string[]>;
  remove(id: string): Promise<void>;
}

const trackText = ({ id, name, startedAt, endedAt, points }: TrackFile) =>
  JSON.stringify({ v: 1, id, name, startedAt, endedAt, points });

function trackOf(text: string): TrackFile | null {
  const track: unknown = JSON.parse(text);
  if (!isRecord(track) || typeof track.id !== 'string' || !Array.isArray(track.points)) return null;
  const { id, name, startedAt, endedAt, points } = track;
  return {
    id,
    name: typeof name === 'string' ? name : '',
    startedAt: typeof startedAt === 'number' ? startedAt : 0,
    endedAt: typeof endedAt === 'number' ? endedAt : null,
    points,
  };
}

/** `makeRoom` is asked when the phone takes no more. */
export function createTrackFiles(
  files: OfflineFiles,
  makeRoom: () => Promise<unknown>,
): TrackFiles {
  const safe = new SafeFiles(files);
  const placeOf = (id: string) => `${FOLDER}/${id}${ENDING}`;
  /** What a killed app had begun to write is there from then on. */
  const recovered = safe.recover(FOLDER).catch(() => {});
  /** How often each was removed: a save that began before writes nothing any more. */
  const removals = new Map<string, number>();

  async function read(id: string): Promise<TrackFile | null> {
    await recovered;
    try {
      return trackOf(await files.read(placeOf(id), { text: true }));
    } catch {
      return null;
    }
  }

  return {
    read,
    async save(track) {
      await recovered;
      const { id } = track;
      const before = removals.get(id);
      const text = () => (removals.get(id) === before ? trackText(track) : null);
      await withRoom(() => safe.replace(placeOf(id), text), makeRoom);
    },
    async ids() {
      await recovered;
      const entries = await files.list(FOLDER).catch(() => []);
      return entries
        .map(({ name }) => name)
        .filter((name) => name.endsWith(ENDING))
        .map((name) => name.slice(0, -ENDING.length));
    },
    async remove(id) {
      removals.set(id, (removals.get(id) ?? 0) + 1);
      await recovered;
      await safe.remove(placeOf(id));
    },
  };
}
