/** Asks before something goes that is nowhere else. */
export const mayDelete = (name: string): boolean => confirm(`Delete "${name}" from this phone?`);
