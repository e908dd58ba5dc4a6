// The reader's ski pass: chosen in the menu, remembered on the device, and read while pistes are on the map.
import { t } from '../../core/language/i18n.ts';
import { createProfile } from '../../core/profile.ts';
import type { Runtime } from '../../core/runtime.ts';
import { createChosenPass } from './chosen-pass.ts';
import type { Pass } from './pass.ts';
import { createPassMenu } from './pass-menu.ts';
import type { SkiPasses } from './ski-passes.ts';

export interface SkiPassHost {
  /** In the menu. */
  readonly passRow: HTMLElement;
  readonly runtime: Pick<Runtime, 'after' | 'nextFrame' | 'local'>;
  readonly passes: SkiPasses;
  toast(text: string): void;
}

export interface SkiPass {
  /** Null without one, and until it has been read. */
  readonly pass: Pass | null;
  /** Pistes were switched on or off. */
  pistesSwitched(): void;
  menuOpened(): void;
}

/** `use` is told of each pass that is to be drawn by, and of null for none. */
export function createSkiPass(
  { passRow: row, runtime, passes, toast }: SkiPassHost,
  arePistesOn: () => boolean,
  use: (pass: Pass | null) => void,
): SkiPass {
  const profile = createProfile(runtime.local, window);
  let used: Pass | null = null;
  const chosen = createChosenPass({
    profile,
    passes,
    clock: runtime,
    arePistesOn,
    changed() {
      menu.paint();
      if (chosen.hasFailed) toast(t('Ski pass list unavailable'));
      if (chosen.pass === used) return;
      used = chosen.pass;
      use(used);
    },
  });
  const menu = createPassMenu({
    row,
    clock: runtime,
    passes,
    chosen,
    arePistesOn,
    choose(id) {
      profile.set('skiPass', id);
      // The same choice again is no change.
      tryAgain();
    },
  });
  const follow = () => void chosen.follow();
  const tryAgain = () => {
    if (chosen.hasFailed) follow();
  };

  function menuOpened(): void {
    void menu.opened();
    tryAgain();
  }

  profile.on(follow);
  follow();
  if (row.checkVisibility({ visibilityProperty: true })) menuOpened();
  return {
    get pass() {
      return used;
    },
    pistesSwitched: follow,
    menuOpened,
  };
}
