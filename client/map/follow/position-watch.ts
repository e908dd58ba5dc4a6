// The device's positions, for as long as the page can be seen.
import { fixOf, type PositionFix } from './position-fix.ts';

/** The interval is for the phone app's own positions. */
const OPTIONS: PositionOptions & { interval: number; minimumUpdateInterval: number } = {
  enableHighAccuracy: true,
  maximumAge: 5000,
  timeout: 30_000,
  interval: 1000,
  minimumUpdateInterval: 1000,
};

export interface PositionWatch {
  /** Null while none runs. */
  readonly id: number | null;
  readonly isWanted: boolean;
  start(): void;
}

/** `service` is asked each time: the phone app puts its own in place of the browser's. */
export function createPositionWatch(
  service: () => Geolocation | undefined,
  heard: (fix: PositionFix) => void,
): PositionWatch {
  let id: number | null = null;
  let isWanted = false;

  function pause(): void {
    if (id !== null) service()?.clearWatch(id);
    id = null;
  }

  /** Whoever asks for a single position tells the user. A refused watch is over, but may be started anew. */
  function failed({ code, PERMISSION_DENIED }: GeolocationPositionError): void {
    if (code === PERMISSION_DENIED) pause();
  }

  function start(): void {
    isWanted = true;
    id ??= service()?.watchPosition((fix) => heard(fixOf(fix)), failed, OPTIONS) ?? null;
  }

  document.addEventListener('visibilitychange', () => {
    if (document.hidden) pause();
    else if (isWanted) start();
  });

  return {
    get id() {
      return id;
    },
    get isWanted() {
      return isWanted;
    },
    start,
  };
}
