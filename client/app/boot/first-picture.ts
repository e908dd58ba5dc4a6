// The map's first picture. It is readied behind the loading screen: ground where the reader looks, and its
// snow. Only then is anything drawn, since on a slow device each frame holds up all that loads.
import type { ShellContext } from '../shell-context.ts';

const LOOK_MS = 40;
/** Longer than this the loading screen does not wait for ground, or it would hide a place that has none. */
const GROUND_MS = 3000;
const LINK_MS = 3000;

export function createFirstPicture({ S, map, runtime }: ShellContext): () => Promise<void> {
  const pause = (ms: number) => new Promise<void>((go) => runtime.after(ms, go));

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
    while (!isReady() && runtime.ticksMs() < endMs) await pause(LOOK_MS);
  }

  /** Some drivers link programs beside the page's own work, and may be slow to say that they are done. */
  async function linkPrograms(): Promise<void> {
    const { renderer, scene, camera } = map;
    if (!renderer.extensions.has('KHR_parallel_shader_compile')) return;
    await Promise.race([renderer.compileAsync(scene, camera), pause(LINK_MS)]);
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
    await linkPrograms();
    S.isCovered = false;
    await drawn();
    // Lets the browser show it before the page around it is laid out.
    await pause(0);
    performance.mark('first picture');
  };
}
