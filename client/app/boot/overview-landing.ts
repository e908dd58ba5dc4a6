// A visit that names no view opens on the whole range, in the snow of its first day. One that names a view from
// so far out stays there, and waits for the same.
import { wantsOverview } from '../../core/address/named-view.ts';
import { viewQuery } from '../../core/address/urlstate.ts';
import { t } from '../../core/language/i18n.ts';
import { OV_SHOW_D } from '../../geo/view-ramps.ts';
import type { Splash } from '../progress/splash.ts';
import type { ShellContext } from '../shell-context.ts';
import { codeSpeed, SLOW_BYTES_S } from './code-speed.ts';

export const isOverviewWanted = ({ QUALITY }: Pick<ShellContext, 'QUALITY'>): boolean =>
  wantsOverview(viewQuery(), location.pathname, QUALITY);

/** The ground near by takes a tenth of it. */
function isTooSlow(): boolean {
  const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  const speed = codeSpeed(files) ?? Number.POSITIVE_INFINITY;
  return speed < SLOW_BYTES_S && viewQuery().get('overview') !== '1';
}

/** Answers whether the camera was put over the range. `silence` settles when the network is mute. */
export async function openOnOverview(
  ctx: ShellContext,
  splash: Pick<Splash, 'step'>,
  index: number,
  silence: () => Promise<void>,
): Promise<boolean> {
  const { S, env, map, neighbours } = ctx;
  S.ovLanding =
    !neighbours.phone.nativeOn() && env.ovEnabled() && isOverviewWanted(ctx) && !isTooSlow();
  const isNeeded = S.ovLanding || map.viewDistance() >= OV_SHOW_D;
  if (!isNeeded || !S.ov || !S.region || !S.rows[index]?.overview) return false;

  splash.step('overview', t('Overview of the {range}', { range: t(S.region.name) }));
  env.showRow(index);
  // Nothing of the ground near by is read from up there, so the link belongs to the overview.
  const named = map.captureView(true);
  if (S.ovLanding) map.placeOverviewCamera();
  const isThere = await Promise.race([env.ovLoad(), silence().then(() => false)]);
  if (!isThere) map.restoreView(named);
  splash.step('overview', isThere ? null : t('Overview not available'), 'ok');
  return isThere && S.ovLanding;
}
