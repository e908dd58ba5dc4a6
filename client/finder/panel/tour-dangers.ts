// Keeps the danger along the tours whose pages were opened. Their lines are read once, and no others are: a list has
// hundreds.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import type { LineSamples } from '../../bulletins/danger/line-danger.ts';
import { loadOnce } from '../../core/load-once.ts';
import { createKeptFiles, type KeptFiles } from '../../core/net/kept-files.ts';
import { type TourDanger, tourDanger } from '../../tour/danger/tour-danger.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import type { FinderTourPage } from '../page/ways.ts';
import type { FinderParts } from './finder-parts.ts';

/** Whoever moves a filter or steps through the list passes many a page by. */
const REST_MS = 300;

export interface TourDangers {
  /** What is known by now. */
  get(tour: FinderTour): TourDanger | null;
  /** As `get`, of the tour whose page shows: reads what is missing. */
  want(tour: FinderTour): TourDanger | null;
  /** Those whose lines were asked for. */
  readonly opened: Iterable<FinderTour>;
}

interface Known {
  /** What the danger was worked out from. */
  readonly from: readonly unknown[];
  readonly danger: TourDanger | null;
}

export function createTourDangers(
  parts: Pick<FinderParts, 'bulletin' | 'date' | 'runtime' | 'tourLine'>,
  pages: Pick<KeptFiles<FinderTourPage | null>, 'load' | 'hasFailed'>,
  changed: () => void,
): TourDangers {
  const opened = new Map<string, FinderTour>();
  const known = new Map<string, Known>();
  let bulletin: ShownBulletin | null = null;
  let last: FinderTour | null = null;
  let passBy = () => {};

  const lines = createKeptFiles<LineSamples | null>({
    nowMs: parts.runtime.nowMs,
    landed: changed,
    async read(key) {
      const tour = opened.get(key) as FinderTour;
      const page = tour.graph ? await pages.load(key) : null;
      if (pages.hasFailed(key)) throw new Error('the page of the tour is missing');
      return parts.tourLine(tour, page);
    },
  });

  const openBulletin = loadOnce(async () => {
    bulletin = await parts.bulletin();
    bulletin.listen(changed);
    changed();
  });

  function get({ key }: FinderTour): TourDanger | null {
    const line = lines.get(key);
    const issue = line ? bulletin?.issue() : null;
    if (!line || !issue || issue.state.want !== parts.date()) return null;
    const from = [line, issue.period, issue.daily, issue.other?.daily];
    const last = known.get(key);
    if (last?.from.every((each, i) => each === from[i])) return last.danger;
    const danger = tourDanger(issue, line);
    known.set(key, { from, danger });
    return danger;
  }

  function read(tour: FinderTour): void {
    opened.set(tour.key, tour);
    lines.want(tour.key);
    openBulletin().catch((error: unknown) => console.warn('the avalanche bulletin', error));
  }

  return {
    get,
    want(tour) {
      if (opened.has(tour.key)) read(tour);
      else if (tour !== last) {
        passBy();
        passBy = parts.runtime.after(REST_MS, () => read(tour));
      }
      last = tour;
      return get(tour);
    },
    get opened() {
      return opened.values();
    },
  };
}
