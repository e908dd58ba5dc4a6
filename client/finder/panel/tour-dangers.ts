// Keeps the danger along the tours whose pages were opened. Their lines are read once, and no others are: a list has
// hundreds.
import type { IssueInForce, ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import type { LineSamples } from '../../bulletins/danger/line-danger.ts';
import { loadOnce } from '../../core/load-once.ts';
import type { KeptFiles } from '../../core/net/kept-files.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { aboutIssue } from '../../tour/danger/about-issue.ts';
import { type DangerAlongLine, tourDanger } from '../../tour/danger/tour-danger.ts';
import type { TourEnd } from '../core/ends-level.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { alongLine, type DangerNow } from '../core/tour-day.ts';
import type { FinderTourPage } from '../page/ways.ts';
import type { FinderParts } from './finder-parts.ts';

/** Whoever moves a filter or steps through the list passes many a page by. */
const REST_MS = 300;

export interface ToldDanger extends DangerAlongLine {
  /** Whose word that is, and for which day. */
  readonly about: string;
}

export interface TourDangers {
  /** As far as is known. */
  now(tour: FinderTour): DangerNow;
  /** Along the line of the tour whose page shows: reads what is missing, for as long as it takes. */
  want(tour: FinderTour): ToldDanger | 'unread' | null;
  /** Those whose lines were asked for. */
  readonly opened: Iterable<FinderTour>;
}

interface Known {
  readonly issue: IssueInForce;
  readonly danger: DangerAlongLine | null;
}

const endsOf = ({ lon, lat, tlon, tlat, zmax: topM }: FinderTour): TourEnd[] => [
  { lon, lat, topM },
  { lon: tlon ?? lon, lat: tlat ?? lat, topM },
];

type Parts = Pick<
  FinderParts,
  'bulletin' | 'date' | 'dangerAtEnds' | 'learnLevel' | 'runtime' | 'tourLine'
>;

export function createTourDangers(
  parts: Parts,
  pages: Pick<KeptFiles<FinderTourPage | null>, 'load' | 'hasFailed'>,
  changed: () => void,
): TourDangers {
  const opened = new Map<string, FinderTour>();
  /** Null for a tour whose line nobody knows. */
  const lines = new Map<string, LineSamples | null>();
  const reading = new Set<string>();
  /** Those that could not be read at the first try. */
  const late = new Set<string>();
  const known = new Map<string, Known>();
  let bulletin: ShownBulletin | null = null;
  /** Of the tour whose page shows. */
  let last = '';
  let passBy = () => {};

  const openBulletin = loadOnce(async () => {
    bulletin = await parts.bulletin();
    bulletin.listen(changed);
  });

  async function lineOf(tour: FinderTour): Promise<LineSamples | null> {
    const page = tour.graph ? await pages.load(tour.key) : null;
    if (pages.hasFailed(tour.key)) throw new Error('the page of the tour is missing');
    return parts.tourLine(tour, page);
  }

  async function read(tour: FinderTour): Promise<void> {
    const { key } = tour;
    if (lines.has(key) || reading.has(key)) return;
    opened.set(key, tour);
    reading.add(key);
    try {
      const line = await untilAnswered(
        async () => (await Promise.all([lineOf(tour), openBulletin()]))[0],
        {
          clock: parts.runtime,
          isWanted: () => key === last,
          failed(error) {
            console.warn('the danger along a tour', error);
            late.add(key);
            changed();
          },
        },
      );
      lines.set(key, line);
    } catch {
      // Another tour is looked at by now.
    }
    reading.delete(key);
    late.delete(key);
    changed();
  }

  function get(tour: FinderTour): DangerAlongLine | null {
    const { key } = tour;
    const line = lines.get(key);
    const issue = line ? bulletin?.issue() : null;
    if (!line || !issue || issue.state.want !== parts.date()) return null;
    const last = known.get(key);
    if (last?.issue === issue) return last.danger;
    const danger = tourDanger(issue, line);
    known.set(key, { issue, danger });
    if (danger) parts.learnLevel(tour, danger);
    return danger;
  }

  return {
    now(tour) {
      const atEnds = parts.dangerAtEnds(parts.date(), tour, () => endsOf(tour));
      return alongLine(atEnds, get(tour));
    },
    want(tour) {
      const { key } = tour;
      if (key !== last) {
        passBy();
        passBy = parts.runtime.after(REST_MS, () => void read(tour));
      }
      last = key;
      const isUnread = late.has(key) || bulletin?.standing() === 'unread';
      if (isUnread) return 'unread';
      const danger = get(tour);
      const issue = bulletin?.issue();
      return danger && issue ? { ...danger, about: aboutIssue(issue, danger.regions) } : null;
    },
    get opened() {
      return opened.values();
    },
  };
}
