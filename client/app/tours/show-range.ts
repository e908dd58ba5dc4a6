// A tour of another range brings that range onto the map.
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { ShellContext } from '../shell-context.ts';

/** The range stands as soon as this returns; its ground still has to come. */
export function showRangeOf(
  { S, switchRegion }: Pick<ShellContext, 'S' | 'switchRegion'>,
  [lon]: LonLat,
): void {
  const range = regionOfLon(lon);
  if (range !== S.region?.id) void switchRegion(range);
}
