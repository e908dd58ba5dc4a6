// What is to be said of the lines of a layer.
import type { LineFacts } from '../lines/line-facts.ts';
import type { DrawnLine } from '../lines/line-feature.ts';
import type { CardView } from './card-view.ts';

export interface Teller<Line extends DrawnLine = DrawnLine> {
  /** What kind of card it has. */
  heading(line: Line): string;
  /** Its name, empty for none, and what it is. */
  words(line: Line): readonly [name: string, ...what: string[]];
  view(line: Line, facts: LineFacts<DrawnLine>): CardView;
}
