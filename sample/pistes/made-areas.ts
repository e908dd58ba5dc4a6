// The ski areas that a larger world has beside the sample's. Each is put together of the sample's own.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import type { Size } from '../made-up/size.ts';
import { diceOf, type Move, madeName, moveBetween, spots } from '../made-up/spots.ts';
import { type SampleSkiArea, SKI_AREAS } from '../places/ski-areas.ts';
import type { Drawn } from './piste-files.ts';

interface Part {
  /** The sample's area that it is a copy of. */
  readonly sid: string;
  readonly move: Move;
}

interface MadeSkiArea extends SampleSkiArea {
  readonly parts: readonly Part[];
}

/** A few have most of the runs. */
const countParts = (i: number) => (i % 25 === 1 ? 9 : i % 5 === 1 ? 3 : 1);
const PART_KM = 8;
const PART_LIFTS = 5;
/** Degrees between parts, which lie in rows of three. */
const STEP = [0.045, 0.03] as const;

const madeSkiAreas = (size: Size): MadeSkiArea[] =>
  spots(size, size.skiAreas, 21).map(({ at: [lon, lat], name }, i) => {
    const parts = Array.from({ length: countParts(i) }, (_, part): Part => {
      const model = SKI_AREAS[(i + part) % SKI_AREAS.length];
      const to: LonLat = [lon + STEP[0] * (part % 3), lat + STEP[1] * Math.floor(part / 3)];
      return { sid: model.sid, move: moveBetween([model.lon, model.lat], to) };
    });
    return {
      sid: `b${String(i).padStart(11, '0')}`,
      name,
      lon,
      lat,
      ele: 1200 + ((137 * i) % 1700),
      tier: parts.length > 3 ? 1 : parts.length > 1 ? 3 : 4,
      km: PART_KM * parts.length,
      nl: PART_LIFTS * parts.length,
      parts,
    };
  });

export const skiAreas = (size: Size): SampleSkiArea[] => [...SKI_AREAS, ...madeSkiAreas(size)];

export interface LaidSkiArea extends MadeSkiArea {
  readonly lifts: readonly Drawn[];
  readonly runs: readonly Drawn[];
}

/** With copies of the sample's lifts and runs. */
export function layMadeAreas(
  size: Size,
  lifts: readonly Drawn[],
  runs: readonly Drawn[],
): LaidSkiArea[] {
  const dice = diceOf(22);
  let id = 1_000_000;
  return madeSkiAreas(size).map((made) => {
    const { sid, parts } = made;
    const range = regionOfLon(made.lon);
    const copy = (drawn: readonly Drawn[]) =>
      parts.flatMap(({ sid: model, move }) => {
        const own = drawn.filter((piece) => piece.sid === model);
        // Its pieces stay one lift or run.
        const features = new Map(
          own.map(({ feature }) => [feature, { ...feature, name: madeName(dice) }]),
        );
        return own.map(
          ({ area, feature, piece, line }): Drawn => ({
            area: { ...area, sid, range },
            sid,
            feature: features.get(feature) ?? feature,
            piece: { ...piece, id: id++ },
            line: line.map(move),
          }),
        );
      });
    return { ...made, lifts: copy(lifts), runs: copy(runs) };
  });
}
