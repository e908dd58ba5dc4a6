// Opens the bulletin of the shown day, and keeps it in step with the page's day and clock.
import { createShownBulletin, type ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { isoDay } from '../../bulletins/issue/validity.ts';
import { getJSON } from '../../core/net/netcache.ts';
import type { ShellContext } from '../shell-context.ts';

const MINUTE_MS = 60_000;

export function openBulletin({
  env,
  map,
  news,
  q,
  roots,
  runtime,
}: Pick<ShellContext, 'env' | 'map' | 'news' | 'q' | 'roots' | 'runtime'>): ShownBulletin {
  const pinned = isoDay(q.get('avyday'));
  const half = q.get('avyperiod');
  const { castShadows } = map;
  const bulletin = createShownBulletin({
    base: new URL(roots.AVALANCHE, document.baseURI).href,
    foreignHost: roots.FOREIGN[roots.AVALANCHE],
    read: getJSON,
    nowMs: runtime.nowMs,
    setTimer: (callback, ms) => runtime.after(ms, callback),
    clearTimer: (cancel) => (cancel as (() => void) | null)?.(),
    day: pinned,
    period: half === 'morning' || half === 'afternoon' ? half : null,
    minutes: () => castShadows.minutes(),
    hasSun: () => castShadows.override !== null,
  });
  castShadows.listen(bulletin.clockMoved);
  news.day.on('avalanche', ({ row, preview }) => {
    if (!preview) bulletin.setDay(row.date);
  });
  /** Noon comes without anybody's doing. */
  function tick(): void {
    runtime.after(MINUTE_MS, tick);
    bulletin.clockMoved();
  }
  runtime.after(MINUTE_MS, tick);

  const shown = env.row()?.date;
  if (shown && !pinned) bulletin.setDay(shown);
  else bulletin.days.refreshDay();
  return bulletin;
}
