// The application: makes the record that its parts share, fills it in the order in which they need each
// other, and starts.
import { commitUrl, stateUrl, viewQuery } from '../core/address/urlstate.ts';
import { installLanguage, t } from '../core/language/i18n.ts';
import { sched } from '../core/net/downloads.ts';
import { fetchJSON } from '../core/net/fetches.ts';
import { net } from '../core/net/net.ts';
import { nq } from '../core/raster/nq.ts';
import { browserRuntime as runtime } from '../core/runtime.ts';
import { Imagery } from '../ground/imagery.ts';
import { createUploads } from '../ground/uploads.ts';
import { createLayerFx } from '../look/layer-fx.ts';
import { createLayerSelector } from '../look/layer-popover.ts';
import { startState } from '../map/app-state.ts';
import { Compass } from '../map/compass.ts';
import type { MapEnv } from '../map/env.ts';
import { createMap } from '../map/index.ts';
import { mapAlone } from '../map/map-alone.ts';
import { NO_SCENE_MAKERS } from '../map/scene-makers.ts';
import { createMap2D } from '../places/borders/map2d.ts';
import { createPlaceCard } from '../places/card/place-card.ts';
import { createTopoLabels } from '../places/contours/topo-labels.ts';
import { makeLabels } from '../places/labels/make-labels.ts';
import { createMapLabels } from '../places/labels/map-labels.ts';
import { createPlaces } from '../places/places.ts';
import { createPointing } from '../spot/pointing.ts';
import { PointLayer } from '../stations/point-layer.ts';
import { createStations } from '../stations/stations.ts';
import { makeSnowfall } from '../weather/snowfall/snowfall.ts';
import { createBackground } from './background/background.ts';
import { createBoot } from './boot/boot.ts';
import { checkBuild } from './boot/build-check.ts';
import { createManifestRefresh } from './boot/manifest.ts';
import { createChrome } from './chrome/chrome.ts';
import { installControls } from './chrome/controls.ts';
import { createToast } from './chrome/toast.ts';
import { dataRoots } from './data-roots.ts';
import { dateCommand } from './days/date-command.ts';
import { createDays } from './days/days.ts';
import { createExtras } from './extras-host.ts';
import { createForecastFields } from './fields/forecast-fields.ts';
import { createNewGround } from './fields/new-ground.ts';
import { createRamps } from './fields/ramps.ts';
import { installPictureReadout } from './instruments/picture-readout.ts';
import { createAvyPulse } from './layers/avy-pulse.ts';
import { depthLabel } from './layers/depth-label.ts';
import { createLayerButtons } from './layers/layer-buttons.ts';
import { createLayerChoice } from './layers/layer-choice.ts';
import { createLayerLook } from './layers/layer-look.ts';
import { createLowPerf } from './low-perf.ts';
import { noNeighbours } from './neighbours.ts';
import { elementFinder } from './page-elements.ts';
import { publishHandle } from './page-handle.ts';
import { createCoverage } from './position/coverage.ts';
import { createPosition } from './position/position.ts';
import { createPill } from './progress/pill.ts';
import { createSplash } from './progress/splash.ts';
import { deviceMemoryGB, readQuality } from './quality.ts';
import { createRanges } from './ranges/ranges.ts';
import { followUnits, installRefresh } from './refresh.ts';
import { createPlaceSearch } from './search/place-search.ts';
import { createShareButton } from './share/share-button.ts';
import { createViewAddress } from './share/view-address.ts';
import { createOpenOverlays } from './sheets/overlay-entry.ts';
import { createSheets } from './sheets/sheets.ts';
import type { ShellContext } from './shell-context.ts';
import { shellNews } from './shell-news.ts';
import { startChoices } from './start-choices.ts';
import { createTrustSheet } from './trust/trust-sheet.ts';

const PHONE_LAYOUT =
  '(max-width:700px), (orientation:landscape) and (max-height:500px) and (pointer:coarse)';
const NO_WEBGL =
  'This app needs WebGL 2, which this browser or graphics driver does not provide. A current Chrome, Safari, Edge or Firefox usually does.';

/** Members that compute their values go on doing so. */
function add<Target extends object>(target: Target, ...shares: Partial<Target>[]): void {
  for (const share of shares) {
    Object.defineProperties(target, Object.getOwnPropertyDescriptors(share));
  }
}

function writeAddress(change: (address: URL) => void): void {
  const address = stateUrl();
  change(address);
  commitUrl(address);
}

export function startApp(): void {
  const $ = elementFinder(document);
  const q = viewQuery();
  installLanguage($('language'), $('unitsLang'));
  // Filled below. Whoever is handed it asks for a neighbour's members when it runs.
  const ctx = {} as ShellContext;
  const splash = createSplash($, net, runtime, () => ctx.pillUpdate());
  net.on(splash.update);
  // A closed sheet costs no drawing.
  for (const sheet of document.querySelectorAll('.sheet:not(.open)')) sheet.classList.add('shut');

  const neighbours = noNeighbours(runtime);
  const QUALITY = readQuality(runtime, neighbours.phone);
  if (!QUALITY) {
    splash.fail(t(NO_WEBGL));
    return;
  }
  const uploads = createUploads(runtime);
  const S = {
    ...startState(new Imagery(uploads), QUALITY.fieldCache),
    ...startChoices(q, runtime.local),
  };
  const roots = dataRoots({
    location,
    base: document.baseURI,
    query: q,
    isNative: globalThis.phoneShell?.isNative === true,
    channel: runtime.local.read('velmora.channel'),
  });
  const env: MapEnv = mapAlone({
    S,
    QUALITY,
    q,
    $,
    runtime,
    uploads,
    splash,
    TERRAIN: roots.TERRAIN,
    MERC_ROOT: roots.MERC_ROOT,
    make: {
      ...NO_SCENE_MAKERS,
      labels: makeLabels,
      topoLabels: createTopoLabels,
      snowfall: makeSnowfall,
      pointLayer: (scene) => new PointLayer(scene),
    },
  });
  add(ctx, {
    S,
    QUALITY,
    q,
    $,
    runtime,
    roots,
    env,
    neighbours,
    mqPhone: matchMedia(PHONE_LAYOUT),
    REDUCED: matchMedia('(prefers-reduced-motion: reduce)').matches,
    news: shellNews(),
    overlays: createOpenOverlays(history),
  });

  // The map, with what it asks for while it is made.
  const { setLowPerf, ...power } = createLowPerf(ctx);
  add(env, power, {
    toast: createToast(ctx),
    deviceMemoryGB: () => deviceMemoryGB(neighbours.phone),
    layerFx: createLayerFx({
      getShared: () => S.ts?.shared,
      reduced: () => ctx.REDUCED,
      clock: runtime,
    }),
  });
  const map = createMap(env);
  add(ctx, { map });
  const names = createMapLabels(ctx);
  add(env, {
    labels: names.labels,
    topo: map.makeTopoLabels({
      canvas: $('topoLabelCanvas'),
      labels: names.labels,
      getScene: () => S,
      isOn: () => env.season.mode === 'topo' && !env.reportingMap(),
      size: () => [innerWidth, innerHeight],
      pixelRatio: map.pixelRatio,
    }),
  });
  neighbours.rangePaint = names.rangePaint;
  neighbours.map2d = createMap2D({
    canvas: $('borderCanvas'),
    camera: map.camera,
    frame: () => S.ts?.frame,
    bend: () => S.bend,
    poke: map.poke,
    pixelRatio: map.pixelRatio,
  });
  const places = createPlaces(ctx, { openCard: (place) => placeCard.open(place) });
  neighbours.places = places.places;
  Object.assign(neighbours, createPlaceSearch(ctx, places));
  add(env, { regionPlaces: places.regionPlaces });
  const coverage = createCoverage(S);
  const { landAt, ovEnabled, ovLoad, ...ranges } = createRanges(ctx, coverage);
  add(ctx, ranges);
  add(env, { ovEnabled, ovLoad });

  // Days, and the snow of each.
  const forecast = createForecastFields(ctx, { fetchJSON, nq });
  add(ctx, createSheets(ctx) as Partial<ShellContext>);
  const days = createDays(ctx, { fetchJSON, net });
  add(ctx, forecast as Partial<ShellContext>, days as Partial<ShellContext>);
  add(env, forecast as Partial<MapEnv>, createNewGround(ctx), {
    updateDayNotice: days.updateDayNotice,
    prefetch: days.prefetch,
    setDate: dateCommand(ctx),
  });
  neighbours.stations = createStations(ctx);
  add(env, {
    refreshStationHeights: neighbours.stations.refreshStationHeights,
    frameAboveCard: neighbours.stations.frameAboveCard,
  });

  // Layers and what tells of them.
  const trust = createTrustSheet(ctx);
  const background = createBackground(ctx, { ...trust, writeUrl: writeAddress });
  add(env, background.forMap);
  const look = createLayerLook(ctx, { ...trust, ramp: createRamps(), depthLabel });
  const buttons = createLayerButtons(ctx);
  const pulse = createAvyPulse(ctx, buttons.buttons);
  const { setLayer, ...choice } = createLayerChoice(ctx, pulse, {
    buttons: buttons.paintButtons,
    opacity: buttons.paintOpacity,
    days: buttons.paintDays,
  });
  add(ctx, choice, {
    updateFreshness: trust.updateFreshness,
    paintLayerSummaries: buttons.paintLayerSummaries,
    setDepthScaleNow: look.setDepthScaleNow,
  });
  add(env, {
    setLayer,
    updateLegend: look.updateLegend,
    renderAbout: trust.renderAbout,
    scheduleDepthScale: look.scheduleDepthScale,
  });

  const position = createPosition(ctx, { coverage, landAt });
  add(env, { follow: position.follow });
  const { forMap, spot, ranking, weather, wxPreview } = createPointing(ctx, {
    lastFix: () => position.lastFix,
    holdDepthScale: look.holdDepthScale,
  });
  Object.assign(neighbours, { spot, ranking, wxPreview });
  add(env, forMap);
  followUnits(ctx);
  const placeCard = createPlaceCard(ctx, weather);
  neighbours.mapOv = createExtras(ctx, {
    onWinter: background.onWinter,
    writeUrl: writeAddress,
    placeCard,
  });
  add(env, { mapOv: neighbours.mapOv });

  // Panels and controls.
  const sheets = ctx as unknown as ReturnType<typeof createSheets>;
  neighbours.layerSelector = createLayerSelector($('layerMenu'), {
    clock: runtime,
    phone: ctx.mqPhone,
    bar: $('bar'),
  });
  const { afterRender, ...chrome } = createChrome(ctx, {
    compass: new Compass($('ctlNorth'), { reduced: ctx.REDUCED }),
    paintMe: position.paintMe,
  });
  const pill = createPill(ctx, net, splash);
  const address = createViewAddress(ctx);
  add(ctx, chrome, { pillUpdate: pill.pillUpdate });
  add(env, { afterRender, onShotState: pill.onShotState, viewUrl: address.viewUrl });
  net.on(pill.pillUpdate);
  createShareButton(ctx);
  const { autoSlowNet, stepDay } = installControls(ctx, {
    sheets,
    downloads: sched,
    stopPrefetch: days.stopPrefetch,
    toggleIngest: days.toggleIngest,
    setLowPerf,
    async loadFpsMeter() {
      const { createFpsMeter } = await import('../map/governors/fps-meter.ts');
      return (extra) => createFpsMeter({ renderer: map.renderer, clock: runtime, extra });
    },
  });
  add(ctx, { stepDay });
  buttons.paintButtons();
  ctx.syncChromeState();
  neighbours.mapOv.init();

  const refresh = createManifestRefresh(ctx, { ...days, ...trust });
  const boot = createBoot(ctx, {
    splash,
    ...days,
    ...trust,
    ...pulse,
    noteSource: refresh.noteSource,
    locate: () => position.locate(false),
    armCameraUrl: address.armCameraUrl,
    mayStartSlow: autoSlowNet,
  });
  installRefresh(ctx, refresh);
  publishHandle(ctx, {
    setLowPerf,
    coverage,
    frameWatch: power.frameWatch,
    prefetch: days.prefetch,
    locate: position.locate,
    ...(q.has('debug') && { topo: env.topo }),
  });
  if (q.get('debug') === 'img') installPictureReadout(ctx);
  if (q.get('debug') === 'lod') {
    void import('./instruments/lod-readout.ts').then((module) =>
      module.installLodReadout(ctx, net),
    );
  }
  void checkBuild(ctx);
  void boot();
}
