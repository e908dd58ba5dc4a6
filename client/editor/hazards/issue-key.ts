// Tells an issue that rates the ground otherwise from one that only came again.
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { treelineOf } from '../../bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { regionRows } from '../../bulletins/inputs/bulletin-inputs.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { hash64 } from '../../core/fnv.ts';

/** By half of the day. Every leg of a tour asks. */
const known = new WeakMap<AvalancheDayFile, Partial<Record<Period, string>>>();

/** Of what each region is rated with, in the shown half of the day. */
export function issueKey({ daily, regions, period }: IssueInForce): string {
  const keys = known.get(daily) ?? {};
  known.set(daily, keys);
  keys[period] ??= hash64(
    JSON.stringify(
      regions.regs.map((region) =>
        regionRows(daily, region.id, { period, regionTl: treelineOf(region) }).map(
          ({ dl, ce, aspMask, flags }) => [dl, ce, aspMask, flags],
        ),
      ),
    ),
  );
  return keys[period];
}
