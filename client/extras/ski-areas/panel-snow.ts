// How high a ski area lies, how much snow the forecast has there, and its weather at the top, middle and base.
import { inDays } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { signedCm } from '../../core/language/units.ts';
import { median } from '../../core/quantile.ts';
import type { Clock } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { finestSoFar } from '../../ground/readouts/measured-height.ts';
import type { HeightChip } from '../../weather/panel/layout.ts';
import type { OwnDepth } from '../../weather/panel/point-weather.ts';
import type { WeatherPanel } from '../../weather/panel/weather-panel.ts';
import { fmtM } from '../../weather/panel/words.ts';
import { pisteCells, type RunLine, thinned } from '../../weather/piste-cells.ts';
import type { LineFeature } from '../lines/line-feature.ts';
import { elevRange, samplePoints } from './area-points.ts';
import { featureInArea, isNearArea, type SkiArea } from './ski-area.ts';

export interface SnowApi {
  readonly clock: Pick<Clock, 'after'>;
  /** Metres above the sea by the heights loaded there, NaN for none. */
  heightAt(lon: number, lat: number): number;
  /** Metres between these heights: many where the ground is seen from afar. */
  spacingAt(lon: number, lat: number): number;
  /** Metres of snow on the shown day, and their change over `since` days; null where none is loaded. */
  snowAt(lon: number, lat: number): { readonly depth: number; readonly change: number } | null;
  /** None is loaded there yet, and the map reads it. */
  isSnowComing(lon: number, lat: number): boolean;
  since(): number;
  /** The day on the map, as people read it. */
  dayName(): string;
  /** Metres of snow in the reader's unit. */
  fmtSnow(metres: number): string;
  /** The runs whose files are there. */
  runs(): readonly LineFeature[];
  /** Another one where the days' depths are other than before. */
  depthsKey(): string;
  /** Centimetres on each day, over all points. */
  depthSeries(points: readonly LonLat[], days: readonly string[]): ReturnType<OwnDepth['depthFor']>;
  /** Null when it can't be had. */
  weatherPanel(box: HTMLElement, title: string): Promise<WeatherPanel | null>;
}

/** After its opening the ground and the runs below a panel may still come. */
const LOOK_AGAIN_MS = [1600, 6000, 12_000];
const LEAST_POINTS = 3;
const LEAST_SHARE = 0.25;
/** Areas that lie flatter have one weather. */
const HEIGHTS_M = 150;
/** By which heights are off before another weather is asked for. */
const OFF_M = 50;
/** A run belongs to the area if it starts no farther outside: neighbours may share an id. */
const STRAY_KM = 0.3;
/** Metres up or down within which snow counts as that of a height. */
const NEAR_M = 75;
/** Points of a whole area, from which those near a height are taken. */
const FINE_GRID = 900;
const MOST_NEAR = 150;

interface AreaSnow {
  /** Metres. */
  readonly depth: number;
  readonly change: number;
  /** Of points that have any. */
  readonly count: number;
}

interface ToldSnow extends AreaSnow {
  readonly isOnPistes: boolean;
  readonly day: string;
  /** Another one has other snow for the same day. */
  readonly forecast: string;
  /** Days that the change is counted over. */
  readonly since: number;
}

/** What the forecast has at the points; null while too little of it is loaded. */
export function areaSnow(points: readonly LonLat[], snowAt: SnowApi['snowAt']): AreaSnow | null {
  const known = points.flatMap((point) => snowAt(...point) ?? []);
  const depth = median(known.map((snow) => snow.depth));
  const isEnough = known.length >= Math.max(LEAST_POINTS, LEAST_SHARE * points.length);
  if (!isEnough || !Number.isFinite(depth)) return null;
  return { depth, change: median(known.map((snow) => snow.change)), count: known.length };
}

function runsOf(area: SkiArea, runs: readonly LineFeature[]): RunLine[] {
  const mine = runs.filter(
    (run) =>
      run.difficulty !== 'freeride' &&
      featureInArea(run, area) &&
      isNearArea(area, run.lon[0], run.lat[0], STRAY_KM),
  );
  return mine.map(({ lon, lat }) => ({ lon: [...lon], lat: [...lat] }));
}

/** Where the depth of a day is read: along the runs once they are there, else all over the area. */
export function depthPoints(area: SkiArea, runs: readonly LineFeature[]) {
  const lines = runsOf(area, runs);
  return {
    points: lines.length ? pisteCells(lines) : samplePoints(area),
    isOnPistes: lines.length > 0,
  };
}

/** Those near one height: at the base there may lie a fifth of the snow that lies at the top. */
export function pointsNear(
  ele: number,
  area: SkiArea,
  runs: readonly LineFeature[],
  heightAt: SnowApi['heightAt'],
) {
  const lines = runsOf(area, runs);
  const all = lines.length ? pisteCells(lines, { cap: Infinity }) : samplePoints(area, FINE_GRID);
  const near = all.filter((point) => Math.abs(heightAt(...point) - ele) <= NEAR_M);
  return { points: thinned(near, MOST_NEAR), isOnPistes: lines.length > 0 };
}

export function heightChips(range: readonly [number, number] | null): HeightChip[] {
  if (!range || range[1] - range[0] <= HEIGHTS_M) return [];
  const [base, top] = range.map(Math.round);
  return [
    { label: t('Top'), ele: top },
    { label: t('Middle'), ele: Math.round((base + top) / 2), on: true },
    { label: t('Base'), ele: base },
  ];
}

const OVER_AREA =
  'Median over the ski area ({n} points), {day}. The model’s cells are 30–120 m: a quick number, not the snow on a piste.';
const OVER_PISTES =
  'Median over the pistes ({n} cells), {day}. The model’s cells are 30–120 m: a quick number, not the snow on a piste.';

export interface SnowSection {
  readonly elements: readonly HTMLElement[];
  /** Reads the ground and its snow again. */
  refresh(): void;
}

export function snowSection(api: SnowApi, area: SkiArea, life: AbortSignal): SnowSection {
  const elevation = h('b', '', '–');
  const snow = h('b', '', '–');
  const change = h('small');
  const note = h('p', 'hint');
  const weather = h('div', 'sa-weather');
  /** Of the lifts' ends. */
  const endHeights = area.ends.map((end) => finestSoFar(end, api.heightAt, api.spacingAt));
  /** That of the weather. */
  let range: ReturnType<typeof elevRange> = null;
  let panel: WeatherPanel | null = null;
  /** The heights are no longer waited for. */
  let isLate = false;
  /** What the weather was last shown for. */
  let shownFor = '';
  /** Numbers, since their words change with the reader's unit. */
  let told: ToldSnow | null = null;

  function paintSnow(): void {
    const { points, isOnPistes } = depthPoints(area, api.runs());
    const found = areaSnow(points, api.snowAt);
    const [day, forecast] = [api.dayName(), api.depthsKey()];
    if (found) told = { ...found, isOnPistes, day, forecast, since: api.since() };
    // The map lets go of snow that has left the screen.
    else if (told?.day !== day || told.forecast !== forecast) told = null;
    if (!told) {
      snow.textContent = '–';
      change.textContent = '';
      note.textContent = api.isSnowComing(...area.c)
        ? t('Reading the snow…')
        : t('No forecast field loaded here yet: zoom in with Snow on, or pick a day.');
      return;
    }
    snow.textContent = t('{depth} deep', { depth: api.fmtSnow(told.depth) });
    change.textContent = Number.isFinite(told.change)
      ? inDays(signedCm(100 * told.change), told.since)
      : '';
    note.textContent = t(told.isOnPistes ? OVER_PISTES : OVER_AREA, { n: told.count, day });
  }

  function ours(ele: number): OwnDepth | null {
    const isAtHeight = heightChips(range).length > 0;
    const { points, isOnPistes } = isAtHeight
      ? pointsNear(ele, area, api.runs(), api.heightAt)
      : depthPoints(area, api.runs());
    if (points.length < LEAST_POINTS) return null;
    const n = points.length;
    const near = isOnPistes
      ? t('median over the pistes near {z} ({n} cells)', { z: fmtM(ele), n })
      : t('median inside the outline near {z}', { z: fmtM(ele) });
    const all = isOnPistes
      ? t('median over the pistes ({n} cells)', { n })
      : t('median inside the outline');
    return {
      key: [api.depthsKey(), area.slug, isAtHeight && ele, n].join('/'),
      what: isAtHeight ? near : all,
      depthFor: (days) => api.depthSeries(points, days),
    };
  }

  function readHeights(): void {
    const heights = elevRange(endHeights.map((heightM) => heightM()));
    if (!heights) return;
    const [low, high] = heights.map((metres) => number(Math.round(metres)));
    elevation.textContent = `${low} – ${high} m`;
    if (!range?.every((metres, i) => Math.abs(metres - heights[i]) < OFF_M)) range = heights;
  }

  /** The same once more would ask again where the service has failed. */
  function showWeather(): void {
    if (!panel || (!range && !isLate)) return;
    const [lon, lat] = area.c;
    const ele = range ? Math.round((range[0] + range[1]) / 2) : Number.NaN;
    // The ground under the runs tells which of them lie at a height.
    const { points } = depthPoints(area, api.runs());
    const onGround = points.filter((point) => Number.isFinite(api.heightAt(...point)));
    const now = [api.depthsKey(), range, points.length, onGround.length].join(' ');
    if (now === shownFor) return;
    shownFor = now;
    panel.show({ lat, lon, ele, heights: heightChips(range), ours });
  }

  async function makeWeather(): Promise<void> {
    const made = await api.weatherPanel(weather, t('Weather'));
    if (life.aborted) {
      made?.dispose();
      return;
    }
    panel = made;
    life.addEventListener('abort', () => made?.dispose());
    showWeather();
  }

  function refresh(): void {
    readHeights();
    paintSnow();
    showWeather();
  }

  refresh();
  void makeWeather();
  for (const waitMs of LOOK_AGAIN_MS) {
    const cancel = api.clock.after(waitMs, () => {
      isLate = true;
      refresh();
    });
    life.addEventListener('abort', cancel);
  }

  return {
    elements: [
      h(
        'div',
        'nums',
        h('div', '', h('small', '', t('Elevation')), elevation),
        h('div', '', h('small', '', t('Forecast')), snow, change),
      ),
      note,
      weather,
    ],
    refresh,
  };
}
