// What the readings of the main line and of a variant share.

import type { TourStroke } from '../../route/document/types.ts';
import type { LegDesk } from '../legs/leg-desk.ts';
import type { EditorContext } from '../rooms.ts';
import type { PaintReader } from './read-paint.ts';
import type { createReadingDesk } from './reading-desk.ts';
import type { StrokeStamp } from './stroke-records.ts';

type ReadingDesk = ReturnType<typeof createReadingDesk>;

export interface ReadingTools extends PaintReader {
  readonly ctx: EditorContext;
  openDesk(
    generation: number,
    work: Pick<LegDesk, 'doc' | 'vid'> & { readonly after: number },
  ): ReadingDesk;
  stamp(desk: ReadingDesk): StrokeStamp;
  /** Says so, and leaves the tour as it was. */
  failed(stroke: TourStroke | undefined, error: unknown): void;
  /** Puts a finished reading in place of the old line, which moves into it on the map. */
  landed(vid: string, commit: () => void): void;
}
