// The ski pass that the reader has chosen, at hand while pistes are on the map.
import type { Profile } from '../../core/profile.ts';
import type { Pass } from './pass.ts';
import type { SkiPasses } from './ski-passes.ts';

/** The choice of those without a pass. */
export const NO_PASS = 'all';

export interface ChosenPass {
  readonly id: string;
  /** Null without a choice, and until it has been read. */
  readonly pass: Pass | null;
  readonly hasFailed: boolean;
  /** Another choice was made, or pistes were switched. After a failure it tries again. */
  follow(): Promise<void>;
}

export interface ChosenPassParts {
  readonly profile: Pick<Profile, 'get'>;
  readonly passes: Pick<SkiPasses, 'loadPass'>;
  arePistesOn(): boolean;
  /** Told whenever any member has changed. */
  changed(): void;
}

export function createChosenPass(parts: ChosenPassParts): ChosenPass {
  const { profile, passes, arePistesOn, changed } = parts;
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
    const loaded = await passes.loadPass(id);
    if (question !== asked) return;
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
