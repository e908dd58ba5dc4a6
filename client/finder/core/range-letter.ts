/** By which the rankings name a range. */
export const rangeLetter = (region: unknown): 'a' | 'p' => (region === 'pyrenees' ? 'p' : 'a');
