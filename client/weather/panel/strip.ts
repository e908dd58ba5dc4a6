// The panel's strip of days: a column each, with sky, new snow, sun, temperatures and wind.
import { h } from '../../core/dom.ts';
import { number } from '../../core/language/i18n.ts';
import { compass8 } from '../../geo/compass.ts';
import { type DayGlance, rangeTxt, sunSpread, type WindWord } from '../day-glance.ts';
import { MODEL_BY_ID } from '../models.ts';
import { totalBetween } from '../series.ts';
import { roundUp } from '../time-axis.ts';
import type { Layout } from './layout.ts';
import { SKY_WORD, skyIcon } from './sky-icons.ts';
import { atLeast, dayName, deg, hoursTxt, longDay, snowTxt } from './words.ts';

/** Rows of the strip; the first three explain themselves. */
export const STRIP_ROWS = ['', '', '', 'snow', 'sun', 'high', 'low', 'wind'] as const;

const WIND_COLOURS: Record<WindWord, string> = {
  calm: '#c6f0d6',
  breezy: '#fdf0a0',
  windy: '#fdba74',
  stormy: '#fca5a5',
  '': 'rgba(255,255,255,.25)',
};
/** CSS pixels of a day from which the wind's direction fits beside its speed. */
const WIDE_DAY = 40;

type Cell = HTMLElement | null;

function titled(element: HTMLElement, title: string): HTMLElement {
  element.title = title;
  return element;
}

function dayCells({ iso, d }: DayGlance, today: number, canPick: boolean): Cell[] {
  const isToday = d === today;
  const name = h('span', isToday ? 'wx-today' : '', isToday ? 'Today' : dayName(iso));
  const date = h('span', 'wx-date', String(Number(iso.slice(-2))));
  if (canPick) {
    const title = `Show ${longDay(iso)} on the map`;
    for (const cell of [name, date]) {
      cell.tabIndex = 0;
      cell.role = 'button';
      cell.dataset.iso = iso;
      cell.title = title;
    }
  }
  return [name, date];
}

function skyCell({ kind, cloud, iso }: DayGlance): Cell {
  if (!kind) return null;
  const covered = Number.isNaN(cloud)
    ? ''
    : `, ${number(roundUp(cloud))} % cloud in the skiing hours`;
  return titled(
    h('span', 'wx-sky', skyIcon(kind)),
    `${dayName(iso, { weekday: 'long' })}: ${SKY_WORD[kind]}${covered}`,
  );
}

function snowCell(day: DayGlance, { partial, endTxt }: Layout): Cell {
  const { snow, lo, hi, complete, hours, likely, rain, d } = day;
  if (Number.isNaN(snow)) return null;
  const size = snow < 0.5 ? 'dim' : snow < 2.5 ? '' : 'pill';
  const spread = `the middle of the models; they say ${rangeTxt(lo, hi)} cm`;
  const amount = complete
    ? `new snow: ${snowTxt(snow)} cm (${spread})`
    : `new snow so far: ${snowTxt(snow)} cm in ${Math.round(hours)} of the day's 24 hours, the forecast ends at ${endTxt} (${spread})`;
  const isLikely = likely && likely.p90 >= 0.5 && !partial[d];
  const range = isLikely ? `, likely ${rangeTxt(likely.p10, likely.p90)} cm (8 of 10 runs)` : '';
  const wet = rain >= 1 ? `, and ${rain.toFixed(1)} mm of rain` : '';
  const text = `${atLeast(snow, complete)}${roundUp(snow)} cm`;
  return titled(h('span', `wx-snow ${size}`.trim(), text), amount + range + wet);
}

function sunCell({ sun, iso, d }: DayGlance): Cell {
  if (Number.isNaN(sun)) return null;
  const hours = sun < 0.5 ? 0 : Math.round(sun);
  const chip = h('span', sun < 0.5 ? 'wx-sun dim' : 'wx-sun', `${hours} h`);
  chip.tabIndex = 0;
  chip.role = 'button';
  chip.dataset.sun = String(d);
  chip.ariaLabel = `${dayName(iso, { weekday: 'long' })}: ${hours} hours of sun. Tap for the likely range.`;
  return chip;
}

function windCell({ wind, gust, word, dir }: DayGlance, { dw }: Layout): Cell {
  if (Number.isNaN(wind)) return null;
  const from = Number.isNaN(dir) ? '' : compass8(dir);
  const chip = h('span', 'wx-wind', `${from && dw >= WIDE_DAY ? `${from} ` : ''}${roundUp(wind)}`);
  chip.style.background = WIND_COLOURS[word];
  const gusts = Number.isNaN(gust) ? '' : `, gusts ${roundUp(gust)}`;
  const title = `${word}: wind up to ${roundUp(wind)} km/h${gusts}${from && ` from ${from}`} (07-17 h)`;
  return titled(chip, title);
}

const degrees = (value: number, cls: string) =>
  h('span', cls, Number.isNaN(value) ? '–' : deg(value));

export function dayStrip(layout: Layout, canPick: boolean): HTMLElement {
  const { days, today } = layout;
  const strip = h('div', 'wx-strip');
  strip.style.setProperty('--days', String(days.length));
  STRIP_ROWS.forEach((label, row) => {
    const cell = h('span', 'wx-label', label);
    cell.style.gridArea = `${row + 1} / 1`;
    strip.append(cell);
  });
  for (const day of days) {
    const [name, date] = dayCells(day, today, canPick);
    const cells: Cell[] = [
      name,
      date,
      skyCell(day),
      snowCell(day, layout),
      sunCell(day),
      degrees(day.tmax, ''),
      degrees(day.tmin, 'wx-low'),
      windCell(day, layout),
    ];
    cells.forEach((cell, row) => {
      if (!cell) return;
      cell.style.gridArea = `${row + 1} / ${day.d + 2}`;
      if (day.d < today && row < 2) cell.classList.add('past');
      strip.append(cell);
    });
  }
  return strip;
}

const sunRange = (p10: number, p90: number) => {
  const [a, b] = [p10, p90].map((hours) => roundUp(Math.max(0, hours)));
  return a === b ? `${b} h` : `${a}–${b} h`;
};

/** What a press on a day's sun tells: how sure it is. */
export function sunTip({ ens, fc, vis, days }: Layout, d: number): HTMLElement {
  const { iso, sun } = days[d];
  const tip = h('div', 'wx-suntip', h('b', '', longDay(iso)));
  const spread = ens && sunSpread(ens, fc.x, d);
  if (!spread?.models.length) {
    const why = ens
      ? 'the ensemble forecasts have no sun data here'
      : 'the ensemble forecasts did not load';
    tip.append(
      h('p', '', `Sun ${hoursTxt(sun)} `, h('small', '', "(the middle of the models' main runs)")),
      h('p', '', `No likely range: ${why}, so only the models' main runs are shown.`),
    );
    return tip;
  }
  const { models, all } = spread;
  const names = models.map(({ id }) => MODEL_BY_ID[id].short).join(', ');
  const likely = all ? ` · likely ${sunRange(all.p10, all.p90)} ` : ' ';
  const kind = models.length > 1 ? 'ensembles' : 'ensemble';
  tip.append(h('p', '', `Sun ${hoursTxt(sun)}${likely}`, h('small', '', `(${names} ${kind})`)));
  for (const { id, p10, p90 } of models) {
    const { color, short } = MODEL_BY_ID[id];
    const dot = h('i', 'wx-dot');
    dot.style.background = color;
    const isShown = vis.some((model) => model.id === id);
    const series = fc.models[id]?.sun;
    const hours = isShown && series ? totalBetween(series, fc.x, d, d + 1) / 3600 : Number.NaN;
    const main = Number.isNaN(hours) ? '' : `${hoursTxt(hours)} · `;
    tip.append(h('p', 'wx-row', dot, h('span', '', short), h('b', '', main + sunRange(p10, p90))));
  }
  const runs = models.map(({ n }) => n).join(' / ');
  const how = `Per model: its main run · likely range (8 of 10 of its ${runs} runs). Sun hours are the day's total, sunrise to sunset.`;
  tip.append(h('small', '', how));
  return tip;
}
