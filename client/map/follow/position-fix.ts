// Where the device says it is.
import { browserRuntime, type Clock } from '../../core/runtime.ts';

/** Null is what it does not tell. */
export interface PositionFix {
  readonly lon: number;
  readonly lat: number;
  /** Metres, as are the next two. */
  readonly acc: number;
  readonly alt: number | null;
  readonly altAcc: number | null;
  /** Degrees clockwise from north that it moves toward, and metres a second. */
  readonly heading: number | null;
  readonly speed: number | null;
  /** Milliseconds since 1970. */
  readonly fixAt: number | null;
}

/**
 * Of a single fix. A coarse one may come from the network address, and be kilometres off. Without a network, a
 * receiver that was off takes most of a minute.
 */
const FIX_OPTS: PositionOptions = {
  enableHighAccuracy: true,
  timeout: 60_000,
  maximumAge: 5000,
};

/** Some phones first tell where they were last, whatever they are asked: a first fix that is so old. */
export const REMEMBERED_MS = 10_000;

const finite = (value: number | null | undefined) =>
  value !== undefined && Number.isFinite(value) ? value : null;

export const fixOf = ({ coords, timestamp }: GeolocationPosition): PositionFix => ({
  lon: coords.longitude,
  lat: coords.latitude,
  acc: coords.accuracy,
  alt: finite(coords.altitude),
  altAcc: finite(coords.altitudeAccuracy),
  heading: finite(coords.heading),
  speed: finite(coords.speed),
  fixAt: finite(timestamp),
});

/** A device that was woken, by its user or by being asked, may not know for so long, and is asked again. */
const WAKING_MS = 10_000;
const AGAIN_MS = 1000;

/** Rejects with the browser's `code`: 1 refused, 2 unavailable, 3 too late; 0 where nobody can be asked. */
export function getFix(
  options = FIX_OPTS,
  service: Geolocation | undefined = navigator.geolocation,
  clock: Pick<Clock, 'ticksMs' | 'after'> = browserRuntime,
): Promise<PositionFix> {
  return new Promise((resolve, reject) => {
    if (!service) {
      reject(Object.assign(new Error('no geolocation'), { code: 0 }));
      return;
    }
    const life = new AbortController();
    let wokenMs = clock.ticksMs();
    const ask = () => service.getCurrentPosition(found, failed, options);

    function found(at: GeolocationPosition): void {
      life.abort();
      resolve(fixOf(at));
    }
    function failed(error: GeolocationPositionError): void {
      if (document.hidden) return; // nobody is looked for then: `seen` asks anew
      const isWaking = clock.ticksMs() - wokenMs < WAKING_MS;
      if (isWaking && error.code !== error.PERMISSION_DENIED) {
        clock.after(AGAIN_MS, ask);
        return;
      }
      life.abort();
      reject(error);
    }
    const seen = () => {
      if (document.hidden) return;
      wokenMs = clock.ticksMs();
      ask();
    };
    document.addEventListener('visibilitychange', seen, { signal: life.signal });
    ask();
  });
}
