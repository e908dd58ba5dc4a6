// The day's snow and avalanche problems of the warning region around which tours are listed, for the controls that
// choose by height and aspect.
import type { IssueInForce, ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { regionAt, regionName } from '../../bulletins/danger/region-index.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import { kindOf } from '../../bulletins/sentences/rule-line.ts';
import { language } from '../../core/language/i18n.ts';
import { createKeptFiles } from '../../core/net/kept-files.ts';
import { addressOf } from '../../core/published.ts';
import { POINTS } from '../../geo/compass.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { type DepthCurve, type RegionSnow, regionDepthCurve } from '../core/region-snow.ts';
import type { FinderParts } from './finder-parts.ts';

interface AspectFile {
  readonly fields?: readonly string[];
  readonly regions?: Readonly<
    Record<string, { readonly aspects?: readonly (readonly unknown[])[] }>
  >;
}

interface Regional {
  /** The region's name. */
  readonly region: string;
}

export interface AspectSnow extends Regional {
  /** By octant from north clockwise, in centimetres; null where the file doesn't tell. */
  readonly newCm: readonly number[] | null;
  /** The octants that the bulletin names in its problems; null when nobody knows. */
  readonly problems: readonly boolean[] | null;
}

export interface RegionalSnow {
  /** Null for whatever reason. */
  byHeight(axis: {
    readonly min: number;
    readonly max: number;
  }): Promise<(DepthCurve & Regional) | null>;
  byAspect(): Promise<AspectSnow | null>;
}

export function newSnowByAspect(file: AspectFile, region: string): readonly number[] | null {
  const rows = file.regions?.[region]?.aspects;
  const [name, cm] = ['aspect', 'new1_cm'].map((field) => file.fields?.indexOf(field) ?? -1);
  if (!rows?.length || name < 0 || cm < 0) return null;
  return POINTS.map((point) => Number(rows.find((row) => row[name] === point)?.[cm] ?? 0));
}

/** As soon as it is there, or known to be none. */
const issueOf = (bulletin: ShownBulletin) =>
  new Promise<IssueInForce | null>((tell) => {
    const look = () => {
      if (bulletin.standing() === 'reading') return;
      stop();
      tell(bulletin.issue());
    };
    const stop = bulletin.listen(look);
    look();
  });

/** `middle`: of where the reader looks for tours. */
export function createRegionalSnow(
  parts: Pick<FinderParts, 'readNew' | 'date' | 'bulletin' | 'runtime'>,
  middle: () => LonLat | null,
): RegionalSnow {
  /** Whoever opens a filter again wants it as it is now. Without a network, the last one stands. */
  const files = createKeptFiles({
    read: parts.readNew,
    nowMs: parts.runtime.nowMs,
    freshMs: () => 0,
  });
  const read = <File>(url: string) => files.load(url) as Promise<File | null>;

  /** The day's file of a kind, with the region. */
  async function here<File>(kind: string) {
    const [date, at] = [parts.date(), middle()];
    if (!date || !at) return null;
    files.retry();
    const [file, bulletin] = await Promise.all([
      read<File>(addressOf('regionalSnow', date, kind)),
      parts.bulletin().catch(() => null),
    ]);
    const regions = file && (await bulletin?.regions());
    const region = regions && regionAt(regions, ...at);
    if (!bulletin || !region || date !== parts.date()) return null;
    return { date, file, bulletin, id: region.id, region: regionName(region, language) };
  }

  return {
    async byHeight(axis) {
      const found = await here<RegionSnow>('height');
      const snow = found && regionDepthCurve(found.file, found.id, axis);
      return snow && { ...snow, region: found.region };
    },

    async byAspect() {
      const found = await here<AspectFile>('aspect');
      if (!found) return null;
      const { date, file, bulletin, id, region } = found;
      const issue = await issueOf(bulletin);
      if (date !== parts.date()) return null;
      const problems = ratingBulletin(issue?.daily, id)?.problems?.filter(
        (problem) => kindOf(problem) !== 'info',
      );
      return {
        region,
        newCm: newSnowByAspect(file, id),
        // One that names no aspect threatens on all of them. A service that lists none may have them in its text alone.
        problems: problems?.length
          ? POINTS.map((point) => problems.some(({ asp }) => !asp?.length || asp.includes(point)))
          : null,
      };
    },
  };
}
