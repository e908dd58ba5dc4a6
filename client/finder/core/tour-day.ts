// What the forecast says of one tour on one day, in one shape for all published rankings.
import { rankOf } from '../../bulletins/danger/level-here.ts';
import type { SubLevel } from '../../bulletins/day-file.ts';
import type { RegionStanding } from '../../bulletins/region-standing.ts';
import type { HighestLevel } from '../../tour/danger/tour-danger.ts';

export type AvalancheSource = 'bulletin' | 'estimate' | 'none';

/** Whether the bulletin is over by now, or a mere preview, where the tour starts or leads to. */
type Standing = Pick<RegionStanding, 'hasEnded' | 'isPreview'>;

/** What is known of a tour's danger by now: the highest level of the day, 0 for not known. */
export interface DangerNow extends Standing, HighestLevel {
  /** Of a tour that is rated in part: no ranking's lower level holds. The sub-level is this one's then. */
  readonly atLeast?: number;
}

export const UNKNOWN_DANGER: DangerNow = { level: 0, hasEnded: false, isPreview: false };

/** Highest danger level that may look calm. That of one part of a tour would so reassure of another that nobody rates. */
export const CALM_LEVEL = 2;

/** Somebody has read the tour's own line, which may lead through more than there is at its ends. */
export function alongLine(now: DangerNow, line?: HighestLevel | null): DangerNow {
  if (!line || rankOf(line) <= rankOf(now)) return now;
  const { level, sub, isEstimate } = line;
  const { atLeast } = now;
  // Our estimate also holds for the end that no service rates.
  if (atLeast !== undefined && level <= (isEstimate ? atLeast : CALM_LEVEL)) {
    const isHigher = rankOf(line) > rankOf({ level: atLeast, sub: now.sub });
    return isHigher ? { ...now, atLeast: level, sub } : now;
  }
  return { ...now, level, sub, isEstimate };
}

/** A value is null where its file knows none, and absent where that kind of file never has it. */
export interface TourDayRecord extends Partial<Standing> {
  readonly score: number;
  /** It is listed, but nobody gave it a score: 0 only orders it. */
  readonly unscored?: boolean;
  readonly listed: boolean;
  /** The ranking's reason word; empty for a listed tour. */
  readonly why: string;
  /** Danger level, 1 to 5. */
  readonly l?: number | null;
  /** Only bulletins have it, rankings don't. */
  readonly sub?: SubLevel;
  /** Metres of the line at 30° or more inside the bulletin's problem zones. */
  readonly cm?: number | null;
  readonly src: AvalancheSource;
  /** What the ranking's check went by, where that is not `src`: a day may have levels before anybody checks its tours. */
  readonly checkedBy?: AvalancheSource;
  /** That check went by a lower danger than the bulletins have by now. */
  readonly isRaised?: boolean;
  readonly note?: string;
  /** New snow of the last 1, 3 and 5 days, in cm. */
  readonly new1?: number | null;
  readonly new3?: number | null;
  readonly new5?: number | null;
  /** Mean snow depth along the tour, in cm. */
  readonly dmean?: number | null;
  /** How far the skis are carried from the start, in metres. */
  readonly carry?: number | null;
  /** Snow along the descent against the regional average, in cm. */
  readonly vs?: number | null;
  /** From a file that knows tours by their lasting id. */
  readonly graph?: boolean;
  /** The day's file exists and doesn't hold the tour. */
  readonly absent?: boolean;
  readonly loss3?: number | null;
  readonly loss5?: number | null;
  readonly base?: unknown;
  readonly ge30?: unknown;
  readonly sm?: unknown;
  /** 0 to 1. */
  readonly sun?: number | null;
  readonly t?: unknown;
  readonly wx?: unknown;
  readonly sg?: unknown;
  readonly wayDown?: unknown;
}

/** null: the whole day is known, and it doesn't score the tour. undefined: not known yet, ask after the next load. */
export type TourDayAnswer = TourDayRecord | null | undefined;

/**
 * Whether the bulletins have a higher level by now than the one that the tour was checked against. A bulletin may have
 * had none then.
 */
export function isRaisedTo(level: number, record: TourDayAnswer): boolean {
  if (!record) return false;
  const { isRaised = false, l, src } = record;
  return isRaised || (src !== 'none' && level > (l ?? 0));
}

/** Whatever the ranking says, no tour is told safer than the bulletins have it by now. */
export function withDanger<Answer extends TourDayAnswer>(
  record: Answer,
  { level: known, sub, atLeast = 0, isEstimate, hasEnded, isPreview }: DangerNow,
): Answer | TourDayRecord {
  if (!record) return record;
  const { l, src, checkedBy = src } = record;
  const level = known || (l && l < rankOf({ level: atLeast, sub }) ? atLeast : 0);
  const by = isEstimate ? 'estimate' : 'bulletin';
  const isTold = level === l && src === by;
  const told =
    (isTold && sub) || hasEnded || isPreview
      ? { ...record, ...(isTold && { sub }), hasEnded, isPreview }
      : record;
  if (!level || isTold || level < (l ?? 0)) return told;
  const isRaised = isRaisedTo(level, record);
  // The ranking looked for steep ground in the zones of another danger: none there says little.
  const cm = record.cm || null;
  const note = isRaised ? undefined : record.note;
  return { ...told, l: level, sub, cm, note, src: by, checkedBy, isRaised };
}

/** Whether the ranking has held the tour's line against any danger, be it a lower one than there is by now. */
export const wasChecked = ({ src, checkedBy = src }: TourDayRecord): boolean =>
  checkedBy !== 'none';

/** Whether the ranking has held the tour's line against the danger that is known by now. */
export const isChecked = (record: TourDayRecord, level = 0): boolean =>
  wasChecked(record) && !isRaisedTo(level, record);

/** From which level on no unchecked tour is proposed. */
const HIGH_LEVEL = 4;

/** Whether nobody has held the tour's line against its day's danger, though that is high. It may have no record. */
export const isUncheckedHigh = (record: TourDayAnswer, level = 0): boolean =>
  Math.max(level, record?.l ?? 0) >= HIGH_LEVEL && !(record && isChecked(record, level));

/**
 * May this tour be proposed for its day? All that suggests, ranks or praises tours asks here. `level` is the bulletins'
 * own by now, where the record may lack it.
 */
export const mayPropose = (record: TourDayAnswer, level = 0): boolean =>
  record?.listed === true && !isUncheckedHigh(record, level);

/** More than any score. */
const BEHIND = 1000;

/** What a day's tours are ranked by. Good snow lifts none whose danger nobody knows above those where it is known. */
export const rankedScore = (record: TourDayRecord, level = 0): number =>
  level || record.l ? record.score : record.score - BEHIND;
