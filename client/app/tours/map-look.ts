// How the map looks, to go with a saved tour, and back onto the map with it.
import type { LonLat } from '../../geo/lon-lat.ts';
import { timeStamp } from '../../route/document/new-route.ts';
import type { SavedMapView } from '../../route/document/types.ts';
import type { ShellContext } from '../shell-context.ts';

const NAMES = ['peaks', 'towns'] as const;

export function mapLookNow(
  { S, neighbours, runtime }: Pick<ShellContext, 'S' | 'neighbours' | 'runtime'>,
  _points: readonly LonLat[],
): SavedMapView {
  const rows = neighbours.mapOv.shareState();
  const extras = Object.entries(rows).filter(([id]) => !id.startsWith('lbl-'));
  return {
    v: 1,
    at: timeStamp(runtime.nowMs()),
    layer: S.terrain === 'off' ? S.layer : S.terrain,
    overlays: Object.fromEntries(extras.map(([id, on]) => [id, Boolean(on)])),
    labels: Object.fromEntries(
      NAMES.flatMap((name) => {
        const on = rows[`lbl-${name}`];
        return on === undefined ? [] : [[name, on]];
      }),
    ),
  };
}
