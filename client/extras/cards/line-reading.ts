// What the ground told of a line. The map drops ground that it no longer draws; a card goes on knowing it.
import type { LineFacts } from '../lines/line-facts.ts';
import type { DrawnLine } from '../lines/line-feature.ts';
import type { RouteSlopes } from '../lines/route-slopes.ts';

export interface LineReading {
  readonly facts: LineFacts<DrawnLine>;
  /** Of tours: null for none known, and missing until they have been measured. */
  readonly slopes?: RouteSlopes | null;
}

/** The newer of two readings, but for what it has lost. */
export function keepKnown(known: LineReading, now: LineReading): LineReading {
  const hasLostHeights = Number.isNaN(now.facts.top);
  const hasLostPieces = now.facts.pieces < known.facts.pieces;
  const hasLostSlopes = (now.slopes?.coverage ?? 0) < (known.slopes?.coverage ?? 0);
  return {
    facts: hasLostHeights || hasLostPieces ? known.facts : now.facts,
    slopes: hasLostSlopes ? known.slopes : now.slopes,
  };
}
