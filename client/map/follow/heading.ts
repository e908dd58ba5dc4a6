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

/**
 * Where somebody looks who holds the phone: degrees clockwise from north. What is up on the screen tells it for a
 * phone that lies flat, and points at the sky once it is raised: then the phone's back does. `screenDeg` is how far
 * the picture is turned on the phone.
 */
export function facing(
  { alpha, beta, gamma }: Pick<DeviceOrientationEvent, 'alpha' | 'beta' | 'gamma'>,
  screenDeg: number,
): number {
  const [a, b, c, turn] = [alpha, beta, gamma, screenDeg].map(
    (deg) => ((deg ?? 0) * Math.PI) / 180,
  );
  const [sinA, cosA, sinB, cosB] = [Math.sin(a), Math.cos(a), Math.sin(b), Math.cos(b)];
  const [sinC, cosC] = [Math.sin(c), Math.cos(c)];
  // East and north of the phone's right and upper edge, and of its back.
  const right = [cosA * cosC - sinA * sinB * sinC, sinA * cosC + cosA * sinB * sinC];
  const top = [-sinA * cosB, cosA * cosB];
  const back = [-cosA * sinC - sinA * sinB * cosC, -sinA * sinC + cosA * sinB * cosC];
  const [east, north] = [0, 1].map(
    (axis) => Math.sin(turn) * right[axis] + Math.cos(turn) * top[axis] + back[axis],
  );
  return wrap360((Math.atan2(east, north) * 180) / Math.PI);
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
  const turned = screenAngle();
  return {
    heading: facing(event, turned) - turned,
    reference: 'unknown',
    source: 'deviceorientationabsolute',
  };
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
