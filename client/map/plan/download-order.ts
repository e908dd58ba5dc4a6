// Keeps the page's downloads in the order that the view asks for while the camera moves.
import { Frustum } from 'three';
import { SCHED_ON, sched } from '../../core/net/downloads.ts';
import { net } from '../../core/net/net.ts';
import type { Scheduler } from '../../core/net/scheduler.ts';
import { windowSize } from '../../core/window-size.ts';
import { frustumOf, pxPerM } from '../../merc/cut/screen-size.ts';
import type { MapContext } from '../map-context.ts';
import { jobPriority, type MapNow } from './job-priority.ts';
import { createLoadFocus } from './load-focus.ts';

/** An older look at the camera is renewed before a download is rated by it. */
const LOOK_MS = 50;
/** A moving camera puts the queue in order at most this often. */
const RESORT_MS = 100;

type Queue = Pick<Scheduler, 'jobs' | 'setPriority' | 'resort' | 'setFocus' | 'clearFocus'>;

/** `bps` is the link's speed, undefined until it is known. */
export function createPriority(
  ctx: Pick<MapContext, 'env' | 'camera' | 'controls' | 'ovShowing' | 'camMoving' | 'shotLoop'>,
  queue: Queue | null = SCHED_ON ? sched : null,
  bps = () => net.bps(),
): Pick<MapContext, 'resortQueue' | 'setLoadFocus' | 'focusLayer' | 'focusImagery'> {
  const { env, camera, controls } = ctx;
  const { S, runtime } = env;
  const frustum = new Frustum();
  let K = 1;
  let lookedMs = Number.NEGATIVE_INFINITY;
  let isResortDue = false;

  function look(): void {
    frustumOf(camera, frustum);
    K = pxPerM(camera, windowSize()[1]);
    lookedMs = runtime.ticksMs();
  }

  const { focusNow, ...focuses } = createLoadFocus(ctx, queue, look, bps);

  const now: MapNow = {
    get frame() {
      return S.frame;
    },
    get cells() {
      return S.ts;
    },
    get exag() {
      return S.exag;
    },
    cameraWorld: camera.position,
    frustum,
    get pxPerM() {
      return K;
    },
    get focus() {
      return focusNow();
    },
    get isOverview() {
      return ctx.ovShowing();
    },
    get isMoving() {
      return ctx.camMoving();
    },
    get prefetchGen() {
      return env.prefetch.gen;
    },
    preOnly: (tag) => S.merc?.preOnly(tag) ?? false,
    shotPriority: (...job) => ctx.shotLoop.jobPriority(...job),
  };

  function resortQueue(): void {
    if (!queue) return;
    look();
    queue.resort();
  }

  queue?.setPriority((tag) => {
    if (runtime.ticksMs() - lookedMs > LOOK_MS) look();
    return jobPriority(tag, now);
  });

  if (queue) {
    controls.addEventListener('change', () => {
      if (isResortDue || !queue.jobs.size) return;
      if (runtime.ticksMs() - lookedMs > RESORT_MS) {
        resortQueue();
        return;
      }
      isResortDue = true;
      runtime.after(RESORT_MS, () => {
        isResortDue = false;
        resortQueue();
      });
    });
  }

  return { resortQueue, ...focuses };
}
