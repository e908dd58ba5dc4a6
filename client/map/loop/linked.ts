// Has the graphics driver link programs before anything is drawn with them. Whoever draws too early waits for it, and
// the page with him.
import { type BufferGeometry, Mesh, type Object3D, ShaderMaterial } from 'three';
import type { MapContext } from '../map-context.ts';
import type { FrameQueue } from './frame-queue.ts';

const ASK_MS = 10;

/** What the renderer knows of a material, and its types leave out. Nothing once the graphics context is lost. */
interface MaterialRecord {
  readonly currentProgram?: { getUniforms(): unknown };
}

export function createLinking(
  { env, renderer, scene, camera }: MapContext,
  queue: Pick<FrameQueue, 'sentProgram' | 'isFull'>,
): MapContext['whenLinked'] {
  const gl = renderer.getContext() as WebGL2RenderingContext;
  const pause = (ms: number) => new Promise<void>((go) => env.runtime.after(ms, go));

  /** Or the renderer would ask in the midst of a frame. */
  function askForUniforms(object: Object3D): void {
    const { material } = object as Partial<Mesh>;
    // To ask for what is unknown would make a record, by which the material counts as drawn.
    if (!material || !renderer.properties.has(material)) return;
    const { currentProgram } = renderer.properties.get(material) as MaterialRecord;
    currentProgram?.getUniforms();
  }

  return async (object) => {
    // Firefox links programs among the frames, and can't say when one is linked.
    const isApart = renderer.extensions.has('KHR_parallel_shader_compile');
    // The frame that is being drawn must not come after it.
    if (!isApart) await pause(0);
    const compiled = renderer.compileAsync(object, camera, scene);
    if (!isApart) queue.sentProgram();
    // Or the driver would hear of it only when the renderer has more to say.
    gl.flush();
    await compiled;
    // The driver tells what a program takes only after all that it was given to draw.
    while (queue.isFull()) await pause(ASK_MS);
    if (!gl.isContextLost()) object.traverse(askForUniforms);
  };
}

/**
 * To be called before each frame: lines, points and brushes that are new in it show once they can be drawn without a
 * wait. The first picture has to be whole.
 */
export function createLateShow(ctx: MapContext): () => void {
  const { canvas, renderer, scene } = ctx;
  /** By their shaders: many materials share a program. */
  const linked = new Set<string>();
  /** Too: a line and its rim would else show one after the other. */
  const waiting = new Map<string, ShaderMaterial[]>();
  let isFirst = true;
  canvas.addEventListener('webglcontextrestored', () => {
    linked.clear();
    waiting.clear();
    isFirst = true;
  });

  const isNew = (material: unknown): material is ShaderMaterial =>
    material instanceof ShaderMaterial &&
    material.visible &&
    !linked.has(material.fragmentShader) &&
    !renderer.properties.has(material);

  async function showOnceLinked(
    geometry: BufferGeometry | undefined,
    material: ShaderMaterial,
  ): Promise<void> {
    const { fragmentShader } = material;
    material.visible = false;
    const others = waiting.get(fragmentShader);
    if (others) {
      others.push(material);
      return;
    }
    const all = [material];
    waiting.set(fragmentShader, all);
    // A copy that stays: the renderer drops a program with its last material, and each day has stations of its own.
    await ctx.whenLinked(new Mesh(geometry, material.clone()));
    waiting.delete(fragmentShader);
    linked.add(fragmentShader);
    for (const each of all) each.visible = true;
    ctx.poke();
  }

  return () => {
    // Nothing is drawn then, and Safari throws at a program: what waited for it would never show again.
    if (renderer.getContext().isContextLost()) return;
    for (const object of isFirst ? [] : scene.children) {
      const { geometry, material } = object as Partial<Mesh>;
      if (object.visible && isNew(material)) void showOnceLinked(geometry, material);
    }
    isFirst = false;
  };
}
