// Asks for the weather of a point, once in half an hour however many panels show it.
import { t } from '../core/language/i18n.ts';
import type { Clock } from '../core/runtime.ts';
import {
  type ParsedEnsemble,
  type ParsedForecast,
  parseEnsemble,
  parseForecast,
} from './answers.ts';
import { buildUrls, cacheKey } from './requests.ts';
import { viennaToday } from './time-axis.ts';

const TTL_MS = 30 * 60_000;
const MOST_POINTS = 24;
const TIMEOUT_MS = 12_000;

export interface WeatherBundle {
  readonly fc: ParsedForecast;
  /** Null without any; `ensError` tells why, when something failed. */
  readonly ens: ParsedEnsemble | null;
  readonly ensError: string;
}

export interface WeatherSource {
  weatherFor(lat: number, lon: number, ele: number): Promise<WeatherBundle>;
  /** The next question asks the services again. */
  forget(key: string): void;
}

export interface WeatherSourceOptions {
  readonly clock: Pick<Clock, 'ticksMs' | 'nowMs'>;
  /** Origins without a final slash; undefined where the page names none. */
  readonly forecast: string | undefined;
  readonly ensemble: string | undefined;
  readonly read?: typeof fetch;
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** By the names of errors: the browsers' own words for them are for developers. */
const REASONS: Readonly<Record<string, string>> = {
  TimeoutError: 'no answer within {n} seconds',
  TypeError: 'the service cannot be reached',
  SyntaxError: 'the answer cannot be read',
};

export function createWeatherSource({
  clock,
  forecast,
  ensemble,
  read = fetch,
}: WeatherSourceOptions): WeatherSource {
  const cache = new Map<
    string,
    { readonly atMs: number; readonly bundle: Promise<WeatherBundle> }
  >();

  async function ask(origin: string | undefined, path: string): Promise<unknown> {
    if (!origin) throw new Error(t('no weather service is named'));
    try {
      const answer = await read(origin + path, { signal: AbortSignal.timeout(TIMEOUT_MS) });
      if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
      return await answer.json();
    } catch (error) {
      const { name, message } = error as Error;
      throw new Error(t(REASONS[name] ?? message, { n: TIMEOUT_MS / 1000 }), { cause: error });
    }
  }

  async function load(lat: number, lon: number, ele: number): Promise<WeatherBundle> {
    const urls = buildUrls(lat, lon, ele, { today: viennaToday(clock.nowMs()) });
    const runs = ask(ensemble, urls.ensemble).then(
      (answer) => ({ answer }),
      (error: unknown) => ({ error: messageOf(error) }),
    );
    const fc = parseForecast(await ask(forecast, urls.forecast));
    const got = await runs;
    if ('error' in got) return { fc, ens: null, ensError: got.error };
    try {
      const ens = parseEnsemble(got.answer, fc);
      return { fc, ens: Object.keys(ens.models).length ? ens : null, ensError: '' };
    } catch (error) {
      return { fc, ens: null, ensError: messageOf(error) };
    }
  }

  return {
    weatherFor(lat, lon, ele) {
      const key = cacheKey(lat, lon, ele);
      const held = cache.get(key);
      if (held && clock.ticksMs() - held.atMs < TTL_MS) return held.bundle;
      const bundle = load(lat, lon, ele);
      cache.set(key, { atMs: clock.ticksMs(), bundle });
      if (cache.size > MOST_POINTS) cache.delete(cache.keys().next().value as string);
      bundle.catch(() => {
        if (cache.get(key)?.bundle === bundle) cache.delete(key);
      });
      return bundle;
    },
    forget: (key) => void cache.delete(key),
  };
}
