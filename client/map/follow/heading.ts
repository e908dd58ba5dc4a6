// The device's compass heading.
import { isNumber } from '../../core/foreign-json.ts';
import { wrap360 } from '../camera/angles.ts';

export interface HeadingReading {
  /** Degrees clockwise from north, 0 up to 360: of the device, and of what is up on its screen. */
  readonly heading: number;
  readonly screenHeading: number;
  /** Degrees, null for unknown. */
  readonly accuracy: number | null;
  readonly reference: string;
  readonly source: string;
  /** 0 is unreliable, null says nothing. */
  readonly status: number | null;
  /** Milliseconds since 1970. */
  readonly t: number;
}

/** As a source tells it, in any range. */
export interface RawHeading {
  readonly heading: number;
  readonly accuracy?: number | null;
  readonly reference: string;
  readonly source: string;
  readonly status?: number | null;
}

interface SourceOptions {
  /** iOS lets a page ask for its sensors only within a tap. */
  readonly fromTap: boolean;
  /** Why nothing comes, for a log. */
  readonly note: (text: string) => void;
}

/** The answer ends it. */
export type HeadingSource = (
  heard: (raw: RawHeading) => void,
  options: SourceOptions,
) => () => void;

/** `orientation` is all that older browsers have. */
const screenAngle = (): number =>
  screen.orientation?.angle ?? (window as { orientation?: number }).orientation ?? 0;

/** The answer ends it. A phone app brings a `source` of its own. */
export function watchHeading(
  heard: (reading: HeadingReading) => void,
  { fromTap = false, note = (_: string) => {} }: Partial<SourceOptions> = {},
  source: HeadingSource = browserHeadings,
): () => void {
  let isStopped = false;
  function take({ heading, accuracy, reference, source, status }: RawHeading): void {
    if (isStopped || !isNumber(heading)) return;
    heard({
      heading: wrap360(heading),
      screenHeading: wrap360(heading + screenAngle()),
      accuracy: isNumber(accuracy) && accuracy >= 0 ? accuracy : null,
      reference,
      source,
      status: isNumber(status) ? status : null,
      t: Date.now(),
    });
  }
  const stop = source(take, { fromTap, note });
  return () => {
    isStopped = true;
    stop();
  };
}

/** With what only iOS tells. */
interface CompassEvent extends DeviceOrientationEvent {
  readonly webkitCompassHeading?: number;
  readonly webkitCompassAccuracy?: number;
}

function rawHeading(event: CompassEvent): RawHeading | null {
  const { absolute, alpha, webkitCompassHeading, webkitCompassAccuracy } = event;
  if (isNumber(webkitCompassHeading)) {
    return {
      heading: webkitCompassHeading,
      accuracy: webkitCompassAccuracy,
      reference: 'magnetic',
      source: 'webkitCompassHeading',
    };
  }
  if (!absolute || !isNumber(alpha)) return null;
  return { heading: 360 - alpha, reference: 'unknown', source: 'deviceorientationabsolute' };
}

type Permission = { requestPermission?(): Promise<string> };

/** What all web views know. */
export const browserHeadings: HeadingSource = (heard, { fromTap, note }) => {
  const life = new AbortController();
  const stop = () => life.abort();
  if (!('DeviceOrientationEvent' in window)) {
    note('no DeviceOrientation in this browser');
    return stop;
  }
  const type =
    'ondeviceorientationabsolute' in window ? 'deviceorientationabsolute' : 'deviceorientation';
  function hear(event: Event): void {
    const raw = rawHeading(event as CompassEvent);
    if (raw) heard(raw);
  }
  const listen = () => window.addEventListener(type, hear, { signal: life.signal });

  listen(); // other browsers have the question too, and tell without it
  const sensors = DeviceOrientationEvent as Permission;
  if (!sensors.requestPermission) return stop;
  if (!fromTap) {
    note('iOS asks for motion access from a tap');
    return stop;
  }
  sensors.requestPermission().then(
    (answer) => {
      if (answer === 'granted') listen();
      else note(`motion permission ${answer}`);
    },
    (error: Error) => note(error.message),
  );
  return stop;
};
