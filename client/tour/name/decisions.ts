// Decisions that stay what they were while their value is close to the line: a title that flickers with each
// stroke is read by nobody.

/** What was decided, by name; only what was asked. */
export interface NameSides {
  own?: boolean;
  share?: boolean;
  freeDown?: boolean;
  freeShare?: boolean;
  loop?: boolean;
  back?: boolean;
  /** Of the difficulty, once the finest ground has told it. */
  band?: number;
}

type Decision = Exclude<keyof NameSides, 'band'>;

export type Decide = (name: Decision, value: number, threshold: number, margin: number) => boolean;

export function decider(before: NameSides, now: NameSides): Decide {
  return (name, value, threshold, margin) => {
    const isClose = Math.abs(value - threshold) < margin;
    const decided = (isClose ? before[name] : undefined) ?? value >= threshold;
    now[name] = decided;
    return decided;
  };
}
