// All that is read before anybody asks for it waits for the map: first comes the ground on the screen, with its snow and
// its pictures.
import type { Scheduler } from '../../core/net/scheduler.ts';
import type { ShellContext } from '../shell-context.ts';

const LOOK_MS = 250;
/** What has come may lead to more. */
const STILL_MS = 1000;
/** A map that is always moved, or that a slow link feeds: its reader may lose the signal. */
const LONGEST_MS = 60_000;

export type WhenSharp = () => Promise<void>;

export function createWhenSharp(
  { S, env, map, runtime }: Pick<ShellContext, 'S' | 'env' | 'map' | 'runtime'>,
  net: { readonly userFiles: number },
  downloads: Pick<Scheduler, 'hasForegroundWork'>,
): WhenSharp {
  const hasStarted = () => !S.firstPass && !env.splash.active && S.ts !== null && S.dateIdx >= 0;
  const isPlanDue = () => map.lodTimer !== null || (S.merc?.group.visible && S.merc.dirty);
  const isComing = () =>
    map.isIdleBlocked() || isPlanDue() || net.userFiles > 0 || downloads.hasForegroundWork();

  return async () => {
    let stillMs = 0;
    let waitedMs = 0;
    while (stillMs < STILL_MS && waitedMs < LONGEST_MS) {
      await new Promise<void>((go) => runtime.after(LOOK_MS, go));
      if (!hasStarted()) continue;
      waitedMs += LOOK_MS;
      stillMs = isComing() ? 0 : stillMs + LOOK_MS;
    }
  };
}
