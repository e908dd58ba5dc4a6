// The best start by moonlight for the descents of the strip's line. It is looked for after the sun's mark has been
// drawn, once for a way, its samples and a full moon.
import { siteMs } from '../../core/days/site-clock.ts';
import type { Clock } from '../../core/runtime.ts';
import { fullMoonNight, type MoonStart, moonBest } from '../../snowtemp/sun/moon-start.ts';
import type { SunWeights } from '../../snowtemp/sun/sun-colour.ts';
import type { PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import { descentOf, liftMinutes } from './line-sun.ts';
import type { StripLine } from './strip-line.ts';

const AFTER_SUN_MS = 60;

export interface LineMoon {
  /** Null until it is found. */
  startOf(line: StripLine | null): MoonStart | null;
  look(line: StripLine, samples: PisteTempSnapshot['samples'], weights: SunWeights): void;
}

export function createLineMoon(parts: {
  readonly clock: Pick<Clock, 'after' | 'nowMs'>;
  yieldTick(): Promise<unknown>;
  found(): void;
}): LineMoon {
  const { clock, yieldTick, found } = parts;
  let search: {
    readonly way: object;
    readonly samples: PisteTempSnapshot['samples'];
    /** When the night of the full moon is over. */
    readonly endMs: number;
    start: MoonStart | null;
  } | null = null;

  return {
    startOf: (line) => (line && search?.way === line.way ? search.start : null),

    look(line, samples, weights) {
      const nowMs = siteMs(clock.nowMs());
      const isSame = search?.way === line.way && search.samples === samples;
      if (isSame && nowMs < search!.endMs) return;
      const needsLift = liftMinutes(line).length > 0; // none runs at night
      const descent = needsLift ? null : descentOf(line, weights);
      if (!descent) return;
      const endMs = fullMoonNight(nowMs)?.endMs ?? Infinity;
      const own = { way: line.way, samples, endMs, start: null as MoonStart | null };
      search = own;
      clock.after(AFTER_SUN_MS, async () => {
        try {
          own.start = await moonBest(samples, descent, nowMs, yieldTick);
        } catch (error) {
          console.warn('full-moon start', error);
        }
        if (search === own) found();
      });
    },
  };
}
