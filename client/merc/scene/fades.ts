// Uniforms of nodes on their way from one value to another.
import type { IUniform } from 'three';
import type { SceneState } from './state.ts';

/** Takes the place of a running fade, whose `done` is never called. */
export function animate(
  s: SceneState,
  uniform: IUniform<number>,
  to = 1,
  done?: () => void,
  from?: number,
): void {
  s.fades.delete(uniform);
  if (from !== undefined) uniform.value = from;
  if (s.fadeMs <= 0 || uniform.value === to) {
    uniform.value = to;
    done?.();
    return;
  }
  s.fades.set(uniform, { from: uniform.value, to, startMs: s.now(), done });
  (s.options.poke ?? s.options.onChange)?.();
}
