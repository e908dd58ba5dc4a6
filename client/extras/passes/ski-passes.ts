// The ski passes that somebody may have, as the rest of the page asks for them.
import type { Pass } from './pass.ts';

/** What the list tells of a pass before its own file is read. */
export interface ListedPass {
  readonly id: string;
  readonly file: string;
  readonly name: string;
  readonly short?: string;
  readonly season?: string;
  /** "lifts" for a list of single lifts. */
  readonly kind?: string;
  readonly region?: string;
  /** ISO code. */
  readonly country?: string;
  readonly keywords?: string | readonly string[];
}

/** Both reject while a file can't be read, which is asked for again the next time. */
export interface SkiPasses {
  listPasses(): Promise<readonly ListedPass[]>;
  /** Null for an unknown pass. */
  loadPass(id: string): Promise<Pass | null>;
}
