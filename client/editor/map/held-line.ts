// The line that stays on the map while the way is being found, and its move into the one that was found.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { DrapedPoly } from '../../ground/draped-line.ts';
import { alignRoutes } from '../../route/bends/align.ts';
import { type RouteProfile, routeProfile } from '../../route/bends/route-profile.ts';
import { legs } from '../../route/document/read.ts';
import type { TourDocument, TourLeg } from '../../route/document/types.ts';
import { densifyPoints } from '../../route/line/densify.ts';
import { MODE_COLORS } from '../../route/profile/colours.ts';
import { dim, hex } from './leg-look.ts';

interface HeldPart extends Pick<DrapedPoly, 'color' | 'dash'> {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
}

export interface HeldLine {
  readonly vid: string;
  /** Of the tour that it belongs to. */
  readonly docId: string;
  readonly parts: readonly HeldPart[];
}

type LookOf = (leg: TourLeg) => Pick<DrapedPoly, 'color' | 'dash'>;

const STEP_M = 25;
const MOST_POINTS = 1500;
const DIMMED = 0.78;
export const EASE_MS = 300;
const UNKNOWN = hex(MODE_COLORS.unknown);

export function holdLine(
  doc: TourDocument,
  vid: string,
  lookOf: LookOf,
  stroke: readonly LonLat[] = [],
): HeldLine {
  const held = holdProfile(doc, vid, lookOf, routeProfile(doc, undefined, { vid }));
  const parts = [...held.parts];
  if (stroke.length > 1) {
    const raw = densifyPoints(stroke, STEP_M, MOST_POINTS);
    parts.push({ lon: raw.lon, lat: raw.lat, color: dim(UNKNOWN, DIMMED) });
  }
  return { ...held, parts };
}

/** The variant's line as something has bent it. */
export function holdProfile(
  doc: TourDocument,
  vid: string,
  lookOf: LookOf,
  { legs: profiled, lon, lat }: RouteProfile,
): HeldLine {
  const drawn = legs(doc, vid);
  const parts = profiled.map(({ i0, i1 }, k) => {
    const { color = UNKNOWN, dash } = lookOf(drawn[k]);
    const range = [i0, i1 + 1] as const;
    return {
      lon: lon.subarray(...range),
      lat: lat.subarray(...range),
      dash,
      color: dim(color, DIMMED),
    };
  });
  return { vid, docId: doc.velmora.id, parts };
}

/** The parts of the new line on their way from the held one, at 0 to 1; null where there is nothing to move. */
export function easeLine(
  held: HeldLine,
  doc: TourDocument,
  lookOf: LookOf,
): ((share: number) => readonly HeldPart[]) | null {
  const { vid } = held;
  const to = routeProfile(doc, undefined, { vid });
  const lon = held.parts.flatMap((part) => Array.from(part.lon));
  const lat = held.parts.flatMap((part) => Array.from(part.lat));
  if (to.n < 2 || lon.length < 2) return null;
  const from = alignRoutes({ lon, lat }, to);
  const drawn = legs(doc, vid);
  return (share) => {
    const eased = share * share * (3 - 2 * share);
    return to.legs.map(({ i0, i1 }, k) => {
      const { color = UNKNOWN, dash } = lookOf(drawn[k]);
      const size = i1 - i0 + 1;
      const between = (end: ArrayLike<number>, axis: 0 | 1) =>
        Float64Array.from({ length: size }, (_, i) => {
          const start = from[i0 + i][axis];
          return start + (end[i0 + i] - start) * eased;
        });
      return {
        lon: between(to.lon, 0),
        lat: between(to.lat, 1),
        dash,
        color: dim(color, DIMMED + (1 - DIMMED) * eased),
      };
    });
  };
}
