// How a leg names the lift, the run or the road that it follows.
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { LegRef } from '../../route/document/types.ts';
import type { NearRoad } from './roads-near.ts';

export function refOf({ id, type, name, lift, difficulty, sid, area, k }: LineFeature): LegRef {
  const shared = {
    src: 'openskimap' as const,
    id,
    name,
    ...(sid && { area: [sid, area] as [string, string] }),
    ...(k && { k }),
  };
  return type === 'lift'
    ? { ...shared, kind: 'lift', type: lift }
    : { ...shared, kind: 'run', difficulty };
}

export const refOfRoad = ({ id, name, cls, group }: NearRoad): LegRef => ({
  src: 'osm',
  kind: 'road',
  id,
  name,
  cls,
  group,
});
