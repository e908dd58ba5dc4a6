// New snow a day: a bar for each model, a whisker for the likely range of its runs, a drop where it also
// has rain.
import { svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { refCm } from '../../core/language/units.ts';
import { niceScale } from '../../look/round-steps.ts';
import { likelySnow } from '../day-glance.ts';
import { dailyBands, dailySums } from '../series.ts';
import type { Layout } from './layout.ts';
import { type Chart, Plot } from './plot.ts';
import { atLeast, depthTick, likelyText, longDay, short, snowTxt } from './words.ts';

/** Of a model's share of the day. */
const BAR_SHARE = 0.8;
/**
 * Less than this gets no bar, so traces of snow do not look like a fall.
 */
const LEAST_BAR_CM = 0.04;
const LEAST_WHISKER_CM = 0.3;
const RAIN_BLUE = '#7dd3fc';

function drop(x: number, y: number, title: string): SVGElement {
  const d = `M${x} ${y - 4}c1.7 2.3 2.6 3.6 2.6 4.9a2.6 2.6 0 0 1-5.2 0c0-1.3.9-2.6 2.6-4.9z`;
  const look = { fill: RAIN_BLUE, stroke: 'rgba(15,23,42,.7)', 'stroke-width': 0.8 };
  return svg('path', { d, ...look }, svg('title', {}, title));
}

/** A plain white line: with crossbars, a bar would seem to end where the lower one lies. */
function whisker(x: number, high: number, low: number, barPx: number): SVGElement[] {
  const width = Math.min(1.8, 0.3 * barPx);
  const line = { x1: x, x2: x, y1: high, y2: low, 'stroke-linecap': 'round' };
  return [
    svg('line', { ...line, stroke: 'rgba(15,23,42,.45)', 'stroke-width': width + 1 }),
    svg('line', { ...line, stroke: '#f8fafc', 'stroke-width': width }),
  ];
}

/**
 * Sums the hours into days for each shown model, finds one scale for all bars and whiskers, then
 * draws them day by day. The tip reads the same sums, so its numbers belong to the bars.
 */
export function snowChart(layout: Layout): Chart {
  const { fc, ens, vis, nD, dw, X, days, partial, endTxt } = layout;
  const { x } = fc;
  const daily = vis.map((model) => {
    const series = fc.models[model.id]!;
    const runs = ens?.models[model.id]?.members.snow;
    return {
      model,
      snow: dailySums(series.snow, x, nD),
      rain: dailySums(series.rain, x, nD),
      band: runs?.length ? dailyBands(runs, x, nD) : null,
    };
  });
  // The whiskers' upper ends count too, or they would be cut off at the top. The 0 keeps
  // `Math.max` from giving minus infinity when no value is known.
  const most = Math.max(
    0,
    ...daily.flatMap(({ snow, band }) => [...snow, ...(band?.p90 ?? [])]).filter(Number.isFinite),
  );
  const unitCm = refCm();
  // Steps are chosen round in the reader's unit and turned back into centimetres below, because
  // `plot.y` is given centimetres.
  const { top, step } = niceScale((1.05 * most) / unitCm, 4 / unitCm, 4);
  const plot = new Plot(
    layout,
    {
      id: 'pr',
      label: t('new snow per day by model, with the likely range'),
      top: 8,
      bottom: 122,
      from: 4,
    },
    { low: 0, high: unitCm * top, step: unitCm * step, over: 0.04 },
  );
  plot.axis(depthTick);
  // With days 60 pixels wide and three models the margin is 5, a slot 16.7 and a bar 13.3 pixels.
  // The rest of each slot parts the bars.
  const margin = Math.min(5, 0.12 * dw);
  const slot = (dw - 2 * margin) / Math.max(1, daily.length);
  const width = Math.max(2.5, BAR_SHARE * slot);
  const base = plot.y(0);

  daily.forEach(({ model, snow, rain, band }, i) => {
    const { color } = model;
    for (let day = 0; day < nD; day++) {
      const middle = X(day) + margin + (i + 0.5) * slot;
      const cm = snow[day];
      // False for NaN as well, so a day without data stays empty.
      const hasBar = cm > LEAST_BAR_CM;
      // A bar is at least one pixel high. Without a bar `y` is the base line, where a drop for
      // rain still finds its place.
      const y = hasBar ? Math.min(plot.y(cm), base - 1) : base;
      if (hasBar) {
        const at = { x: middle - width / 2, y, width, height: base - y, rx: 1.2 };
        plot.add(
          svg('rect', { ...at, fill: color, stroke: 'rgba(15,23,42,.6)', 'stroke-width': 0.6 }),
        );
      }
      // A day that is only partly covered gets no whisker, as its range would not be one for the
      // whole day.
      if (band && !partial[day] && band.p90[day] > LEAST_WHISKER_CM) {
        const [high, low] = [plot.y(band.p90[day]), plot.y(Math.max(0, band.p10[day]))];
        plot.add(...whisker(middle, high, low, width));
      }
      if (rain[day] >= 1) {
        const told = { model: model.short, mm: short(rain[day]) };
        plot.add(drop(middle, y - 5, t('{model} also has {mm} mm of rain', told)));
      }
    }
  });

  /** Of all runs of the shown models together. */
  function likely(day: number): string | undefined {
    if (partial[day]) return undefined;
    // Pools the runs before the range is taken; ranges of single models could not simply be
    // averaged. Without an ensemble the list is empty.
    const runs = vis.flatMap(({ id }) => ens?.models[id]?.members.snow ?? []);
    const range = likelySnow(runs, x, day);
    return range ? likelyText(range) : undefined;
  }

  return {
    id: 'pr',
    picture: plot.finish(),
    tip(at) {
      // `at` counts in days and must lie below `nD`, which the pointers see to. At 2.25 this is
      // the third day.
      const day = Math.floor(at);
      const { complete, iso } = days[day];
      return {
        head: longDay(iso),
        sub: complete
          ? t('new snow that day')
          : t('new snow so far, the forecast ends at {time}', { time: endTxt }),
        rows: daily.map(({ model, snow }) => {
          const cm = snow[day];
          return { model, value: atLeast(cm, complete) + snowTxt(cm) };
        }),
        foot: likely(day),
      };
    },
  };
}
