// Has the graphics driver link programs before anything is drawn with them. Whoever draws too early waits for it, and
// the page with him.
import { type Mesh, type Object3D, ShaderMaterial } from 'three';
import type { Clock } from '../../core/runtime.ts';
import type { MapContext } from '../map-context.ts';

const ASK_MS = 10;
/** Some drivers never tell. */
const MOST_ASKED_MS = 10_000;

/** Firefox can't say whether a program is linked, but a fence tells when the driver has got so far. */
export async function whenLinked(
  { renderer, scene, camera }: Pick<MapContext, 'renderer' | 'scene' | 'camera'>,
  clock: Pick<Clock, 'after'>,
  object: Object3D,
): Promise<void> {
  const gl = renderer.getContext() as WebGL2RenderingContext;
  const compiled = renderer.compileAsync(object, camera, scene);
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
  // Or the driver would hear of it only when the renderer has more to say.
  gl.flush();
  await compiled;
  const isBusy = () =>
    fence && gl.isSync(fence) && gl.getSyncParameter(fence, gl.SYNC_STATUS) === gl.UNSIGNALED;
  for (let ms = 0; ms < MOST_ASKED_MS && isBusy(); ms += ASK_MS) {
    await new Promise<void>((go) => clock.after(ASK_MS, go));
  }
  gl.deleteSync(fence);
}

/**
 * To be called before each frame: lines, points and brushes that are new in it show once they can be drawn without a
 * wait. The first picture has to be whole.
 */
export function createLateShow(ctx: MapContext): () => void {
  const { env, renderer, scene } = ctx;
  let isFirst = true;
  let coming = 0;

  async function showOnceLinked(object: Object3D, material: ShaderMaterial): Promise<void> {
    const known = renderer.info.programs?.length;
    const linked = whenLinked(ctx, env.runtime, object);
    if (!coming && renderer.info.programs?.length === known) return;
    coming++;
    material.visible = false;
    await linked;
    coming--;
    material.visible = true;
    ctx.poke();
  }

  return () => {
    for (const object of isFirst ? [] : scene.children) {
      if (!object.visible) continue;
      const { material } = object as Partial<Mesh>;
      const isNew = material instanceof ShaderMaterial && !renderer.properties.has(material);
      if (isNew) void showOnceLinked(object, material);
    }
    isFirst = false;
  };
}
