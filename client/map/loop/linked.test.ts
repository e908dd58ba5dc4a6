import { BufferGeometry, type Material, Mesh, type Object3D, Scene, ShaderMaterial } from 'three';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MapContext } from '../map-context.ts';
import { createFrameQueue } from './frame-queue.ts';
import { createLateShow, createLinking } from './linked.ts';

const LINK_MS = 2000;

interface Program {
  usedTimes: number;
  getUniforms(): void;
}

/** A driver that only its fences tell of. */
function slowDriver() {
  const runtime = fakeRuntime();
  const scene = new Scene();
  const known = new Map<Material, { currentProgram?: Program }>();
  const programs = new Map<string, Program>();
  let doneMs = 0;
  const gl = {
    SYNC_STATUS: 1,
    UNSIGNALED: 2,
    fenceSync: () => ({ doneMs }),
    isSync: () => true,
    getSyncParameter: (fence: { doneMs: number }) => (runtime.ticksMs() < fence.doneMs ? 2 : 3),
    deleteSync() {},
    flush() {},
    isContextLost: () => false,
  } as unknown as WebGL2RenderingContext;
  const renderer = {
    extensions: new Set(),
    properties: known,
    getContext: () => gl,
    async compileAsync(object: Object3D) {
      const { material } = object as Mesh<BufferGeometry, ShaderMaterial>;
      const { fragmentShader } = material;
      if (!programs.has(fragmentShader)) {
        programs.set(fragmentShader, { usedTimes: 0, getUniforms() {} });
        doneMs = runtime.ticksMs() + LINK_MS;
      }
      const currentProgram = programs.get(fragmentShader)!;
      currentProgram.usedTimes++;
      known.set(material, { currentProgram });
      material.addEventListener('dispose', () => {
        if (--currentProgram.usedTimes === 0) programs.delete(fragmentShader);
      });
    },
  };
  const canvas = new EventTarget();
  const ctx = { env: { runtime }, canvas, renderer, scene, poke() {} } as unknown as MapContext;
  Object.assign(ctx, { whenLinked: createLinking(ctx, createFrameQueue(gl, runtime)) });
  const showLate = createLateShow(ctx);
  return {
    runtime,
    programs,
    add(fragmentShader: string): Mesh {
      const mesh = new Mesh(new BufferGeometry(), new ShaderMaterial({ fragmentShader }));
      scene.add(mesh);
      return mesh;
    },
    /** Which of them it shows. */
    frame(...meshes: Mesh[]) {
      showLate();
      const shown = meshes.map(({ material }) => (material as Material).visible);
      for (const { material } of meshes) {
        if (!known.has(material as Material)) known.set(material as Material, {});
      }
      return shown;
    },
  };
}

test('the first picture is whole, and what comes later shows once its program is linked', async () => {
  const { add, frame, programs, runtime } = slowDriver();
  const sky = add('sky');
  expect(frame(sky)).toEqual([true]);
  const [piste, lift] = [add('line'), add('line')];
  expect(frame(sky, piste, lift)).toEqual([true, false, false]);
  await runtime.advance(LINK_MS - 100);
  expect(frame(sky, piste, lift)).toEqual([true, false, false]);
  await runtime.advance(200);
  expect(frame(sky, piste, lift)).toEqual([true, true, true]);
  // Nobody waits for the program again once all that had it is gone.
  for (const { material } of [piste, lift]) (material as Material).dispose();
  expect([...programs.keys()]).toEqual(['line']);
  const tour = add('line');
  expect(frame(tour)).toEqual([true]);
});
