// On which range a first visit opens: the Pyrenees for who is near them or in Spain or Andorra, the Alps
// for everybody else. Decided by the country and place that the visitor's address belongs to.
import { isRecord, parsed } from '../../core/foreign-json.ts';
import type { Runtime } from '../../core/runtime.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import { toSegment } from '../../geo/segment.ts';

const KEY = 'brelkan.geoRegion';
const KEPT_MS = 86_400_000;
const ALL_MS = 1800;
const RADIUS_KM = 180;
/** The ends of the range's crest. */
const WEST = { lon: -1.8, lat: 43.3 };
const EAST = { lon: 3.2, lat: 42.4 };
const OWN_COUNTRIES = ['ES', 'AD'];

/** Kilometres to the crest. */
export function kmToPyrenees(lon: number, lat: number): number {
  const kx = 111.32 * Math.cos((lat * Math.PI) / 180);
  const ky = 110.57;
  const flat = (at: typeof WEST) => [at.lon * kx, at.lat * ky] as const;
  return toSegment(flat({ lon, lat }), flat(WEST), flat(EAST)).d;
}

const isRange = (id: unknown): id is RegionId =>
  typeof id === 'string' && Object.hasOwn(REGIONS, id);

function remembered({ local, nowMs }: Pick<Runtime, 'local' | 'nowMs'>): RegionId | undefined {
  const kept = parsed(local.read(KEY) ?? '');
  const { r, t } = isRecord(kept) ? kept : {};
  return isRange(r) && nowMs() - Number(t) < KEPT_MS ? r : undefined;
}

function fromPlace(answer: unknown): RegionId | undefined {
  const { latitude, longitude, country_code } = (answer ?? {}) as Record<string, unknown>;
  const country = String(country_code ?? '').toUpperCase();
  const [lon, lat] = [Number.parseFloat(String(longitude)), Number.parseFloat(String(latitude))];
  if (OWN_COUNTRIES.includes(country) || kmToPyrenees(lon, lat) < RADIUS_KM) return 'pyrenees';
  return country ? 'alps' : undefined;
}

function fromTrace(text: string): RegionId | undefined {
  const country = /^loc=(\w+)/m.exec(text)?.[1];
  if (!country) return undefined;
  return OWN_COUNTRIES.includes(country) ? 'pyrenees' : 'alps';
}

export interface RangeByIpOptions {
  readonly runtime: Pick<Runtime, 'local' | 'nowMs' | 'after'>;
  /** Tells where an address is from; null where the page names no such service. */
  readonly service: string | null;
  readonly timeoutMs?: number;
  readonly read?: typeof fetch;
}

/** Never rejects. What cannot be had in time is the Alps, and asked for again at the next start. */
export async function regionFromIP({
  runtime,
  service,
  timeoutMs = ALL_MS,
  read = fetch,
}: RangeByIpOptions): Promise<RegionId> {
  const known = remembered(runtime);
  if (known) return known;
  const abort = new AbortController();
  const cancel = runtime.after(timeoutMs, () => abort.abort());
  const { signal } = abort;
  const ask = <Answer>(url: string, parse: (answer: Response) => Promise<Answer>) =>
    read(url, { signal }).then(parse, () => undefined);
  const place =
    service && (await ask(`${service}/v1/ip/geo.json`, (a) => a.json()).catch(() => null));
  const found =
    fromPlace(place) ??
    fromTrace((await ask('/cdn-cgi/trace', (a) => a.text()).catch(() => '')) ?? '');
  cancel();
  if (found) runtime.local.write(KEY, JSON.stringify({ r: found, t: runtime.nowMs() }));
  return found ?? 'alps';
}
