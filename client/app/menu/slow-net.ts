// Slow network mode: fewer downloads at once, nothing read ahead, and the next start on Topo. The choice
// lasts as long as the tab.
import { t } from '../../core/language/i18n.ts';
import type { TextStore } from '../../core/runtime.ts';
import type { ShellContext } from '../shell-context.ts';

const SLOW_KEY = 'brelkan.slow';
const SLOW_AUTO_KEY = 'brelkan.slow.auto';
/** A start that takes longer tells of a slow network. */
const SLOW_SPLASH_MS = 5000;

const HINT =
  'Starts in Topo by default to load faster; a background you pick, or one a link names, keeps priority. Imagery is still available.';
const AUTO_HINT = 'Switched on by itself: the connection looked slow.';

export interface Connection {
  readonly saveData?: boolean;
  readonly effectiveType?: string;
}

/** Whether the page starts in the mode: as chosen in this tab, else as the browser judges the network. */
export function startsSlow(tab: TextStore, connection: Connection | undefined): boolean {
  const chosen = tab.read(SLOW_KEY);
  if (chosen !== null) return chosen === '1';
  const isSlow =
    connection?.saveData === true || /^(slow-2g|2g|3g)$/.test(connection?.effectiveType ?? '');
  if (isSlow) tab.write(SLOW_AUTO_KEY, '1');
  return isSlow;
}

export interface SlowNetParts {
  readonly downloads: { setSlow(on: boolean): void };
}

export function createSlowNet(ctx: ShellContext, { downloads }: SlowNetParts) {
  const { $, QUALITY, runtime } = ctx;
  const { tab } = runtime;
  /** Browsers slow down whatever starts in a hidden tab: that tells nothing of the network. */
  const beganHidden = document.hidden;

  function paintSlowNet(): void {
    const isOn = QUALITY.slowNet;
    $('slowNetShow').ariaChecked = String(isOn);
    const isAuto = isOn && tab.read(SLOW_AUTO_KEY) === '1';
    $('slowNetHint').textContent = isAuto ? `${t(AUTO_HINT)} ${t(HINT)}` : t(HINT);
  }

  function setSlowNet(on: boolean, { auto = false } = {}): void {
    QUALITY.slowNet = on;
    downloads.setSlow(on);
    tab.write(SLOW_KEY, on ? '1' : '0');
    if (auto) tab.write(SLOW_AUTO_KEY, '1');
    else tab.remove(SLOW_AUTO_KEY);
    ctx.schedulePrefetch();
    ctx.neighbours.avalanche.syncAvyIdleState();
    paintSlowNet();
  }

  downloads.setSlow(QUALITY.slowNet);
  $('slowNetShow').addEventListener('click', () => setSlowNet(!QUALITY.slowNet));
  paintSlowNet();

  return {
    /** At the end of the loading screen. */
    autoSlowNet(): void {
      const isRefused = tab.read(SLOW_KEY) === '0';
      if (QUALITY.slowNet || isRefused || beganHidden) return;
      if (runtime.ticksMs() <= SLOW_SPLASH_MS) return;
      setSlowNet(true, { auto: true });
      ctx.env.season.startSlow();
    },
  };
}
