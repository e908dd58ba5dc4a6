// The avalanche danger where tours start and where they lead, as the bulletins have it by now. Lists go by it: the
// ranking may be older than a bulletin, and a tour's own line is read only when somebody opens it.
import type { IssueInForce, ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { worse } from '../../bulletins/danger/level-here.ts';
import { highestUpTo } from '../../bulletins/danger/point-danger.ts';
import { regionsNear, treelineOf } from '../../bulletins/danger/region-index.ts';
import type { DangerBand } from '../../bulletins/day-file.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import { type RegionStanding, regionStanding } from '../../bulletins/region-standing.ts';
import { loadOnce } from '../../core/load-once.ts';
import { CALM_LEVEL, type DangerNow, UNKNOWN_DANGER } from './tour-day.ts';

export interface TourEnd {
  readonly lon: number;
  readonly lat: number;
  /** How high the tour leads, in metres above the sea. Where it is not known, all of the region counts. */
  readonly topM: number | null | undefined;
}

export interface EndsLevels {
  /**
   * A list is about to show: reads the shown day's bulletins. `heard` hears whenever they may have another danger, once
   * however often it asks, and for as long as the page lives.
   */
  followBulletin(heard: () => void): void;
  /** What a day's bulletins have at a tour's ends. */
  dangerAtEnds(date: string | null, tour: object, endsOf: () => readonly TourEnd[]): DangerNow;
}

const highestOf = (bands: readonly DangerBand[]) => bands.reduce(worse, { lvl: 0 });

/**
 * The highest of the day in the regions at both ends, from the valley up to the tour's top: nobody knows here how high
 * it is in which of them, and borders run along crests.
 */
function dangerAt(
  issue: IssueInForce,
  ends: readonly TourEnd[],
  /** Those of the regions that were asked about before. */
  standings: Map<string, RegionStanding>,
): DangerNow {
  const { daily, regions, period, other } = issue;
  const halves = [{ period, daily }, ...(other ? [other] : [])];
  const regionsAtEnds = ends.flatMap(({ lon, lat, topM }) =>
    regionsNear(regions, lon, lat).map((region, i) => ({ region, topM, isOwn: i === 0 })),
  );
  const atEnds = regionsAtEnds.map(({ region, topM, isOwn }) => {
    const treeline = treelineOf(region);
    const bands = halves.flatMap((half) => {
      const bulletin = ratingBulletin(half.daily, region.id);
      const asked = { period: half.period, treeline };
      return (bulletin && highestUpTo(bulletin, topM ?? Infinity, asked)) ?? [];
    });
    const standing = standings.get(region.id) ?? regionStanding(issue, region.id);
    standings.set(region.id, standing);
    return { band: highestOf(bands), isOwn, ...standing };
  });
  const { lvl: highest = 0, sub } = highestOf(atEnds.map(({ band }) => band));
  const isPartUnrated = atEnds.some(({ band, isOwn }) => isOwn && !band.lvl);
  return {
    ...(isPartUnrated && highest <= CALM_LEVEL
      ? { level: 0, atLeast: highest }
      : { level: highest }),
    sub,
    hasEnded: atEnds.some(({ hasEnded }) => hasEnded),
    isPreview: atEnds.some(({ isPreview }) => isPreview),
  };
}

/** `load` rejects when the bulletins' code cannot be had now. */
export function createEndsLevels(load: () => Promise<ShownBulletin>): EndsLevels {
  const listeners = new Set<() => void>();
  let issue: IssueInForce | null = null;
  let days = '';
  /** Every move of a filter asks for thousands of tours, in some hundred regions. */
  let known = new WeakMap<object, DangerNow>();
  let standings = new Map<string, RegionStanding>();

  const open = loadOnce(async () => {
    const bulletin = await load();
    const read = () => {
      const held = bulletin.issue();
      const next = held?.foreignHost ? null : held; // no list has room to name that host
      // A list that is open over night hears of the new day here, also where neither day has a bulletin, and where the
      // shown one was tomorrow and is today.
      const newDays = `${bulletin.days.wantedDay()} ${bulletin.days.today()}`;
      if (next === issue && newDays === days) return;
      issue = next;
      days = newDays;
      known = new WeakMap();
      standings = new Map();
      for (const heard of listeners) heard();
    };
    bulletin.listen((news) => news === 'issue' && read());
    read();
  });

  return {
    followBulletin(heard) {
      listeners.add(heard);
      open().catch(() => {}); // until somebody asks again, the ranking speaks alone
    },

    dangerAtEnds(date, tour, endsOf) {
      if (!issue || issue.state.want !== date) return UNKNOWN_DANGER;
      const danger = known.get(tour) ?? dangerAt(issue, endsOf(), standings);
      known.set(tour, danger);
      return danger;
    },
  };
}
