// Tells an issue that rates the ground otherwise from one that only came again.
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { ratingsAround } from '../../avalanche/route/regions-around.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { hash64 } from '../../core/fnv.ts';

/** By half of the day, for each line. Each drawing of a panel asks for all of a tour's. */
const known = new WeakMap<AvalancheDayFile, Record<Period, WeakMap<object, string>>>();

/** Of what the ground around a line is rated with, in the shown half of the day. */
export function issueKey(
  issue: Pick<IssueInForce, 'daily' | 'regions' | 'period'>,
  lon: ArrayLike<number>,
  lat: ArrayLike<number>,
): string {
  const { daily, period } = issue;
  const keys = known.get(daily) ?? { morning: new WeakMap(), afternoon: new WeakMap() };
  known.set(daily, keys);
  const key =
    keys[period].get(lon) ?? hash64(JSON.stringify(ratingsAround(issue, lon, lat).inputs));
  keys[period].set(lon, key);
  return key;
}
