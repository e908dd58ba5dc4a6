// The page's one pool of workers that compress pictures; they start on first use.
import { browserRuntime } from '../../core/runtime.ts';
import type { BlockFormat } from '../../gpuenc/formats.ts';
import { encoderCount, GpuEncodePool } from './gpu-encode-pool.ts';

const START_MS = 30_000;

export const canUseWorkerEncode = () =>
  typeof Worker === 'function' && typeof OffscreenCanvas === 'function';

export const gpuPool = new GpuEncodePool({
  createWorker: () =>
    new Worker(new URL('./imagery-worker.ts', import.meta.url), { type: 'module' }),
  after: browserRuntime.after,
  size: encoderCount(navigator.hardwareConcurrency || undefined),
});

/**
 * Starts all workers with one small picture each, since loading them may take longer than a picture
 * may. Until they are there the pool has no capacity, and pictures go uncompressed.
 */
export async function warmUp(format: BlockFormat, pool = gpuPool): Promise<void> {
  const white = new ImageData(new Uint8ClampedArray(4 * 4 * 4).fill(255), 4, 4);
  const pictures = await Promise.all(
    Array.from({ length: pool.maxWorkers }, () => createImageBitmap(white)),
  );
  await Promise.allSettled(
    pictures.map((picture) => pool.encode(picture, format, undefined, { timeoutMs: START_MS })),
  );
}
