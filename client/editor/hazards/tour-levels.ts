// The danger levels along the shown way, for whoever only looks at the tour.
import { isRide } from '../../route/stats/pace.ts';
import { tourDanger } from '../../tour/danger/tour-danger.ts';
import type { TourLevels } from '../../tour/view/tour-record.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { aboutIssue } from './bulletin-lines.ts';
import type { BulletinSource } from './bulletins.ts';
import { hazardStretch } from './hazard-stretch.ts';

/** Asked with each drawing of a panel: worked out anew when the way or the bulletin is another. */
export function createTourLevels({
  issue,
}: Pick<BulletinSource, 'issue'>): (way: readonly SampledRoute[]) => TourLevels | null {
  let from: readonly unknown[] = [];
  let levels: TourLevels | null = null;

  return (way) => {
    const held = issue();
    const now = [held?.daily, held?.period, held?.other?.daily, ...way];
    if (now.length === from.length && now.every((each, i) => each === from[i])) return levels;
    from = now;
    const line = hazardStretch(way.filter((leg) => !isRide(leg)));
    const danger = held && line && tourDanger(held, line);
    levels = danger ? { danger, half: held.period, about: aboutIssue(held) } : null;
    return levels;
  };
}
