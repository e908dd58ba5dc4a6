// Fades between data layers and between backgrounds, which otherwise jump.
import type { Clock } from '../core/runtime.ts';
import type { SharedUniforms } from '../ground/shader/terrain-uniforms.ts';
import type { LayerFx } from '../map/ports/crossfader.ts';
import { clamp01, smooth } from '../shading/colour.ts';

const FADE_MS = 300;
const FRAME_MS = 16;

/** The leaving layer's share, the Topo look and that of imagery alone. */
const CHANNELS = { prev: 'prevMix', topo: 'topoMix', photo: 'photoMix' } as const;

interface Channel {
  now: number;
  from: number;
  to: number;
  startMs: number;
}

/** How a new layer takes the place of the old one. */
export type LayerChange = 'fade' | 'jump';

export interface LayerFxOptions {
  /** Of the range on the screen. */
  getShared(): SharedUniforms | null | undefined;
  /** The reader prefers less motion. */
  reduced?(): boolean;
  /** Null as long as the graphics card lacks what the layer chosen at `sinceMs` is drawn by: the old one stays. */
  changeBy?(sinceMs: number): LayerChange | null;
  readonly clock: Pick<Clock, 'ticksMs'>;
}

export function createLayerFx(options: LayerFxOptions): LayerFx {
  const { getShared, reduced, changeBy = () => 'fade', clock } = options;
  const atRest = (): Channel => ({ now: 0, from: 0, to: 0, startMs: 0 });
  const channels = { prev: atRest(), topo: atRest(), photo: atRest() };
  const all = Object.keys(CHANNELS) as (keyof typeof CHANNELS)[];
  let bound: SharedUniforms | null = null;
  let wasSnap = false;
  /** The old layer stays for now. */
  let isHeld = false;

  const jump = (channel: Channel, to: number) => Object.assign(channel, { now: to, from: to, to });
  const fade = (channel: Channel, to: number) =>
    Object.assign(channel, { from: channel.now, to, startMs: clock.ticksMs() });

  function write(shared: SharedUniforms): void {
    for (const name of all) shared[CHANNELS[name]].value = channels[name].now;
  }

  return {
    target(topo, photo, snap = false) {
      const shared = getShared();
      if (!shared) return;
      const isHard = snap || wasSnap || shared !== bound;
      wasSnap = snap;
      bound = shared;
      for (const [channel, to] of [
        [channels.topo, topo],
        [channels.photo, photo],
      ] as const) {
        if (isHard || reduced?.()) jump(channel, to);
        else if (channel.to !== to) fade(channel, to);
      }
      if (isHard) jump(channels.prev, 0);
      write(shared);
    },

    cross(leaving) {
      const shared = getShared();
      if (!shared || leaving.mode === shared.layerMode.value) return;
      const { prev } = channels;
      // At 1 nobody has seen yet what leaves: the layer before it is still on the screen.
      if (prev.now < 1) {
        shared.prevMode.value = leaving.mode;
        shared.prevOpacity.value = leaving.opacity;
        shared.cmapP.value = leaving.cmap;
        shared.vrangeP.value.copy(leaving.vrange);
      }
      const isBack = shared.prevMode.value === shared.layerMode.value;
      if (isBack) jump(prev, 0);
      else fade(jump(prev, 1), 0);
      write(shared);
      // Also for what it hands to the graphics card: the next step may be a long frame away.
      if (isBack || !changeBy(prev.startMs) || !reduced?.()) return;
      jump(prev, 0);
      write(shared);
    },

    tick(nowMs) {
      const shared = getShared();
      if (!shared) return false;
      let isMoving = false;
      for (const name of all) {
        const channel = channels[name];
        if (channel.now === channel.to) continue;
        if (channel === channels.prev && channel.now === 1) {
          const wasHeld = isHeld;
          const change = changeBy(channel.startMs);
          isHeld = !change;
          if (isHeld) continue;
          // A map that stands still has no frame meanwhile.
          if (wasHeld) channel.startMs = nowMs - FRAME_MS;
          if (change === 'jump') channel.startMs = Number.NEGATIVE_INFINITY;
        }
        isMoving = true;
        // A frame's time may lie before the fade's start.
        const k = reduced?.() ? 1 : clamp01((nowMs - channel.startMs) / FADE_MS);
        channel.now = k >= 1 ? channel.to : channel.from + (channel.to - channel.from) * smooth(k);
      }
      if (isMoving) write(shared);
      return isMoving;
    },
  };
}
