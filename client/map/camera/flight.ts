// Camera flights, stepped inside the frame loop. Any press on the map ends one.
import type { Vector3 } from 'three';

export interface FlightOptions {
  /** Milliseconds for a short way; a long one takes a little more. */
  readonly dur?: number;
  /** Metres that the arc rises above the straight line. */
  readonly hop?: number;
}

interface Timed {
  readonly t0: number;
  readonly dur: number;
}

/** From one pose to another: camera p0 to p1, look point q0 to t1. */
export interface PoseFlight extends Timed {
  readonly p0: Vector3;
  readonly q0: Vector3;
  readonly p1: Vector3;
  readonly t1: Vector3;
  readonly hop: number;
  readonly arc?: undefined;
}

/** Sets the whole pose itself, from 0 to 1. */
export interface ArcFlight extends Timed {
  readonly arc: (eased: number) => void;
}

export type Flight = PoseFlight | ArcFlight;

/** A pose that the field plan looks ahead to: camera position and look point. */
export interface PlannedView {
  readonly cp: Vector3;
  readonly t: Vector3;
}
