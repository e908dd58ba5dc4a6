// The danger levels along the shown way, for whoever only looks at the tour.
import { halfAlong } from '../../avalanche/day/line-levels.ts';
import { aboutIssue } from '../../tour/danger/about-issue.ts';
import { type DangerAlongLine, tourDanger } from '../../tour/danger/tour-danger.ts';
import type { TourViewRecord } from '../../tour/view/tour-record.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { BulletinSource } from './bulletins.ts';
import { hazardStretch } from './hazard-stretch.ts';

/** Asked with each drawing of a panel: the danger is worked out anew when the way or the bulletin is another. */
export function createTourLevels({
  issue,
}: Pick<BulletinSource, 'issue'>): (
  way: readonly SampledRoute[],
) => Pick<TourViewRecord, 'day' | 'half' | 'levels'> {
  let from: readonly unknown[] = [];
  let danger: DangerAlongLine | null = null;
  let half: TourViewRecord['half'] = null;

  return (way) => {
    const held = issue();
    const now = [held, ...way];
    if (now.length !== from.length || now.some((each, i) => each !== from[i])) {
      const line = hazardStretch(way);
      danger = held && line && tourDanger(held, line);
      half = held && line && halfAlong(held, line);
      from = now;
    }
    const levels = held && danger && { danger, about: aboutIssue(held, danger.regions) };
    return { day: held?.state.want ?? null, half, levels };
  };
}
