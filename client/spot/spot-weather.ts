// The weather of the spot, and snow and weather on the cards of places. The charts are loaded when somebody
// first sees one.

import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import { loadModule } from '../core/load-module.ts';
import { missingPart } from '../core/missing-part.ts';
import { untilAnswered } from '../core/net/until-answered.ts';
import { snowDate } from '../forecast/calendar.ts';
import type { DayRow } from '../forecast/records.ts';
import { type Depths, depthSeries } from '../forecast/snow-at.ts';
import { METRES_PER_DEGREE, metresPerLon } from '../geo/frame.ts';
import type { LonLat } from '../geo/lon-lat.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import type { PageWeatherOptions } from '../weather/panel/page-weather.ts';
import type { WeatherPanel } from '../weather/panel/weather-panel.ts';
import type { SpotHost } from './host.ts';
import { fmtSnow } from './snow-text.ts';
import { isOnItsWay, valueAt } from './spot-reading.ts';

export interface WeatherPlace {
  readonly lat: number;
  readonly lon: number;
  /** Metres; 0 or nothing for unknown. */
  readonly ele?: number;
}

export interface SpotWeather {
  /** Reads the panel's code, for where there is no signal: it tells the depth all the same. */
  keepPanel(): void;
  /** A panel of its own, which its owner disposes of; null when its code can't be had. */
  createPanel(box: HTMLElement, options?: PageWeatherOptions): Promise<WeatherPanel | null>;
  showWeather(hit: GroundHit): void;
  clearWeather(): void;
  /** The spot's chart reads its depths anew: the same forecast has other snow, as once stations have corrected it. */
  forgetDepths(): void;
  /** Fills a card's box. */
  placeWeather(box: HTMLElement | null, place: WeatherPlace): void;
  /** The map has other snow than before, or another day's. */
  refreshPlaceSnow(): void;
  /** That card has closed. */
  closePlaceWeather(): void;
  /** The shown layer's depth and change in metres; null where no depth is loaded. */
  snowAt(lon: number, lat: number): { readonly depth: number; readonly change: number } | null;
  /** None is loaded yet, and the map reads it. */
  isSnowComing(lon: number, lat: number): boolean;
  /** Another one where the days' depths are other than before. */
  depthsKey(): string;
  /** Centimetres on each day, in the middle of all places. */
  depthSeries(places: readonly LonLat[], days: readonly string[]): Promise<Depths>;
  /** A day of a chart was pressed. */
  pickDay(iso: string): void;
}

/** Metres from a place, and how many points there. */
const RINGS = [
  [350, 8],
  [800, 12],
] as const;
const LEAST_DEPTHS = 6;
/** Sides of the squares within which a moved spot keeps its own depth series, in metres. */
const SQUARE_M = 30;

/** The place itself, then rings around it from north. */
function ringAround({ lat, lon }: WeatherPlace): [lon: number, lat: number][] {
  const eastM = metresPerLon(lat);
  const rings = RINGS.flatMap(([r, n]) =>
    Array.from({ length: n }, (_, k): [number, number] => {
      const angle = (2 * Math.PI * k) / n;
      return [lon + (r * Math.sin(angle)) / eastM, lat + (r * Math.cos(angle)) / METRES_PER_DEGREE];
    }),
  );
  return [[lon, lat], ...rings];
}

/** Metres. */
interface SnowSpan {
  readonly middle: number;
  /** The tenth at either end is left out. */
  readonly low: number;
  readonly high: number;
}

/** Numbers, since their words change with the reader's unit. */
interface PlaceSnow extends SnowSpan {
  readonly row: DayRow;
  readonly isCorrected: boolean;
}

/** Null for too few. */
function snowAround(depths: readonly number[]): SnowSpan | null {
  const sorted = depths.filter(Number.isFinite).sort((a, b) => a - b);
  const n = sorted.length;
  if (n < LEAST_DEPTHS) return null;
  return {
    middle: sorted[Math.floor(n / 2)],
    low: sorted[Math.floor(0.1 * n)],
    high: sorted[Math.ceil(0.9 * n) - 1],
  };
}

const loadPanel = () => loadModule(() => import('../weather/panel/page-weather.ts'));

export function createSpotWeather(host: SpotHost): SpotWeather {
  const { $, S, env, neighbours, runtime } = host;
  let spotWx: WeatherPanel | null = null;
  let isMaking = false;
  let wanted: GroundHit | null = null;
  let snowChanges = 0;
  let placeWx: WeatherPanel | null = null;
  let refreshPlaceSnow = () => {};

  async function createPanel(
    box: HTMLElement,
    options: PageWeatherOptions = {},
  ): Promise<WeatherPanel | null> {
    try {
      const { createPageWeather } = await loadPanel();
      const onPreview = neighbours.wxPreview.hover;
      return createPageWeather(box, { onDay: pickDay, hasDay, onPreview, ...options });
    } catch (error) {
      console.warn('weather unavailable', error);
      box.replaceChildren(h('p', 'hint', missingPart(S)));
      return null;
    }
  }

  const dayIndex = (iso: string) => S.rows.findIndex(({ date, any }) => date === iso && any);
  const hasDay = (iso: string) => dayIndex(iso) >= 0;

  function pickDay(iso: string): void {
    const i = dayIndex(iso);
    if (i < 0 || (i === S.dateIdx && !neighbours.wxPreview.active)) return;
    void host.setDate(i);
  }

  function snowAt(lon: number, lat: number) {
    if (!S.frame) return null;
    const [x, z] = S.frame.toWorld(lon, lat);
    const reading = valueAt(S, { x, z });
    return reading && Number.isFinite(reading.depth) ? reading : null;
  }

  const depthsKey = () => `${S.current?.generated}/${snowChanges}`;
  const seriesOf: SpotWeather['depthSeries'] = (places, days) => depthSeries(env, places, days);

  async function makeSpotPanel(): Promise<void> {
    if (isMaking) return;
    isMaking = true;
    spotWx = await createPanel($('spotWx'));
    isMaking = false;
    if (spotWx && wanted) show(spotWx, wanted);
  }

  function show(panel: WeatherPanel, { x, z, h: ele }: GroundHit): void {
    if (!S.frame) return;
    const [lon, lat] = S.frame.toGeo(x, z);
    const square = [x, z].map((metres) => Math.round(metres / SQUARE_M));
    panel.show({
      lat,
      lon,
      ele,
      ours: () => ({
        key: [depthsKey(), ...square].join('/'),
        what: 'this spot',
        depthFor: (days) => seriesOf([[lon, lat]], days),
      }),
    });
  }

  function snowNear(place: WeatherPlace): PlaceSnow | null {
    const readings = ringAround(place).flatMap((at) => snowAt(...at) ?? []);
    const snow = snowAround(readings.map(({ depth }) => depth));
    const row = env.row();
    const isCorrected = readings.some(({ field }) => field.isCorrected);
    return snow && row && { ...snow, row, isCorrected };
  }

  function snowBlock({ row, isCorrected, ...snow }: PlaceSnow): HTMLElement {
    const source = [snowDate(row), t('our model')];
    if (isCorrected) source.push(t('station-corrected'));
    const span = `${fmtSnow(snow.low)}–${fmtSnow(snow.high)}`;
    return h(
      'div',
      'kv place-snow',
      h('span', '', t('Snow within 1 km'), h('small', '', source.join(' · '))),
      h('b', '', fmtSnow(snow.middle), h('small', '', span)),
    );
  }

  function isSnowComing(lon: number, lat: number): boolean {
    const [x, z] = S.frame?.toWorld(lon, lat) ?? [Number.NaN, Number.NaN];
    return isOnItsWay(host, { x, z });
  }

  async function fillPlace(box: HTMLElement, place: WeatherPlace): Promise<void> {
    const weather = h('div');
    box.replaceChildren(weather);
    let known: PlaceSnow | null = null;
    let block: HTMLElement | null = null;
    // Who searches a place opens its card before the map is there.
    refreshPlaceSnow = () => {
      const now = snowNear(place);
      // It names its day, and so may stay until the next one's is there, and while the place is off the screen.
      const mayStay = known?.row === env.row() || isSnowComing(place.lon, place.lat);
      if (now || !mayStay) known = now;
      const next = known && snowBlock(known);
      if (next ? block?.isEqualNode(next) : !block) return;
      block?.remove();
      if (next) weather.before(next);
      block = next;
    };
    refreshPlaceSnow();
    const panel = await createPanel(weather, { title: t('Weather here') });
    if (!panel) return;
    if (!weather.isConnected) {
      panel.dispose();
      return;
    }
    placeWx?.dispose();
    placeWx = panel;
    const { lat, lon, ele = 0 } = place;
    panel.show({ lat, lon, ele: ele > 0 ? ele : Number.NaN });
  }

  return {
    keepPanel: () => void untilAnswered(loadPanel, { clock: runtime }),
    createPanel,
    depthsKey,
    depthSeries: seriesOf,
    snowAt,
    isSnowComing,
    pickDay,

    showWeather(hit) {
      wanted = hit;
      if (spotWx) show(spotWx, hit);
      else void makeSpotPanel();
    },

    clearWeather() {
      wanted = null;
      spotWx?.clear();
    },

    forgetDepths: () => void snowChanges++,

    placeWeather(box, place) {
      if (box && Number.isFinite(place.lat)) void fillPlace(box, place);
    },

    refreshPlaceSnow: () => refreshPlaceSnow(),

    closePlaceWeather() {
      refreshPlaceSnow = () => {};
      placeWx?.dispose();
      placeWx = null;
    },
  };
}
