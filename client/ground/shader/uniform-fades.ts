// Uniforms on their way from one value to another.
import type { IUniform } from 'three';

interface Fade {
  readonly from: number;
  readonly to: number;
  readonly startMs: number;
  readonly done: (() => void) | undefined;
}

export class UniformFades {
  /** 0 for none. */
  readonly fadeMs: number;
  readonly #running = new Map<IUniform<number>, Fade>();

  constructor(fadeMs: number) {
    this.fadeMs = fadeMs;
  }

  get size(): number {
    return this.#running.size;
  }

  /** Takes the place of the uniform's running fade, whose `done` is never called. */
  start(
    uniform: IUniform<number>,
    to: number,
    nowMs: number,
    done?: () => void,
    from?: number,
  ): void {
    this.#running.delete(uniform);
    if (from !== undefined) uniform.value = from;
    if (this.fadeMs <= 0 || uniform.value === to) {
      uniform.value = to;
      done?.();
      return;
    }
    this.#running.set(uniform, { from: uniform.value, to, startMs: nowMs, done });
  }

  /** Leaves the uniform where it is. */
  stop(uniform: IUniform<number>): void {
    this.#running.delete(uniform);
  }

  /** True while anything moved, the last step included; `moved` is told of each uniform. */
  step(nowMs: number, moved?: (uniform: IUniform<number>, isOver: boolean) => void): boolean {
    if (!this.#running.size) return false;
    for (const [uniform, fade] of [...this.#running]) {
      const { from, to, startMs, done } = fade;
      const k = Math.min(1, Math.max(0, (nowMs - startMs) / this.fadeMs));
      uniform.value = from + (to - from) * k * k * (3 - 2 * k);
      moved?.(uniform, k === 1);
      if (k < 1) continue;
      // A callback may have started the uniform anew.
      if (this.#running.get(uniform) === fade) this.#running.delete(uniform);
      done?.();
    }
    return true;
  }

  clear(): void {
    this.#running.clear();
  }
}
