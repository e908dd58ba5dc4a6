// Asks for the weather of a point, about once in half an hour however many panels show it.
import { innsbruckToday } from '../core/days/dates.ts';
import { readText } from '../core/net/netcache.ts';
import type { Clock } from '../core/runtime.ts';
import {
  type ParsedEnsemble,
  type ParsedForecast,
  parseEnsemble,
  parseForecast,
} from './answers.ts';
import { buildUrls, cacheKey } from './requests.ts';

/** Panels ask every two minutes, so that nothing on them is older than half an hour. */
const TTL_MS = 28 * 60_000;
const MOST_POINTS = 24;
const TIMEOUT_MS = 12_000;

export interface WeatherBundle {
  /** The same object for as long as it is kept. */
  readonly fc: ParsedForecast;
  /** When it was asked for, by the device's clock. */
  readonly askedMs: number;
  /** The likely ranges take their own time. Null where the service has none; rejects when it fails. */
  readonly ens: Promise<ParsedEnsemble | null>;
}

export interface WeatherSource {
  /** What failed before is asked for again. */
  weatherFor(lat: number, lon: number, ele: number): Promise<WeatherBundle>;
}

export interface WeatherSourceOptions {
  readonly clock: Pick<Clock, 'nowMs'>;
  /** Origins without a final slash; undefined where the page names none. */
  readonly forecast: string | undefined;
  readonly ensemble: string | undefined;
  readonly read?: typeof fetch;
}

interface Kept {
  readonly askedMs: number;
  readonly fc: Promise<ParsedForecast>;
  ens?: WeatherBundle['ens'] | undefined;
}

export function createWeatherSource({
  clock,
  forecast,
  ensemble,
  read = fetch,
}: WeatherSourceOptions): WeatherSource {
  const cache = new Map<string, Kept>();

  async function ask(origin: string | undefined, path: string): Promise<unknown> {
    if (!origin) throw new Error('the page names no weather service');
    const options = { timeout: TIMEOUT_MS, init: {}, fetcher: read };
    return JSON.parse(await readText(origin + path, options));
  }

  function keep(key: string, fc: Promise<ParsedForecast>): Kept {
    const kept = { askedMs: clock.nowMs(), fc };
    cache.set(key, kept);
    if (cache.size > MOST_POINTS) cache.delete(cache.keys().next().value as string);
    fc.catch(() => {
      if (cache.get(key) === kept) cache.delete(key);
    });
    return kept;
  }

  /** On the times of the forecast that it is kept with. */
  async function readRanges({ fc }: Kept, path: string): Promise<ParsedEnsemble | null> {
    const answer = await ask(ensemble, path);
    const ens = parseEnsemble(answer, await fc);
    return Object.keys(ens.models).length ? ens : null;
  }

  return {
    async weatherFor(lat, lon, ele) {
      const key = cacheKey(lat, lon, ele);
      const urls = buildUrls(lat, lon, ele, { today: innsbruckToday(clock.nowMs()) });
      const held = cache.get(key);
      const kept =
        held && Math.abs(clock.nowMs() - held.askedMs) < TTL_MS
          ? held
          : keep(key, ask(forecast, urls.forecast).then(parseForecast));
      if (!kept.ens) {
        kept.ens = readRanges(kept, urls.ensemble);
        kept.ens.catch(() => {
          kept.ens = undefined;
        });
      }
      const { ens, askedMs } = kept;
      return { fc: await kept.fc, askedMs, ens };
    },
  };
}
