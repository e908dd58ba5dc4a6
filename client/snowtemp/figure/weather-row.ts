// The weather over the middle of the line, every three hours of the day.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { SkyKind } from '../../weather/day-glance.ts';
import { skyIcon } from '../../weather/panel/sky-icons.ts';
import { atPos, type ClusterMedians } from '../sun/sun-grid.ts';
import { deg0 } from './degrees.ts';

const BLOCKS = 8;
const BLOCK_MIN = 180;
const BLOCK_HOURS = 3;
const KMH = 3.6;
const ROOMY_PX = 30;
/** Centimetres that are worth a word. */
const SNOWY = 0.1;

export interface WeatherBlock {
  /** Percent. */
  readonly cloud: number;
  readonly T: number;
  /** km/h */
  readonly wind: number;
  /** Centimetres in the block's hours. */
  readonly snow: number;
}

/** `posOf` answers the forecast's hour of a minute of the day, or NaN; blocks beside it are null. */
export function weatherBlocks(
  { cloud, T, u10, snow }: ClusterMedians,
  cluster: number,
  posOf: (minute: number) => number,
): (WeatherBlock | null)[] {
  return Array.from({ length: BLOCKS }, (_, i) => {
    const middle = posOf((i + 0.5) * BLOCK_MIN);
    if (Number.isNaN(middle)) return null;
    const start = posOf(i * BLOCK_MIN);
    const first = Math.floor((Number.isNaN(start) ? middle : start) + 1e-6);
    const fallen = snow[cluster]!.subarray(first + 1, first + 1 + BLOCK_HOURS);
    return {
      cloud: atPos(cloud[cluster]!, middle),
      T: atPos(T[cluster]!, middle),
      wind: KMH * atPos(u10[cluster]!, middle),
      snow: fallen.reduce((sum, cm) => sum + cm, 0),
    };
  });
}

function wxKind(cloud: number, snowCm: number): Exclude<SkyKind, ''> {
  if (snowCm >= SNOWY) return 'snow';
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
    const { cloud, T, wind, snow } = block;
    const amount = snow >= SNOWY ? number(snow, isRoomy ? ONE_DIGIT : WHOLE) : '';
    return h(
      'div',
      'pt-wx',
      skyIcon(wxKind(cloud, snow)),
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
