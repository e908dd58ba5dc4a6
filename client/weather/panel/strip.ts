// The panel's strip of days: a column each, with sky, new snow, sun, temperatures and wind.
import { weekday } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { bareNum, metric } from '../../core/language/units.ts';
import { compass8 } from '../../geo/compass.ts';
import { type DayGlance, sunSpread, type WindWord } from '../day-glance.ts';
import { MODEL_BY_ID } from '../models.ts';
import { totalBetween } from '../series.ts';
import type { Layout } from './layout.ts';
import { SKY_WORD, skyIcon } from './sky-icons.ts';
import {
  atLeast,
  columnName,
  deg,
  hoursTxt,
  likelyText,
  longDay,
  short,
  snowRange,
  snowTxt,
  toldSnow,
} from './words.ts';

/** Labels of the strip's rows; the first three explain themselves. */
export const stripRows = (): readonly string[] => [
  '',
  '',
  '',
  t('snow'),
  t('sun'),
  // Together: alone, these words are levels of danger.
  ...t('high / low').split(' / '),
  t('wind'),
];

const WIND_COLOURS: Record<WindWord, string> = {
  calm: '#c6f0d6',
  breezy: '#fdf0a0',
  windy: '#fdba74',
  stormy: '#fca5a5',
  '': 'rgba(255,255,255,.25)',
};
/** CSS pixels of a day from which its numbers have their full size. */
const WIDE_DAY = 42;

/**
 * Null leaves the place in the grid empty.
 */
type Cell = HTMLElement | null;
type StripLayout = Pick<Layout, 'days' | 'today' | 'dw' | 'partial' | 'endTxt'>;

/** Whether each of a row's texts fits into its column. Its letters and what lies around them, in CSS pixels. */
function allFit(texts: readonly string[], dw: number): boolean {
  // An estimate by letter count, which spares measuring in the page. At 40 pixels "12 cm" takes 5
  // × 6.4 + 5 = 37 and fits, while "100 cm" takes 43.4 and does not.
  const [letter, around] = dw < WIDE_DAY ? [6.4, 5] : [7.4, 6];
  return texts.every((text) => text.length * letter + around <= dw);
}

/**
 * Without the unit, which `dayStrip` grants to the whole row or not at all. The fit is tested on
 * this same text, so it holds for what is painted.
 */
const snowText = ({ snow, complete }: DayGlance): string =>
  Number.isNaN(snow) ? '' : atLeast(snow, complete) + bareNum(toldSnow(snow));

function windText({ wind, dir }: DayGlance): string {
  if (Number.isNaN(wind)) return '';
  // An unknown direction still leaves the speed.
  return Number.isNaN(dir) ? String(Math.round(wind)) : `${t(compass8(dir))} ${Math.round(wind)}`;
}

function titled(element: HTMLElement, title: string): HTMLElement {
  element.title = title;
  return element;
}

function dayCells({ iso, d }: DayGlance, today: number, canPick: CanPick): Cell[] {
  const isToday = d === today;
  const name = h('span', isToday ? 'wx-today' : '', columnName(iso, isToday));
  // `Number` drops the leading zero: "05" becomes 5.
  const date = h('span', 'wx-date', String(Number(iso.slice(-2))));
  if (canPick(iso)) {
    const title = t('Show {day} on the map', { day: longDay(iso) });
    // Name and date are separate cells of the grid, so each one has to be a button for the day.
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
  const day = weekday(iso, true);
  const sky = t(SKY_WORD[kind]);
  const title = Number.isNaN(cloud)
    ? `${day}: ${sky}`
    : t('{day}: {sky}, {n} % cloud in the skiing hours', {
        day,
        sky,
        n: number(Math.round(cloud)),
      });
  return titled(h('span', 'wx-sky', skyIcon(kind)), title);
}

function snowCell(day: DayGlance, { partial, endTxt }: StripLayout, unit: string): Cell {
  const { snow, lo, hi, complete, hours, likely, rain, d } = day;
  if (Number.isNaN(snow)) return null;
  // 0.3 cm is dimmed, 1 cm is plain, and from 2.5 cm on the number gets its pill.
  const size = snow < 0.5 ? 'dim' : snow < 2.5 ? '' : 'pill';
  const amount = t(
    complete
      ? 'new snow: {depth} (the middle of the models; they say {range})'
      : "new snow so far: {depth} in {hours} of the day's 24 hours, the forecast ends at {time} (the middle of the models; they say {range})",
    { depth: snowTxt(snow), range: snowRange(lo, hi), hours: Math.round(hours), time: endTxt },
  );
  // Parts that do not apply are left falsy here and dropped by the filter before joining. An
  // incomplete day tells no likely range, in line with the snow chart.
  const title = [amount, likely && !partial[d] && likelyText(likely)];
  if (rain >= 1) title.push(t('and {mm} mm of rain', { mm: short(rain) }));
  const text = snowText(day) + unit;
  return titled(h('span', `wx-snow ${size}`.trim(), text), title.filter(Boolean).join(', '));
}

function sunCell({ sun, iso, d }: DayGlance): Cell {
  if (Number.isNaN(sun)) return null;
  const hours = sun < 0.5 ? 0 : Math.round(sun);
  const chip = h('span', sun < 0.5 ? 'wx-sun dim' : 'wx-sun', `${hours} h`);
  chip.tabIndex = 0;
  chip.role = 'button';
  // The pointers read the day's index from here, and `sunTip` takes it as an index into `days`.
  chip.dataset.sun = String(d);
  chip.ariaLabel = t('{day}: {n} h of sun. Tap for the likely range.', {
    day: weekday(iso, true),
    n: hours,
  });
  return chip;
}

function windCell(day: DayGlance, hasDirection: boolean): Cell {
  const { wind, gust, word, dir } = day;
  if (Number.isNaN(wind)) return null;
  const from = Number.isNaN(dir) ? '' : t(compass8(dir));
  // The direction is shown in the whole row or nowhere, so that columns stay comparable. The title
  // names it either way.
  const chip = h('span', 'wx-wind', hasDirection ? windText(day) : String(Math.round(wind)));
  chip.style.background = WIND_COLOURS[word];
  const gusts = Number.isNaN(gust) ? '' : `, ${t('gusts {n}', { n: Math.round(gust) })}`;
  const speed = t('wind up to {n} km/h', { n: Math.round(wind) }) + gusts;
  const origin = from && ` ${t('from {direction}', { direction: from })}`;
  const title = `${t(word)}: ${speed}${origin} (07-17 h)`;
  return titled(chip, title);
}

const degrees = (value: number, cls: string) =>
  h('span', cls, Number.isNaN(value) ? '–' : deg(value));

/** Whether a press on a day can show it on the map. */
type CanPick = (iso: string) => boolean;

export function dayStrip(layout: StripLayout, canPick: CanPick): HTMLElement {
  const { days, today, dw } = layout;
  const snowUnit = metric() ? ' cm' : ' d';
  // A day without snow data counts with its unit alone, which is shorter than any amount and so
  // does not decide the fit.
  const amounts = days.map((day) => snowText(day) + snowUnit);
  // One text that is too wide takes the unit from all days.
  const unit = allFit(amounts, dw) ? snowUnit : '';
  const hasDirection = allFit(days.map(windText), dw);
  const strip = h('div', dw < WIDE_DAY ? 'wx-strip tight' : 'wx-strip');
  strip.style.setProperty('--days', String(days.length));
  stripRows().forEach((label, row) => {
    const cell = h('span', 'wx-label', label);
    cell.style.gridArea = `${row + 1} / 1`;
    strip.append(cell);
  });
  for (const day of days) {
    const [name, date] = dayCells(day, today, canPick);
    // The order must match `stripRows`, since the index alone puts a cell beside its label.
    // Missing cells stay in the list as null, or those after them would move up a row.
    const cells: Cell[] = [
      name,
      date,
      skyCell(day),
      snowCell(day, layout, unit),
      sunCell(day),
      degrees(day.tmax, ''),
      degrees(day.tmin, 'wx-low'),
      windCell(day, hasDirection),
    ];
    cells.forEach((cell, row) => {
      if (!cell) return;
      // Grid lines count from 1 and the first column holds the labels, so day 0 stands in column
      // 2.
      cell.style.gridArea = `${row + 1} / ${day.d + 2}`;
      // Only name and date of a past day are marked, not its weather.
      if (day.d < today && row < 2) cell.classList.add('past');
      strip.append(cell);
    });
  }
  return strip;
}

const sunRange = (p10: number, p90: number) => {
  // Rounded before comparing: 4.6 and 5.3 become a plain "5 h", while 2.2 and 6.7 give "2–7 h".
  const [a, b] = [p10, p90].map((hours) => Math.round(Math.max(0, hours)));
  return a === b ? `${b} h` : `${a}–${b} h`;
};

/** What a press on a day's sun tells: how sure it is. */
export function sunTip({ ens, hasRanges, fc, vis, days }: Layout, d: number): HTMLElement {
  const { iso, sun } = days[d];
  const tip = h('div', 'wx-suntip', h('b', '', longDay(iso)));
  const spread = ens && sunSpread(ens, fc.x, d);
  if (!spread?.models.length) {
    // Tells apart three cases: an ensemble without sun data, one that is still on its way, and one
    // that did not come. In each of them the middle of the main runs is still told.
    const why = ens
      ? "No likely range: the ensemble forecasts have no sun data here, so only the models' main runs are shown."
      : hasRanges === undefined
        ? 'The likely ranges are still loading.'
        : "No likely range: the ensemble forecasts did not load, so only the models' main runs are shown.";
    const middle = h('small', '', t("(the middle of the models' main runs)"));
    tip.append(
      h('p', '', t('Sun {hours}', { hours: hoursTxt(sun) }), ' ', middle),
      h('p', '', t(why)),
    );
    return tip;
  }
  const { models, all } = spread;
  const names = models.map(({ id }) => MODEL_BY_ID[id].short).join(', ');
  // Without a common range a single space remains, which parts the total from the names behind it.
  const likely = all ? ` · ${t('likely {range}', { range: sunRange(all.p10, all.p90) })} ` : ' ';
  const kind = models.length > 1 ? '({models} ensembles)' : '({models} ensemble)';
  const total = t('Sun {hours}', { hours: hoursTxt(sun) });
  tip.append(h('p', '', total + likely, h('small', '', t(kind, { models: names }))));
  for (const { id, p10, p90 } of models) {
    const { color, short } = MODEL_BY_ID[id];
    const dot = h('i', 'wx-dot');
    dot.style.background = color;
    // The ensemble can hold models that are not shown. They keep their row and range but get no
    // main run.
    const isShown = vis.some((model) => model.id === id);
    const series = fc.models[id]?.sun;
    // The series holds seconds of sun, so the day's sum is divided by 3600. NaN stands for no main
    // run and leaves its part of the row out.
    const hours = isShown && series ? totalBetween(series, fc.x, d, d + 1) / 3600 : Number.NaN;
    const main = Number.isNaN(hours) ? '' : `${hoursTxt(hours)} · `;
    tip.append(h('p', 'wx-row', dot, h('span', '', short), h('b', '', main + sunRange(p10, p90))));
  }
  // In the order of the rows above, so each count can be matched to its model.
  const runs = models.map(({ n }) => n).join(' / ');
  const how = t(
    "Per model: its main run · likely range (8 of 10 of its {runs} runs). Sun hours are the day's total, sunrise to sunset.",
    { runs },
  );
  tip.append(h('small', '', how));
  return tip;
}
