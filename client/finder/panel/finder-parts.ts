// What the tour finder is handed when it is made, and how it is asked.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import type { LineSamples } from '../../bulletins/danger/line-danger.ts';
import type { PanelFocus } from '../../core/panel-focus.ts';
import type { Runtime } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { Places } from '../../map/ports/places.ts';
import type { HighestLevel } from '../../tour/danger/tour-danger.ts';
import type { EndsLevels } from '../core/ends-level.ts';
import type { Surroundings } from '../core/finder-filter.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import type { SortMode } from '../core/order.ts';
import type { SharedTour } from '../core/shared-tours.ts';
import type { TourDayAnswer } from '../core/tour-day.ts';
import type { DayIndex } from '../core/tour-days.ts';
import type { FinderTourPage } from '../page/ways.ts';
import type { Search } from './question.ts';

/** Conditions from the oldest ranking, which knows tours by letter and number. */
export interface OldDayReader {
  /** Resolves to the day, or null without a ranking. `all`: its table holds every tour. */
  load(date: string): Promise<{ readonly all: boolean } | null>;
  needTiles(date: string, tours: readonly FinderTour[]): Promise<unknown>;
  get(date: string, r: string, id: string | number, lon: number, lat: number): TourDayAnswer;
  index(date: string): DayIndex | null;
  /** Whether a file of the day may be there, but could not be read. */
  hasFailed(date: string): boolean;
}

/** Conditions from the newer rankings, which know tours by their lasting id. */
export interface GraphDayReader {
  load(date: string, regions: readonly string[]): Promise<unknown>;
  /** What is loaded by now, to be asked of many tours at once. */
  on(date: string): (tour: Pick<FinderTour, 'tid' | 'region'>) => TourDayAnswer;
  /** Whether a file of the day may be there, but could not be read. */
  hasFailed(date: string): boolean;
  /** Somebody wants what could not be read, and won't wait. */
  retry(): void;
  index(date: string): DayIndex | null;
}

/** What the map needs to show a tour. */
export interface TourToShow
  extends Pick<FinderTour, 'id' | 'tid' | 'r' | 'region' | 'graph' | 'lon' | 'lat'> {
  readonly n: string;
  readonly top: readonly [lon: number | null | undefined, lat: number | null | undefined];
}

export interface FinderParts extends Omit<EndsLevels, 'followBulletin'> {
  /** The ranges, in their order. */
  readonly regions: readonly RegionId[];
  readonly runtime: Runtime;
  readonly panelFocus: PanelFocus;
  /** Rejects with the `status` of an answer that is no file. */
  fetchJSON(url: string): Promise<unknown>;
  /** As `fetchJSON`, for files that are written over within hours. */
  readNew(url: string): Promise<unknown>;
  readonly day: OldDayReader;
  readonly graphDay: GraphDayReader;
  /** All that the map's own search knows. */
  readonly mapPlaces: Pick<Places, 'loadSearchIndex' | 'isIndexComplete' | 'missingWords'>;
  /** The shown day, YYYY-MM-DD. */
  date(): string | null;
  /** Where the map looks, and how far around; null before there is a map. */
  view(): Surroundings | null;
  /** Has the map look so many kilometres around: `view` tells of it at once. */
  zoomOut(km: number): void;
  /** The last known position, without asking. */
  fix(): LonLat | null;
  /** Asks for the position; null when the device does not tell. */
  me(): Promise<LonLat | null>;
  /** Whether the map took it; if not, the reader has been told why. */
  show(tour: TourToShow): Promise<boolean>;
  onOpen(): void;
  /** So many steps back lead to the list: the browser's back button takes them too. */
  keepSteps(count: number): void;
  onClose(how?: CloseFinder): void;
  toast(text: string): void;
  /** Whether the page is laid out for a phone. */
  phone(): boolean;
  /** The list is about to show. `heard` hears whenever the day may have something else to tell of its tours. */
  followDay(heard: () => void): void;
  /** Of the shown day. Rejects when its code cannot be had now. */
  bulletin(): Promise<ShownBulletin>;
  /** The ground under a tour; null where nobody knows its line. Rejects when it cannot be read now. */
  tourLine(tour: FinderTour, page: FinderTourPage | null): Promise<LineSamples | null>;
  /** The highest danger level along an opened tour on the shown day, for other lists. */
  learnLevel(tour: FinderTour, highest: HighestLevel): void;
  publishedTours?(): Promise<readonly SharedTour[]>;
  openPublishedTour(slug: string): void;
  /** Null for a tour without a page; rejects when it cannot be read. */
  tourPage?(tour: FinderTour): Promise<FinderTourPage | null>;
  /** Where a range's tables lie, the newest first. */
  tables?(region: RegionId): readonly string[];
}

export interface OpenFinder {
  /** Searched for; an empty text clears the search. */
  readonly text?: string;
  readonly place?: NonNullable<Search['place']>;
  readonly scope?: FinderScope;
  readonly sort?: SortMode;
  /** From a tour that was shown on the map: the reader finds the list as it was left. */
  readonly isStepBack?: boolean;
}

export interface CloseFinder {
  /** The browser's own way back closed it. */
  readonly fromHistory?: boolean;
  /** A tour on the map takes its place, and a step back leads to the list again. */
  readonly isForTour?: boolean;
}

/** Around the reader, around the middle of the map, from a place, or everywhere. */
export type FinderScope = 'near' | 'screen' | 'place' | 'all';

export interface TourFinder {
  /** Nothing is read or built before the first time. */
  open(how?: OpenFinder): void;
  close(how?: CloseFinder): void;
  /** Leaves what was opened last inside it: a filter, or on a phone a tour's page. False where nothing was. */
  stepBack(): boolean;
  readonly isOpen: boolean;
}
