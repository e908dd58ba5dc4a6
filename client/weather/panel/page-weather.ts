// The page's weather: one source and one choice of models for all its panels. Loaded when the first of
// them is shown.
import { browserRuntime } from '../../core/runtime.ts';
import { readServices } from '../../core/services.ts';
import { createWeatherSource } from '../weather-source.ts';
import { createModelChoice } from './model-choice.ts';
import { createWeather, type WeatherPanel, type WeatherPanelOptions } from './weather-panel.ts';

const { weather, ensembles } = readServices();

const shared = {
  clock: browserRuntime,
  source: createWeatherSource({ clock: browserRuntime, forecast: weather, ensemble: ensembles }),
  choice: createModelChoice(browserRuntime.local),
};

export type PageWeatherOptions = Omit<WeatherPanelOptions, keyof typeof shared>;

export const createPageWeather = (root: HTMLElement, options: PageWeatherOptions): WeatherPanel =>
  createWeather(root, { ...shared, ...options });
