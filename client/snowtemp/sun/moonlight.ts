// How much of the moon's light falls on a slope at an instant.
import { clamp } from '../../core/clamp.ts';
import { moonIllumination, moonPosition } from '../../core/days/moon.ts';
import { incidence, type Site } from '../model/fluxes.ts';

/** Degrees over which a rising moon gains its light. */
const MOONRISE_DEG = 5;
const RAD = Math.PI / 180;

export interface Moonlight {
  /** Lit share of the disc. */
  readonly fraction: number;
  /** 0 to 1; 0 on a slope that looks away, or lies behind higher ground. */
  on(slope: Pick<Site, 'slope' | 'aspect' | 'horizon'>): number;
}

/** One place serves a whole line. */
export function moonlightAt(ms: number, place: Pick<Site, 'lat' | 'lon'> | undefined): Moonlight {
  const { fraction } = moonIllumination(ms);
  const moon = place && moonPosition(ms, place.lat, place.lon);
  const strength = moon ? fraction * clamp(moon.el / MOONRISE_DEG, 0, 1) : 0;
  return {
    fraction,
    on: (slope) => (strength && incidence(moon!.el * RAD, moon!.az * RAD, slope) ? strength : 0),
  };
}
