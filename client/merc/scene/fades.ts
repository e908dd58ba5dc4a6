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
  s.fades.start(uniform, to, s.now(), done, from);
  if (s.fades.size) (s.options.poke ?? s.options.onChange)?.();
}
