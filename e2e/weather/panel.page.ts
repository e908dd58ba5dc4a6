// Runs in the page: a weather panel over made-up ground.
import '../../client/styles/look.css';
import { browserRuntime } from '../../client/core/runtime.ts';
import type { Services } from '../../client/core/services.ts';
import { parseForecast } from '../../client/weather/answers.ts';
import type { DayGlance } from '../../client/weather/day-glance.ts';
import { depthChart } from '../../client/weather/panel/depth-chart.ts';
import { columns, layOut } from '../../client/weather/panel/layout.ts';
import { createModelChoice } from '../../client/weather/panel/model-choice.ts';
import { dayStrip } from '../../client/weather/panel/strip.ts';
import {
  createWeather,
  type WeatherPanel,
  type WeatherPoint,
} from '../../client/weather/panel/weather-panel.ts';
import { createWeatherSource } from '../../client/weather/weather-source.ts';

const told: { days: string[]; previews: (string | null)[] } = { days: [], previews: [] };
let panel: WeatherPanel | undefined;
let place: WeatherPoint | undefined;
let nowMs = 0;

export function open(services: Services, widthPx: number, atMs: number, withOwn: boolean): void {
  nowMs = atMs;
  const clock = { ...browserRuntime, nowMs: () => nowMs };
  const root = document.createElement('section');
  root.className = 'g-read';
  root.style.cssText = `width:${widthPx}px;margin:12px;padding:16px;border-radius:16px`;
  document.body.style.cssText = 'background:linear-gradient(#9fc3e8,#5f7f9f 30%,#e8eef5);margin:0';
  document.body.replaceChildren(root);
  panel?.dispose();
  panel = createWeather(root, {
    source: createWeatherSource({
      clock,
      forecast: services.weather,
      ensemble: services.ensembles,
    }),
    choice: createModelChoice(browserRuntime.local),
    clock,
    onDay: (iso) => told.days.push(iso),
    onPreview: (iso) => told.previews.push(iso),
  });
  const depths = [142, 140, 168, 164, 161, Number.NaN, Number.NaN];
  place = {
    lat: 47.01,
    lon: 11.12,
    ele: 2345,
    ...(withOwn && {
      ours: () => ({ key: 'a', what: 'this spot', depthFor: async () => depths }),
    }),
  };
  panel.show(place);
}

/** As whenever the ground or its snow has changed. */
export const showAgain = () => panel!.show(place!);

/** Of a ski area that reaches so high and so low. */
export const showArea = (topM: number, baseM: number) =>
  panel!.show({
    ...place!,
    heights: [
      { label: 'Top', ele: topM, on: true },
      { label: 'Base', ele: baseM },
    ],
  });

export const heard = () => told;

/** Its reader comes back to it after so long. */
export function comeBack(minutes: number): void {
  nowMs += 60_000 * minutes;
  document.dispatchEvent(new Event('visibilitychange'));
}

/**
 * What the chart tells of the depth on the last day by IFS, and by models with none and with three times of its water.
 * The third day is today.
 */
export function lastDepths(ours: readonly number[]): string[] {
  const time = Array.from({ length: 24 * ours.length + 1 }, (_, hour) =>
    new Date(Date.UTC(2027, 0, 18, hour)).toISOString().slice(0, 16),
  );
  const each = (value: number) => time.map(() => value);
  const fc = parseForecast({
    hourly: {
      time,
      precipitation_ecmwf_ifs025: each(0.5),
      precipitation_icon_seamless: each(0),
      precipitation_gfs_seamless: each(1.5),
    },
  });
  const facts = { fc, ours, ens: null, hasRanges: false, ele: 2345, heights: [], contentPx: 400 };
  const chart = depthChart(layOut({ ...facts, nowMs: Date.UTC(2027, 0, 20, 9), off: new Set() }));
  return chart?.tip(ours.length - 0.5)?.rows.map(({ value }) => String(value)) ?? [];
}

/** Texts of a week's strip that reach into the next day's column. */
export async function crowded(widthPx: number, week: Partial<DayGlance>): Promise<string[]> {
  const days = Array.from({ length: 7 }, (_, d) => ({
    d,
    iso: `2027-01-${18 + d}`,
    kind: 'snow',
    cloud: 90,
    word: 'stormy',
    gust: 140,
    lo: 0,
    hi: 0,
    rain: 0,
    likely: null,
    hours: 24,
    complete: true,
    sun: 8,
    tmin: -28,
    tmax: -21,
    ...week,
  })) as unknown as DayGlance[];
  const { dw } = columns(widthPx, days.length);
  const layout = { days, today: 2, dw, partial: days.map(() => false), endTxt: '24:00' };
  const strip = dayStrip(layout, () => true);
  const root = document.createElement('section');
  root.className = 'wx';
  root.style.width = `${widthPx}px`;
  root.append(strip);
  document.body.replaceChildren(root);
  await document.fonts.ready;
  const cells = [...strip.querySelectorAll<HTMLElement>('span:not(.wx-label)')];
  const wide = cells.filter((cell) => cell.getBoundingClientRect().width > dw);
  return [...new Set(wide.map(({ textContent }) => textContent))];
}
