/** Clockwise from north. */
export const POINTS = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW'] as const;

/** The nearest of eight compass points; half way between two, the later one clockwise. */
export const compass8 = (deg: number) => POINTS[Math.round((((deg % 360) + 360) % 360) / 45) % 8];
