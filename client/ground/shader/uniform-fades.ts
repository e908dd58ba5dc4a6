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
  fadeMs: number;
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

  /** True while anything moved, the last step included. */
  step(nowMs: number): boolean {
    if (!this.#running.size) return false;
    for (const [uniform, fade] of [...this.#running]) {
      const { from, to, startMs, done } = fade;
      const k = Math.min(1, Math.max(0, (nowMs - startMs) / this.fadeMs));
      uniform.value = from + (to - from) * k * k * (3 - 2 * k);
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
