// How the map looks, to go with a saved tour, and back onto the map with it.
import { isSnow, type TerrainCover } from '../../core/map-layers.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { PRIMARY } from '../../ground/pictures/imagery.ts';
import type { ExtraRow } from '../../map/ports/extras.ts';
import { timeStamp } from '../../route/document/new-route.ts';
import type { SavedMapView } from '../../route/document/types.ts';
import { normView } from '../../route/document/view.ts';
import type { ShellContext } from '../shell-context.ts';

const NAMES = ['peaks', 'towns'] as const;

type Look = Pick<ShellContext, 'S' | 'env' | 'neighbours' | 'runtime'>;

/** Whose pictures lie under the points. */
function imageryAt({ S }: Look, points: readonly LonLat[]): string {
  // Without points the box below would stay inside out, with its west at 180 and its east at -180.
  if (!points.length) return PRIMARY;
  // Starts inside out so that the first point sets all four sides. Points at 11.2, 47 and 11.3,
  // 47.1 give w 11.2, s 47, e 11.3, n 47.1.
  const box = { w: 180, s: 90, e: -180, n: -90 };
  for (const [lon, lat] of points) {
    box.w = Math.min(box.w, lon);
    box.e = Math.max(box.e, lon);
    box.s = Math.min(box.s, lat);
    box.n = Math.max(box.n, lat);
  }
  return S.imagery.baseFor(box);
}

export function mapLookNow(page: Look, points: readonly LonLat[]): SavedMapView {
  const { S, env, neighbours, runtime } = page;
  const rows = neighbours.mapOv.shareState();
  // Rows starting with `lbl-` are saved under `labels` instead, without that prefix.
  const extras = Object.entries(rows).filter(([id]) => !id.startsWith('lbl-'));
  return {
    v: 1,
    at: timeStamp(runtime.nowMs()),
    bg: env.season.mode,
    imagery: imageryAt(page, points),
    layer: S.terrain === 'off' ? S.layer : S.terrain,
    opacity: S.terrainOpacity,
    overlays: Object.fromEntries(extras.map(([id, on]) => [id, Boolean(on)])),
    labels: Object.fromEntries(
      NAMES.flatMap((name) => {
        const on = rows[`lbl-${name}`];
        // A row that the map does not report is left out, which keeps it apart from one that is
        // switched off.
        return on === undefined ? [] : [[name, on]];
      }),
    ),
  };
}

/** For this visit: the reader's own choices stay stored, and come back with the next one. */
export async function applyTourView(
  ctx: Pick<ShellContext, 'env' | 'neighbours' | 'setDataLayer' | 'setLayerOpacity'>,
  saved: unknown,
  preferImagery: (id: string) => Promise<void>,
): Promise<SavedMapView | null> {
  // When `normView` gives nothing, the map stays untouched and the caller gets null.
  const view = normView(saved);
  if (!view) return null;
  const { bg, layer, opacity, overlays, labels = {}, imagery } = view;
  const { mapOv } = ctx.neighbours;
  if (bg) ctx.env.season.set(bg, { keep: false });
  // One saved `layer` stands for both snow and terrain, so the branch sets one and turns the other
  // off. `off` has to be caught here, where it clears both, before the cast to a terrain cover.
  if (layer === 'off' || isSnow(layer)) ctx.setDataLayer('snow', layer, 'off', false);
  else if (layer) ctx.setDataLayer('terrain', 'off', layer as TerrainCover, false);
  // Compared with undefined because an opacity of 0 is a value to apply.
  if (opacity !== undefined) ctx.setLayerOpacity(opacity, false);
  const names = Object.entries(labels).map(([id, on]) => [`lbl-${id}`, on] as const);
  for (const [id, on] of [...Object.entries(overlays ?? {}), ...names]) {
    // Only rows that differ are set. Overlays or labels that the saved view does not mention stay
    // as they are.
    if (mapOv.isOn(id as ExtraRow) !== on) mapOv.set(id as ExtraRow, on, { keep: false });
  }
  // Comes last and is awaited: if it rejects, so does the whole call, with everything above
  // already applied.
  if (imagery) await preferImagery(imagery);
  return view;
}
