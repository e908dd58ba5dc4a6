// Who goes elsewhere no longer waits for the view that they leave: its queued downloads are dropped.
import { SCHED_ON, sched } from '../../core/net/downloads.ts';
import type { JobTag } from '../../core/net/job-tag.ts';
import type { Scheduler } from '../../core/net/scheduler.ts';
import type { MapContext } from '../map-context.ts';

/** Heights and pictures of nodes, imagery, and rasters. */
const JUMP_KINDS: readonly string[] = ['merc-h', 'merc-img', 'img', 'nq'];

export function jumpDroppable(tag: JobTag | undefined): boolean {
  if (!tag || tag.keep || !JUMP_KINDS.includes(tag.kind ?? '')) return false;
  if (tag.what === 'overview' || tag.what === 'route') return false;
  const url = tag.url ?? '';
  return !url.includes('/overview/') && !url.includes('index.json');
}

/** Without a queue there is nothing to drop. */
export const createJump = (
  queue: Pick<Scheduler, 'jump'> | null = SCHED_ON ? sched : null,
): Pick<MapContext, 'userJump'> => ({
  userJump: () => void queue?.jump(jumpDroppable),
});
