// Opens the bulletin of the shown day, and keeps it in step with the page's day and clock.
import { createShownBulletin, type ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { isoDay } from '../../bulletins/issue/validity.ts';
import { getJSON } from '../../core/net/netcache.ts';
import { whileSeen } from '../../core/while-seen.ts';
import { chosenMinutes } from '../instant.ts';
import type { ShellContext } from '../shell-context.ts';

/** Less than the minute after which `whileSeen` asks: a timer that is a moment early would miss a turn. */
const LOOK_MS = 30_000;

export function openBulletin(
  ctx: Pick<ShellContext, 'S' | 'map' | 'neighbours' | 'news' | 'q' | 'roots' | 'runtime'>,
): ShownBulletin {
  const { S, map, neighbours, news, q, roots, runtime } = ctx;
  const shown = S.rows[neighbours.wxPreview.committed ?? S.dateIdx];
  /** The link's, which ends with its day. */
  const half = shown && shown.date !== (q.get('date') ?? shown.date) ? null : q.get('avyperiod');
  const bulletin = createShownBulletin({
    base: new URL(roots.AVALANCHE, document.baseURI).href,
    foreignHost: roots.FOREIGN[roots.AVALANCHE],
    read: getJSON,
    nowMs: runtime.nowMs,
    setTimer: (callback, ms) => runtime.after(ms, callback),
    clearTimer: (cancel) => (cancel as (() => void) | null)?.(),
    day: isoDay(q.get('avyday')),
    // The morning is written into no address either.
    period: half === 'afternoon' ? half : null,
    minutes: () => chosenMinutes(ctx),
    hasSun: () => chosenMinutes(ctx) !== null,
  });
  map.castShadows.listen(bulletin.clockMoved);
  news.day.on('avalanche', ({ row, preview, fromUser }) => {
    if (!preview) bulletin.setDay(row.date, fromUser);
  });
  /** Noon comes without anybody's doing, and so do newer issues. */
  function look(): void {
    bulletin.clockMoved();
    bulletin.refresh();
  }
  whileSeen(LOOK_MS, look, { clock: runtime });

  if (shown) bulletin.setDay(shown.date, false);
  bulletin.refresh();
  return bulletin;
}
