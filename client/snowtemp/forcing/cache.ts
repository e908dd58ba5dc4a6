// Ensemble weather for half an hour in memory, and the last answers on the device, so that a line drawn
// without a signal still gets its last forecast, told as old.
import { savedText } from '../../core/days/saved-text.ts';
import { t } from '../../core/language/i18n.ts';
import type { JsonAnswer } from '../../core/net/netcache.ts';
import type { Clock } from '../../core/runtime.ts';
import { cacheKey } from '../../weather/requests.ts';
import { type EnsembleForcing, parseBatch, sharedIds } from './answer.ts';
import { BATCH, buildUrl, ensembleOf, type WeatherPoint } from './request.ts';

export interface ForcingAnswer {
  readonly parsed: EnsembleForcing;
  /** When it came, or was saved. Milliseconds since 1970. */
  readonly fetchedAt: number;
  readonly key: string;
  /** The device's copy. */
  readonly saved: boolean;
  /** Stands in for a newer answer that did not come. */
  readonly stale: boolean;
}

export interface ForcingCache {
  get(points: readonly WeatherPoint[], modelId: string): Promise<ForcingAnswer>;
  /** The device's copies stay. */
  clear(): void;
}

export interface ForcingCacheParts {
  /** By the path below the service's origin. */
  read(path: string): Promise<Pick<JsonAnswer, 'json' | 'savedAt' | 'cached'>>;
  readonly clock: Pick<Clock, 'nowMs'>;
  /** Lets the page live between two places, each of which has 80,000 numbers. */
  yieldTick(): Promise<unknown>;
  readonly max?: number;
}

const TTL_MS = 30 * 60_000;

interface Entry {
  /** When it was asked for; minus infinity once it must be asked for again. */
  at: number;
  answer: Promise<ForcingAnswer>;
  last: ForcingAnswer | null;
}

export function createForcingCache({
  read,
  clock,
  yieldTick,
  max = 12,
}: ForcingCacheParts): ForcingCache {
  const entries = new Map<string, Entry>();

  async function askBatch(batch: readonly WeatherPoint[], modelId: string) {
    const { json, savedAt, cached } = await read(buildUrl(batch, modelId));
    const parts = [];
    for (const place of Array.isArray(json) && json.length ? json : [json]) {
      await yieldTick();
      parts.push({ ...parseBatch(place, modelId), savedAt: cached ? savedAt || 1 : Infinity });
    }
    if (parts.length !== batch.length) throw new Error('the ensemble answer lacks places');
    return parts;
  }

  async function ask(points: readonly WeatherPoint[], modelId: string): Promise<EnsembleForcing> {
    const batches = Array.from({ length: Math.ceil(points.length / BATCH) }, (_, i) =>
      points.slice(i * BATCH, (i + 1) * BATCH),
    );
    const parts = (await Promise.all(batches.map((batch) => askBatch(batch, modelId)))).flat();
    const [{ savedAt: _, ...first }] = parts as [(typeof parts)[0]];
    if (parts.some(({ t }) => t[0] !== first.t[0] || t.length !== first.t.length)) {
      throw new Error('the ensemble answers differ in their hours');
    }
    const locations = parts.flatMap((part) => part.locations);
    const savedAt = Math.min(...parts.map((part) => part.savedAt));
    return {
      ...first,
      locations,
      ids: sharedIds(locations),
      unavailable: parts.find(({ unavailable }) => unavailable)?.unavailable ?? null,
      ...(savedAt < Infinity && { savedAt }),
    };
  }

  function settle(entry: Entry, key: string, parsed: EnsembleForcing): ForcingAnswer {
    const { savedAt } = parsed;
    if (savedAt === undefined) {
      entry.last = { parsed, fetchedAt: entry.at, key, saved: false, stale: false };
      if (entries.size > max) entries.delete(entries.keys().next().value as string);
      return entry.last;
    }
    entry.at = -Infinity;
    if (!entry.last || savedAt > entry.last.fetchedAt) {
      entry.last = { parsed, fetchedAt: savedAt, key, saved: true, stale: true };
    }
    return { ...entry.last, stale: true };
  }

  async function refresh(
    entry: Entry,
    key: string,
    points: readonly WeatherPoint[],
    modelId: string,
  ): Promise<ForcingAnswer> {
    try {
      return settle(entry, key, await ask(points, modelId));
    } catch (error) {
      entry.at = -Infinity;
      if (entry.last) return { ...entry.last, stale: true };
      if (entries.get(key) === entry) entries.delete(key);
      throw error;
    }
  }

  return {
    async get(points, modelId) {
      ensembleOf(modelId);
      const key = `${modelId}|${points.map(({ lat, lon, ele }) => cacheKey(lat, lon, ele)).join(';')}`;
      const held = entries.get(key);
      const now = clock.nowMs();
      if (held && Math.abs(now - held.at) < TTL_MS) return held.answer;
      // What was asked for before the device slept may still come, and is old by then.
      const entry = { at: now, last: held?.last ?? null } as Entry;
      entries.set(key, entry);
      entry.answer = refresh(entry, key, points, modelId);
      return entry.answer;
    },

    clear: () => entries.clear(),
  };
}

/** "IFS ENS: 51 members, 192 h of hourly forcing, fetched today 09:05" */
export function coverageText(parsed: EnsembleForcing, fetchedAt: number, nowMs?: number): string {
  return t('{model}: {n} members, {hours} h of hourly forcing, fetched {time}', {
    model: labelOf(parsed.model),
    n: parsed.ids.length,
    hours: parsed.hours,
    time: savedText(fetchedAt, nowMs),
  });
}

function labelOf(modelId: string): string {
  try {
    return ensembleOf(modelId).label;
  } catch {
    return modelId;
  }
}
