// The north button's needle, which floats: it trails the view's heading and swings past it a little.
// Angles grow clockwise on the screen; positions are the range's frame (x east, z south).
import { MathUtils, type Vector3Like } from 'three';
import { t } from '../../core/language/i18n.ts';
import { compass8 } from '../../geo/compass.ts';
import { shortWay } from './angles.ts';
import type { CompassDial } from './compass-dial.ts';

const { clamp, degToRad, radToDeg } = MathUtils;

interface Spring {
  /** Radians a second, of the undamped swing. */
  readonly rate: number;
  /** 1 does not swing past its goal. */
  readonly damping: number;
}

const NEEDLE: Spring = { rate: (2 * Math.PI) / 0.6, damping: 0.58 };
const CARD: Spring = { rate: 17, damping: 0.9 };
/** Pixels downward for each radian a second that the camera climbs, and at most. */
const BOB = -38;
const MOST_BOB = 2.5;
/** The part of the needle's turn that the light on the glass makes. */
const SHEEN = 0.4;
const LONGEST_S = 0.05;

/** Degrees that the needle is turned to point north, -180 to 180. */
export function compassRotation(view: {
  readonly camera: Vector3Like;
  readonly target: Vector3Like;
}): number {
  const east = view.target.x - view.camera.x;
  const north = view.camera.z - view.target.z;
  return -radToDeg(Math.atan2(east, north)) || 0; // never minus zero
}

/** Where the view looks when the needle is turned so far. */
export const facedLetter = (degrees: number): string => compass8(-degrees);

const pull = ({ rate, damping }: Spring, error: number, speed: number) =>
  rate * rate * error - 2 * damping * rate * speed;

const tenth = (value: number) => Math.round(10 * value) / 10 || 0;

export class Compass {
  /** Without any motion of its own. */
  readonly reduced: boolean;
  readonly #dial: CompassDial;
  #letter = '';
  #drawn = '';
  // Radians and radians a second.
  #angle = 0;
  #speed = 0;
  #sheenAngle = 0;
  // Pixels and pixels a second.
  #bob = 0;
  #bobSpeed = 0;
  /** Of the camera above the look point, and when that was. */
  #pitch: number | undefined;
  #lastMs: number | undefined;

  constructor(dial: CompassDial, { reduced = false } = {}) {
    this.reduced = reduced;
    this.#dial = dial;
  }

  /** Once in each drawn frame. True while another is wanted. */
  update(
    camera: { readonly position: Vector3Like },
    target: Vector3Like,
    now = performance.now(),
  ): boolean {
    const degrees = compassRotation({ camera: camera.position, target });
    this.#letter = facedLetter(degrees);
    if (this.reduced) {
      this.drawNeedle(degrees, 0);
      return false;
    }
    const seconds =
      this.#lastMs === undefined ? 1 / 60 : clamp((now - this.#lastMs) / 1000, 0, LONGEST_S);
    this.#lastMs = now;
    const bobGoal = this.#bobGoal(camera.position, target, seconds);
    this.#bobSpeed += pull(CARD, bobGoal - this.#bob, this.#bobSpeed) * seconds;
    this.#bob += this.#bobSpeed * seconds;

    const goal = degToRad(degrees);
    const error = shortWay(goal - this.#angle);
    this.#speed += pull(NEEDLE, error, this.#speed) * seconds;
    this.#angle = shortWay(this.#angle + this.#speed * seconds);

    const isTurning = Math.abs(this.#speed) > 0.02;
    const isSettling =
      Math.abs(error) > 0.002 ||
      isTurning ||
      Math.abs(this.#bob) > 0.12 ||
      Math.abs(this.#bobSpeed) > 0.4 ||
      Math.abs(bobGoal) > 0.12;
    if (!isSettling) {
      this.#angle = goal;
      this.#speed = this.#bob = this.#bobSpeed = 0;
    }
    if (isTurning) this.#sheenAngle += this.#speed * seconds * SHEEN;
    this.drawNeedle(radToDeg(this.#angle), this.#bob, degrees);
    return isSettling;
  }

  /** `bob` is pixels downward; the letter stands upright once the needle is at `targetDegrees`. */
  drawNeedle(degrees: number, bob: number, targetDegrees = degrees): void {
    const [needle, down, upright, sheen] = [
      degrees,
      bob,
      targetDegrees,
      radToDeg(this.#sheenAngle),
    ].map(tenth);
    const letter = this.#letter;
    const key = `${needle} ${down} ${upright} ${sheen} ${letter}`;
    if (key === this.#drawn) return;
    this.#drawn = key;
    this.#dial.draw({
      needle,
      letterTurn: -upright,
      sheen,
      bob: down,
      letter: letter && t(letter),
    });
  }

  #bobGoal(camera: Vector3Like, target: Vector3Like, seconds: number): number {
    const across = Math.hypot(camera.x - target.x, camera.z - target.z);
    const pitch = Math.atan2(camera.y - target.y, across);
    const before = this.#pitch ?? pitch;
    this.#pitch = pitch;
    return seconds ? clamp((BOB * (pitch - before)) / seconds, -MOST_BOB, MOST_BOB) : 0;
  }
}
