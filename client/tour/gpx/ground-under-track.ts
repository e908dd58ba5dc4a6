// The ground that a track is told from. Where the map shows a whole track, it draws the ground far too coarsely for
// that. So the files under it are read as they are for a tour, and the drawn ground answers until they have come.
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { GroundSample } from '../../route/line/sample-line.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import type { GpxViewerHost } from './gpx-host.ts';
import type { GpxTrack } from './gpx-track.ts';

/** Metres. The recordings of a whole winter lie on more ground than can be held. */
const LONGEST_M = 250_000;

/** So long the first figures wait for the files, in milliseconds: others would soon take their place. */
const PATIENCE_MS = 500;

export type FiledGround = Pick<
  RouteTerrainStore,
  'ensureUnder' | 'forget' | 'revision' | 'sampleAt'
>;

export interface GroundUnderTrack {
  readonly source: GpxViewerHost['source'];
  /** Its files may be there in a moment. */
  readonly isAwaited: boolean;
  /** Another track's, or none: lets go of what lay under the last one. */
  follow(track: GpxTrack | null): void;
}

export function createGroundUnderTrack(
  { clock, source }: Pick<GpxViewerHost, 'clock' | 'source'>,
  filed: FiledGround,
  /** The same places may have other heights from now on, or nobody waits for them any longer. */
  changed: () => void,
): GroundUnderTrack {
  /** Counts what is followed: the same track is followed anew in another frame. */
  let turn = 0;
  let isAwaited = false;
  let isThere = false;
  /** The ground's revision at the last reading, NaN for one of the drawn ground. */
  let readAt = Number.NaN;

  function read(track: GpxTrack): void {
    const own = turn;
    const isWanted = () => turn === own;
    const tell = () => {
      isAwaited = false;
      changed();
    };
    isAwaited = true;
    clock.after(PATIENCE_MS, () => {
      if (isWanted() && isAwaited) tell();
    });
    const readAll = async () => {
      if (!isWanted()) return;
      const isWhole = await filed.ensureUnder(track.dense);
      if (!isWanted()) return;
      isThere = true;
      if (isAwaited || readAt !== filed.revision) tell();
      if (!isWhole) throw new Error('heights are missing under the track');
    };
    untilAnswered(readAll, { clock, isWanted }).catch(() => {});
  }

  return {
    get isAwaited() {
      return isAwaited;
    },

    source() {
      const drawn = source();
      // For a whole reading: where a line passed from one ground to the other, it would seem to climb a cliff.
      const isFiled = isThere;
      readAt = isFiled ? filed.revision : Number.NaN;
      const sampleAt = (lon: number, lat: number): GroundSample => {
        const sample = isFiled ? filed.sampleAt(lon, lat) : null;
        if (sample && Number.isFinite(sample.h)) return sample;
        // At the edge of the map, a little more is drawn than there are files for.
        return { ...drawn.sampleAt(lon, lat), isRough: sample?.isRough ?? true };
      };
      return { ...drawn, sampleAt, heightAt: (...at) => sampleAt(...at).h };
    },

    follow(track) {
      turn++;
      isAwaited = isThere = false;
      filed.forget();
      if (track && track.length <= LONGEST_M) read(track);
    },
  };
}
