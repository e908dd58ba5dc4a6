// How far from a place a flight to it ends, and how steeply it looks down on it.

const BY_KIND: Readonly<Record<string, number>> = {
  peak: 7000,
  ski: 11_000,
  town: 9000,
  village: 7000,
  hut: 4500,
  glacier: 8000,
  valley: 20_000,
  pass: 5000,
  lake: 5000,
};

/** Metres to the look point. */
export const flyDist = (kind: string): number => BY_KIND[kind] ?? 8000;

/**
 * Radians from straight down. Hardly any slope is as steep as this line of sight, so no ridge in front hides a valley,
 * whichever way the map is turned. Leaning by 66 degrees, it would hide one place in five.
 */
export const INTO_VALLEYS_RAD = 0.8;
