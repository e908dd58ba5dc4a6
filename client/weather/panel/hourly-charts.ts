// Temperature, wind and the 0 °C line, hour by hour.
import { weekday } from '../../core/days/dates.ts';
import { svg } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { median } from '../../core/quantile.ts';
import { compass8 } from '../../geo/compass.ts';
import { niceScale, stepFor } from '../../look/round-steps.ts';
import type { Series } from '../answers.ts';
import type { EnsembleVar } from '../models.ts';
import { hourlyBands, meanDirection, valueAt } from '../series.ts';
import type { Layout } from './layout.ts';
import { type Chart, type ChartTip, Plot } from './plot.ts';
import { clock, deg, fmtM } from './words.ts';

const FREEZING = '#7dd3fc';
const DOTS = '1.5 2.5';
/** CSS pixels of a day from which wind arrows stand every six hours. */
const WIDE_DAY = 64;

/**
 * Takes a place on the axis in days, so 3.5 is the middle of the fourth column. It must lie within
 * the days of the layout, or there is no date to read.
 */
const hourHead = ({ days }: Layout, at: number) =>
  `${weekday(days[Math.floor(at)].iso)} ${clock(at)}`;

/**
 * The result runs parallel to vis, with null for a model without runs; the charts rely on that
 * index for the colour.
 */
const bandsOf = ({ vis, ens }: Layout, name: EnsembleVar) =>
  vis.map(({ id }) => {
    const runs = ens?.models[id]?.members[name];
    return runs?.length ? hourlyBands(runs) : null;
  });

export function temperatureChart(layout: Layout): Chart {
  const { fc, vis } = layout;
  const series = vis.map(({ id }) => fc.models[id]!.temp);
  const bands = bandsOf(layout, 'temp');
  const all = [...series, ...bands.flatMap((band) => (band ? [band.p10, band.p90] : []))]
    .flat()
    .filter(Number.isFinite);
  // Without one finite value the spread would give Infinity and -Infinity, so an empty chart gets
  // a scale around zero.
  let [low, high] = all.length ? [Math.min(...all), Math.max(...all)] : [-5, 5];
  // A freezing line nearby stays in view.
  if (low > 0 && low < 5) low = 0;
  if (high < 0 && high > -5) high = 0;
  const step = stepFor([2, 5, 10, 20], high - low, 4.2);
  const from = step * Math.floor(low / step);
  // Both ends are rounded outwards: -3 to 7 with a step of 5 becomes -5 to 10. Where the upper end
  // comes to zero, one more step is added, which keeps the freezing line off the top edge and the
  // scale from having no height when both ends are zero.
  const to = step * Math.ceil(high / step) || step;
  const box = { id: 't', label: t('temperature by model'), top: 5, bottom: 81, from: 5 } as const;
  const plot = new Plot(layout, box, { low: from, high: to, step });
  plot.axis((value) => `${deg(value)}C`);
  if (from <= 0 && to >= 0) plot.level(0, FREEZING, '5 3');
  // The bands go in before the lines, so that no line is covered by the range of another model.
  bands.forEach((band, i) => {
    if (band) plot.area(band.p10, band.p90, fc.x, vis[i].color, 0.14);
  });
  series.forEach((values, i) => {
    plot.line(values, fc.x, vis[i].color, 1.7);
  });
  return {
    id: 't',
    picture: plot.finish(),
    tip: (at): ChartTip => ({
      head: hourHead(layout, at),
      sub: t('temperature'),
      rows: vis.map((model, i) => {
        const value = valueAt(series[i], fc.x, at);
        return { model, value: Number.isNaN(value) ? '–' : `${deg(value)}C` };
      }),
    }),
  };
}

interface Arrow {
  readonly x: number;
  /** Degrees that the wind comes from, km/h. */
  readonly from: number;
  readonly speed: number;
}

/** The wind of an hour by the models together. */
function windOf({ fc, vis }: Layout, hour: number): Omit<Arrow, 'x'> {
  // The hour is an index into the forecast's times, not an hour of the clock, and both lists keep
  // the order of vis so that each direction meets its own speed.
  const speeds = vis.map(({ id }) => fc.models[id]!.wind[hour]);
  const directions = vis.map(({ id }) => fc.models[id]!.dir[hour]);
  return { from: meanDirection(directions, speeds), speed: median(speeds) };
}

function arrowsOf(layout: Layout): Arrow[] {
  // From 64 pixels a day, four arrows stand at least 16 pixels apart. In narrower columns every
  // second one is dropped, which leaves 9 and 21 o'clock.
  const hours = layout.dw >= WIDE_DAY ? [3, 9, 15, 21] : [9, 21];
  return layout.fc.x.flatMap((x, i) => {
    // The fraction of the day gives the hour: 3.375 is 0.375 × 24 = 9. Rounding is needed because
    // the fractions are seldom exact, and includes would miss 8.9999.
    if (!hours.includes(Math.round(24 * (x - Math.floor(x))))) return [];
    const wind = windOf(layout, i);
    // Some models give no direction; an hour without any gets no arrow instead of one that points
    // nowhere.
    return Number.isNaN(wind.from) ? [] : [{ x, ...wind }];
  });
}

function arrowMark({ X }: Layout, { x, from, speed }: Arrow): SVGElement {
  // Half the arrow's length, which grows with the speed up to 40 km/h: 20 km/h gives 6, and the
  // cap gives 8. Centred at a height of 8, the longest arrow just fills the 16 pixels above the
  // plot.
  const half = 4 + Math.min(4, speed / 10);
  // Drawn upwards around its own centre, so that the rotation below turns it on the spot before it
  // is moved to its hour.
  const d = `M0 ${half}V${-half}M-2.6 ${3 - half}L0 ${-half}L2.6 ${3 - half}`;
  const line = { d, fill: 'none', 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
  // The wind is told by where it comes from, but the arrow points where it goes. West, 270, turns
  // by 90 degrees and points right, to the east. The wide dark stroke under the light one keeps it
  // readable on any ground.
  return svg(
    'g',
    { transform: `translate(${X(x).toFixed(1)} 8) rotate(${((from + 180) % 360).toFixed(0)})` },
    svg('path', { ...line, stroke: 'rgba(15,23,42,.7)', 'stroke-width': 2.6 }),
    svg('path', { ...line, stroke: '#f8fafc', 'stroke-width': 1.3 }),
  );
}

export function windChart(layout: Layout): Chart {
  const { fc, vis } = layout;
  const winds = vis.map(({ id }) => {
    const { wind, gust } = fc.models[id]!;
    // Lifts a gust to at least the wind of the same hour: wind 25 with gust 18 gives 25. A missing
    // gust stays NaN, since Math.max passes that on, and a missing wind leaves the gust as it is.
    const least = (value: number, i: number) =>
      Number.isNaN(wind[i]) ? value : Math.max(value, wind[i]);
    return { wind, gust: gust.map(least) };
  });
  // In calm weather the scale still covers 20 km/h, so that light winds do not look like strong
  // ones.
  const most = Math.max(
    20,
    ...winds.flatMap(({ wind, gust }) => [...wind, ...gust]).filter(Number.isFinite),
  );
  const { top, step } = niceScale(1.05 * most, 20, 3);
  const label = t('wind, gusts and direction by model');
  const box = { id: 'w', label, top: 16, bottom: 81, from: 1 } as const;
  const plot = new Plot(layout, box, { low: 0, high: top, step, over: 0.05 });
  plot.axis((value) => `${value} km/h`);
  bandsOf(layout, 'wind').forEach((band, i) => {
    if (band) plot.area(band.p10, band.p90, fc.x, vis[i].color, 0.13);
  });
  winds.forEach(({ gust }, i) => {
    plot.line(gust, fc.x, vis[i].color, 1.1, { dots: DOTS, opacity: 0.7 });
  });
  winds.forEach(({ wind }, i) => {
    plot.line(wind, fc.x, vis[i].color, 1.7);
  });
  plot.add(...arrowsOf(layout).map((arrow) => arrowMark(layout, arrow)));

  return {
    id: 'w',
    picture: plot.finish(),
    tip(at) {
      const off = (hour: number) => Math.abs(fc.x[hour] - at);
      // The nearest hour serves for the direction, because degrees cannot be averaged between two
      // hours: halfway from 350 to 10 would come out as 180. On a tie the earlier hour stays, as
      // only a smaller distance replaces it.
      const hour = fc.x.reduce((best, _, i) => (off(i) < off(best) ? i : best), 0);
      const { from } = windOf(layout, hour);
      return {
        head: hourHead(layout, at),
        sub: Number.isNaN(from)
          ? t('wind / gusts')
          : t('wind / gusts, from {direction}', { direction: t(compass8(from)) }),
        rows: vis.map((model, i) => {
          // Unlike the direction, speeds are read at the exact place. NaN survives the rounding,
          // so the tests for missing values below still work.
          const [wind, gust] = [winds[i].wind, winds[i].gust].map((values) =>
            Math.round(valueAt(values, fc.x, at)),
          );
          if (Number.isNaN(wind)) return { model, value: '–' };
          const value = Number.isNaN(gust)
            ? `${wind} km/h`
            : `${wind} / ${Math.max(wind, gust)} km/h`;
          return { model, value };
        }),
      };
    },
  };
}

export function freezingChart(layout: Layout): Chart {
  const { fc, vis, ele, heights, width } = layout;
  // A model that gives no level at all is left out. From here on, lines, colours and tip rows are
  // indexed by this list and not by vis.
  const models = vis.filter(({ id }) => fc.models[id]!.fzl.some(Number.isFinite));
  const levels: readonly Series[] = models.map(({ id }) => fc.models[id]!.fzl);
  // The places count in the scale, so they stay in view even when the freezing level is far above
  // or below. They must be finite: chartIds leaves this chart out when ele is unknown, and a NaN
  // here would spoil the whole scale.
  const places = heights.length ? heights.map((chip) => chip.ele) : [ele];
  const all = [...places, ...levels.flat().filter(Number.isFinite)];
  const [low, high] = [Math.min(...all), Math.max(...all)];
  const step = stepFor([250, 500, 1000, 2000], high - low, 3.2);
  // A line that ran along the plot's edge would not be seen.
  const to = step * (Math.floor(high / step) + 1);
  const box = {
    id: 'z',
    label: t('freezing level by model'),
    top: 4,
    bottom: 61,
    from: 4,
  } as const;
  // The lower end is rounded down, while the upper one goes to the next step even from a round
  // value: with steps of 500, a high of 3000 ends the scale at 3500, where rounding up would have
  // left it at 3000.
  const plot = new Plot(layout, box, { low: step * Math.floor(low / step), high: to, step });
  plot.axis((value) => `${number(value)} m`);
  if (heights.length) {
    // Pixels count downwards, so the highest place has the smaller value and the height below,
    // base less top, is not negative.
    const [top, base] = [Math.max(...places), Math.min(...places)].map((each) => plot.y(each));
    const at = { x: layout.X(0), y: top, width: width - layout.X(0), height: base - top };
    plot.add(svg('rect', { ...at, fill: 'rgba(255,255,255,.1)' }));
  }
  plot.level(ele, '#f1f5f9', '2 3');
  levels.forEach((values, i) => {
    plot.line(values, fc.x, models[i].color, 1.6);
  });
  return {
    id: 'z',
    picture: plot.finish(),
    tip: (at) => ({
      head: hourHead(layout, at),
      sub: t('0 °C line (here {z})', { z: fmtM(ele) }),
      rows: models.map((model, i) => {
        // The index follows models, as the levels do; a gap in a level shows as a dash.
        const value = valueAt(levels[i], fc.x, at);
        return { model, value: Number.isNaN(value) ? '–' : fmtM(value) };
      }),
    }),
  };
}
