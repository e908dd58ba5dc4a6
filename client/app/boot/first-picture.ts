// The map's first picture. It is readied behind the loading screen: ground where the reader looks, and its
// snow. Only then is anything drawn, since on a slow device each frame holds up all that loads.
import { isBeyondGround } from '../../map/gestures/range-ground.ts';
import type { ShellContext } from '../shell-context.ts';

const LOOK_MS = 40;
/** Longer than this the loading screen does not wait for ground, or it would hide a place that has none. */
const GROUND_MS = 3000;
const LINK_MS = 3000;
/** From farther away a view shows more than the cells of its first pass, with the range's picture around them. */
const WIDE_M = 40_000;
/** A GPU that takes so long for the picture gets no other until the loading screen has faded. */
const SLOW_MS = 250;
const FADE_MS = 1000;
const FINISH_MS = 5000;

/** Its function answers for how many more milliseconds nothing else is drawn. */
export function createFirstPicture({ S, map, runtime }: ShellContext): () => Promise<number> {
  const pause = (ms: number) => new Promise<void>((go) => runtime.after(ms, go));
  const frame = () => new Promise<unknown>((go) => runtime.nextFrame(go));

  function isReady(): boolean {
    const { x, z } = map.target();
    if (map.ovShowing() || isBeyondGround(S, x, z)) return true;
    const { merc } = S;
    if (!merc?.nodeAt(x, z) || merc.dirty || merc.isReadingHeights) return false;
    if (S.ov?.coming && map.viewDistance() > WIDE_M) return false;
    for (const { mesh, _needsFieldSync } of merc.nodes.values()) {
      if (mesh.visible && _needsFieldSync) return false;
    }
    return true;
  }

  async function ready(): Promise<void> {
    const endMs = runtime.ticksMs() + GROUND_MS;
    map.poke();
    while (!isReady() && runtime.ticksMs() < endMs) await pause(LOOK_MS);
  }

  const drawn = () =>
    new Promise<void>((go) => {
      const end = map.view.onFrame(() => {
        map.holdDrawing(FINISH_MS);
        end();
        go();
      });
      map.poke();
    });

  /** The GPU may lag seconds behind the page, and all that is drawn meanwhile holds up this picture. */
  async function finished(): Promise<number> {
    const startMs = runtime.ticksMs();
    const sinceMs = () => runtime.ticksMs() - startMs;
    const late = pause(FINISH_MS);
    const gl = map.renderer.getContext() as WebGL2RenderingContext;
    const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
    gl.flush();
    // The browser gives out no frames as long as the GPU has several to go, and a hidden page none at all.
    do await Promise.race([frame(), late]);
    while (
      fence &&
      gl.getSyncParameter(fence, gl.SYNC_STATUS) !== gl.SIGNALED &&
      sinceMs() < FINISH_MS
    );
    gl.deleteSync(fence);
    const holdMs = sinceMs() > SLOW_MS ? FADE_MS : 0;
    map.holdDrawing(holdMs);
    return holdMs;
  }

  return async () => {
    await ready();
    await Promise.race([map.whenLinked(map.scene), pause(LINK_MS)]);
    // What has just come would still be fading in.
    for (const ground of [S.ts, S.merc]) ground?.tick(Number.POSITIVE_INFINITY);
    S.isCovered = false;
    await drawn();
    const holdMs = await finished();
    performance.mark('first picture');
    return holdMs;
  };
}
