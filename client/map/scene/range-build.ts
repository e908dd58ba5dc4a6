// Each range lies in a flat frame of its own, so all that is placed in metres is built anew for it: the
// cells, the terrain scene, and the overview where there is one.

import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { nq } from '../../core/raster/nq.ts';
import { Frame } from '../../geo/frame.ts';
import { GLOBE_MAX_D } from '../../geo/globe-bend.ts';
import { REGIONS, type Region, type RegionId } from '../../geo/regions.ts';
import { srgbFormatOf } from '../../gpuenc/device-formats.ts';
import { CellStore } from '../../ground/cells/cell-store.ts';
import { publishedGround } from '../../ground/cells/published-ground.ts';
import { canUseWorkerEncode, gpuPool, warmUp } from '../../ground/pictures/gpu-pool.ts';
import type { Upload } from '../../ground/upload-queue.ts';
import { MercScene } from '../../merc/scene.ts';
import type { SnowTiles } from '../../merc/snow/snow-tiles.ts';
import type { MapContext } from '../map-context.ts';
import type { Overview } from '../ports/overview.ts';

const FADE_MS = 220;
/** Metres to the look point: without an overview, with one, and with a globe. */
const FARTHEST_M = 320_000;
const FARTHEST_OVERVIEW_M = 1_300_000;
/** Greatest exaggeration of the overview's relief, far out. */
const OVERVIEW_EXAG = 3;
/** After the last of several pictures has come. */
const OVERVIEW_PICTURE_MS = 60;

const SKY_ON_GROUND = [
  'skyK',
  'skyTop',
  'skyLow',
  'skyLowA',
  'skyGrey',
  'skyCover',
  'skySun',
  'skySunC',
  'skyGlow',
] as const;

export function createRangeBuild(
  ctx: MapContext,
): Pick<MapContext, 'buildRegion' | 'setTerrainIndex'> {
  const { env } = ctx;
  const { S, QUALITY, q, runtime, uploads } = env;
  let isEncoderWarm = false;
  whenOnline(() => S.merc?.askAgain());

  const upload: Upload = (texture, alive, { onFail, prio } = {}) =>
    uploads.add(texture, onFail, alive, prio);

  function fadeMs(): number {
    const asked = q.get('fade');
    if (asked === '0' || matchMedia('(prefers-reduced-motion: reduce)').matches) return 0;
    return Number(asked) || FADE_MS;
  }

  function tearDown(): void {
    S.merc?.dispose();
    S.merc = null;
    snowTiles?.dispose();
    snowTiles = null;
    S.ts?.dispose();
    S.ts = null;
    S.pointsSt?.dispose();
    S.pointsSt = null;
    env.labels.clear();
    env.regionPlaces.relocate();
  }

  function buildCells(frame: Frame): CellStore {
    const terrain = { root: env.TERRAIN, index: S.terrainIndex };
    const store = new CellStore(frame, terrain, {
      reads: publishedGround,
      clock: runtime,
      onChange: ctx.invalidate,
      poke: ctx.poke,
      upload,
      fadeMs: fadeMs(),
    });
    const { uniforms } = ctx.skyBg;
    // The very objects: the ground's haze takes on the sky's colours as they change.
    for (const name of SKY_ON_GROUND) Object.assign(store.shared, { [name]: uniforms[name] });
    return store;
  }

  let snowTiles: SnowTiles | null = null;

  /** Pictures of the snow that were published ready-made: for measurements, so that nobody else reads their code. */
  async function loadSnowTiles(store: CellStore): Promise<void> {
    const { SnowTiles } = await loadModule(() => import('../../merc/snow/snow-tiles.ts'));
    if (S.ts !== store) return;
    snowTiles = new SnowTiles({
      clock: runtime,
      fetchJSON: (url) =>
        fetchJSON(url, 'snow', { silent: true, cache: 'no-store' }).catch(() => null),
      loadTile: async (url) => {
        const tag = { what: 'mercsnow' } as const;
        const { frames } = await nq.load(url, { label: 'snow', silent: true, tag });
        return frames[0] as Uint16Array<ArrayBuffer>;
      },
      onChange() {
        ctx.poke();
        ctx.invalidate();
      },
    });
    store.snowTiles = snowTiles;
    // A pass tells them the days.
    await ctx.updateLOD(S.firstPass);
  }

  /** A number of the address, for measurements; undefined leaves it to the scene. */
  const asked = (name: string) => {
    const value = Number(q.get(name) || Number.NaN);
    return Number.isFinite(value) ? value : undefined;
  };

  function buildScene(frame: Frame, store: CellStore): MercScene {
    const { renderer, scene } = ctx;
    S.groundFailure = null;
    const canEncode = canUseWorkerEncode();
    const format = srgbFormatOf(renderer.getContext() as WebGL2RenderingContext);
    if (canEncode && format !== 'raw' && !isEncoderWarm) {
      isEncoderWarm = true;
      void warmUp(format);
    }
    const isWeak = QUALITY.tier === 'low' || QUALITY.iosTablet || ctx.thermalTier === 2;
    return new MercScene(scene, frame, store.shared, {
      readRaster: (url, request) => nq.load(url, request),
      readHeights: (url, request) => nq.loadHeights(url, request),
      clock: runtime,
      root: env.MERC_ROOT,
      isOffline: () => S.offline || navigator.onLine === false,
      phone: QUALITY.coarse,
      lowPerf: isWeak || env.lowPerf(),
      anisotropy: Math.min(QUALITY.anisotropy, renderer.capabilities.getMaxAnisotropy()),
      cellSource: store,
      onMaterial: (uniforms, rect) => store.onMaterial?.(uniforms, rect),
      imagery: S.imagery,
      encoder: canEncode ? gpuPool : undefined,
      onChange: ctx.invalidate,
      poke: ctx.poke,
      onResort: ctx.resortQueue,
      onSurface: ctx.scheduleSurfaceRedrape,
      onGround(failure) {
        S.groundFailure = failure;
        // A pass tells of it.
        if (!S.isCovered) void ctx.updateLOD();
      },
      renderer,
      upload,
      prepare: (task, alive, prio = 0) => uploads.prepare(task, alive, prio),
      debugImg: q.get('debug') === 'img',
      fadeMs: fadeMs(),
      speedCap: q.get('speedcap') !== '0',
      deepFirst: q.get('dfirst') !== '0',
      heightsCap: asked('hcap'),
      fieldsCap: asked('fcap'),
      picturesCap: asked('pcap'),
      heightsBudgetPx: asked('hbudget'),
    });
  }

  /** Null where the page does without. What is there already goes on in the frame of another range. */
  function buildOverview(region: Region, frame: Frame, store: CellStore): Overview | null {
    const held = S.ov ? [S.ov.image, ...S.ov.images2] : [];
    if (!env.ovEnabled()) {
      S.ov?.terrain.dispose();
      for (const image of held) image.dispose();
      return null;
    }
    for (const image of held) image.moveTo(store, frame, image.region !== region.id);
    const images = held.length ? held : makeImages(region, frame, store);
    const image = images.find((each) => each.region === region.id)!;
    const images2 = images.filter((each) => each !== image);
    const range = { region: region.id, also: images2 };
    if (S.ov) {
      S.ov.terrain.moveTo(store, frame, range);
      return Object.assign(S.ov, { image, images2 });
    }
    buildGlobe();
    return {
      terrain: env.make.overview.terrain(store, ctx.scene, frame, {
        root: env.TERRAIN,
        ground: async () => S.merc?.release() ?? null,
        ...range,
      }),
      image,
      images2,
      exagMax: OVERVIEW_EXAG,
      loadP: null,
    };
  }

  const isWeak = () => QUALITY.coarse || env.lowPerf();

  function makeImages(shown: Region, frame: Frame, store: CellStore) {
    let cancelPass: (() => void) | undefined;
    function onL1(): void {
      ctx.poke();
      cancelPass?.();
      cancelPass = runtime.after(OVERVIEW_PICTURE_MS, ctx.ovL1Pass);
    }
    return Object.values(REGIONS).map(({ id }) => {
      const image = env.make.overview.image(store, frame, {
        dataRoot: S.dataRoot,
        region: id,
        l1Cap: isWeak() ? 12 : 40,
        own: id !== shown.id,
      });
      image.onL1 = onL1;
      return image;
    });
  }

  function buildGlobe(): void {
    if (S.globe || q.get('globe') === '0') return;
    S.globe = env.make.overview.globe(ctx.scene, {
      root: env.TERRAIN,
      coarse: isWeak(),
      upload,
      poke: ctx.poke,
    });
    showFootprint();
  }

  function showFootprint(): void {
    const coarse = S.terrainIndex?.coarse;
    if (coarse) S.globe?.setFootprint(Object.keys(coarse));
  }

  function labelOverviewControl({ name }: Region): void {
    const control = env.$('ctlOverview');
    control.hidden = !S.ov;
    control.parentElement?.classList.toggle('no-overview', !S.ov);
    control.setAttribute('aria-label', t('Overview of the {range}', { range: t(name) }));
    control.title = `${t('Overview')} (O)`;
  }

  return {
    buildRegion(id: RegionId) {
      const region = REGIONS[id];
      ctx.shotLoop.onCameraMove();
      S.region = region;
      tearDown();
      const frame = new Frame(region.frame);
      S.frame = frame;
      const store = buildCells(frame);
      S.ts = store;
      if (q.get('snowtiles') === '1') void loadSnowTiles(store);
      const merc = buildScene(frame, store);
      S.merc = merc;
      ctx.fitNodes();
      store.bindSurface(merc);
      if (S.avy) store.setAvalanche(S.avy);
      env.applyWinter(true);
      ctx.setSnowFloor(S.snowFloor);
      store.shared.exag.value = S.exag;
      S.ov = buildOverview(region, frame, store);
      S.globe?.setFrame(frame);
      const farthestM = S.globe ? GLOBE_MAX_D : FARTHEST_OVERVIEW_M;
      ctx.controls.maxDistance = S.ov ? farthestM : FARTHEST_M;
      labelOverviewControl(region);
      S.cells = ctx.cellsOf(region);
      env.regionBuilt();
    },

    setTerrainIndex(index) {
      S.terrainIndex = index;
      if (!S.ts || !S.region) return;
      S.ts.terrain.index = index;
      S.cells = ctx.cellsOf(S.region);
      showFootprint();
      // Behind the loading screen only a first pass may run.
      void ctx.updateLOD(S.firstPass);
    },
  };
}
