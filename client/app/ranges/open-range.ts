// Somebody asks for a range: its home view, also for who has lost the map in it.
import { commitUrl, stateUrl } from '../../core/address/urlstate.ts';
import { CAMERA_KEYS } from '../../core/address/viewhash.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { ShellContext } from '../shell-context.ts';

export async function openRange(
  { S, map, switchRegion }: Pick<ShellContext, 'S' | 'map' | 'switchRegion'>,
  id: RegionId,
): Promise<void> {
  if (id === S.region?.id) {
    void map.view.flyTo(REGIONS[id].home);
    return;
  }
  // Without a camera, a reload opens the range's home view.
  const address = stateUrl();
  address.searchParams.set('region', id);
  for (const key of CAMERA_KEYS) address.searchParams.delete(key);
  commitUrl(address);
  await switchRegion(id);
}
