// The weather over the middle of the line, every three hours of the day.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { SkyKind } from '../../weather/day-glance.ts';
import { skyIcon } from '../../weather/panel/sky-icons.ts';
import { atPos, type ClusterWeather } from '../sun/sun-grid.ts';
import { deg0 } from './degrees.ts';

const BLOCKS = 8;
const BLOCK_MIN = 180;
const BLOCK_HOURS = 3;
const KMH = 3.6;
const ROOMY_PX = 30;
/** Centimetres and millimetres of a block that are worth a word: a few of the forecast's runs bring less. */
const SNOWY = 0.5;
const RAINY = 0.5;

export interface WeatherBlock {
  /** Percent. */
  readonly cloud: number;
  readonly T: number;
  /** km/h */
  readonly wind: number;
  /** Centimetres in the block's hours, and millimetres of rain. */
  readonly snow: number;
  readonly rain: number;
}

/** `posOf` answers the forecast's hour of a minute of the day, or NaN; blocks beside it are null. */
export function weatherBlocks(
  { cloud, T, u10, snow, rain }: ClusterWeather,
  cluster: number,
  posOf: (minute: number) => number,
): (WeatherBlock | null)[] {
  return Array.from({ length: BLOCKS }, (_, i) => {
    const middle = posOf((i + 0.5) * BLOCK_MIN);
    if (Number.isNaN(middle)) return null;
    const start = posOf(i * BLOCK_MIN);
    const first = Math.floor((Number.isNaN(start) ? middle : start) + 1e-6);
    const fallen = (hourly: Float32Array) =>
      hourly.subarray(first + 1, first + 1 + BLOCK_HOURS).reduce((sum, each) => sum + each, 0);
    return {
      cloud: atPos(cloud[cluster]!, middle),
      T: atPos(T[cluster]!, middle),
      wind: KMH * atPos(u10[cluster]!, middle),
      snow: fallen(snow[cluster]!),
      rain: fallen(rain[cluster]!),
    };
  });
}

export function blockSky({ cloud, snow, rain }: WeatherBlock): Exclude<SkyKind, ''> {
  if (rain >= RAINY) return snow >= SNOWY ? 'mix' : 'rain';
  if (snow >= SNOWY) return 'snow';
  if (cloud < 25) return 'sun';
  return cloud < 65 ? 'partly' : 'cloudy';
}

const ONE_DIGIT = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
const WHOLE = { maximumFractionDigits: 0 };

/** Units, blocks and caption, for the three columns of the figure. */
export function weatherRow(blocks: readonly (WeatherBlock | null)[], width: number): HTMLElement[] {
  const isRoomy = width / BLOCKS >= ROOMY_PX;
  const hasSnow = blocks.some((block) => block && block.snow >= SNOWY);
  const cells = blocks.map((block) => {
    if (!block) return h('div', 'pt-wx');
    const { T, wind, snow } = block;
    const amount = snow >= SNOWY ? number(snow, isRoomy ? ONE_DIGIT : WHOLE) : '';
    return h(
      'div',
      'pt-wx',
      skyIcon(blockSky(block)),
      h('b', '', deg0(T)),
      h('span', '', String(Math.round(wind))),
      hasSnow && h('span', '', amount),
    );
  });
  const units = h('div', 'pt-wxl', h('span', '', '°C'), h('span', '', 'km/h'));
  if (hasSnow) units.append(h('span', '', 'cm'));
  const row = h('div', 'pt-wxs', ...cells);
  row.classList.toggle('pt-tight', !isRoomy);
  return [units, row, h('div', 'pt-wxc', t('weather at the middle of the line, every 3 h'))];
}
