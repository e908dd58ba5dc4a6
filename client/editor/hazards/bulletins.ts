// The avalanche bulletin of the shown day, as the editor needs it: along a line.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { regionsAround } from '../../avalanche/route/regions-around.ts';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import type { DangerSource } from '../checks/danger-checks.ts';
import { issueKey } from './issue-key.ts';

/** On a day without a bulletin: no region rates the ground. */
const NOBODY = { daily: {}, regions: indexRegions({ features: [] }), period: 'morning' } as const;

export type BulletinSource = Pick<ShownBulletin, 'issue' | 'standing' | 'listen'>;

export function dangerSource({ issue, standing }: BulletinSource): DangerSource {
  const inForce = () => issue() ?? (standing() === 'none' ? NOBODY : null);
  return {
    bulletinState: standing,

    issueKey(lon, lat) {
      const held = inForce();
      return held ? issueKey(held, lon, lat) : '';
    },

    inputsAlong(lon, lat) {
      const held = inForce();
      return held && regionsAround(held, lon, lat);
    },
  };
}
