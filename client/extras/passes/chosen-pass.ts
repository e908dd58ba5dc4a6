// The ski pass that the reader has chosen, at hand while pistes are on the map.
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { Profile } from '../../core/profile.ts';
import type { Clock } from '../../core/runtime.ts';
import type { Pass } from './pass.ts';
import type { SkiPasses } from './ski-passes.ts';

/** The choice of those without a pass. */
export const NO_PASS = 'all';

export interface ChosenPass {
  readonly id: string;
  /** Null without a choice, and until it has been read. */
  readonly pass: Pass | null;
  readonly hasFailed: boolean;
  /** Another choice was made, or pistes were switched. Reads the pass for as long as it takes. */
  follow(): Promise<void>;
}

export interface ChosenPassParts {
  readonly profile: Pick<Profile, 'get'>;
  readonly passes: Pick<SkiPasses, 'loadPass'>;
  readonly clock: Pick<Clock, 'after'>;
  arePistesOn(): boolean;
  /** Told whenever any member has changed. */
  changed(): void;
}

export function createChosenPass(parts: ChosenPassParts): ChosenPass {
  const { profile, passes, clock, arePistesOn, changed } = parts;
  let pass: Pass | null = null;
  let hasFailed = false;
  let asked = 0;
  const chosenId = () => profile.get('skiPass');

  async function follow(): Promise<void> {
    const id = chosenId();
    const question = ++asked;
    const isWanted = id !== NO_PASS && arePistesOn();
    hasFailed = false;
    // The last one stays on the map until the next has come.
    if (!isWanted && pass?.id !== id) pass = null;
    changed();
    if (!isWanted || pass?.id === id) return;
    const isNewest = () => question === asked;
    const failed = (error: unknown) => {
      console.warn(`pass ${id} unavailable`, error);
      hasFailed = true;
      pass = null;
      changed();
    };
    const patience = { clock, isWanted: isNewest, failed };
    const loaded = await untilAnswered(() => passes.loadPass(id), patience).catch(() => null);
    if (!isNewest()) return;
    pass = loaded;
    hasFailed = !loaded;
    changed();
  }

  return {
    follow,
    get id() {
      return chosenId();
    },
    get pass() {
      return pass;
    },
    get hasFailed() {
      return hasFailed;
    },
  };
}
