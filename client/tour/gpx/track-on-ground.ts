// Draws a track on the ground and reads what lies under it, a few milliseconds at a time: a long recording has
// thousands of points.
import { createSlices, type IsLate } from '../../core/slices.ts';
import { Draped } from '../../ground/draped/draped.ts';
import type { DrapedPoly } from '../../ground/draped-line.ts';
import { isRide } from '../../route/document/modes.ts';
import type { DenseLine } from '../../route/line/densify.ts';
import { type SampledLine, sampleSlowly } from '../../route/line/sample-line.ts';
import type { GpxViewerHost } from './gpx-host.ts';
import type { GpxTrack } from './gpx-track.ts';

const LINE = {
  color: 0x22d3ee,
  width: 3.4,
  dots: [0x22d3ee, 0xf472b6],
  // A part that lies off the map hides no other one.
  partial: true,
} as const;
/** The person's own line stays a little longer than the ground behind it. */
const FADE = { near: 1, far: 1.12 };
/** Points that are laid at once. */
const PIECE = 150;

/** Neighbours share a point. */
const piecesOf = ({ lon, lat }: DenseLine): DrapedPoly[] =>
  Array.from({ length: Math.ceil((lon.length - 1) / PIECE) }, (_, i) => {
    const [from, to] = [i * PIECE, (i + 1) * PIECE + 1];
    return { lon: lon.subarray(from, to), lat: lat.subarray(from, to) };
  });

export interface TrackOnGround {
  /** Another file's, or the same one in another frame. */
  show(track: GpxTrack): void;
  /** The same with other points. The old line stays until the new one is there. */
  refine(track: GpxTrack): void;
  /** The ground under it may have changed, or surely what lies on it has. */
  readAgain(isOther: boolean): void;
  clear(): void;
  frame: Draped['frame'];
}

export function createTrackOnGround(
  host: Pick<GpxViewerHost, 'scene' | 'clock' | 'ground' | 'source' | 'poke'>,
  parts: {
    /** The ground to read is still to come, and `readAgain` will tell. */
    isAwaited(): boolean;
    read(track: GpxTrack, sections: readonly SampledLine[]): Iterable<unknown>;
    /** Nothing has moved under it, but the snow may have changed. */
    unmoved(): void;
  },
): TrackOnGround {
  const fog = { ts: () => host.ground().ts, ...FADE };
  const line = new Draped(host.scene, { ...LINE, fog });
  const slices = createSlices(host.clock);
  const heightAt = (x: number, z: number) => host.ground().ts?.finestHeightAt(x, z) ?? Number.NaN;
  let wanted: GpxTrack | null = null;
  let drawn: GpxTrack | null = null;
  /** To be done once more after what is under way. */
  let isOutdated = false;
  let isOther = false;

  function* lay(track: GpxTrack, isLate: IsLate) {
    const { frame } = host.ground();
    drawn = track;
    if (!frame) return;
    const lines = yield* line.prepare(track.dense.flatMap(piecesOf), frame, heightAt, isLate);
    yield* line.swap(lines, frame, isLate);
    host.poke();
  }

  function* follow(isLate: IsLate) {
    do {
      const track = wanted!;
      const mustRead = isOther || drawn !== track;
      isOutdated = isOther = false;
      if (drawn !== track) yield* lay(track, isLate);
      else if (yield* line.redrapeSlowly(heightAt, isLate)) host.poke();
      else if (!mustRead) {
        parts.unmoved();
        continue;
      }
      if (parts.isAwaited()) continue;
      yield;
      const source = host.source();
      const sections: SampledLine[] = [];
      for (const [i, each] of track.dense.entries()) {
        const ground = !isRide(track.stretches[i]!);
        sections.push(yield* sampleSlowly(each, source, isLate, { ground }));
      }
      for (const _ of parts.read(track, sections)) yield;
    } while (isOutdated);
  }

  function run(): void {
    if (slices.isBusy) isOutdated = true;
    else slices.run(follow, true);
  }

  return {
    show(track) {
      slices.cancel();
      const [first, last] = [track.dense[0]!, track.dense.at(-1)!];
      line.setData(
        [],
        [
          { lon: first.lon[0]!, lat: first.lat[0]!, kind: 0 },
          { lon: last.lon.at(-1)!, lat: last.lat.at(-1)!, kind: 1 },
        ],
      );
      const { frame } = host.ground();
      if (frame) line.place(frame, heightAt);
      [wanted, drawn] = [track, null];
      run();
    },
    refine(track) {
      wanted = track;
      run();
    },
    readAgain(other) {
      isOther ||= other;
      run();
    },
    clear() {
      slices.cancel();
      [wanted, drawn] = [null, null];
      line.clear();
    },
    frame: (...view) => line.frame(...view),
  };
}
