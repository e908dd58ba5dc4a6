import { BufferGeometry, type Material, Mesh, type Object3D, Scene, ShaderMaterial } from 'three';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MapContext } from '../map-context.ts';
import { createFrameQueue } from './frame-queue.ts';
import { createLateShow, createLinking } from './linked.ts';

const LINK_MS = 2000;

/** A driver that only its fences tell of. */
function slowDriver() {
  const runtime = fakeRuntime();
  const scene = new Scene();
  const known = new Set<Material>();
  const programs: string[] = [];
  let doneMs = 0;
  const gl = {
    SYNC_STATUS: 1,
    UNSIGNALED: 2,
    fenceSync: () => ({ doneMs }),
    isSync: () => true,
    getSyncParameter: (fence: { doneMs: number }) => (runtime.ticksMs() < fence.doneMs ? 2 : 3),
    deleteSync() {},
    flush() {},
  } as unknown as WebGL2RenderingContext;
  const renderer = {
    extensions: new Set(),
    properties: known,
    getContext: () => gl,
    async compileAsync(object: Object3D) {
      const { material } = object as Mesh<BufferGeometry, ShaderMaterial>;
      known.add(material);
      if (programs.includes(material.fragmentShader)) return;
      programs.push(material.fragmentShader);
      doneMs = runtime.ticksMs() + LINK_MS;
    },
  };
  const ctx = { env: { runtime }, renderer, scene, poke() {} } as unknown as MapContext;
  Object.assign(ctx, { whenLinked: createLinking(ctx, createFrameQueue(gl, runtime)) });
  const showLate = createLateShow(ctx);
  return {
    runtime,
    add(fragmentShader: string): Mesh {
      const mesh = new Mesh(new BufferGeometry(), new ShaderMaterial({ fragmentShader }));
      scene.add(mesh);
      return mesh;
    },
    /** Which of them it shows. */
    frame(...meshes: Mesh[]) {
      showLate();
      const shown = meshes.map(({ material }) => (material as Material).visible);
      for (const { material } of meshes) known.add(material as Material);
      return shown;
    },
  };
}

test('the first picture is whole, and what comes later shows once its program is linked', async () => {
  const { add, frame, runtime } = slowDriver();
  const sky = add('sky');
  expect(frame(sky)).toEqual([true]);
  const [piste, lift] = [add('line'), add('line')];
  expect(frame(sky, piste, lift)).toEqual([true, false, false]);
  await runtime.advance(LINK_MS - 100);
  expect(frame(sky, piste, lift)).toEqual([true, false, false]);
  await runtime.advance(200);
  expect(frame(sky, piste, lift)).toEqual([true, true, true]);
  const tour = add('line');
  expect(frame(tour)).toEqual([true]);
});
