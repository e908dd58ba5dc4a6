// The locate button: finds the user, keeps the map on them, and turns it with their compass. What they do
// with the camera in the meantime decides how long.
import { MathUtils, type PerspectiveCamera, type Vector3 } from 'three';
import { h } from '../../core/dom.ts';
import type { Translate } from '../../core/language/i18n.ts';
import { easeShare } from '../../geo/ease.ts';
import { angleDiff } from '../camera/angles.ts';
import type { Flight } from '../camera/flight.ts';
import type { PhoneBridge } from '../ports/phone.ts';
import {
  bearingOf,
  classifyMove,
  compassPoor,
  createHeadingFilter,
  type FollowEvent,
  type FollowPose,
  type FollowState,
  faceBearing,
  HEAD_FRESH_EVENT_MS,
  HEAD_FRESH_MS,
  measureMove,
  nextState,
  poseOf,
  TAU_POS,
  TAU_TURN,
} from './follow-rules.ts';
import type { HeadingReading } from './heading.ts';
import type { PositionFix } from './position-fix.ts';
import { createPositionWatch } from './position-watch.ts';
import { watchSteering } from './steering.ts';
import './calibration-hint.css';

/** Only camera and look point must be there. */
export interface FollowHooks {
  readonly camera: Pick<PerspectiveCamera, 'position' | 'lookAt'>;
  readonly target: Vector3;
  readonly button?: HTMLElement;
  /** Asks for a position and flies there: true once it does. Tells the user why it does not. */
  locate?(): boolean | Promise<boolean>;
  onFix?(fix: PositionFix): void;
  /** The latest position in the range's frame; null off the range. */
  meWorld?(): { readonly x: number; readonly z: number } | null;
  /** Of the ground as drawn; NaN where none is loaded. */
  groundY?(x: number, z: number): number;
  flight?(): Pick<Flight, 'arc'> | null;
  /** How often the map was sent to a place: whoever asks for another one wants to stay there. */
  departures?(): number;
  onHeading?(degrees: number): void;
  readonly watchHeading?: PhoneBridge['watchHeading'];
  geolocation?(): Geolocation | undefined;
  /** Where a press takes the camera. */
  readonly surfaces?: readonly Node[];
  /** Asks for a step, which tells whether the camera moved. */
  wake?(): void;
  toast?(text: string): void;
  readonly t?: Translate;
  readonly hintHost?: HTMLElement;
  isPhone?(): boolean;
  onState?(state: FollowState): void;
  now?(): number;
}

export interface Follow {
  readonly state: FollowState;
  readonly calibrating: boolean;
  /** The button's. */
  press(): void;
  /** Once a frame, before the camera's controls. True when it moved the camera. */
  step(now: number): boolean;
  /** The look point is kept on the user. */
  isTracking(): boolean;
  startHeading(fromTap?: boolean): void;
  headingLive(): boolean;
  /** Smoothed degrees, or NaN. */
  heading(): number;
  /** The answer takes it up again where it was, once the flight that is under way has ended. */
  stop(): () => void;
  _debug(): Readonly<Record<string, unknown>>;
}

const CALIBRATE = 'Compass inaccurate: wave your phone in a figure 8 to calibrate it';
const NO_COMPASS = 'No compass heading from this device, so the map cannot turn with it';

function labelOf(state: FollowState, hasCompass: boolean): string {
  if (state === 'off') return 'find my position';
  if (state === 'locating') return 'finding your position…';
  if (state === 'heading') return 'the map turns with your compass; tap to stop turning';
  return hasCompass
    ? 'following your position; tap to turn the map with your compass'
    : 'following your position; tap to centre on it';
}

/** Metres, across and up, and degrees that nobody sees. */
const NEAR_M = 0.3;
const NEAR_UP_M = 0.5;
const NEAR_DEG = 0.15;
/** Metres; a look point this far off comes from another range, and jumps. */
const JUMP_M = 20_000;

export function createFollow(hooks: FollowHooks): Follow {
  const { camera, target, button, t = (key) => key, now = () => performance.now() } = hooks;
  const isSteered = watchSteering(hooks.surfaces ?? [], now, () => {
    base = null;
  });
  const filter = createHeadingFilter();
  let state: FollowState = 'off';
  let stepMs: number | undefined;
  /** The pose of the last frame, and that from which a gesture or a turn set out. */
  let last: FollowPose | null = null;
  let base: FollowPose | null = null;
  let locateGen = 0;
  /** As many as there were when the present state began. */
  let departures: number | undefined;
  let reading: (HeadingReading & { readonly atMs: number }) | null = null;
  let stopHeading: (() => void) | null = null;
  let isFromTap = false;
  let isPoor = false;
  let hint: HTMLElement | null = null;

  const isTracking = () => state === 'follow' || state === 'heading';
  /** As after a pause: the map follows somebody whose place is not known any more. */
  const isLost = () => isTracking() && hooks.meWorld?.() === null;

  const watch = createPositionWatch(
    () => hooks.geolocation?.(),
    (fix) => {
      hooks.onFix?.(fix);
      if (isTracking()) hooks.wake?.();
    },
  );

  function headingLive(): boolean {
    if (!reading) return false;
    const freshMs = reading.source === 'ios-corelocation' ? HEAD_FRESH_EVENT_MS : HEAD_FRESH_MS;
    return now() - reading.atMs < freshMs;
  }

  function render(): void {
    if (!button) return;
    for (const each of ['locating', 'follow', 'heading']) {
      button.classList.toggle(`loc-${each}`, each === state);
    }
    button.ariaPressed = String(isTracking());
    const label = t(labelOf(state, headingLive()));
    if (button.ariaLabel !== label) button.ariaLabel = label;
  }

  function syncHint(): void {
    isPoor = compassPoor(reading?.accuracy ?? null, reading?.status ?? null, isPoor);
    const isWanted = isPoor && isTracking() && headingLive();
    if (!hint && isWanted && hooks.hintHost) {
      hint = h('div', 'g-read told', t(CALIBRATE));
      hint.id = 'calHint';
      hint.role = 'status';
      hooks.hintHost.append(hint);
    }
    if (hint) hint.hidden = !isWanted;
  }

  function set(next: FollowState): void {
    if (next === state) return;
    state = next;
    base = last = null;
    departures = hooks.departures?.();
    render();
    syncHint();
    hooks.onState?.(state);
    hooks.wake?.();
  }

  const fire = (event: FollowEvent) => set(nextState(state, event, { heading: headingLive() }));

  async function locate(): Promise<void> {
    const gen = ++locateGen;
    let isOnTheWay = false;
    try {
      isOnTheWay = (await hooks.locate?.()) === true;
    } catch (error) {
      console.warn('locate', error);
    }
    if (state !== 'locating' || gen !== locateGen) return;
    fire(isOnTheWay ? 'located' : 'failed');
  }

  function heard(news: HeadingReading): void {
    reading = { ...news, atMs: now() };
    const smoothed = filter.push(news.screenHeading, reading.atMs);
    hooks.onHeading?.(smoothed);
    syncHint();
    if (state === 'follow') render(); // its label tells whether there is a compass
    if (state === 'heading') hooks.wake?.();
  }

  function startHeading(fromTap = false): void {
    // A browser may have refused a watch that no tap began: one tap may try again.
    if (!hooks.watchHeading || (stopHeading && (reading || !fromTap || isFromTap))) return;
    stopHeading?.();
    isFromTap = fromTap;
    stopHeading = hooks.watchHeading(heard, { fromTap });
  }

  /** What a gesture or the turn to north has done so far. */
  function judge(pose: FollowPose): void {
    base ??= last ?? pose;
    last = pose;
    const { pan, rotate } = classifyMove(measureMove(base, pose));
    if (pan) fire('pan');
    else if (rotate) fire('rotate');
  }

  function goToUser(seconds: number): boolean {
    const me = hooks.meWorld?.();
    if (!me) return false;
    const groundY = hooks.groundY?.(me.x, me.z) ?? Number.NaN;
    const [dx, dz] = [me.x - target.x, me.z - target.z];
    const dy = Number.isFinite(groundY) ? groundY - target.y : 0;
    const across = Math.hypot(dx, dz);
    if (across <= NEAR_M && Math.abs(dy) <= NEAR_UP_M) return false;
    const share = across > JUMP_M ? 1 : easeShare(seconds, TAU_POS);
    for (const point of [camera.position, target]) {
      point.x += share * dx;
      point.y += share * dy;
      point.z += share * dz;
    }
    return true;
  }

  function turnWithCompass(seconds: number): boolean {
    if (state !== 'heading' || !headingLive()) return false;
    const bearing = bearingOf(camera.position, target);
    const error = angleDiff(filter.value, bearing);
    if (Math.abs(error) <= NEAR_DEG) return false;
    faceBearing(camera.position, target, bearing + error * easeShare(seconds, TAU_TURN));
    return true;
  }

  render();
  return {
    get state() {
      return state;
    },
    get calibrating() {
      return hint?.hidden === false;
    },

    press() {
      startHeading(true);
      if (isLost()) set('off');
      if (state === 'off') {
        watch.start();
        fire('press');
        void locate();
      } else if (state === 'follow' && !headingLive()) {
        base = null;
        hooks.wake?.();
        if (hooks.isPhone?.()) hooks.toast?.(t(NO_COMPASS));
      } else fire('press');
    },

    step(nowMs) {
      const sinceMs = stepMs === undefined ? 1000 / 60 : nowMs - stepMs;
      const seconds = MathUtils.clamp(sinceMs / 1000, 0, 0.5);
      stepMs = nowMs;
      if (!isTracking()) return false;
      if (hooks.departures?.() !== departures) {
        fire('pan');
        return false;
      }
      const flight = hooks.flight?.();
      if (flight && !flight.arc) {
        last = null; // on the way to the user
        return false;
      }
      judge(poseOf(camera.position, target));
      if (flight || isSteered() || !isTracking()) return false;
      base = null;
      const hasGone = goToUser(seconds);
      const hasTurned = turnWithCompass(seconds);
      if (hasGone || hasTurned) camera.lookAt(target);
      last = poseOf(camera.position, target);
      return hasGone || hasTurned;
    },

    isTracking: () => isTracking() && !isLost(),
    startHeading,
    headingLive,
    heading: () => filter.value,
    stop() {
      const before = isTracking() ? state : 'off';
      set('off');
      return () => {
        if (state === 'off') set(before);
      };
    },

    _debug: () => ({
      state,
      departures,
      readingAtMs: reading?.atMs ?? null,
      source: reading?.source ?? '',
      accuracy: reading?.accuracy ?? null,
      poor: isPoor,
      watchId: watch.id,
      watching: watch.isWanted,
      steered: isSteered(),
    }),
  };
}
