// Runs in the page: a weather panel over made-up ground.
import '../../client/styles/look.css';
import { browserRuntime } from '../../client/core/runtime.ts';
import type { Services } from '../../client/core/services.ts';
import { createModelChoice } from '../../client/weather/panel/model-choice.ts';
import { createWeather, type WeatherPanel } from '../../client/weather/panel/weather-panel.ts';
import { createWeatherSource } from '../../client/weather/weather-source.ts';

const told: { days: string[]; previews: (string | null)[] } = { days: [], previews: [] };
let panel: WeatherPanel | undefined;

export function open(services: Services, widthPx: number, nowMs: number, withOwn: boolean): void {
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
  panel.show({
    lat: 47.01,
    lon: 11.12,
    ele: 2345,
    ...(withOwn && {
      ours: { key: 'a', what: 'this spot', depthFor: async () => depths },
    }),
  });
}

export const heard = () => told;
