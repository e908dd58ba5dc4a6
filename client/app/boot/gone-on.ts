// Whether the map still looks at a place that the address names: places stay in the path when their panels close. Pure.
import { kmBetween } from '../../places/files/place-table.ts';

interface Point {
  readonly lon: number;
  readonly lat: number;
}

const NEAR_M = 3000;

/** `reach`: how many times as far as the camera a place may lie from where it looks. */
export const hasGoneOn = (
  place: Point,
  { d = 0, ...view }: Point & { readonly d?: number },
  reach = 1,
): boolean => 1000 * kmBetween(place, view) > Math.max(reach * d, NEAR_M);
