// The danger levels along the shown way, for whoever only looks at the tour.
import { halfAlong } from '../../avalanche/day/line-levels.ts';
import { aboutIssue } from '../../tour/danger/about-issue.ts';
import { type DangerAlongLine, tourDanger } from '../../tour/danger/tour-danger.ts';
import type { TourLevels } from '../../tour/view/tour-record.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { BulletinSource } from './bulletins.ts';
import { hazardStretch } from './hazard-stretch.ts';

/** Asked with each drawing of a panel: the danger is worked out anew when the way or the bulletin is another. */
export function createTourLevels({
  issue,
}: Pick<BulletinSource, 'issue'>): (way: readonly SampledRoute[]) => TourLevels | null {
  let from: readonly unknown[] = [];
  let danger: DangerAlongLine | null = null;
  let half: TourLevels['half'] = null;

  return (way) => {
    const held = issue();
    const now = [held?.daily, held?.period, held?.other?.daily, ...way];
    if (now.length !== from.length || now.some((each, i) => each !== from[i])) {
      const line = hazardStretch(way);
      danger = held && line && tourDanger(held, line);
      half = held && line && halfAlong(held, line);
      from = now;
    }
    if (!held || !danger) return null;
    return { danger, half, about: aboutIssue(held, danger.regions) };
  };
}
