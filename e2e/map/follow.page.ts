// Runs in the page: following with made-up positions, and a clock that moves with the frames.
import { PerspectiveCamera, Vector3 } from 'three';
import { createFollow, type FollowHooks } from '../../client/map/follow/follow.ts';
import type { FollowState } from '../../client/map/follow/follow-rules.ts';
import { type HeadingReading, watchHeading } from '../../client/map/follow/heading.ts';

const camera = new PerspectiveCamera();
const target = new Vector3();
const map = document.createElement('div');
map.id = 'map';
map.style.cssText = 'position:fixed;inset:0 0 50% 0';
const button = document.createElement('button');
const panel = document.createElement('input');
panel.style.cssText = 'position:fixed;inset:60% 0 0 0';
document.body.append(map, button, panel);

let nowMs = 1000;
let me: { x: number; z: number } | null = null;
let flight: ReturnType<NonNullable<FollowHooks['flight']>> = null;
let departures = 0;
let answers: ((found: boolean) => void)[] = [];
let told: string[] = [];
let isPhone = false;
/** By watch id, from 0. */
const watches = new Map<number, PositionCallback>();
let errors: PositionErrorCallback[] = [];
let watchCount = 0;
let goOn = () => {};

const geolocation = {
  watchPosition(heard: PositionCallback, failed: PositionErrorCallback) {
    watches.set(watchCount, heard);
    errors.push(failed);
    return watchCount++;
  },
  clearWatch: (id: number) => void watches.delete(id),
} as Geolocation;

const hooks: FollowHooks = {
  camera,
  target,
  button,
  locate: () => new Promise((answer) => answers.push(answer)),
  onFix: ({ lon, lat }) => {
    me = { x: lon, z: lat };
  },
  meWorld: () => me,
  groundY: () => 1000,
  flight: () => flight,
  departures: () => departures,
  watchHeading,
  geolocation: () => geolocation,
  surfaces: [map],
  toast: (text) => void told.push(text),
  hintHost: document.body,
  isPhone: () => isPhone,
  now: () => nowMs,
};
const follow = createFollow(hooks);

/** A fresh view, 1000 m north of a camera that looks down at 45 degrees; nothing is followed. */
export function look(): void {
  follow.stop();
  nowMs += 10_000;
  me = null;
  told = [];
  answers = [];
  errors = [];
  flight = null;
  target.set(0, 1000, 0);
  camera.position.set(0, 2000, 1000);
}

export const press = () => follow.press();
export const stop = () => void (goOn = follow.stop());
export const resume = () => goOn();

export async function answer(request: number, found: boolean): Promise<FollowState> {
  answers[request](found);
  await new Promise((next) => setTimeout(next));
  return follow.state;
}

/** Positions stand for metres here: east and south. */
export function fix(x: number, z: number): number {
  const coords = { longitude: x, latitude: z, accuracy: 5 } as GeolocationCoordinates;
  for (const heard of watches.values()) heard({ coords, timestamp: 0 } as GeolocationPosition);
  return watches.size;
}

export function deny(): void {
  errors.at(-1)?.({ code: 1, PERMISSION_DENIED: 1 } as GeolocationPositionError);
}

/** To a place, or around the one looked at. */
export function fly(way: 'there' | 'around'): void {
  if (way === 'there') departures++;
  flight = way === 'there' ? {} : { arc() {} };
}

export function land(): void {
  flight = null;
}

/** Somebody else moves the view, a little in each frame. */
export function move(frames: number, east: number, turn: number, zoom = 1): FollowState {
  const offset = new Vector3();
  for (let frame = 0; frame < frames; frame++) {
    target.x += east / frames;
    offset.set(0, 1000, 1000).applyAxisAngle(new Vector3(0, 1, 0), (-turn * Math.PI) / 180);
    offset.multiplyScalar(1 + ((zoom - 1) * (frame + 1)) / frames);
    camera.position.addVectors(target, offset);
    follow.step((nowMs += 1000 / 60));
  }
  return follow.state;
}

export function pass(ms: number) {
  let moved = 0;
  for (const end = nowMs + ms; nowMs < end - 1; ) moved += +follow.step((nowMs += 1000 / 60));
  const { x, y, z } = camera.position;
  const hint = document.getElementById('calHint');
  return {
    state: follow.state,
    moved,
    target: target.toArray().map(Math.round),
    offset: [x - target.x, y - target.y, z - target.z].map(Math.round),
    button: [button.className, button.ariaPressed, button.ariaLabel],
    hint: hint && !hint.hidden ? hint.textContent : null,
    told,
  };
}

export function setPhone(on: boolean): void {
  isPhone = on;
}

/** As a browser tells the device's turn; `accuracy` as only iOS does. */
export function turnDevice(heading: number, accuracy?: number): void {
  const absolute = { absolute: true, alpha: 360 - heading };
  const event = new DeviceOrientationEvent('deviceorientationabsolute', absolute);
  const ios = { webkitCompassHeading: heading, webkitCompassAccuracy: accuracy };
  window.dispatchEvent(accuracy === undefined ? event : Object.assign(event, ios));
}

export function hide(hidden: boolean): number {
  Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
  return watches.size;
}

/** What the browser's own events become on a screen that is turned by so many degrees. */
export function readHeadings(screenAngle: number): Omit<HeadingReading, 't'>[] {
  Object.defineProperty(screen, 'orientation', { value: { angle: screenAngle } });
  const readings: Omit<HeadingReading, 't'>[] = [];
  const end = watchHeading(({ t, ...reading }) => readings.push(reading));
  turnDevice(350);
  turnDevice(-10, -1);
  window.dispatchEvent(new DeviceOrientationEvent('deviceorientationabsolute', { alpha: 20 }));
  end();
  turnDevice(10);
  return readings;
}

/** Asks as on iOS, where sensors need a permission. */
export async function askSensors(fromTap: boolean, permission: string): Promise<string[]> {
  Object.assign(DeviceOrientationEvent, { requestPermission: async () => permission });
  const notes: string[] = [];
  watchHeading(() => {}, { fromTap, note: (text) => void notes.push(text) });
  await new Promise((next) => setTimeout(next));
  return notes;
}
