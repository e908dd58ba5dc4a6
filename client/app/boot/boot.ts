// From the address to a drawn forecast: range, day, ground, camera and the first plan behind the loading
// screen, then all that can wait for the first paint.
import { namesView } from '../../core/address/named-view.ts';
import { slugFromPath } from '../../core/address/place-slug.ts';
import { BASE, flush, holdAddress, isSent, urlState } from '../../core/address/urlstate.ts';
import { fmtDate, innsbruckToday } from '../../core/days/dates.ts';
import { t } from '../../core/language/i18n.ts';
import { openModal } from '../../core/language/unit-card.ts';
import { declared } from '../../core/language/units.ts';
import { SNOW_LAYERS } from '../../core/map-layers.ts';
import { net } from '../../core/net/net.ts';
import { failWords } from '../../core/net/netcache.ts';
import { readServices } from '../../core/services.ts';
import { hasForecast, snowDate } from '../../forecast/calendar.ts';
import type { ForecastInForce, StartNews } from '../../forecast/in-force.ts';
import { REGIONS, type Region, type RegionId, regionOfLon } from '../../geo/regions.ts';
import { OV_SHOW_D } from '../../geo/view-ramps.ts';
import { TERRAIN } from '../../look/layer-tables.ts';
import { flyDist } from '../../map/camera/fly-dist.ts';
import type { PlaceRow, SlugResolution } from '../../map/ports/places.ts';
import { awaitColours } from '../avalanche/await-colours.ts';
import type { DatePill } from '../days/date-pill.ts';
import { isUnheardOf } from '../days/unheard-of.ts';
import { type Coverage, isOnForecast } from '../position/coverage.ts';
import type { Opening } from '../position/locate.ts';
import { mb, type Splash } from '../progress/splash.ts';
import { isBesideWindow } from '../share/place-in-window.ts';
import { overlayEntries } from '../sheets/overlay-entry.ts';
import type { ShellContext } from '../shell-context.ts';
import { notePlaceClosed, wasPlaceClosed } from './closed-place.ts';
import { SLOW_BYTES_S } from './code-speed.ts';
import { createFirstPicture } from './first-picture.ts';
import { hasGoneOn } from './gone-on.ts';
import { keepToGround } from './keep-to-ground.ts';
import { openOnOverview } from './overview-landing.ts';
import { regionFromIP } from './range-by-ip.ts';
import { loadTerrainIndex } from './terrain-index-load.ts';

export interface BootParts {
  readonly splash: Splash;
  readonly forecast: Pick<ForecastInForce, 'start' | 'firstDay' | 'afterStart'>;
  /** The second line of the day's pill. */
  writeStatus: DatePill['writeStatus'];
  updateFreshness(): void;
  paintIngest(): void;
  readonly coverage: Coverage;
  /** The quiet locate of a page that has just opened. */
  locate(opening: Opening | null): Promise<unknown>;
  armCameraUrl(): void;
  /** The network is so slow that the reader gets Topo. */
  mayStartSlow(): void;
  startAvyIntroPulse(): void;
  /** Once the first picture is there, and before the loading screen goes. */
  finishControls(): void;
  /** From that picture on: the first code that it does without. */
  loadLateParts(): Promise<void>;
}

/** A link doesn't tell whether a place's panel was open, and one may open it for a place that stands far off. */
const LINK_REACH = 2;
const CAMERA_URL_MS = 2500;
/** By then the map is on the screen, also where the GPU lags behind the page. */
const SNOWFALL_FRAMES = 4;
const SNOWFALL_MS = 1000;
const COVERS_MS = 3000;
/** So long the phone app waits to hear whether its user is on the map. */
const FOOTPRINT_MS = 1000;
/** The map waits so long for the place that the path names, and flies there later if it takes longer. */
const PLACE_MS = 5000;
/** Once nothing has come for so long, the map is shown without snow, which follows. */
const SILENCE_MS = 5000;
const LISTEN_MS = 500;
/** So long the ground waits for its snow, which weighs ten times as much. */
const SNOW_MS = 10_000;
/** So long the code that answers taps has the link for itself. */
const ANSWERS_MS = 3000;
/** Without the terrain's index there is nothing to draw, and the loading screen waits longer. */
const INDEX_MS = 15_000;

interface AddressCamera {
  readonly lon?: number;
  readonly lat?: number;
  readonly d?: number;
  readonly az?: number;
  readonly tilt?: number;
}

/** A place outside the Earth counts as none. */
function cameraOf(query: Pick<URLSearchParams, 'get'>): AddressCamera {
  const read = (key: string) => {
    const text = query.get(key);
    const value = text === null || text.trim() === '' ? Number.NaN : Number(text);
    return Number.isFinite(value) ? value : undefined;
  };
  const [lon, lat] = [read('lon'), read('lat')];
  const isOnEarth =
    lon !== undefined && lat !== undefined && Math.abs(lon) <= 180 && Math.abs(lat) <= 90;
  const place = isOnEarth ? { lon, lat } : {};
  return { ...place, d: read('d'), az: read('az'), tilt: read('tilt') };
}

const isRange = (id: string | null): id is RegionId => id !== null && Object.hasOwn(REGIONS, id);

export function createBoot(ctx: ShellContext, parts: BootParts): () => Promise<void> {
  const { $, S, q, runtime, map, neighbours } = ctx;
  const { splash } = parts;
  const { places, placeNav, search, phone } = neighbours;
  let camera: AddressCamera = cameraOf(q);
  const drawFirstPicture = createFirstPicture(ctx);
  const isClosed = wasPlaceClosed(ctx);
  /** Something was open when it was reloaded. */
  const hadPanel = !isClosed && overlayEntries(history.state) > 0;

  function failSentence(error: unknown): string {
    const reason = t(failWords(error));
    const failed = t('Could not load the forecast: {reason}.', { reason });
    if (phone.hasMapRoom()) return failed;
    return `${failed} ${t('There is no room on this phone to keep the map.')}`;
  }

  function rangeOf({ lon, d = 0 }: AddressCamera): RegionId | null {
    const named = q.get('region');
    // From far out one range may be shown from over the other.
    const isNear = lon !== undefined && d < OV_SHOW_D;
    if (isRange(named) && !(isNear && !REGIONS[named].has(lon))) return named;
    return lon === undefined ? null : regionOfLon(lon);
  }

  const isViewNamed = () => namesView(q, location.pathname);

  /** The phone app has a view of its own, which gives way to the range that an address names. */
  async function findCamera(terrain: Promise<void>, forecast: Promise<void>): Promise<void> {
    if (isViewNamed()) return;
    const view = await phone.startView(async ({ lon, lat }) => {
      await Promise.race([terrain, patience(FOOTPRINT_MS)]);
      const cell = parts.coverage(lon, lat);
      return cell !== undefined && isOnForecast(cell);
    }, forecast);
    const named = q.get('region');
    if (view && (!isRange(named) || REGIONS[named].has(view.lon))) camera = view;
  }

  const pickRange = async (): Promise<RegionId> =>
    rangeOf(camera) ?? regionFromIP({ runtime, service: readServices().ipPosition ?? null });

  /** Browsers go to their user from far out alone, and the phone app as long as it knows no place to open at. */
  function openingAt(onOverview: boolean): Opening | null {
    const isNowhere = onOverview || (phone.nativeOn() && camera.lon === undefined);
    if (isViewNamed() || !isNowhere) return null;
    return { at: onOverview ? 'overview' : 'home', camGen: S.ovLandGen };
  }

  /** Who opened a place and went on is led to where they went, not to the place. */
  function isLeft(place: PlaceRow): boolean {
    const named = cameraOf(q);
    const range = rangeOf(named);
    if (range !== null && range !== regionOfLon(place.lon)) return true;
    const { lon, lat, d } = named;
    if (lon === undefined || lat === undefined || hadPanel) return false;
    return hasGoneOn(place, { lon, lat, d }, isSent ? LINK_REACH : 1);
  }

  /** The place that the path names, if it does; null when nothing is known of places now. */
  async function findPlace(range: Promise<RegionId>): Promise<SlugResolution | null> {
    const slug = slugFromPath(location.pathname, BASE);
    if (slug === null) return null;
    try {
      const found = await places.findPlace(slug, await range);
      if (!found.place || !isLeft(found.place)) return found;
      placeNav.leave();
      q.delete('place');
      return null;
    } catch (error) {
      console.warn('place index unavailable for the address', error);
      return null;
    }
  }

  const forecastNews: StartNews = {
    failed(error) {
      console.error(error);
      const comesBack = t('The snow comes back as soon as the forecast can load.');
      splash.fail(`${failSentence(error)} ${comesBack}`);
    },
    triesAgain() {
      $('splash').classList.remove('failed');
    },
  };

  function placeCamera(region: Region, place: PlaceRow | null): void {
    const { lon, lat, az, tilt } = camera;
    const { minDistance, maxDistance } = map.controls;
    const d =
      camera.d === undefined ? undefined : Math.min(maxDistance, Math.max(minDistance, camera.d));
    if (lon !== undefined && lat !== undefined) map.homeCamera(region, lon, lat, d, az, tilt);
    else if (place) {
      const h = place.kind === 'peak' && place.ele ? place.ele : undefined;
      const dist = d ?? flyDist(place.kind);
      map.homeCamera(region, place.lon, place.lat, dist, az, tilt, h);
    } else map.homeCamera(region);
  }

  const layerName = () => {
    if (S.layer !== 'off') return t(SNOW_LAYERS[S.layer].title);
    return t(S.terrain === 'off' ? 'The map' : TERRAIN[S.terrain]);
  };

  const patience = (ms: number) =>
    new Promise<null>((isOver) => runtime.after(ms, () => isOver(null)));

  async function silence(): Promise<void> {
    let got = net.loadedEq();
    for (let silentMs = 0; silentMs < SILENCE_MS; silentMs += LISTEN_MS) {
      await patience(LISTEN_MS);
      if (net.loadedEq() !== got) silentMs = 0;
      got = net.loadedEq();
    }
  }

  /** On a slow link: settles when only ground is there by then, or first after it. */
  async function groundAlone(): Promise<void> {
    await patience(SNOW_MS);
    const hasGround = () => {
      const { x, z } = map.target();
      return map.ovShowing() || S.merc?.nodeAt(x, z);
    };
    const isSlow = () => (net.bps() ?? Number.POSITIVE_INFINITY) < 8 * SLOW_BYTES_S;
    while (S.firstPass && !(isSlow() && hasGround())) await patience(LISTEN_MS);
  }

  async function drawFirstDay(index: number, terrain: Promise<void>): Promise<number> {
    const row = S.rows[index];
    splash.step('snow', row?.any ? `${layerName()}, ${snowDate(row)}` : t('No published day yet'));
    await Promise.race([terrain, patience(INDEX_MS)]);
    S.firstPass = true;
    let holdMs = 0;
    try {
      await Promise.race([ctx.setDate(index, { fromUser: false }), silence(), groundAlone()]);
      // Or a reload would lead back there.
      const isNamed = camera.lon !== undefined;
      if (isNamed && (await Promise.race([keepToGround(ctx), silence()]))) urlState.setCamera(null);
      // How long the ground takes to draw tells nothing of the network.
      parts.mayStartSlow();
      holdMs = await drawFirstPicture();
    } catch (error) {
      S.firstPass = false;
      throw error;
    } finally {
      S.isCovered = false;
    }
    splash.step('snow', null, 'ok');
    if (!row?.any) {
      splash.step('none', t('No day has been published. Showing the terrain without snow.'), 'ok');
    }
    return holdMs;
  }

  /** Small things that must not cover a working map when they fail. */
  function afterFirstPaint(
    index: number,
    showPlaces: () => Promise<void>,
    lateParts: Promise<void>,
    opening: Opening | null,
  ): void {
    const todayIso = innsbruckToday(runtime.nowMs());
    const steps: (() => unknown)[] = [
      () => runtime.after(CAMERA_URL_MS, parts.armCameraUrl),
      () => {
        const ms = Math.round(runtime.ticksMs());
        console.info(`forecast: first paint ${mb(net.done)} (${ms} ms)`);
      },
      () => showPlaces().finally(() => notePlaceClosed(ctx)),
      () => {
        // Nor over what somebody has opened meanwhile: the next visit asks.
        if (!declared() && !isViewNamed() && !ctx.overlays.open.size) openModal();
      },
      () => parts.locate(opening),
      async () => {
        await lateParts;
        if (q.get('stations_sheet') === '1') neighbours.stations.openStationsSheet();
      },
      () => {
        const today = S.rows.find(({ date }) => date === todayIso);
        if (
          index < 0 ||
          S.rows[index]?.date === todayIso ||
          q.get('date') ||
          today?.any !== false
        ) {
          return;
        }
        const text = isUnheardOf(today, S)
          ? t('no connection')
          : t('Today ({date}) is unpublished. Showing the latest available day.', {
              date: fmtDate(todayIso),
            });
        parts.writeStatus(text, true);
      },
    ];
    for (const step of steps) {
      void Promise.resolve()
        .then(step)
        .catch((error: unknown) => console.error('after the first paint:', error));
    }
  }

  /** `inTime` is null when the map did not wait for the answer. */
  async function showPlaces(
    inTime: SlugResolution | null,
    reading: Promise<SlugResolution | null>,
  ): Promise<void> {
    const slugNow = () => slugFromPath(location.pathname, BASE) ?? '';
    const slug = slugNow();
    await places.loadPlaces();
    const found = inTime ?? (await reading);
    if (!found || slugNow() !== slug) return;
    const { place } = found;
    if (!place) {
      placeNav.garbage(slug, found);
      return;
    }
    if (!inTime) placeNav.bootResolved(place, slug);
    const { lon, d, az, tilt } = camera;
    const isTurned = az !== undefined && tilt !== undefined;
    const isPlaced = lon !== undefined || (inTime && isTurned);
    const fly = !isPlaced || (isSent && isBesideWindow(ctx, place));
    await places.showPlace(place, { fly, pose: { d, tilt }, isClosed });
  }

  async function start(): Promise<void> {
    splash.step('boot', t("Finding today's forecast"));
    const terrain = loadTerrainIndex(ctx);
    const named = q.get('date');
    const forecast = parts.forecast.start(forecastNews);
    // A day that is over, and was there for today: who reloads the page while it loads would be held to it.
    if (named !== innsbruckToday(runtime.nowMs())) {
      urlState.set('date', q.get('date'));
      flush();
    }
    const writeAddress = holdAddress();
    const range = findCamera(terrain, forecast).then(pickRange);
    const placeRead = findPlace(range);
    await forecast;
    splash.step('boot', null, 'ok');

    const found = await Promise.race([placeRead, patience(PLACE_MS)]);
    const place = found?.place ?? null;
    if (found && !place && places.isIndexComplete()) {
      q.delete('place');
      urlState.slug = null;
    }
    const id = place ? regionOfLon(place.lon) : await range;
    map.buildRegion(id);
    search.setRegion(id);
    const region = REGIONS[id];
    placeCamera(region, place);
    if (place) {
      map.setLoadFocus(place);
      placeNav.bootResolved(place, slugFromPath(location.pathname, BASE) ?? '');
    }
    const index = await parts.forecast.firstDay(q.get('date'));
    ctx.setDataLayer(S.primary, S.layer, S.terrain, false);
    map.snow.setHold(true);
    const onOverview = await openOnOverview(ctx, splash, index, silence);
    const holdMs = await drawFirstDay(index, terrain);
    const lateParts = parts.loadLateParts();
    // Whoever drags or turns the map at once finds snow there, too.
    void map.updateLOD();
    // The map answers before it grows finer: on a slow link, pictures would keep that code waiting for seconds.
    const answering = Promise.race([lateParts.catch(console.error), patience(ANSWERS_MS)]);
    void answering.then(() => {
      S.firstPass = false;
      map.poke();
      void map.updateLOD();
      void parts.forecast.afterStart();
    });
    writeAddress();
    ctx.env.updateLegend();
    parts.finishControls();
    parts.updateFreshness();
    parts.paintIngest();
    splash.hide();
    awaitColours(ctx);
    const opening = openingAt(onOverview);
    ctx.syncLabelRoom();
    map.fitNodes();
    if (!S.terrainIndex) {
      S.terrainFailure ??= new DOMException('the terrain index is late', 'TimeoutError');
    }
    if (S.groundFailure || S.terrainFailure) {
      const row = ctx.env.row();
      ctx.env.updateDayNotice(row, hasForecast(row, S));
    }
    letItSnow();
    map.poke();
    if (phone.nativeOn()) phone.bootOk();
    if (onOverview) parts.startAvyIntroPulse();
    runtime.after(holdMs, async () => {
      await answering;
      afterFirstPaint(index, () => showPlaces(found, placeRead), lateParts, opening);
    });
  }

  /** Drivers finish programs anew for the picture that snow falls before: it keeps a slow device busy for seconds. */
  function letItSnow(): void {
    let frames = 0;
    const end = map.view.onFrame(() => {
      frames++;
      if (frames < SNOWFALL_FRAMES) return map.poke();
      end();
      runtime.after(SNOWFALL_MS, () => {
        map.snow.setHold(ctx.env.lowPerf());
        map.wake();
        runtime.after(COVERS_MS, () => ctx.groundLinks.linkCovers());
      });
    });
  }

  return async () => {
    try {
      await start();
    } catch (error) {
      console.error(error);
      splash.fail(failSentence(error));
    }
  };
}
