// When the map opens on the whole range, the Avalanche buttons glow a few times: it is what that view is
// best for.
import type { ShellContext } from '../shell-context.ts';

const CLASS = 'avy-intro-pulse';

export function createAvyPulse(
  ctx: Pick<ShellContext, 'S' | 'map'>,
  buttons: () => Iterable<HTMLElement>,
) {
  let isRunning = false;

  const avalancheButtons = () =>
    [...buttons()].filter(({ dataset }) => dataset.terrain === 'avalanche');

  return {
    startAvyIntroPulse(): void {
      if (ctx.S.terrain === 'avalanche' || !ctx.map.ovShowing()) return;
      isRunning = true;
      for (const button of avalancheButtons()) {
        button.classList.add(CLASS);
        button.addEventListener('animationend', () => button.classList.remove(CLASS), {
          once: true,
        });
      }
    },

    clearAvyIntroPulse(): void {
      if (!isRunning) return;
      isRunning = false;
      for (const button of avalancheButtons()) button.classList.remove(CLASS);
    },
  };
}
