// The avalanche bulletin of the shown day, as the editor needs it: along a line.
import type { IssueInForce, ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { regionAt, treelineOf } from '../../bulletins/danger/region-index.ts';
import { regionRows } from '../../bulletins/inputs/bulletin-inputs.ts';
import type { BulletinInputsRow } from '../../bulletins/inputs-row.ts';
import { hash64 } from '../../core/fnv.ts';
import type { DangerSource } from '../checks/danger-checks.ts';

export type BulletinSource = Pick<ShownBulletin, 'issue' | 'standing' | 'listen'>;

const numbersOf = ({ dl, ce, aspMask, flags }: BulletinInputsRow) => [dl, ce, aspMask, flags];

/** Of what each region is rated with, in the shown half of the day. */
function ratingsKey({ daily, regions, period }: IssueInForce): string {
  const ratings = regions.regs.map((region) =>
    regionRows(daily, region.id, { period, regionTl: treelineOf(region) }).flatMap(numbersOf),
  );
  return hash64(JSON.stringify(ratings));
}

export function dangerSource({ issue, standing }: BulletinSource): DangerSource {
  /** Every leg of a tour asks for the key. */
  let keyed: Pick<IssueInForce, 'daily' | 'period'> | null = null;
  let key = '';

  return {
    bulletinState: standing,

    ratingsKey() {
      const held = issue();
      if (!held) return '';
      if (held.daily !== keyed?.daily || held.period !== keyed.period) {
        key = ratingsKey(held);
        keyed = held;
      }
      return key;
    },

    inputsAlong(lon, lat) {
      const held = issue();
      if (!held) return null;
      const { daily, regions, period } = held;
      const known = new Map<string, readonly BulletinInputsRow[]>();
      const along = Array.from(lon, (x, i) => {
        const region = regionAt(regions, x, lat[i]);
        if (!region) return [];
        const { id } = region;
        const inputs =
          known.get(id) ?? regionRows(daily, id, { period, regionTl: treelineOf(region) });
        known.set(id, inputs);
        return inputs;
      });
      const width = 4 * Math.max(1, ...[...known.values()].map((inputs) => inputs.length));
      const rows = new Float32Array(width * lon.length);
      along.forEach((inputs, i) => {
        rows.set(inputs.flatMap(numbersOf), width * i);
      });
      const isEstimated = ([first]: readonly BulletinInputsRow[]) => first?.src === 'estimate';
      const estimated = along.filter(isEstimated).length;
      return { rows, estimated };
    },
  };
}
