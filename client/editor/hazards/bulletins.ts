// The avalanche bulletin of the shown day, as the editor needs it: along a line.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { regionAt, treelineOf } from '../../bulletins/danger/region-index.ts';
import { regionInputs } from '../../bulletins/inputs/bulletin-inputs.ts';
import { type BulletinInputsRow, FLAG } from '../../bulletins/inputs-row.ts';
import type { DangerSource } from '../checks/danger-checks.ts';

export type BulletinSource = Pick<ShownBulletin, 'issue' | 'standing' | 'listen'>;

export function dangerSource({ issue, standing }: BulletinSource): DangerSource {
  return {
    bulletinState: standing,

    issueKey() {
      const { state, period } = issue() ?? {};
      return state ? [state.day, state.publication, period].join(' ') : '';
    },

    inputsAlong(lon, lat) {
      const held = issue();
      if (!held) return null;
      const { daily, regions, period } = held;
      const known = new Map<string, BulletinInputsRow | null>();
      const rows = new Float32Array(4 * lon.length);
      let estimated = 0;
      for (let i = 0; i < lon.length; i++) {
        const region = regionAt(regions, lon[i], lat[i]);
        if (!region) continue;
        const { id } = region;
        if (!known.has(id)) {
          known.set(id, regionInputs(daily, id, { period, regionTl: treelineOf(region) }));
        }
        const inputs = known.get(id);
        if (!inputs) continue;
        rows.set([inputs.dl, inputs.ce, inputs.aspMask, inputs.flags], 4 * i);
        if (inputs.flags & FLAG.ESTIMATED) estimated++;
      }
      return { rows, estimated };
    },
  };
}
