// The application: puts each part's commands into the record that all share, in the order in which they need
// each other, and starts. Whoever is handed the record asks for a neighbour's members when it runs.
import { commitUrl, stateUrl } from '../core/address/urlstate.ts';
import { loadModule } from '../core/load-module.ts';
import { missingPart } from '../core/missing-part.ts';
import { sched } from '../core/net/downloads.ts';
import { fetchJSON } from '../core/net/fetches.ts';
import { net } from '../core/net/net.ts';
import { untilAnswered } from '../core/net/until-answered.ts';
import { nq } from '../core/raster/nq.ts';
import { browserRuntime as runtime } from '../core/runtime.ts';
import { createLayerFx } from '../look/layer-fx.ts';
import { createLayerSelector } from '../look/layer-popover.ts';
import { createPanelRoom } from '../look/panel-room.ts';
import { Compass } from '../map/camera/compass.ts';
import type { MapEnv } from '../map/env.ts';
import { createMap } from '../map/index.ts';
import { NO_PHONE } from '../map/ports/phone.ts';
import type { StartedPhone } from '../phone/start.ts';
import { createMap2D } from '../places/borders/map2d.ts';
import { createCardFrame } from '../places/card/card-frame.ts';
import { createPlaceCard, type PlaceCard } from '../places/card/place-card.ts';
import { createMapLabels } from '../places/labels/map-labels.ts';
import { createPlaces } from '../places/places.ts';
import { createAvalancheCover } from './avalanche/avalanche-cover.ts';
import { bulletinDoor } from './avalanche/bulletin-door.ts';
import { createBackground } from './background/background.ts';
import { createBoot } from './boot/boot.ts';
import { checkBuild } from './boot/build-check.ts';
import { createForecastInForce } from './boot/forecast-in-force.ts';
import { linkGround } from './boot/link-ground.ts';
import { createChrome } from './chrome/chrome.ts';
import { installControls } from './chrome/controls.ts';
import { createToast } from './chrome/toast.ts';
import { dateCommand } from './days/date-command.ts';
import { createDays } from './days/days.ts';
import { createExtras, type ExtrasHostParts } from './extras/extras-host.ts';
import { createSkiAreaDoor } from './extras/ski-areas.ts';
import { createForecastFields } from './fields/forecast-fields.ts';
import { createNewGround } from './fields/new-ground.ts';
import { createRamps } from './fields/ramps.ts';
import { createFinderDoor } from './finder/finder-door.ts';
import { createSharedInstants } from './instant.ts';
import { installPictureReadout } from './instruments/picture-readout.ts';
import type { LateParts } from './late-parts.ts';
import { createAvyPulse } from './layers/avy-pulse.ts';
import { depthLabel } from './layers/depth-label.ts';
import { createLayerButtons } from './layers/layer-buttons.ts';
import { createLayerChoice } from './layers/layer-choice.ts';
import { createLayerLook } from './layers/layer-look.ts';
import { createLineTemperature } from './lines/line-temperature.ts';
import { publishHandle } from './page-handle.ts';
import { startPanelGlass } from './panel-glass.ts';
import { createCoverage } from './position/coverage.ts';
import { createPosition } from './position/position.ts';
import { createPill } from './progress/pill.ts';
import { createLowPerf } from './quality/low-perf.ts';
import { deviceMemoryGB } from './quality/quality.ts';
import { createRanges } from './ranges/ranges.ts';
import { followUnits, installRefresh } from './refresh.ts';
import { createPlaceSearch } from './search/place-search.ts';
import { createShareButton } from './share/share-button.ts';
import { createViewAddress } from './share/view-address.ts';
import { add, createSharedRecord } from './shared-record.ts';
import { createSheets } from './sheets/sheets.ts';
import { shellAlone } from './shell-alone.ts';
import type { ShellBase, ShellContext } from './shell-context.ts';
import { createSunAddress } from './sun-ring/sun-address.ts';
import { createSunControls } from './sun-ring/sun-ring.ts';
import { createSuggestionsDoor } from './tours/suggestions-door.ts';
import { createTourDoor, type TourDoor } from './tours/tour-door.ts';
import { createTourPlaces } from './tours/tour-places.ts';
import { createTrustSheet } from './trust/trust-sheet.ts';

function writeAddress(change: (address: URL) => void): void {
  const address = stateUrl();
  change(address);
  commitUrl(address);
}

/** The map, with what it asks for while it is made. */
function addMap(base: ShellBase) {
  const { S, env, neighbours } = base;
  const { setLowPerf, ...power } = createLowPerf(base, () => map);
  add(env, power, {
    toast: createToast(base),
    deviceMemoryGB: () => deviceMemoryGB(neighbours.phone),
    layerFx: createLayerFx({
      getShared: () => S.ts?.shared,
      reduced: () => base.REDUCED,
      clock: runtime,
    }),
  });
  const map = createMap(env);
  const panelRoom = createPanelRoom({ ...base, map });
  add(env, { frameAboveCard: panelRoom.frameAboveCard });
  const ctx: ShellContext = { ...shellAlone(), ...base, map, panelRoom };
  return { ctx, setLowPerf, frameWatch: power.frameWatch };
}

/** Names and borders, and the search that finds them. */
function addNames(ctx: ShellContext, openCard: PlaceCard['open'], tourDoor: () => TourDoor) {
  const { $, S, env, map, neighbours } = ctx;
  const { labels, rangePaint } = createMapLabels(ctx);
  neighbours.rangePaint = rangePaint;
  add(env, { labels });
  neighbours.map2d = createMap2D({
    canvas: $('borderCanvas'),
    camera: map.camera,
    frame: () => S.ts?.frame,
    bend: () => S.bend,
    poke: map.poke,
    pixelRatio: map.pixelRatio,
  });
  const places = createPlaces(ctx, {
    openCard,
    passOf: ({ sid = '', name }) => neighbours.mapOv.skiStatus(sid, name),
    async hutsNear({ lon, lat }) {
      const { mapOv } = neighbours;
      const huts = mapOv.isOn('huts') ? await mapOv.hutsAround([[lon, lat]]) : [];
      return huts.map(({ _k, n = '' }) => ({ key: _k, name: n }));
    },
    selectHut: (key) => neighbours.mapOv.selectHut(key),
  });
  neighbours.places = places.places;
  Object.assign(neighbours, createPlaceSearch(ctx, places, tourDoor));
  add(env, { regionPlaces: places.regionPlaces });
  return places;
}

/** Days, and the snow of each. */
function addDays(ctx: ShellContext) {
  const { env } = ctx;
  const forecast = createForecastFields(ctx, { fetchJSON, nq });
  const days = createDays(ctx, { fetchJSON, net });
  add(ctx, forecast as Partial<ShellContext>, days as Partial<ShellContext>);
  add(env, forecast as Partial<MapEnv>, createNewGround(ctx), {
    updateDayNotice: days.updateDayNotice,
    prefetch: days.prefetch,
    setDate: dateCommand(ctx),
  });
  return days;
}

/** The hour that the page shows, around the day. */
function addSunRing(ctx: ShellContext, onTip: () => void): void {
  const { $, S, env, map, neighbours, runtime } = ctx;
  neighbours.sunControls = createSunControls({
    shadows: map.castShadows,
    clock: runtime,
    host: $('daterow'),
    pill: $('datePill'),
    date: () => env.row()?.date ?? null,
    geo() {
      const { x, z } = map.controls.target;
      const [lon, lat] = S.frame?.toGeo(x, z) ?? [];
      return lon === undefined || lat === undefined ? null : [lat, lon];
    },
    onUrl: createSunAddress(runtime, writeAddress),
    onChange: () => ctx.renderDatePill(),
    onHour: () => ctx.nameDatePill(),
    onWant: () => neighbours.mapOv.set('shadows', true),
    onTip,
    setDay(iso) {
      if (iso !== env.row()?.date) void env.setDate(iso);
    },
  });
}

/** Layers, backgrounds, and what tells of them. */
function addLayers(ctx: ShellContext) {
  const { env } = ctx;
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
  return {
    trust,
    pulse,
    onWinter: background.onWinter,
    preferImagery: background.preferImagery,
    holdDepthScale: look.holdDepthScale,
  };
}

/** `phone` is the app that the page runs in, if any. */
export function startApp(phone?: StartedPhone): void {
  const record = createSharedRecord(phone?.bridge ?? NO_PHONE);
  if (!record) return;
  const { base, splash } = record;
  const { ctx, setLowPerf, frameWatch } = addMap(base);
  const { $, S, q, env, neighbours, map } = ctx;
  linkGround(ctx);
  const { applyPassToLabels } = addNames(
    ctx,
    (place, status) => placeCard.open(place, status),
    () => tours,
  );
  const coverage = createCoverage(S);
  const { landAt, ovEnabled, ovLoad, ...ranges } = createRanges(ctx, coverage);
  add(ctx, ranges);
  add(env, { ovEnabled, ovLoad });
  const sheets = createSheets(ctx);
  add(ctx, sheets as Partial<ShellContext>);
  const days = addDays(ctx);
  const layers = addLayers(ctx);

  const position = createPosition(ctx, { coverage, landAt });
  add(env, { follow: position.follow });
  const loadBulletin = bulletinDoor(ctx);
  neighbours.avalanche = createAvalancheCover(ctx, loadBulletin);
  neighbours.phone.governHeat(map.applyThermalTier);
  followUnits(ctx);
  const late = Promise.withResolvers<LateParts>();
  const card = createCardFrame(ctx);
  const placeWeather: ExtrasHostParts['placeWeather'] = {
    show: async (box, place) => (await late.promise).weather.placeWeather(box, place),
    close: async () => (await late.promise).weather.closePlaceWeather(),
  };
  const placeCard = createPlaceCard(ctx, {
    frame: card,
    placeWeather: placeWeather.show,
    closePlaceWeather: placeWeather.close,
  });
  const instants = createSharedInstants(ctx);
  neighbours.timeFor = instants.timeFor;
  const lineTemperature = createLineTemperature(ctx, async () => (await late.promise).lines);
  neighbours.suggestedTours = createSuggestionsDoor(ctx, () => tours);
  const extras = createExtras(ctx, {
    onShadowsSwitched: instants.shadowsSwitched,
    onWinter: layers.onWinter,
    writeUrl: writeAddress,
    card,
    placeWeather,
    snowAlong: lineTemperature,
    openDbTour: (tour) => tours.openDbTour(tour),
    onPass: applyPassToLabels,
    skiNews: late.promise.then(() => neighbours),
  });
  neighbours.mapOv = extras;
  add(env, { mapOv: extras });
  const tours = createTourDoor(ctx, {
    extras,
    sun: lineTemperature.sun,
    lines: async () => (await late.promise).lines,
    preferImagery: layers.preferImagery,
    loadBulletin,
  });
  neighbours.tourEd = tours;
  neighbours.tourPlaces = createTourPlaces(ctx, late.promise);
  neighbours.tourPlaces.setTourOpener(({ id, name }, folder) =>
    tours.openGraphTourView(id, folder, { name }),
  );
  neighbours.openTourFinder = createFinderDoor(ctx, {
    tours,
    lastFix: () => position.lastFix,
    loadBulletin,
  });
  $('mTour').addEventListener('click', () => void tours.open());
  neighbours.skiAreas = createSkiAreaDoor(ctx, async () => {
    const { weather } = await late.promise;
    return { weather, extras };
  });

  // Panels and controls.
  neighbours.layerSelector = createLayerSelector($('layerMenu'), {
    clock: runtime,
    phone: ctx.mqPhone,
    top: $('top'),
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
  splash.onHidden(pill.pillUpdate);
  createShareButton(ctx);
  const { autoSlowNet, stepDay, keyToggles, finishControls } = installControls(ctx, {
    sheets,
    downloads: sched,
    stopPrefetch: days.stopPrefetch,
    toggleIngest: days.toggleIngest,
    setLowPerf,
    async loadFpsMeter() {
      const { createFpsMeter } = await loadModule(() => import('../map/governors/fps-meter.ts'));
      return (extra) => createFpsMeter({ renderer: map.renderer, clock: runtime, extra });
    },
  });
  add(ctx, { stepDay });
  addSunRing(ctx, async () => (await late.promise).refreshTips());
  neighbours.mapOv.init();

  const forecast = createForecastInForce(ctx, { net, ...days, ...layers.trust });
  const boot = createBoot(ctx, {
    splash,
    forecast,
    ...days,
    ...layers.pulse,
    locate: (onOverview) => position.locate(false, onOverview),
    armCameraUrl: address.armCameraUrl,
    mayStartSlow: autoSlowNet,
    finishControls,
    async loadLateParts() {
      const module = await untilAnswered(() => loadModule(() => import('./late-parts.ts')), {
        clock: runtime,
        failed: () => env.toast(missingPart(S)),
      });
      if (!module) return;
      const pointing = {
        lastFix: () => position.lastFix,
        holdDepthScale: layers.holdDepthScale,
        stopFollowing: () => position.follow.stop(),
      };
      const track = { coverage, lineTemperature };
      late.resolve(module.createLateParts(ctx, { ...keyToggles, ...pointing, ...track }));
      void startPanelGlass(ctx);
      void layers.trust.loadAccuracy();
    },
  });
  installRefresh(ctx, forecast);
  if (phone) {
    late.promise
      .then(() => loadModule(() => import('./phone/map-parts.ts')))
      .then(({ startMapParts }) => startMapParts(ctx, phone.parts, sheets, tours))
      .catch((error) => console.warn('what the phone app adds', error));
  }
  publishHandle(ctx, {
    setLowPerf,
    coverage,
    frameWatch,
    prefetch: days.prefetch,
    locate: position.locate,
  });
  if (q.has('debug')) void late.promise.then(() => Object.assign(brelkan, { topo: env.topo }));
  if (q.get('debug') === 'img') installPictureReadout(ctx);
  if (q.get('debug') === 'lod') {
    void import('./instruments/lod-readout.ts').then((module) =>
      module.installLodReadout(ctx, net),
    );
  }
  void checkBuild(ctx);
  void boot();
}
