// While the pointer hovers over a time in a weather chart, the map shows that time: the day once the pointer
// has stayed on it, and the hour, where shadows are cast, by a glide. When the pointer leaves, both go back.
import type { Clock } from '../core/runtime.ts';
import { easeShare } from '../geo/ease.ts';
import type { CastShadows } from '../map/ports/cast-shadows.ts';
import type { WxPreview } from '../neighbours/weather-preview.ts';

/** A sweep across the days must not load them all. */
const DAY_DWELL_MS = 150;
/** In which the glide gets 63 % of its way. */
const GLIDE_MS = 90;
const LONGEST_STEP_MS = 100;
/** Minutes from the target at which it has landed. */
const LANDED_MIN = 0.5;
/** Midnight would be the day's beginning. */
const LAST_MIN = 1439;

export interface WxPreviewOptions {
  readonly clock: Pick<Clock, 'after' | 'nextFrame' | 'ticksMs'>;
  readonly shadows: Pick<CastShadows, 'on' | 'override' | 'minutes' | 'setTime'>;
  /** Not on phones, whose panel covers the map. */
  enabled(): boolean;
  /** The date's place among the days with data, else -1. */
  dayIndex(iso: string): number;
  shown(): number;
  /** Without committing it. */
  showDay(index: number): void;
  snowShown(): boolean;
  /** The reader prefers less motion. */
  reduced(): boolean;
}

export function createWxPreview(options: WxPreviewOptions): WxPreview {
  const { clock, shadows } = options;
  /** The day to come back to; null while nothing is hovered. */
  let claim: number | null = null;
  /** How the hour was before the first hover. It outlives the claim until the glide is back. */
  let before: { readonly override: number | null; readonly minutes: number } | null = null;

  let waiting = -1;
  let cancelDwell: (() => void) | undefined;

  const glide = { current: 0, target: 0, lastMs: 0, isAsked: false };

  function endDwell(): void {
    cancelDwell?.();
    cancelDwell = undefined;
    waiting = -1;
  }

  function dwell(i: number): void {
    if (i === waiting) return;
    endDwell();
    waiting = i;
    if (i === options.shown()) return;
    cancelDwell = clock.after(DAY_DWELL_MS, () => {
      endDwell();
      options.showDay(i);
    });
  }

  function ask(): void {
    glide.isAsked = true;
    clock.nextFrame(step);
  }

  function steer(minutes: number): void {
    glide.target = minutes;
    if (glide.isAsked) return;
    glide.lastMs = clock.ticksMs();
    ask();
  }

  function step(now: number): void {
    glide.isAsked = false;
    // Switched off, the shadows have forgotten their hour.
    if (!shadows.on) {
      before = null;
      return;
    }
    const share = options.reduced() ? 1 : easeShare(now - glide.lastMs, GLIDE_MS, LONGEST_STEP_MS);
    glide.lastMs = now;
    glide.current += (glide.target - glide.current) * share;
    if (Math.abs(glide.target - glide.current) < LANDED_MIN) glide.current = glide.target;
    shadows.setTime(glide.current);
    if (glide.current !== glide.target) ask();
    else if (claim === null && before) {
      const { override } = before;
      before = null;
      shadows.setTime(override);
    }
  }

  function leave(): void {
    endDwell();
    if (claim === null) return;
    const committed = claim;
    claim = null;
    if (committed !== options.shown()) options.showDay(committed);
    if (before) steer(before.minutes);
  }

  function moveClaim(index: number): void {
    endDwell();
    if (claim !== null) claim = index;
  }

  return {
    get active() {
      return claim !== null;
    },
    get committed() {
      return claim;
    },
    get before() {
      return shadows.on ? before : null;
    },
    commit: moveClaim,
    rebase: moveClaim,

    hover(iso, minutes = 0) {
      if (!iso) {
        leave();
        return;
      }
      if (!options.enabled()) return;
      if (claim === null) {
        if (!options.snowShown() && !shadows.on) return;
        claim = options.shown();
      }
      if (shadows.on) {
        if (!before) {
          before = { override: shadows.override, minutes: shadows.minutes() };
          glide.current = before.minutes;
        }
        steer(Math.min(LAST_MIN, minutes));
      }
      // Over a day without data the chosen one is shown, not the one hovered before.
      const i = options.dayIndex(iso);
      dwell(i >= 0 ? i : claim);
    },
  };
}
