// The ground that a track is told from. Where the map shows a whole track, it draws the ground far too coarsely for
// that. So the files under it are read as they are for a tour, and the drawn ground answers until they have come.
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import type { GpxViewerHost } from './gpx-host.ts';
import type { GpxTrack } from './gpx-track.ts';

/** Metres. The recordings of a whole winter lie on more ground than can be held. */
const LONGEST_M = 250_000;

export type FiledGround = Pick<
  RouteTerrainStore,
  'ensureUnder' | 'forget' | 'revision' | 'sampleAt'
>;

export interface GroundUnderTrack {
  readonly source: GpxViewerHost['source'];
  /** Another track's, or none: lets go of what lay under the last one. */
  follow(track: GpxTrack | null): void;
  /** Once the first figures stand: to decode the files meanwhile would hold them up. */
  read(): void;
}

export function createGroundUnderTrack(
  { clock, source }: Pick<GpxViewerHost, 'clock' | 'source'>,
  filed: FiledGround,
  /** The same places may have other heights from now on. */
  changed: () => void,
): GroundUnderTrack {
  let followed: GpxTrack | null = null;
  let isAsked = false;
  let isThere = false;
  /** The ground's revision at the last reading, NaN for one of the drawn ground. */
  let readAt = Number.NaN;

  return {
    source() {
      const drawn = source();
      // For a whole reading: where a line passed from one ground to the other, it would seem to climb a cliff.
      const isFiled = isThere;
      readAt = isFiled ? filed.revision : Number.NaN;
      return {
        ...drawn,
        sampleAt(lon, lat) {
          const sample = isFiled ? filed.sampleAt(lon, lat) : null;
          if (sample && Number.isFinite(sample.h)) return sample;
          // At the edge of the map, a little more is drawn than there are files for.
          return { ...drawn.sampleAt(lon, lat), isRough: sample?.isRough ?? true };
        },
      };
    },

    follow(track) {
      followed = track;
      isAsked = isThere = false;
      filed.forget();
    },

    read() {
      const track = followed;
      if (isAsked || !track || track.length > LONGEST_M) return;
      isAsked = true;
      const isWanted = () => followed === track;
      const read = async () => {
        if (!isWanted()) return;
        const isWhole = await filed.ensureUnder(track.dense);
        if (!isWanted()) return;
        isThere = true;
        if (readAt !== filed.revision) changed();
        if (!isWhole) throw new Error('heights are missing under the track');
      };
      untilAnswered(read, { clock, isWanted }).catch(() => {});
    },
  };
}
