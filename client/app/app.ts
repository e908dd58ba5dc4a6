// The application: makes each part, tells all how to reach each other, and starts. What a part needs while it is
// made it is handed by name. All else it asks of the shared record when it runs.
import { commitUrl, stateUrl } from '../core/address/urlstate.ts';
import { loadModule } from '../core/load-module.ts';
import { missingPart } from '../core/missing-part.ts';
import { sched } from '../core/net/downloads.ts';
import { fetchJSON } from '../core/net/fetches.ts';
import { net } from '../core/net/net.ts';
import { untilAnswered } from '../core/net/until-answered.ts';
import { browserRuntime as runtime } from '../core/runtime.ts';
import { createForecastInForce } from '../forecast/in-force.ts';
import { createLayerFx } from '../look/layer-fx.ts';
import { createLayerSelector } from '../look/layer-popover.ts';
import { createPanelRoom } from '../look/panel-room.ts';
import { Compass } from '../map/camera/compass.ts';
import { createCompassDial } from '../map/camera/compass-dial.ts';
import { createMap } from '../map/index.ts';
import { NO_PHONE } from '../map/ports/phone.ts';
import type { StartedPhone } from '../phone/start.ts';
import { createMap2D } from '../places/borders/map2d.ts';
import { createCardFrame } from '../places/card/card-frame.ts';
import { createPlaceCard, type PlaceCard } from '../places/card/place-card.ts';
import { createMapLabels } from '../places/labels/map-labels.ts';
import { createPlaces } from '../places/places.ts';
import { add } from './add.ts';
import { createAvalancheCover } from './avalanche/avalanche-cover.ts';
import { bulletinDoor } from './avalanche/bulletin-door.ts';
import { createBackground } from './background/background.ts';
import { createBoot } from './boot/boot.ts';
import { checkBuild } from './boot/build-check.ts';
import { hearEarlyPresses } from './boot/early-presses.ts';
import { linkGround } from './boot/link-ground.ts';
import { createChrome } from './chrome/chrome.ts';
import { installControls } from './chrome/controls.ts';
import { createToast } from './chrome/toast.ts';
import { dateCommand } from './days/date-command.ts';
import type { DatePill } from './days/date-pill.ts';
import { createDays } from './days/days.ts';
import { createForecastPage } from './days/new-forecast.ts';
import { createExtras, type ExtrasHostParts } from './extras/extras-host.ts';
import { createSkiAreaDoor } from './extras/ski-areas.ts';
import { createFinderDoor } from './finder/finder-door.ts';
import { createSharedInstants } from './instant.ts';
import { installPictureReadout } from './instruments/picture-readout.ts';
import type { LateParts } from './late-parts.ts';
import { createAvyPulse } from './layers/avy-pulse.ts';
import { depthLabel } from './layers/depth-label.ts';
import { createLayerButtons } from './layers/layer-buttons.ts';
import { createLayerChoice } from './layers/layer-choice.ts';
import { createLayerLook } from './layers/layer-look.ts';
import { createRamps } from './layers/ramps.ts';
import { createLineTemperature } from './lines/line-temperature.ts';
import { type Neighbours, withoutLateOnes } from './neighbours.ts';
import { publishHandle } from './page-handle.ts';
import { startPanelGlass } from './panel-glass.ts';
import { createCoverage } from './position/coverage.ts';
import { createPosition } from './position/position.ts';
import { createPill } from './progress/pill.ts';
import { createLowPerf } from './quality/low-perf.ts';
import { deviceMemoryGB } from './quality/quality.ts';
import { createNewGround } from './ranges/new-ground.ts';
import { createRanges } from './ranges/ranges.ts';
import { followUnits, installRefresh } from './refresh.ts';
import { createPlaceSearch } from './search/place-search.ts';
import { createShareButton } from './share/share-button.ts';
import { createViewAddress } from './share/view-address.ts';
import { createSharedRecord } from './shared-record.ts';
import { createSheets } from './sheets/sheets.ts';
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
  return { map, panelRoom, setLowPerf, frameWatch: power.frameWatch };
}

/** Names and borders, and the search that finds them. */
function addNames(ctx: ShellContext, openCard: PlaceCard['open'], tourDoor: () => TourDoor) {
  const { $, S, env, map, neighbours } = ctx;
  const { labels, rangePaint } = createMapLabels(ctx);
  add(env, { labels });
  const map2d = createMap2D({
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
  add(env, { regionPlaces: places.regionPlaces });
  return { ...places, ...createPlaceSearch(ctx, places, tourDoor), labels, rangePaint, map2d };
}

/** Days, and the snow of each. */
function addDays(ctx: ShellContext) {
  const { env } = ctx;
  const days = createDays(ctx, { fetchJSON, net });
  add(env, createNewGround(ctx), {
    updateDayNotice: days.updateDayNotice,
    setDate: dateCommand(ctx),
  });
  return days;
}

/** The hour that the page shows, around the day. */
function createSunRing(ctx: ShellContext, days: DatePill, onTip: () => void) {
  const { $, S, env, map, neighbours, runtime } = ctx;
  return createSunControls({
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
    onChange: days.renderDatePill,
    onHour: days.nameDatePill,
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
  add(env, {
    setLayer,
    updateLegend: look.updateLegend,
    renderAbout: trust.renderAbout,
    scheduleDepthScale: look.scheduleDepthScale,
  });
  return {
    ...choice,
    paintLayerSummaries: buttons.paintLayerSummaries,
    setDepthScaleNow: look.setDepthScaleNow,
    trust,
    pulse,
    onWinter: background.onWinter,
    preferImagery: background.preferImagery,
    holdDepthScale: look.holdDepthScale,
  };
}

/** `phone` is the app that the page runs in, if any. */
export function startApp(phone?: StartedPhone): void {
  const neighbours: Neighbours = {
    ...withoutLateOnes(),
    phone: phone?.bridge ?? NO_PHONE,
    get avalanche() {
      return avalanche;
    },
    get layerSelector() {
      return layerSelector;
    },
    get sunControls() {
      return sunControls;
    },
    get places() {
      return names.places;
    },
    get placeNav() {
      return names.placeNav;
    },
    get search() {
      return names.search;
    },
    get mapOv() {
      return extras;
    },
    get skiAreas() {
      return skiAreas;
    },
    get tourEd() {
      return tours;
    },
    get tourPlaces() {
      return tourPlaces;
    },
    openTourFinder: (how) => openTourFinder(how),
  };
  const record = createSharedRecord(neighbours);
  if (!record) return;
  const { base, splash } = record;
  const { map, panelRoom, setLowPerf, frameWatch } = addMap(base);
  const syncLabelAvoid = () => chrome.syncLabelAvoid();
  const sheets = createSheets({ ...base, syncLabelAvoid });
  const ctx: ShellContext = {
    ...base,
    ...sheets,
    map,
    panelRoom,

    setDate: (...day) => days.setDate(...day),
    renderDatePill: () => days.renderDatePill(),
    schedulePrefetch: () => days.schedulePrefetch(),
    reloadStations: (index) => days.reloadStations(index),
    loadStations: (row) => days.loadStations(row),

    setDataLayer: (...choice) => layers.setDataLayer(...choice),
    setSince: (count) => layers.setSince(count),
    setLayerOpacity: (...opacity) => layers.setLayerOpacity(...opacity),
    setLayerParams: (address) => layers.setLayerParams(address),
    paintLayerSummaries: () => layers.paintLayerSummaries(),
    setDepthScaleNow: () => layers.setDepthScaleNow(),
    syncOverviewTerrain: () => layers.syncOverviewTerrain(),

    switchRegion: (...range) => ranges.switchRegion(...range),
    ovDay: () => ranges.ovDay(),
    ovBase: () => ranges.ovBase(),

    syncChromeState: () => chrome.syncChromeState(),
    updateLabelInsets: () => chrome.updateLabelInsets(),
    syncLabelAvoid,
  };
  const { $, S, q, env } = ctx;
  linkGround(ctx);
  const names = addNames(
    ctx,
    (place, status) => placeCard.open(place, status),
    () => tours,
  );
  const coverage = createCoverage(S);
  const { landAt, ovEnabled, ovLoad, ...ranges } = createRanges(ctx, coverage);
  add(env, { ovEnabled, ovLoad });
  const days = addDays(ctx);
  const layers = addLayers(ctx);

  const position = createPosition(ctx, { coverage, landAt });
  add(env, { follow: position.follow });
  const loadBulletin = bulletinDoor(ctx);
  const avalanche = createAvalancheCover(ctx, loadBulletin);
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
  const lineTemperature = createLineTemperature(ctx, instants, late.promise);
  const extras = createExtras(ctx, {
    onShadowsSwitched: instants.shadowsSwitched,
    onWinter: layers.onWinter,
    writeUrl: writeAddress,
    card,
    placeWeather,
    snowAlong: lineTemperature,
    openDbTour: (tour) => tours.openDbTour(tour),
    onPass: names.applyPassToLabels,
    places: names.places,
    labels: names.labels,
    suggestedTours: createSuggestionsDoor(ctx, () => tours),
    late: late.promise,
  });
  add(env, { mapOv: extras });
  const tours = createTourDoor(ctx, {
    extras,
    sun: lineTemperature.sun,
    timeFor: instants.timeFor,
    late: late.promise,
    preferImagery: layers.preferImagery,
    loadBulletin,
  });
  const tourPlaces = createTourPlaces(ctx, late.promise);
  tourPlaces.setTourOpener(({ id, name }, folder) => tours.openGraphTourView(id, folder, { name }));
  const openTourFinder = createFinderDoor(ctx, {
    tours,
    lastFix: () => position.lastFix,
    loadBulletin,
  });
  $('mTour').addEventListener('click', () => void tours.open());
  const skiAreas = createSkiAreaDoor(ctx, async () => ({ ...(await late.promise), extras }));

  // Panels and controls.
  const layerSelector = createLayerSelector($('layerMenu'), {
    clock: runtime,
    phone: ctx.mqPhone,
    top: $('top'),
    bar: $('bar'),
  });
  const { afterRender, ...chrome } = createChrome(ctx, {
    compass: new Compass(createCompassDial($('ctlNorth')), { reduced: ctx.REDUCED }),
    rangePaint: names.rangePaint,
    map2d: names.map2d,
    paintMe: position.paintMe,
  });
  const pill = createPill(ctx, net, splash);
  const address = createViewAddress(ctx);
  add(env, { afterRender, onShotState: pill.onShotState, viewUrl: address.viewUrl });
  net.on(pill.pillUpdate);
  splash.onHidden(pill.pillUpdate);
  createShareButton(ctx);
  const controls = installControls(ctx, {
    sheets,
    countReports: async () => (await late.promise).outbox.count(),
    downloads: sched,
    stopPrefetch: days.stopPrefetch,
    toggleIngest: days.toggleIngest,
    setLowPerf,
    async loadFpsMeter() {
      const { createFpsMeter } = await loadModule(() => import('../map/governors/fps-meter.ts'));
      return (extra) => createFpsMeter({ renderer: map.renderer, clock: runtime, extra });
    },
  });
  const sunControls = createSunRing(ctx, days, async () => (await late.promise).refreshTips());
  extras.init();

  const forecast = createForecastInForce(
    { ...base, net, tree: days.tree },
    createForecastPage(ctx, { ...days, ...layers.trust }),
  );
  const boot = createBoot(ctx, {
    splash,
    forecast,
    ...days,
    ...layers.pulse,
    updateFreshness: layers.trust.updateFreshness,
    locate: (onOverview) => position.locate(false, onOverview),
    armCameraUrl: address.armCameraUrl,
    mayStartSlow: controls.autoSlowNet,
    finishControls: controls.finishControls,
    async loadLateParts() {
      const answerEarlyPresses = hearEarlyPresses(map);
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
      const parts = module.createLateParts(ctx, { ...controls.keyToggles, ...pointing, ...track });
      late.resolve(parts);
      answerEarlyPresses(parts);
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
    prefetch: env.prefetch,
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
