// The avalanche bulletin that speaks for the shown day, as the editor needs it: along a line.
import { findIssue } from '../../avalanche/day/find-issue.ts';
import type { ReadJson } from '../../avalanche/day/reads.ts';
import {
  indexRegions,
  OUTLINES_FILE,
  type RegionIndex,
  type RegionOutlines,
  regionAt,
} from '../../bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../../bulletins/day-file.ts';
import { regionInputs } from '../../bulletins/inputs/bulletin-inputs.ts';
import { type BulletinInputsRow, FLAG } from '../../bulletins/inputs-row.ts';
import { periodOf } from '../../bulletins/issue/period.ts';
import { KIND, type Period, type SelectedBulletinState } from '../../bulletins/selected-state.ts';
import { innsbruckToday } from '../../core/days/dates.ts';
import { createKeptFiles } from '../../core/net/kept-files.ts';
import type { DangerSource } from '../checks/danger-checks.ts';

const OUTLINES_MS = 30_000;
/** A day's own issue may be published anew; whatever stands in for one gives way to it sooner. */
const FRESH_MS = { own: 600_000, standIn: 120_000 };

export interface BulletinParts {
  /** Where the files lie, without a slash at the end. */
  readonly avalanche: string;
  readonly readJson: ReadJson;
  nowMs(): number;
  /** YYYY-MM-DD; null for today. */
  day(): string | null;
  /** Somebody chose that very day for the bulletins: no other issue stands in. */
  readonly isPinned?: boolean;
  /** The half of the day that somebody chose; null leaves it to the clock. */
  readonly period?: Period | null;
}

export interface IssueInForce {
  readonly state: SelectedBulletinState;
  readonly daily: AvalancheDayFile;
  readonly regions: RegionIndex;
  readonly period: Period;
}

export interface Bulletins extends DangerSource {
  /** Undefined while it is being read, null where none holds. */
  issue(): IssueInForce | null | undefined;
}

export function createBulletins(parts: BulletinParts, landed: () => void): Bulletins {
  const { avalanche, readJson, nowMs, isPinned = false } = parts;
  const outlines = createKeptFiles({ nowMs, landed, read: readOutlines });
  /** By the day and its half: an earlier day's issue may hold for one half and not for the other. */
  const issues = createKeptFiles({
    ...{ nowMs, landed },
    read: () =>
      findIssue({
        ...{ read: readJson, base: avalanche, want: wantedDay(), period: period() },
        ...{ isPinned, nowMs, isCurrent: () => true },
      }),
    freshMs: (found) => (found?.state.kind === KIND.OFFICIAL ? FRESH_MS.own : FRESH_MS.standIn),
  });

  async function readOutlines(url: string): Promise<RegionIndex> {
    const { json } = await readJson(url, { timeout: OUTLINES_MS, init: {} });
    const regions = indexRegions(json as RegionOutlines);
    // Some other answer than the file: every tour would lie outside.
    if (!regions.regs.length) throw new Error('no regions in the outlines');
    return regions;
  }

  const wantedDay = () => parts.day() ?? innsbruckToday(nowMs());
  const period = () => periodOf({ period: parts.period, day: wantedDay(), now: nowMs() });

  function issue(): IssueInForce | null | undefined {
    const half = period();
    const regions = outlines.want(`${avalanche}/${OUTLINES_FILE}`);
    const found = issues.want(`${wantedDay()} ${half}`);
    if (!regions || !found) return undefined;
    return found.daily && { state: found.state, daily: found.daily, regions, period: half };
  }

  return {
    issue,
    issueKey() {
      const { state, period: half } = issue() ?? {};
      return state ? [state.day, state.publication, half].join(' ') : '';
    },

    inputsAlong(lon, lat) {
      const held = issue();
      if (!held) return null;
      const { daily, regions } = held;
      const known = new Map<string, BulletinInputsRow | null>();
      const rows = new Float32Array(4 * lon.length);
      let estimated = 0;
      for (let i = 0; i < lon.length; i++) {
        const id = regionAt(regions, lon[i], lat[i])?.id;
        if (!id) continue;
        if (!known.has(id)) known.set(id, regionInputs(daily, id, { period: held.period }));
        const inputs = known.get(id);
        if (!inputs) continue;
        rows.set([inputs.dl, inputs.ce, inputs.aspMask, inputs.flags], 4 * i);
        if (inputs.flags & FLAG.ESTIMATED) estimated++;
      }
      return { rows, estimated };
    },
  };
}
