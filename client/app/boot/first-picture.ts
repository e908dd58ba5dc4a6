// The map's first picture. It is readied behind the loading screen: ground where the reader looks, and its
// snow. Only then is anything drawn, since on a slow device each frame holds up all that loads.
import type { ShellContext } from '../shell-context.ts';

/** Its mark on the page's own timeline. */
export const FIRST_PICTURE = 'first picture';
const LOOK_MS = 40;
/** Longer than this the loading screen does not wait for ground, or it would hide a place that has none. */
const GROUND_MS = 3000;

export function createFirstPicture({ S, map, runtime }: ShellContext): () => Promise<void> {
  const pause = () => new Promise<void>((go) => runtime.after(LOOK_MS, go));

  function isReady(): boolean {
    if (map.ovShowing()) return true;
    const { x, z } = map.target();
    if (!S.merc?.nodeAt(x, z)) return false;
    for (const { mesh, _needsFieldSync } of S.merc.nodes.values()) {
      if (mesh.visible && _needsFieldSync) return false;
    }
    return true;
  }

  async function ready(): Promise<void> {
    const endMs = runtime.ticksMs() + GROUND_MS;
    map.poke();
    while (!isReady() && runtime.ticksMs() < endMs) await pause();
  }

  const drawn = () =>
    new Promise<void>((go) => {
      const end = map.view.onFrame(() => {
        end();
        go();
      });
      map.poke();
    });

  return async () => {
    await ready();
    const { extensions } = map.renderer;
    // Where the driver links programs beside the page's own work.
    if (extensions.has('KHR_parallel_shader_compile')) {
      await map.renderer.compileAsync(map.scene, map.camera);
    }
    S.isCovered = false;
    await drawn();
    // Lets the browser show it before the page around it is laid out.
    await new Promise<void>((go) => runtime.after(0, go));
    performance.mark(FIRST_PICTURE);
  };
}
