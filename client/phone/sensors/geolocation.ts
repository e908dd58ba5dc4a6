// Answers the page's questions for the position from the phone app, which has the person's leave already.
import { isRecord, parsed } from '../../core/foreign-json.ts';
import type { TextStore } from '../../core/runtime.ts';
import type { SavedFix } from '../../map/ports/phone.ts';
import type { Note } from '../bridge/log.ts';
import type {
  FindPlugin,
  GeolocationPlugin,
  PluginPosition,
  PluginPositionOptions,
} from '../bridge/plugin-types.ts';
import { ifAvailable } from '../bridge/plugins.ts';

const FIX_KEY = 'velmora.lastFix';

export interface PhonePositionOptions extends PositionOptions {
  /** How often a watch may tell on Android, in ms. */
  readonly interval?: number;
  /**
   * Takes the value of `interval` when left out, and is not sent at all without a finite
   * `interval`.
   */
  readonly minimumUpdateInterval?: number;
}

/**
 * Plugins may reject with an Error, a plain object or a bare string. The object test comes first
 * because `in` throws on a string.
 */
const messageOf = (error: unknown): string =>
  String((isRecord(error) || error instanceof Error) && 'message' in error ? error.message : error);

/**
 * Finds the code from the words of the message, denial before lateness: "permission request timed
 * out" gives 1, not 3. A message that matches neither, such as 'no position', gives 2.
 */
export function geoError(error: unknown): GeolocationPositionError {
  const message = messageOf(error);
  const isDenied = /denied|permission|not authori[sz]ed/i.test(message);
  const isLate = /time ?out|timed out/i.test(message);
  const codes = { PERMISSION_DENIED: 1, POSITION_UNAVAILABLE: 2, TIMEOUT: 3 } as const;
  const code = isDenied ? 1 : isLate ? 3 : 2;
  return { ...codes, code, message };
}

/**
 * Values that the phone leaves out become null, as pages expect of a position, not undefined.
 */
function standard({ timestamp, coords }: PluginPosition): GeolocationPosition {
  const { latitude, longitude } = coords;
  const position = {
    timestamp,
    coords: {
      latitude,
      longitude,
      accuracy: coords.accuracy ?? null,
      altitude: coords.altitude ?? null,
      altitudeAccuracy: coords.altitudeAccuracy ?? null,
      heading: coords.heading ?? null,
      speed: coords.speed ?? null,
    },
  };
  return position as unknown as GeolocationPosition;
}

/**
 * A page that names no timeout gets 10 seconds, and one that names no age gets 0, so no older
 * position will do.
 */
const pluginOptions = ({
  enableHighAccuracy,
  timeout,
  maximumAge,
}: PositionOptions): PluginPositionOptions => ({
  enableHighAccuracy,
  timeout: timeout ?? 10_000,
  maximumAge: maximumAge ?? 0,
});

/**
 * With an interval of 1000 alone both rates are 1000; without one neither key is passed on.
 */
function watchOptions(options: PhonePositionOptions): PluginPositionOptions {
  const { interval, minimumUpdateInterval = interval } = options;
  const rate = Number.isFinite(interval) ? { interval, minimumUpdateInterval } : {};
  return { ...pluginOptions(options), ...rate };
}

/**
 * Answers in the shape of the browser's own service. The functions reach their state by closure
 * and never through `this`, which lets `installGeolocation` copy them onto another object.
 */
function makeNativeGeolocation(
  plugin: GeolocationPlugin,
  { remember, note }: { remember(position: GeolocationPosition): void; note: Note },
): Geolocation {
  /** The phone's own id of each watch, once it has come. */
  const watches = new Map<number, string | null>();
  // The page needs a number at once, while the phone's id is a string that comes later. Counting
  // starts at 1, so no watch is 0.
  let lastWatch = 0;

  const clear = (id: string) => void ifAvailable(() => plugin.clearWatch({ id }));
  // Remembered before the page hears of it, so `savedFix` is already up to date inside the
  // callback.
  function take(position: PluginPosition, heard: PositionCallback): void {
    const told = standard(position);
    remember(told);
    heard(told);
  }

  return {
    getCurrentPosition(heard, failed, options = {}) {
      plugin.getCurrentPosition(pluginOptions(options)).then(
        (position) => take(position, heard),
        (error) => {
          note('fix', `error: ${messageOf(error)}`);
          failed?.(geoError(error));
        },
      );
    },
    watchPosition(heard, failed, options = {}) {
      const watch = ++lastWatch;
      // Entered before the phone is asked, as `tell` drops whatever comes for a watch that is not
      // in the map.
      watches.set(watch, null);
      const tell = (position: PluginPosition | null, error?: unknown) => {
        // Positions and errors that were still on their way when the page cleared the watch end
        // here.
        if (!watches.has(watch)) return;
        if (position && !error) take(position, heard);
        else failed?.(geoError(error ?? 'no position'));
      };
      plugin.watchPosition(watchOptions(options), tell).then(
        (id) => {
          // The page may clear a watch before its id has come. `clearWatch` had nothing to pass on
          // then, so the phone's watch is ended here; otherwise it would run on.
          if (watches.has(watch)) watches.set(watch, id);
          else clear(id);
        },
        (error) => tell(null, error),
      );
      return watch;
    },
    clearWatch(watch) {
      const id = watches.get(watch);
      watches.delete(watch);
      // Null means that the phone has not answered yet; the entry is gone by now, and the answer's
      // handler does the clearing.
      if (id) clear(id);
    },
  };
}

export interface PhonePosition {
  /** Of this start, else of an earlier one. */
  savedFix(): SavedFix | null;
  /** True when the page's questions go to the phone from now on. */
  installGeolocation(page?: Navigator): boolean;
}

export function createPhonePosition(
  plugin: FindPlugin,
  { local, note, isAndroid }: { local: TextStore; note: Note; isAndroid: boolean },
): PhonePosition {
  let last: SavedFix | null = null;
  // Only Android is told the place for its declination; elsewhere this starts as true and the step
  // is skipped.
  let knowsNorth = !isAndroid;

  function remember({ coords, timestamp }: GeolocationPosition): void {
    const { latitude: lat, longitude: lon, accuracy: acc, altitude: alt } = coords;
    // One a second comes while the map follows: they would push all else out of the log.
    if (!last) note('fix', `${lat.toFixed(5)}, ${lon.toFixed(5)} ±${Math.round(acc)} m`);
    last = { lat, lon, acc, alt, t: timestamp };
    local.write(FIX_KEY, JSON.stringify(last));
    if (knowsNorth) return;
    // Set before the call, so that fixes arriving meanwhile do not repeat it. A rejection sets it
    // back, and the next fix tries again.
    knowsNorth = true;
    const own = plugin('VelmoraNative');
    own?.setDeclinationAt?.({ lat, lon, alt: alt ?? 0 }).catch(() => {
      knowsNorth = false;
    });
  }

  return {
    savedFix: () => last ?? readFix(local),
    // First tries to replace the whole property, then to overwrite the functions of the object
    // there. Each way counts only if reading back gives the new one.
    installGeolocation(page = navigator) {
      const service = plugin('Geolocation');
      if (!service) return false;
      const own = makeNativeGeolocation(service as GeolocationPlugin, { remember, note });
      try {
        Object.defineProperty(page, 'geolocation', { value: own, configurable: true });
        if (page.geolocation === own) return true;
      } catch {
        // Some web views guard the property, and none of them its functions.
      }
      try {
        Object.assign(page.geolocation, own);
        return page.geolocation.watchPosition === own.watchPosition;
      } catch {
        return false;
      }
    },
  };
}

/**
 * Number.isFinite is false for undefined too, so a missing or broken entry gives null. Only `lat`
 * and `lon` are checked.
 */
function readFix(local: TextStore): SavedFix | null {
  const fix = parsed(local.read(FIX_KEY) ?? '') as SavedFix | null;
  return Number.isFinite(fix?.lat) && Number.isFinite(fix?.lon) ? fix : null;
}
