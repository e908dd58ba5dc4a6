// Tiles of pistes, lifts and tours.
import { decodeLine, roomFor } from '../../geo/overlay-tiles.ts';
import type { LineFeature, TourFeature } from './line-feature.ts';

/**
 * Shared by pistes, lifts and tours. What a record leaves out is filled in by featureOf, so a
 * consumer never meets undefined there.
 */
interface LineRecord {
  readonly id: number;
  readonly line?: readonly number[];
  readonly name?: string;
  readonly difficulty?: string;
  readonly type?: string;
  readonly a?: number;
  readonly k?: string;
  readonly f?: string;
  readonly tunnel?: number;
}

export interface TourRecord extends LineRecord, Partial<Omit<TourFeature, keyof LineFeature>> {}

export interface LineTile {
  /** Ski areas, which records name by their place here. */
  readonly ar?: readonly (readonly [sid: string, name?: string])[];
  readonly runs?: readonly TourRecord[];
  readonly lifts?: readonly LineRecord[];
}

/**
 * Null for a line that cannot be drawn, so callers must drop it. Only a run keeps its difficulty,
 * and only a lift its kind; the other field is left empty.
 */
function featureOf(
  type: LineFeature['type'],
  record: LineRecord,
  areas: NonNullable<LineTile['ar']> = [],
  takeRoom?: ReturnType<typeof roomFor>,
): LineFeature | null {
  const { id, line = [], name = '', difficulty = '', type: lift = '', a, k = '', f = '' } = record;
  // Two numbers make a point, so four are the shortest line with two ends. A missing line counts
  // as empty and ends here too.
  if (line.length < 4) return null;
  // Place 0 is a real area, hence the test against undefined. A place beyond the list gives empty
  // strings.
  const [sid = '', area = ''] = (a === undefined ? null : areas[a]) ?? [];
  const isLift = type === 'lift';
  return {
    id: type + id,
    type,
    name,
    difficulty: isLift ? '' : difficulty,
    lift: isLift ? lift : '',
    sid,
    area,
    k,
    ref: f,
    tunnel: Boolean(record.tunnel),
    ...decodeLine(line, 0, undefined, takeRoom),
  };
}

export function decodePistes({ ar, runs = [], lifts = [] }: LineTile): LineFeature[] {
  let points = 0;
  // Half the numbers are points: lines of 4 and 6 numbers ask for 2 + 3 = 5. Lines that featureOf
  // drops are counted too, so the room may be larger than needed, but not smaller.
  for (const { line = [] } of [...runs, ...lifts]) points += line.length >> 1;
  const takeRoom = roomFor(points);
  const featuresOf = (type: LineFeature['type'], records: readonly LineRecord[]) =>
    records.flatMap((record) => featureOf(type, record, ar, takeRoom) ?? []);
  return [...featuresOf('run', runs), ...featuresOf('lift', lifts)];
}

/**
 * No areas are handed over, so sid and area stay empty even if the record names a place. A record
 * without a usable line gives null.
 */
export function decodeTour(record: TourRecord): TourFeature | null {
  const feature = featureOf('run', record);
  const { s = 0, c = 0, av = 0, d = 0, dl = '', sw = 0, gid = '' } = record;
  return feature && { ...feature, s, c, av, d, dl, sw, gid };
}
