// How a measurement hands over its figures.

export interface Figure {
  readonly name: string;
  /** Begins with the number that tells which of several runs is the middle one. */
  readonly value: string;
}

/**
 * Runs `measure` as often as is wanted, and prints its figures at once. Whatever the runs may share, such as a
 * page that has started, is made before.
 */
export type Take = (measure: () => readonly Figure[] | Promise<readonly Figure[]>) => Promise<void>;

export type Bench = (take: Take) => Promise<void>;
