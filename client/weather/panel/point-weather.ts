// The weather of one point for as long as a panel shows it. Its parts are told as they come. Later, what is shown
// stays until a newer answer is there.
import { siteMs } from '../../core/days/site-clock.ts';
import { t } from '../../core/language/i18n.ts';
import { failWords, whenOnline } from '../../core/net/netcache.ts';
import { type SeenParts, whileSeen } from '../../core/while-seen.ts';
import type { ParsedEnsemble, ParsedForecast, Series } from '../answers.ts';
import type { WeatherBundle, WeatherSource } from '../weather-source.ts';

export interface OwnDepth {
  /** Names the source: another key is another depth. */
  readonly key: string;
  /** "this spot", or what the depth is a middle value of. */
  readonly what: string;
  /** Centimetres on each day: NaN where none was published, and undefined where it could not be read. */
  depthFor(days: readonly string[]): Promise<readonly (number | undefined)[]>;
}

export interface WantedPoint {
  readonly lat: number;
  readonly lon: number;
  /** Metres; NaN leaves the height to the service. */
  readonly ele: number;
}

/** Or why they did not come. */
export type Ranges = { readonly ens: ParsedEnsemble | null } | { readonly reason: string };

export interface Forecast {
  readonly kind: 'ok';
  readonly fc: ParsedForecast;
  /** By the device's clock. */
  readonly askedMs: number;
  /** Undefined while they are on their way. */
  readonly ranges?: Ranges | undefined;
  /** Our own depth on the days of `fc`; null for none. Undefined while it is on its way. */
  readonly ours?: Series | null | undefined;
}

export type Weather =
  | { readonly kind: 'empty' }
  | { readonly kind: 'loading' }
  | { readonly kind: 'error'; readonly reason: string }
  | Forecast;

export interface PointWeatherParts extends Omit<SeenParts, 'signal'> {
  readonly source: WeatherSource;
  /** Whether the panel can be seen, on a page that is. */
  isSeen(): boolean;
  /** `now` is another, or stands under another time. */
  changed(): void;
}

export interface PointWeather {
  readonly now: Weather;
  /** What our own depth is of; null where nothing of ours lies. */
  readonly own: OwnDepth | null;
  /** `ours` is asked again with each answer. */
  load(point: WantedPoint, ours: () => OwnDepth | null): void;
  /** The same point's weather beside another depth of ours. */
  setOurs(ours: () => OwnDepth | null): void;
  /** Asks for what is missing or old. */
  renew(): void;
  /** Asks for the likely ranges again, and shows that. */
  retryRanges(): void;
  clear(): void;
  dispose(): void;
}

/** Until an answer is old, the source hands it out again at no cost. A service in trouble is left alone as long. */
const RENEW_MS = 2 * 60_000;
/** The charts mark the present, and a day ends with a half hour. */
const HALF_HOUR_MS = 30 * 60_000;

const isMissing = (ranges: Ranges | undefined) => ranges !== undefined && 'reason' in ranges;

/** Known depths keep their days. */
const onDays = (days: readonly string[], { fc, ours }: Forecast): Forecast['ours'] =>
  ours && days.map((day) => ours[fc.days.indexOf(day)] ?? Number.NaN);

export function createPointWeather(parts: PointWeatherParts): PointWeather {
  const { source, clock, isSeen, changed } = parts;
  const life = new AbortController();
  let now: Weather = { kind: 'empty' };
  /** Another object for each load. */
  let point: WantedPoint | null = null;
  let findOurs: () => OwnDepth | null = () => null;
  let own: OwnDepth | null = null;
  /** Of our own depth, some days could not be read. */
  let isCut = false;
  let toldIn = 0;

  const halfHour = () => Math.floor(siteMs(clock.nowMs()) / HALF_HOUR_MS);

  function tell(next: Weather): void {
    now = next;
    toldIn = halfHour();
    changed();
  }

  async function readOurs(): Promise<void> {
    own = findOurs();
    if (now.kind !== 'ok') return;
    const [{ fc }, wanted] = [now, own];
    const depths = await Promise.resolve()
      .then(() => wanted?.depthFor(fc.days) ?? [])
      .catch(() => [undefined]);
    if (now.kind !== 'ok' || now.fc !== fc || own !== wanted) return;
    const held = (wanted && now.ours) ?? null;
    isCut = depths.includes(undefined);
    const ours = depths.some(Number.isFinite)
      ? depths.map((cm, day) => cm ?? held?.[day] ?? Number.NaN)
      : held;
    if (ours !== now.ours) tell({ ...now, ours });
  }

  const rangesOf = ({ ens }: WeatherBundle): Promise<Ranges> =>
    ens.then(
      (runs) => ({ ens: runs }),
      (error: unknown) => ({ reason: t(failWords(error)) }),
    );

  async function readRanges(bundle: WeatherBundle): Promise<void> {
    const ranges = await rangesOf(bundle);
    if (now.kind !== 'ok' || now.fc !== bundle.fc) return;
    if (!isMissing(now.ranges) || !isMissing(ranges)) tell({ ...now, ranges });
  }

  async function replace(bundle: WeatherBundle): Promise<void> {
    const wanted = point;
    const ranges = await rangesOf(bundle);
    if (now.kind !== 'ok' || point !== wanted) return;
    const { fc, askedMs } = bundle;
    tell({ kind: 'ok', fc, askedMs, ranges, ours: onDays(fc.days, now) });
    void readOurs();
  }

  function take(bundle: WeatherBundle): void {
    const { fc, askedMs } = bundle;
    if (now.kind !== 'ok') {
      // The main runs never wait for the rest.
      tell({ kind: 'ok', fc, askedMs });
      void readOurs();
      void readRanges(bundle);
    } else if (now.fc !== fc) void replace(bundle);
    else {
      if (!now.ranges || isMissing(now.ranges)) void readRanges(bundle);
      if (isCut) void readOurs();
    }
  }

  function fail(reason: string): void {
    if (now.kind === 'loading') tell({ kind: 'error', reason });
    else if (now.kind === 'ok' && !now.ranges) tell({ ...now, ranges: { reason } });
  }

  async function read(): Promise<void> {
    const wanted = point;
    if (!wanted) return;
    const answer = await source
      .weatherFor(wanted.lat, wanted.lon, wanted.ele)
      .catch((error: unknown) => t(failWords(error)));
    if (point !== wanted) return;
    if (typeof answer === 'string') fail(answer);
    else take(answer);
  }

  function renew(): void {
    if (!isSeen()) return;
    if (now.kind === 'ok' && toldIn !== halfHour()) tell(now);
    void read();
  }

  whileSeen(RENEW_MS, renew, { ...parts, signal: life.signal });
  const stopListening = whenOnline(renew);

  return {
    get now() {
      return now;
    },
    get own() {
      return own;
    },
    renew,

    load(wanted, ours) {
      point = { ...wanted };
      findOurs = ours;
      own = ours();
      tell({ kind: 'loading' });
      void read();
    },

    setOurs(ours) {
      findOurs = ours;
      if (ours()?.key === own?.key) return;
      if (now.kind === 'ok') tell({ ...now, ours: undefined });
      void readOurs();
    },

    retryRanges() {
      if (now.kind === 'ok') tell({ ...now, ranges: undefined });
      void read();
    },

    clear() {
      point = null;
      own = null;
      tell({ kind: 'empty' });
    },

    dispose() {
      life.abort();
      stopListening();
    },
  };
}
