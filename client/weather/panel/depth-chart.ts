// Our own snow depth, carried on past its last published day, and what it would be under each model's
// precipitation. Values of a day stand in the middle of its column.
import { svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { cm, refCm } from '../../core/language/units.ts';
import { niceScale } from '../../look/round-steps.ts';
import type { Series } from '../answers.ts';
import { changeColor } from '../change-colour.ts';
import { extendDepth, projectDepth } from '../depth-projection.ts';
import { bands, dailyMeans, dailySums, valueAt } from '../series.ts';
import type { Layout } from './layout.ts';
import { type Chart, Plot } from './plot.ts';
import { depthTick, longDay } from './words.ts';

/**
 * How far, at the least, the raw model depths may stretch the scale beyond our own values on
 * either side.
 */
const LEAST_REACH_CM = 20;
const LEAST_SPAN_CM = 6;
const DOTS = '1.5 2.5';
/**
 * Counts across all charts of the page: an id must be unique in the document, or one chart's lines
 * could be clipped by the area of another.
 */
let clips = 0;

/** Null when our depth or the model that drives it is not there. */
export function depthChart(layout: Layout): Chart | null {
  const { fc, ens, vis, nD, X, ours, days, width } = layout;
  const ifs = fc.models.ifs;
  if (!ours || !ifs) return null;
  const start = Math.max(0, layout.today);
  const pRef = dailySums(ifs.precip, fc.x, nD);
  const line = extendDepth(ours, pRef, dailyMeans(ifs.temp, fc.x, nD), { start });
  // Models part from the first known depth since yesterday: ours may lack that of a day.
  const parting = line.findIndex((cm, day) => day >= start - 1 && Number.isFinite(cm));
  // A model's daily sums go in beside those of the IFS, which also drive our own line. The
  // projection starts on the day after the parting: if our depth is known on day 1 and today is 2,
  // it starts on day 2.
  const project = (precip: Series, temp: Series | undefined) =>
    projectDepth(line, pRef, dailySums(precip, fc.x, nD), temp && dailyMeans(temp, fc.x, nD), {
      start: parting + 1,
    });
  const projected = vis.map(({ id }) => {
    const { precip, temp } = fc.models[id]!;
    return project(precip, temp);
  });
  // Every run is projected like a model of its own, and only then are the 10th and 90th
  // percentiles taken for each day. The spread is thus one of depths, not of precipitation. Null
  // keeps the place of a model without runs, so that the index still fits vis.
  const likely = vis.map(({ id }) => {
    const runs = ens?.models[id]?.members;
    if (!runs?.precip.length) return null;
    const all = runs.precip.map((precip, i) => project(precip, runs.temp[i]));
    const byDay = days.map((_, day) => bands(all.map((run) => run[day])));
    return { low: byDay.map(({ p10 }) => p10), high: byDay.map(({ p90 }) => p90) };
  });
  const raw = vis.map(({ id }) => fc.models[id]!.sdepth.map((metres) => 100 * metres));

  // Missing days have to go, since a single NaN would make both Math.min and Math.max NaN.
  const own = [line, ...projected, ...likely.flatMap((each) => (each ? [each.low, each.high] : []))]
    .flat()
    .filter(Number.isFinite);
  const [least, most] = [Math.min(...own), Math.max(...own)];
  // The models' own depths may widen the scale, but not flatten ours.
  const reach = Math.max(LEAST_REACH_CM, most - least);
  const theirs = raw.flat().filter(Number.isFinite);
  // If our values run from 40 to 70 cm, the reach is 30. Raw depths from 0 to 200 then widen the
  // range to 10 and 100, not further; raw depths inside ours change nothing.
  const low = Math.max(least - reach, Math.min(least, ...theirs));
  const high = Math.min(most + reach, Math.max(most, ...theirs));
  const span = Math.max(LEAST_SPAN_CM, high - low);
  const unitCm = refCm();
  // The step is sought in the reader's unit and turned back into centimetres, so that the ticks
  // are round in the unit shown while the plot goes on in centimetres.
  const step = unitCm * niceScale((1.15 * span) / unitCm, LEAST_SPAN_CM / unitCm, 4).step;
  // The lower end is rounded down to a whole step after a margin of 8% of the span, but stays at
  // zero or above, as a depth cannot be negative.
  const from = Math.max(0, step * Math.floor((low - 0.08 * span) / step));
  // At least one step lies above the lower end. From 0 with a high of 100 and a step of 25, 106 /
  // 25 rounds up to 5 steps, so the scale ends at 125.
  const to = from + step * Math.max(1, Math.ceil((1.06 * (high - from)) / step));
  const label = t("snow depth evolution: ours solid, each model's own raw snow depth dotted");
  const box = { id: 'h', label, top: 5, bottom: 93, from: 5 } as const;
  const plot = new Plot(layout, box, { low: from, high: to, step, over: 1e6 });
  plot.axis(depthTick);

  // The limited reach lets raw depths run off the scale. Only their lines go into the clipped
  // group; all else is drawn outside it.
  const clip = `wx-depth-${++clips}`;
  const area = { x: X(0), y: 4, width: width - X(0), height: 90 };
  plot.add(svg('clipPath', { id: clip }, svg('rect', area)));
  const dotted = svg('g', { 'clip-path': `url(#${clip})` });
  plot.add(dotted);
  raw.forEach((values, i) => {
    plot.line(values, fc.x, vis[i].color, 1.5, { dots: DOTS, opacity: 0.9, into: dotted });
  });

  const middles = days.map((_, day) => day + 0.5);
  // Earlier days become NaN instead of being cut off, so that index and day still agree with
  // middles. The parting day itself stays as the start of the lines.
  const ahead = (values: Series) =>
    values.map((value, day) => (day >= parting ? value : Number.NaN));
  likely.forEach((each, i) => {
    const edge = { stroke: vis[i].color, 'stroke-width': 0.7, 'stroke-opacity': 0.55 };
    if (each) plot.area(ahead(each.low), ahead(each.high), middles, vis[i].color, 0.22, edge);
  });
  projected.forEach((values, i) => {
    // Our own line is already driven by the IFS and stands for it, here and in the tip.
    if (vis[i].id !== 'ifs') plot.line(ahead(values), middles, vis[i].color, 1.6);
  });
  // Drawn last, so that our line and its dots lie over the bands and the models' lines.
  drawOwn(plot, layout, line, ours);

  return {
    id: 'h',
    picture: plot.finish(),
    tip(at) {
      // Our depth has one value a day and the raw one has hourly values: at 3.7 the tip reads day
      // 3 of ours, but the raw depth at 3.7 itself.
      const day = Math.floor(at);
      return {
        head: longDay(days[day].iso),
        sub: t("snow depth: our network (solid) · each model's own raw depth (dotted)"),
        rows: vis.map((model, i) => {
          const depth = (model.id === 'ifs' ? line : projected[i])[day];
          const rawCm = valueAt(raw[i], fc.x, at);
          const theirs = Number.isNaN(rawCm)
            ? ''
            : ` · ${t('raw model {depth} (dotted)', { depth: cm(rawCm) })}`;
          return { model, value: cm(depth) + theirs };
        }),
      };
    },
  };
}

/** Coloured by what the snow did from day to day; a dot on each day that we published. */
function drawOwn(plot: Plot, { X }: Layout, line: Series, published: Series): void {
  const at = (day: number) => ({ x: X(day + 0.5), y: plot.y(line[day]) });
  // A part needs a known depth at both ends, so the first day has none and a gap stays open. From
  // 40 to 55 cm the change is 0.15 metres, which sets the colour.
  const parts = line.flatMap((cm, day) => {
    const isPart = day > 0 && Number.isFinite(cm) && Number.isFinite(line[day - 1]);
    return isPart ? [{ a: at(day - 1), b: at(day), metres: (cm - line[day - 1]) / 100 }] : [];
  });
  // All dark edges come before all coloured parts; otherwise the edge of one part would cover the
  // round end of the part before it. The edge shows 0.8 pixels on each side.
  for (const isEdge of [true, false]) {
    for (const { a, b, metres } of parts) {
      const stroke = isEdge ? 'rgba(15,23,42,.7)' : changeColor(metres);
      const ends = { x1: a.x, y1: a.y, x2: b.x, y2: b.y, 'stroke-linecap': 'round' };
      plot.add(svg('line', { ...ends, stroke, 'stroke-width': isEdge ? 4.4 : 2.8 }));
    }
  }
  // The published values only decide which days get a dot. Its height comes from line, so that it
  // sits on the drawn curve.
  published.forEach((cm, day) => {
    if (!Number.isFinite(cm)) return;
    const { x, y } = at(day);
    const look = { fill: '#f8fafc', stroke: 'rgba(15,23,42,.8)', 'stroke-width': 1 };
    plot.add(svg('circle', { cx: x, cy: y, r: 2.7, ...look }));
  });
}
