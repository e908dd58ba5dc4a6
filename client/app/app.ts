// The application: makes the page's parts, puts each into the record that all share, and starts. While a part is
// made, it finds there only those above it. When it runs, it finds all.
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
import type { MapEnv } from '../map/env.ts';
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
import { createGroundLinks } from './boot/link-ground.ts';
import { createWhenSharp } from './boot/when-sharp.ts';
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
import { writeLayerAddress } from './layers/layer-address.ts';
import { createLayerButtons } from './layers/layer-buttons.ts';
import { createLayerChoice } from './layers/layer-choice.ts';
import { createLayerLook, type LayerLookParts } from './layers/layer-look.ts';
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
import { createSharedRecord } from './shared-record.ts';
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
  const { $, S, map } = ctx;
  const map2d = createMap2D({
    canvas: $('borderCanvas'),
    camera: map.camera,
    frame: () => S.ts?.frame,
    bend: () => S.bend,
    poke: map.poke,
    pixelRatio: map.pixelRatio,
  });
  const places = createPlaces(ctx, { openCard });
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
function createLayers(ctx: ShellContext, notes: LayerLookParts) {
  const look = createLayerLook(ctx, notes);
  const buttons = createLayerButtons(ctx);
  const pulse = createAvyPulse(ctx, buttons.buttons);
  const choice = createLayerChoice(ctx, pulse, {
    buttons: buttons.paintButtons,
    opacity: buttons.paintOpacity,
    days: buttons.paintDays,
  });
  return { ...look, ...choice, pulse, paintLayerSummaries: buttons.paintLayerSummaries };
}

/** `env` has a `setDate` of its own. */
type Shared = ShellContext & Required<Omit<MapEnv, 'setDate'>>;

/** Puts in what others may ask of a part, as soon as that is made. No name comes twice. */
function add<Made extends object, Share extends Partial<Shared> | Partial<Neighbours>>(
  made: Made & { readonly [Name in keyof Share]?: never },
  share: Share,
): asserts made is Made & Share {
  Object.defineProperties(made, Object.getOwnPropertyDescriptors(share));
}

/** `phone` is the app that the page runs in, if any. */
export function startApp(phone?: StartedPhone): void {
  // `near` and `made` are handed on as if they were whole. Whatever is not in them yet is undefined.
  const near = { ...withoutLateOnes(), phone: phone?.bridge ?? NO_PHONE };
  const neighbours = near as Neighbours;
  const record = createSharedRecord(neighbours);
  if (!record) return;
  const { base: made, splash } = record;
  const ctx = made as Shared;
  const { $, S, q, env } = ctx;
  env.setDate = dateCommand(ctx);

  add(made, { toast: createToast(ctx) });
  const power = createLowPerf(ctx);
  add(made, power);
  add(made, {
    layerFx: createLayerFx({
      getShared: () => S.ts?.shared,
      reduced: () => ctx.REDUCED,
      changeBy: (sinceMs) => ctx.groundLinks.changeBy(sinceMs),
      clock: runtime,
    }),
    deviceMemoryGB: () => deviceMemoryGB(neighbours.phone),
    // Their code comes after the first picture.
    scheduleDumps: (tile) => neighbours.ranking.scheduleDumps(tile),
    refreshStationHeights: () => neighbours.stations.refreshStationHeights(),
    linesFrame: () => neighbours.linesOnGround.linesFrame(),
    dtapDown: (event) => neighbours.pointing.dtapDown(event),
    dtapAbort: () => neighbours.pointing.dtapAbort(),
    reportingMap: () => neighbours.pointing.reportingMap(),
  });

  const map = createMap(env);
  add(made, { map, applyField: createApplyField(env) });
  const panelRoom = createPanelRoom(ctx);
  add(made, { panelRoom, frameAboveCard: panelRoom.frameAboveCard });
  const sheets = createSheets(ctx);
  add(made, sheets);

  const { loadBulletin, writeHalf } = bulletinDoor(ctx);
  const { writeHour } = createSunAddress(ctx, () => writeLayerAddress(ctx));
  const avalanche = createAvalancheCover(ctx, loadBulletin);
  add(near, { avalanche });
  add(made, avalanche);
  add(made, { onThermalTier: avalanche.syncAvyIdleState });
  add(made, { groundLinks: createGroundLinks(ctx) });
  void ctx.groundLinks.linkFirst();
  const { labels, rangePaint, webcamSheet, signSheet } = createMapLabels(ctx);
  add(made, { labels });
  const names = createNames(
    ctx,
    (place, status) => placeCard.open(place, status),
    () => tours,
  );
  add(near, names);
  add(made, { regionPlaces: names.regionPlaces });
  const coverage = createCoverage(S);
  const ranges = createRanges(ctx, coverage);
  add(made, ranges);
  add(made, { whenSharp: createWhenSharp(ctx, net, sched) });
  const days = createDays(ctx, { fetchJSON, net });
  add(made, days);
  add(made, createNewGround(ctx));
  const trust = createTrustSheet(ctx);
  add(made, trust);
  const background = createBackground(ctx, { ...trust, writeUrl: writeAddress });
  add(made, background);
  const layers = createLayers(ctx, trust);
  add(made, {
    ...layers,
    setLayerParams(address) {
      layers.setLayerParams(address);
      writeHalf(address);
      writeHour(address);
    },
  });

  const position = createPosition(ctx, { coverage, landAt: ranges.landAt });
  add(made, { follow: position.follow });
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
  add(near, { mapOv: extras });
  add(made, { mapOv: extras });
  const tours = createTourDoor(ctx, {
    extras,
    sun: lineTemperature.sun,
    timeFor: instants.timeFor,
    late: late.promise,
    preferImagery: background.preferImagery,
    loadBulletin,
  });
  add(near, { tourEd: tours });
  const tourPlaces = createTourPlaces(ctx, loadBulletin);
  add(near, { tourPlaces });
  tourPlaces.setTourOpener(({ id, name }, folder) => tours.openGraphTourView(id, folder, { name }));
  const openNames = createOpenNames(ctx, late.promise, {
    page: tourPlaces.openNamed,
    ...tours.openNamed,
  });
  add(near, { openNames });
  add(near, {
    openTourFinder: createFinderDoor(ctx, {
      tours,
      lastFix: () => position.lastFix,
      loadBulletin,
    }),
  });
  $('mTour').addEventListener('click', () => void tours.open());
  add(near, {
    skiAreas: createSkiAreaDoor(ctx, async () => ({ ...(await late.promise), extras })),
  });

  // Panels and controls.
  add(near, {
    layerSelector: createLayerSelector($('layerMenu'), {
      clock: runtime,
      phone: ctx.mqPhone,
      top: $('top'),
      bar: $('bar'),
    }),
  });
  const chrome = createChrome(ctx, {
    compass: new Compass(createCompassDial($('ctlNorth')), { reduced: ctx.REDUCED }),
    rangePaint,
    map2d: names.map2d,
    paintMe: position.paintMe,
  });
  add(made, chrome);
  const pill = createPill(ctx, net, splash);
  add(made, pill);
  const address = createViewAddress(ctx);
  add(made, address);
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
  add(near, { sunControls: createSunRing(ctx, days) });
  made satisfies Shared;
  near satisfies Neighbours;
  extras.init();

  const forecast = createForecastInForce(
    { S, q, runtime, net, roots: ctx.roots, tree: days.tree },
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
        dotAt: position.dotAt,
        holdDepthScale: layers.holdDepthScale,
        stopFollowing: () => position.follow.stop(),
      };
      const track = { coverage, lineTemperature };
      const parts = module.createLateParts(ctx, { ...controls.keyToggles, ...pointing, ...track });
      late.resolve(parts);
      answerEarlyPresses(parts);
      void startPanelGlass(ctx);
      void trust.loadAccuracy();
      void keepForAway(parts);
    },
  });
  /** What people need where there is no signal. */
  async function keepForAway({ keepReports, weather }: LateParts): Promise<void> {
    await ctx.whenSharp();
    avalanche.ensureAvalancheForSpot();
    keepReports();
    weather.keepPanel();
    void keepTomorrow(loadBulletin, { clock: runtime });
  }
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
  if (q.has('debug'))
    void late.promise.then(() => Object.assign(brelkan, { topo: neighbours.topo }));
  if (q.get('debug') === 'img') installPictureReadout(ctx);
  if (q.get('debug') === 'lod') {
    void import('./instruments/lod-readout.ts').then((module) =>
      module.installLodReadout(ctx, net),
    );
  }
  void checkBuild(ctx);
  void boot();
}
