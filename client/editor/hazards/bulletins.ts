// The avalanche bulletin of the shown day, as the editor needs it: along a line.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { regionAt, treelineOf } from '../../bulletins/danger/region-index.ts';
import { regionRows } from '../../bulletins/inputs/bulletin-inputs.ts';
import type { BulletinInputsRow } from '../../bulletins/inputs-row.ts';
import type { DangerSource } from '../checks/danger-checks.ts';
import { issueKey } from './issue-key.ts';

export type BulletinSource = Pick<ShownBulletin, 'issue' | 'standing' | 'listen'>;

export function dangerSource({ issue, standing }: BulletinSource): DangerSource {
  return {
    bulletinState: standing,

    issueKey() {
      const held = issue();
      return held ? issueKey(held) : '';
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
        const numbers = inputs.flatMap(({ dl, ce, aspMask, flags }) => [dl, ce, aspMask, flags]);
        rows.set(numbers, width * i);
      });
      const isEstimated = ([first]: readonly BulletinInputsRow[]) => first?.src === 'estimate';
      const estimated = along.filter(isEstimated).length;
      return { rows, estimated };
    },
  };
}
