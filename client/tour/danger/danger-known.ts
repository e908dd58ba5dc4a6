/** How far the avalanche danger of a stretch, or of a whole tour, is known. "unrated": nobody rates it. */
export type DangerKnown = 'known' | 'unrated' | 'reading' | 'unread';

/** Neither a service nor our estimate rates a sample: searched ground then has its steepness, and no risk. */
export const isUnrated = (risk: number, steepestDeg: number): boolean =>
  Number.isNaN(risk) && !Number.isNaN(steepestDeg);
