// Where a new stroke runs over paint that is already there: it takes its place. Else the route would go to the end of
// the old paint, back, and the same way again.
import { distM } from '../line/distance.ts';

/** A sample of the paint: degrees, and the brush's radius in metres. */
export interface PaintSample {
  readonly lon: number;
  readonly lat: number;
  readonly rad: number;
}

/** Who begins this near to the end of the paint, in metres or radii, goes on from there. */
const GOES_ON = { metres: 150, radii: 2 };
/** Of the new stroke's length, the least that it gets on along the old one: it runs along it, not across. */
const ALONG = 0.5;

const apartM = (a: PaintSample, b: PaintSample) => distM(a.lon, a.lat, b.lon, b.lat);

/** The first and the last sample of `paint` in whose place `stroke` comes, or null where it goes a way of its own. */
export function paintedOver(
  paint: readonly PaintSample[],
  stroke: readonly PaintSample[],
): readonly [number, number] | null {
  const end = paint.at(-1);
  if (!end) return null;
  const [start] = stroke;
  const goesOn = apartM(start, end) <= Math.max(GOES_ON.metres, GOES_ON.radii * start.rad);
  // From the end a climb may well be skinned a second time: only the last metres can be meant.
  const begins = goesOn ? passes(paint, start).slice(-1) : passes(paint, start).reverse();
  for (const from of begins) {
    const to = from < paint.length - 1 ? followed(paint, stroke, from) : null;
    if (to !== null) return [from, to];
  }
  return null;
}

/** The nearest sample each time that the paint covers the place. */
function passes(paint: readonly PaintSample[], place: PaintSample): number[] {
  const found: number[] = [];
  let nearest = Infinity;
  for (const [i, sample] of paint.entries()) {
    const d = apartM(sample, place);
    if (d > sample.rad) nearest = Infinity;
    else if (d < nearest) {
      if (nearest < Infinity) found.pop();
      found.push(i);
      nearest = d;
    }
  }
  return found;
}

/** How far the stroke follows the paint: until it ends there, or reaches the end of the paint. */
function followed(
  paint: readonly PaintSample[],
  stroke: readonly PaintSample[],
  from: number,
): number | null {
  const last = paint.length - 1;
  let [at, paintM, strokeM] = [from, 0, 0];
  for (const [k, place] of stroke.entries()) {
    if (k) strokeM += apartM(stroke[k - 1], place);
    let [next, nearest] = [at, apartM(paint[at], place)];
    let aheadM = 0;
    for (let i = at + 1; i <= last && aheadM <= 2 * place.rad; i++) {
      aheadM += apartM(paint[i - 1], paint[i]);
      const d = apartM(paint[i], place);
      if (d < nearest) [next, nearest] = [i, d];
    }
    if (nearest > paint[next].rad) return null;
    for (; at < next; at++) paintM += apartM(paint[at], paint[at + 1]);
    if (at === last) break;
  }
  return paintM >= ALONG * strokeM ? at : null;
}
