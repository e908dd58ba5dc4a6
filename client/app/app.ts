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
import { createApplyField } from '../map/plan/apply-field.ts';
import { NO_PHONE } from '../map/ports/phone.ts';
import type { StartedPhone } from '../phone/start.ts';
import { createMap2D } from '../places/borders/map2d.ts';
import { createCardFrame } from '../places/card/card-frame.ts';
import { createPlaceCard, type PlaceCard } from '../places/card/place-card.ts';
import { createMapLabels } from '../places/labels/map-labels.ts';
import { createPlaces } from '../places/places.ts';
import { createAvalancheCover } from './avalanche/avalanche-cover.ts';
import { bulletinDoor } from './avalanche/bulletin-door.ts';
import { keepTomorrow } from './avalanche/keep-tomorrow.ts';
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
import { writeLayerAddress } from './layers/layer-address.ts';
import { createLayerButtons } from './layers/layer-buttons.ts';
import { createLayerChoice } from './layers/layer-choice.ts';
import { createLayerLook, type LayerLookParts } from './layers/layer-look.ts';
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
import { installRefresh } from './refresh.ts';
import { createPlaceSearch } from './search/place-search.ts';
import { createShareButton } from './share/share-button.ts';
import { createViewAddress } from './share/view-address.ts';
import { createSharedRecord, type ForMap } from './shared-record.ts';
import { createOpenNames } from './sheets/open-names.ts';
import { createSheets } from './sheets/sheets.ts';
import type { ShellContext } from './shell-context.ts';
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

/** Names and borders, and the search that finds them. */
function createNames(ctx: ShellContext, openCard: PlaceCard['open'], tourDoor: () => TourDoor) {
  const { $, S, map, neighbours } = ctx;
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
    async drawnHut(place) {
      const { mapOv } = neighbours;
      const hut = mapOv.isOn('huts') ? await mapOv.namedHut(place) : null;
      return hut?.key ?? null;
    },
    selectHut: (key) => neighbours.mapOv.selectHut(key),
  });
  return { ...places, ...createPlaceSearch(ctx, places, tourDoor), map2d };
}

/** The hour that the page shows, around the day. */
function createSunRing(ctx: ShellContext, days: DatePill) {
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
    onChange: days.renderDatePill,
    onHour: days.nameDatePill,
    onWant: () => neighbours.mapOv.set('shadows', true),
    setDay(iso) {
      if (iso !== env.row()?.date) void env.setDate(iso);
    },
  });
}

/** Data layers, and what tells of them. */
function createLayers(ctx: ShellContext, notes: Pick<LayerLookParts, 'modelNote' | 'dataHost'>) {
  const look = createLayerLook(ctx, { ...notes, ramp: createRamps(), depthLabel });
  const buttons = createLayerButtons(ctx);
  const pulse = createAvyPulse(ctx, buttons.buttons);
  const choice = createLayerChoice(ctx, pulse, {
    buttons: buttons.paintButtons,
    opacity: buttons.paintOpacity,
    days: buttons.paintDays,
  });
  return { ...look, ...choice, pulse, paintLayerSummaries: buttons.paintLayerSummaries };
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
    get openNames() {
      return openNames;
    },
    openTourFinder: (how) => openTourFinder(how),
  };
  const forMap: ForMap = {
    layerFx: createLayerFx({
      getShared: () => base.S.ts?.shared,
      reduced: () => base.REDUCED,
      clock: runtime,
    }),
    get season() {
      return background.season;
    },
    lowPerf: () => power.lowPerf(),
    frameWatch: { frame: (...times) => power.frameWatch.frame(...times) },
    deviceMemoryGB: () => deviceMemoryGB(neighbours.phone),

    setLayer: (id) => layers.setLayer(id),
    setBackground: (...choice) => background.setBackground(...choice),
    setDate: (...day) => dateCommand(ctx)(...day),

    applyField: (...field) => applyField(...field),
    ovEnabled: () => ranges.ovEnabled(),
    ovLoad: () => ranges.ovLoad(),

    updateLegend: () => layers.updateLegend(),
    updateDayNotice: (...day) => days.updateDayNotice(...day),
    renderAbout: () => trust.renderAbout(),
    scheduleDumps: (tile) => neighbours.ranking.scheduleDumps(tile),
    scheduleDepthScale: () => layers.scheduleDepthScale(),
    redrapeOverlays: () => newGround.redrapeOverlays(),
    refreshStationHeights: () => neighbours.stations.refreshStationHeights(),

    regionBuilt: () => newGround.regionBuilt(),
    winterImageryOn: () => background.winterImageryOn(),
    applyWinter: (isFirst) => background.applyWinter(isFirst),

    linesFrame: () => neighbours.linesOnGround.linesFrame(),
    afterRender: (...frame) => afterRender(...frame),
    frameAboveCard: () => panelRoom.frameAboveCard(),
    dtapDown: (event) => neighbours.pointing.dtapDown(event),
    dtapAbort: () => neighbours.pointing.dtapAbort(),

    reportingMap: () => neighbours.pointing.reportingMap(),
    viewUrl: () => address.viewUrl(),
    toast: (...words) => toast(...words),
    onShotState: (indicator) => pill.onShotState(indicator),
    onThermalTier: () => avalanche.syncAvyIdleState(),
    onAvyInput: () => avalanche.onAvyInput(),
    onAvyCameraMove: () => avalanche.onAvyCameraMove(),
    onAvyIdleKick: () => avalanche.onAvyIdleKick(),

    get labels() {
      return labels;
    },
    get topo() {
      return neighbours.topo;
    },
    get regionPlaces() {
      return names.regionPlaces;
    },
    get mapOv() {
      return extras;
    },
    get follow() {
      return position.follow;
    },
  };
  const record = createSharedRecord(neighbours, forMap);
  if (!record) return;
  const { base, splash } = record;
  const toast = createToast(base);
  const power = createLowPerf(base, () => map);
  const map = createMap(base.env);
  const applyField = createApplyField(base.env);
  const panelRoom = createPanelRoom({ ...base, map });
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
    setLayerParams(address) {
      layers.setLayerParams(address);
      writeHalf(address);
      writeHour(address);
    },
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
  // From the first file on, the map tells it when there is time to work ahead.
  const { loadBulletin, writeHalf } = bulletinDoor(ctx);
  const { writeHour } = createSunAddress(ctx, () => writeLayerAddress(ctx));
  const avalanche = createAvalancheCover(ctx, loadBulletin);
  void linkGround(ctx);
  const { labels, rangePaint, webcamSheet, signSheet } = createMapLabels(ctx);
  const names = createNames(
    ctx,
    (place, status) => placeCard.open(place, status),
    () => tours,
  );
  const coverage = createCoverage(S);
  const ranges = createRanges(ctx, coverage);
  const days = createDays(ctx, {
    fetchJSON,
    net,
    async keepForAway() {
      const { keepReports, weather } = await late.promise;
      avalanche.ensureAvalancheForSpot();
      keepReports();
      weather.keepPanel();
      void keepTomorrow(loadBulletin, { clock: runtime });
    },
  });
  const newGround = createNewGround(ctx);
  const trust = createTrustSheet(ctx);
  const background = createBackground(ctx, { ...trust, writeUrl: writeAddress });
  const layers = createLayers(ctx, trust);

  const position = createPosition(ctx, { coverage, landAt: ranges.landAt });
  neighbours.phone.governHeat(map.applyThermalTier);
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
    onWinter: background.onWinter,
    writeUrl: writeAddress,
    card,
    placeWeather,
    snowAlong: lineTemperature,
    openDbTour: (tour) => tours.openDbTour(tour),
    onPass: names.applyPassToLabels,
    places: names.places,
    labels,
    webcamSheet,
    signSheet,
    suggestedTours: createSuggestionsDoor(ctx, () => tours),
    late: late.promise,
  });
  const tours = createTourDoor(ctx, {
    extras,
    sun: lineTemperature.sun,
    timeFor: instants.timeFor,
    late: late.promise,
    preferImagery: background.preferImagery,
    loadBulletin,
  });
  const tourPlaces = createTourPlaces(ctx, loadBulletin);
  tourPlaces.setTourOpener(({ id, name }, folder) => tours.openGraphTourView(id, folder, { name }));
  const openNames = createOpenNames(ctx, late.promise, {
    page: tourPlaces.openNamed,
    ...tours.openNamed,
  });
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
    rangePaint,
    map2d: names.map2d,
    paintMe: position.paintMe,
  });
  const pill = createPill(ctx, net, splash);
  const address = createViewAddress(ctx);
  net.on(pill.pillUpdate);
  splash.onHidden(pill.pillUpdate);
  createShareButton(ctx);
  const controls = installControls(ctx, {
    sheets,
    countReports: async () => (await late.promise).outbox.count(),
    downloads: sched,
    toggleIngest: days.toggleIngest,
    setLowPerf: power.setLowPerf,
    async loadFpsMeter() {
      const { createFpsMeter } = await loadModule(() => import('../map/governors/fps-meter.ts'));
      return (extra) => createFpsMeter({ renderer: map.renderer, clock: runtime, extra });
    },
  });
  const sunControls = createSunRing(ctx, days);
  extras.init();

  const forecast = createForecastInForce(
    { ...base, net, tree: days.tree },
    createForecastPage(ctx, {
      ...days,
      ...trust,
      writeHour: () => writeLayerAddress(ctx),
    }),
  );
  const boot = createBoot(ctx, {
    splash,
    forecast,
    ...days,
    ...layers.pulse,
    updateFreshness: trust.updateFreshness,
    coverage,
    async locate(opening) {
      // Who has asked by now is being looked for.
      if (position.follow.state === 'off') await position.locate(false, opening);
    },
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
        presentFix: () => position.presentFix,
        holdDepthScale: layers.holdDepthScale,
        stopFollowing: () => position.follow.stop(),
      };
      const track = { coverage, lineTemperature };
      const parts = module.createLateParts(ctx, { ...controls.keyToggles, ...pointing, ...track });
      late.resolve(parts);
      answerEarlyPresses(parts);
      void startPanelGlass(ctx);
      void trust.loadAccuracy();
    },
  });
  installRefresh(ctx, forecast);
  if (phone) {
    const load = () => loadModule(() => import('./phone/map-parts.ts'));
    late.promise
      .then(load)
      .then(({ startMapParts }) => startMapParts(ctx, phone.parts, sheets, tours))
      .catch((error) => console.warn('what the phone app adds', error));
    // Whoever walks on is not to lose the way for as long as the map takes to come.
    phone.parts
      .isRecording()
      .then((isRecording) => (isRecording ? null : late.promise))
      .then(load)
      .then(({ startTrack }) => startTrack(ctx, phone.parts, late.promise, position.moveMe))
      .catch((error) => console.warn('track recording', error));
  }
  publishHandle(ctx, {
    ...power,
    coverage,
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
