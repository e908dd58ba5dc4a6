// The one place where the data layer changes. At most one is drawn: a snow layer or a cover of the
// ground.
import { afterQuiet } from '../../core/after-quiet.ts';
import { isDepth, isSnow, type LayerId, type TerrainCover } from '../../core/map-layers.ts';
import { coverNames } from '../../look/layer-tables.ts';
import type { AppState } from '../../map/app-state.ts';
import type { ShellContext } from '../shell-context.ts';
import { writeLayerAddress } from './layer-address.ts';

/** The relief of the whole range is too coarse for these. */
export const OV_DISABLED_TERRAINS = Object.keys(coverNames(({ isFine }) => isFine));

/**
 * The row of day buttons ends at the same number.
 */
const MOST_DAYS = 5;
const SLID_MS = 400;

type Choice = Pick<AppState, 'primary' | 'layer' | 'terrain'>;

/** What a single id means; "off" is no data layer. */
function choiceOf(id: LayerId): Choice {
  // Each branch sets the other kind to "off", which keeps a snow layer and a cover from being on
  // together.
  if (id === 'off' || isSnow(id)) return { primary: 'snow', layer: id, terrain: 'off' };
  return { primary: 'terrain', layer: 'off', terrain: id };
}

export type LayerChoice = Pick<
  ShellContext,
  'setDataLayer' | 'setSince' | 'setLayerParams' | 'setLayerOpacity' | 'syncOverviewTerrain'
> & {
  setLayer(id: LayerId): void;
};

/**
 * Subscribes to the news of the layer and to the camera as soon as it is made, so it is to be made
 * once. setDataLayer then changes the state and tells of it, and the listeners below bring
 * buttons, address, colours, cells and legend after it.
 */
export function createLayerChoice(
  ctx: ShellContext,
  pulse: { clearAvyIntroPulse(): void },
  paint: { buttons(): void; opacity(): void; days(): void },
): LayerChoice {
  const { S, news, runtime } = ctx;
  let wasOverview = false;

  function possible(choice: Choice): Choice {
    // Asked at the moment of choosing; syncOverviewTerrain covers the other case, where the map
    // zooms out with such a cover already on.
    const isTooCoarse = ctx.map.ovShowing() && OV_DISABLED_TERRAINS.includes(choice.terrain);
    return isTooCoarse ? choiceOf('off') : choice;
  }

  // What is stored and told is the choice after possible(), which may be "off" instead of what was
  // asked for. Without persist the stored choice stays as it was, though the address still
  // follows.
  const setDataLayer: LayerChoice['setDataLayer'] = (primary, layer, terrain, persist = true) => {
    const next = possible({ primary, layer, terrain });
    if (next.terrain === 'avalanche') pulse.clearAvyIntroPulse();
    // The old layers and the snapshot have to be taken before S changes: listeners compare against
    // the one and fade from the other.
    const leaving = { layer: S.layer, terrain: S.terrain };
    const picture = ctx.map.layerSnapshot();
    Object.assign(S, next);
    if (persist) {
      runtime.local.write('brelkan.mode', next.primary);
      runtime.local.write('brelkan.layer', next.layer);
      runtime.local.write('brelkan.terrain', next.terrain);
    }
    // S already holds the new choice here, so a listener may read it from there or from the
    // message.
    news.layer.tell({ layer: next.layer, terrain: next.terrain, leaving, picture });
  };

  // Mirrors S into the address given, without committing it. For the slope cover it writes
  // layer=off and terr=slope and removes mode, which is needed just where the terrain group is
  // chosen with no cover on.
  const setLayerParams: LayerChoice['setLayerParams'] = ({ searchParams }) => {
    const { layer, terrain, primary, since, terrainOpacity } = S;
    const put = (key: string, value: string | null) => {
      if (value === null) searchParams.delete(key);
      else searchParams.set(key, value);
    };
    put('layer', layer);
    put('terr', terrain === 'off' ? null : terrain);
    put('mode', primary === 'terrain' && terrain === 'off' ? 'terrain' : null);
    put('since', String(since));
    // Once the address has an opacity, it is kept up to date under snow too, as an old number
    // would otherwise stay there.
    if (primary === 'terrain' || searchParams.has('opacity')) put('opacity', `${terrainOpacity}`);
  };

  news.layer.on('buttons', paint.buttons);
  news.layer.on('chrome', () => ctx.syncChromeState());
  news.layer.on('address', () => writeLayerAddress(ctx));
  news.layer.on('uniforms', () => ctx.map.applyLayerUniforms());
  news.layer.on('depthScale', ({ layer }) => {
    if (isDepth(layer)) ctx.setDepthScaleNow();
  });
  news.layer.on('landcover', ({ terrain, leaving }) => {
    if (terrain === 'landcover') void readLandcover();
    else if (leaving.terrain === 'landcover') {
      // Cells hold this cover themselves, so each one has to be told to drop it.
      for (const cell of S.ts?.tiles.values() ?? []) void cell.setLandcover(false);
    }
  });
  news.layer.on('avalanche', ({ terrain, leaving }) => {
    const { avalanche } = ctx.neighbours;
    if (terrain === 'avalanche') avalanche.ensureAvalanche();
    else if (leaving.terrain === 'avalanche') {
      for (const cell of S.ts?.tiles.values() ?? []) void cell.setAvalanche(false);
      // Stopped along with the cells' cover, as nothing is left for the timer to serve.
      avalanche.stopAvyNearTimer();
    }
    avalanche.syncAvyIdleState();
    avalanche.avyOvSync();
  });
  news.layer.on('legend', () => {
    ctx.env.updateLegend();
    ctx.map.poke();
  });
  news.layer.on('crossfade', ({ picture }) => {
    if (picture) ctx.map.layerCross(picture);
  });
  news.layer.on('fields', ({ layer, terrain, leaving }) => {
    // Just these two covers are held by the cells. Going from slope to "off" needs no new pass
    // over them, going from avalanche to slope does.
    const needsCells = (cover: TerrainCover) => cover === 'landcover' || cover === 'avalanche';
    if (layer !== leaving.layer) {
      relayer();
      ctx.schedulePrefetch();
      ctx.ovBase();
    } else if (needsCells(terrain) || needsCells(leaving.terrain)) void ctx.map.updateLOD();
  });
  news.layer.on('spot', () => ctx.neighbours.spot.refreshReadout());
  news.layer.on('topo', () => ctx.neighbours.topo.refresh());

  /** The cells keep the snow that they hold. */
  function relayer(): void {
    ctx.neighbours.ranking.resetDumps();
    void ctx.map.updateLOD();
  }

  // Fetches the index that the legend takes its attribution from. The wait may outlast both the
  // cover and the terrain, so each is checked again afterwards.
  async function readLandcover(): Promise<void> {
    const { ts } = S;
    const tell = () => {
      if (S.terrain === 'landcover') ctx.env.updateLegend();
    };
    const index = await ts?.landCover.index(tell);
    // The terrain was replaced during the wait, and this index belongs to the old one.
    if (S.ts !== ts) return;
    // False stands for an index that could not be had; the legend is given it as such. It must be
    // set before tell() redraws the legend.
    S.lcIx = index ?? false;
    tell();
  }

  const setLayer = (id: LayerId) => {
    const { primary, layer, terrain } = choiceOf(id);
    setDataLayer(primary, layer, terrain);
  };

  // Runs with each change of the camera. The first checks are cheap and repeat, while everything
  // after the comparison with wasOverview happens just when the map crosses between the overview
  // and the near view. As wasOverview starts out false, a map that opens on the overview counts as
  // a crossing.
  function syncOverviewTerrain(): void {
    const isOverview = ctx.map.ovShowing();
    if (isOverview && OV_DISABLED_TERRAINS.includes(S.terrain)) setLayer('off');
    if (!isOverview) pulse.clearAvyIntroPulse();
    if (isOverview === wasOverview) return;
    wasOverview = isOverview;
    paint.buttons();
    // On the way back, the scale waits for the cells of the new view.
    if (isOverview) ctx.setDepthScaleNow();
    ctx.env.updateLegend();
    ctx.env.scheduleDumps();
    ctx.neighbours.avalanche.avyOvSync();
  }

  ctx.map.onCameraChange(syncOverviewTerrain);
  // Not at each step of a slider that is dragged.
  const writeAddressLater = afterQuiet(runtime, SLID_MS, () => writeLayerAddress(ctx));

  return {
    setDataLayer,
    setLayer,
    setLayerParams,

    setSince(days) {
      // Brings any number into 1 to 5: 9 becomes 5, 2.7 becomes 2, and 0 or NaN becomes 1.
      const since = Math.min(MOST_DAYS, Math.max(1, Math.trunc(days) || 1));
      if (since === S.since) return;
      // Set before the rest, because the chips, the address and the new pass over the cells go by
      // S.since.
      S.since = since;
      paint.days();
      runtime.local.write('brelkan.since', String(since));
      writeLayerAddress(ctx);
      // No snow of the old window is ever shown under the new one's name, nor told along a line.
      S.ts?.clearFields();
      ctx.env.redrapeOverlays();
      // Unlike after a change of layer, the cells have just been emptied, so there is no old snow
      // for them to keep.
      relayer();
      ctx.ovBase();
      ctx.neighbours.tourEd.refreshSnow();
      ctx.schedulePrefetch();
    },

    setLayerOpacity(percent, persist = true) {
      // The uniforms, sliders and legend below read the value from S, so it goes first.
      S.terrainOpacity = percent;
      ctx.map.applyLayerUniforms();
      paint.opacity();
      ctx.env.updateLegend();
      if (persist) runtime.local.write('brelkan.terrainOpacity', String(percent));
      // The address follows with or without persist, which concerns the stored value alone.
      writeAddressLater();
      ctx.map.poke();
    },

    syncOverviewTerrain,
  };
}
