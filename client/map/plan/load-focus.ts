// What the user has just asked for is loaded before all else: a place by its name, an extra that was
// switched on, or pictures.
import type { FocusMatch } from '../../core/net/focus-gate.ts';
import { CLS } from '../../core/net/job-priority.ts';
import type { Scheduler } from '../../core/net/scheduler.ts';
import type { Frame } from '../../geo/frame.ts';
import type { MapContext } from '../map-context.ts';
import type { FocusedPlace } from './job-priority.ts';

const LOAD_FOCUS_MS = 25_000;
const EXTRA_MS = 15_000;
const IMAGERY_MS = 20_000;
/** Bits a second. To break off a read throws away what has come, so a fast link is left to the order alone. */
const PREEMPT_MAX_BPS = 30e6;
const EXTRAS: readonly string[] = ['pistes', 'tours', 'traverses'];

type Place = NonNullable<Parameters<MapContext['setLoadFocus']>[0]>;

export interface LoadFocus
  extends Pick<MapContext, 'setLoadFocus' | 'focusLayer' | 'focusImagery'> {
  /** While it lasts. */
  focusNow(): FocusedPlace | null;
}

const isPicture = (kind: string | undefined) => kind === 'img' || kind === 'merc-img';

/** A ski area's pistes come from files that reach far beyond it, so they count wherever they lie. */
const belongsTo =
  (place: Place): FocusMatch =>
  (tag, { cls }) => {
    const { kind, layer, focusNear = false } = tag ?? {};
    if (kind === 'vec') {
      return place.kind === 'ski' && (layer === 'pistes' || focusNear) ? 2 : false;
    }
    if (isPicture(kind)) return focusNear && cls <= CLS.IMAGE;
    return focusNear && (kind === 'nq' || kind === 'merc-h');
  };

/**
 * Without a queue it only remembers the place. `lookAgain` is called before the queue is put in order;
 * `bps` is the link's speed, undefined until it is known.
 */
export function createLoadFocus(
  ctx: Pick<MapContext, 'env'>,
  queue: Pick<Scheduler, 'setFocus' | 'clearFocus'> | null,
  lookAgain: () => void,
  bps: () => number | undefined,
): LoadFocus {
  const { S, runtime } = ctx.env;
  let place: Place | null = null;
  let untilMs = 0;
  let placed: (FocusedPlace & { readonly frame: Frame }) | null = null;

  const preemptOk = () => (bps() ?? 0) <= PREEMPT_MAX_BPS;

  function focus(label: string, ms: number, match: FocusMatch): void {
    if (!queue) return;
    lookAgain();
    queue.setFocus({ label, match, ms, preempt: preemptOk() });
  }

  const focusImagery = () =>
    focus('imagery', IMAGERY_MS, (tag, { cls }) => isPicture(tag?.kind) && cls <= CLS.IMAGE);

  return {
    focusNow() {
      const { frame } = S;
      if (!place || !frame) return null;
      if (runtime.ticksMs() >= untilMs) {
        place = null;
        return null;
      }
      if (placed?.frame !== frame) {
        const [x, z] = frame.toWorld(place.lon, place.lat);
        placed = { kind: place.kind, x, z, frame };
      }
      return placed;
    },

    setLoadFocus(next) {
      place = next && Number.isFinite(next.lon) && Number.isFinite(next.lat) ? next : null;
      untilMs = runtime.ticksMs() + LOAD_FOCUS_MS;
      placed = null;
      if (place) focus('place', LOAD_FOCUS_MS, belongsTo(place));
      else queue?.clearFocus('place');
    },

    focusLayer(id) {
      if (id === 'winter') focusImagery();
      if (!EXTRAS.includes(id)) return;
      focus(`goodie:${id}`, EXTRA_MS, (tag) => tag?.kind === 'vec' && tag.layer === id);
    },

    focusImagery,
  };
}
