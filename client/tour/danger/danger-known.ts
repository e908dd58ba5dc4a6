/** How far a stretch, or a whole tour, has been searched for avalanche danger. */
export type DangerKnown = 'known' | 'reading' | 'unread';

/** Neither a service nor our estimate rates a sample: searched ground then has its steepness, and no risk. */
export const isUnrated = (risk: number, steepestDeg: number): boolean =>
  Number.isNaN(risk) && !Number.isNaN(steepestDeg);
