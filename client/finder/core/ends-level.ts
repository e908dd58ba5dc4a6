// The avalanche danger where tours start and where they lead, as the bulletins have it by now. Lists go by it: the
// ranking may be older than a bulletin, and a tour's own line is read only when somebody opens it.
import type { IssueInForce, ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { levelsOfDay } from '../../bulletins/danger/point-danger.ts';
import { regionAt, treelineOf } from '../../bulletins/danger/region-index.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import { type RegionStanding, standingAt } from '../../bulletins/region-standing.ts';
import { loadOnce } from '../../core/load-once.ts';

export interface TourEnd {
  readonly lon: number;
  readonly lat: number;
  /** Metres above the sea. Where it is not known, the highest level of the region counts. */
  readonly heightM: number | null | undefined;
}

export interface EndsLevels {
  /**
   * A list is about to show: reads the shown day's bulletins. `heard` hears whenever they may have another danger, once
   * however often it asks, and for as long as the page lives.
   */
  followBulletin(heard: () => void): void;
  /** The highest level of a day at a tour's ends; 0 for not known. */
  levelAtEnds(date: string | null, tour: object, endsOf: () => readonly TourEnd[]): number;
  /** Whose word that is, and whether it still holds; none while that is not known. */
  standingsAtEnds(date: string | null, ends: readonly TourEnd[]): readonly RegionStanding[];
}

/** Of both halves of the day. */
function levelAt({ daily, regions, period, other }: IssueInForce, ends: readonly TourEnd[]) {
  const halves = [{ period, daily }, ...(other ? [other] : [])];
  const levels = ends.flatMap(({ lon, lat, heightM }) => {
    const region = regionAt(regions, lon, lat);
    if (!region) return [];
    const treeline = treelineOf(region);
    return halves.flatMap((half) => {
      const bulletin = ratingBulletin(half.daily, region.id);
      const asked = { period: half.period, treeline };
      return bulletin ? levelsOfDay(bulletin, null, heightM ?? Number.NaN, asked) : [];
    });
  });
  return Math.max(0, ...levels.map(({ level }) => level));
}

/** `load` rejects when the bulletins' code cannot be had now. */
export function createEndsLevels(load: () => Promise<ShownBulletin>): EndsLevels {
  const listeners = new Set<() => void>();
  let issue: IssueInForce | null = null;
  /** Every move of a filter asks for thousands of tours. */
  let known = new WeakMap<object, number>();

  const open = loadOnce(async () => {
    const bulletin = await load();
    const read = () => {
      const held = bulletin.issue();
      issue = held?.foreignHost ? null : held; // no list has room to name that host
      known = new WeakMap();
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

    levelAtEnds(date, tour, endsOf) {
      if (!issue || issue.state.want !== date) return 0;
      const level = known.get(tour) ?? levelAt(issue, endsOf());
      known.set(tour, level);
      return level;
    },

    standingsAtEnds(date, ends) {
      const held = issue?.state.want === date ? issue : null;
      return held ? ends.flatMap(({ lon, lat }) => standingAt(held, lon, lat) ?? []) : [];
    },
  };
}
