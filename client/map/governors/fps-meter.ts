// The readout behind the menu's frame rate switch. Its code is loaded with the first use.
import type { Clock } from '../../core/runtime.ts';
import { createFrameSampler, type FrameStats, type SamplerOptions } from './frame-sampler.ts';
import './fps-meter.css';

const REPAINT_MS = 250;

/**
 * Unknown values arrive as NaN and show as a dash.
 */
const tenths = (value: number) => (Number.isFinite(value) ? value.toFixed(1) : '–');

function triangles(count: number): string {
  if (!Number.isFinite(count)) return '–';
  if (count >= 1e6) return `${(count / 1e6).toFixed(2)} M`;
  return count >= 1000 ? `${(count / 1000).toFixed(0)} k` : String(count);
}

export function meterText(stats: FrameStats, extra: string): string {
  const { idle, fps, frameMed, frameMax, cpuMed, cpuMax, gpuOk, gpuMed, calls, tris } = stats;
  const lines = [
    idle ? 'idle (no frames drawn)' : `${tenths(fps)} fps`,
    `frame ${tenths(frameMed)} ms  worst ${tenths(frameMax)}`,
    `cpu   ${tenths(cpuMed)} ms  worst ${tenths(cpuMax)}`,
    gpuOk ? `gpu   ${tenths(gpuMed)} ms` : 'gpu   n/a',
    `${Number.isFinite(calls) ? calls : '–'} calls  ${triangles(tris)} tris`,
  ];
  return (extra ? [...lines, extra] : lines).join('\n');
}

export interface FpsMeterOptions extends SamplerOptions {
  readonly clock: Clock;
  /** One more line; empty for none. */
  extra(): string;
}

/**
 * Puts the readout on the page and starts repainting at once; the sampler's other methods are
 * handed through for the caller that draws.
 */
export function createFpsMeter({ renderer, clock, extra }: FpsMeterOptions) {
  const sampler = createFrameSampler({ renderer, clock });
  const readout = document.createElement('div');
  readout.id = 'fpsMeter';
  readout.ariaHidden = 'true';
  document.body.append(readout);
  // Replaced by the first repaint below, before the caller can reach dispose.
  let cancel = () => {};

  // Polls first, since GPU results arrive late and no further frame may come to collect them while
  // the map rests. Each repaint orders the next, and `cancel` belongs to the one still waiting.
  function repaint(): void {
    sampler.poll();
    readout.textContent = meterText(sampler.stats(), extra());
    cancel = clock.after(REPAINT_MS, repaint);
  }
  repaint();

  return {
    ...sampler,
    // Stands after the spread, so that it replaces the sampler's own dispose, which it calls last.
    dispose(): void {
      cancel();
      readout.remove();
      sampler.dispose();
    },
  };
}

export type FpsMeter = ReturnType<typeof createFpsMeter>;
