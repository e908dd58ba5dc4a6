// Two fingers on a Mac's trackpad, which Safari tells by events of its own.
import { MathUtils } from 'three';
import { dolly, yaw } from './camera-moves.ts';
import type { Hand } from './hand.ts';

interface TrackpadEvent extends Event {
  readonly scale?: number;
  /** Degrees. */
  readonly rotation?: number;
}

/** `takeOver` ends what else still moves the camera. */
export function installTrackpadTwist(hand: Hand, takeOver: () => void): void {
  const isMac = /mac/i.test(navigator.platform) && navigator.maxTouchPoints < 2;
  if (!isMac || !('ongesturechange' in window)) return;
  const { canvas } = hand.map;
  let last = { scale: 1, rotation: 0 };

  // Beside the map they would magnify the page, and on the map nothing could bring it back.
  window.addEventListener('gesturestart', (event: TrackpadEvent) => {
    event.preventDefault();
    if (event.target !== canvas) return;
    takeOver();
    last = { scale: event.scale ?? 1, rotation: event.rotation ?? 0 };
  });
  window.addEventListener('gesturechange', (event: TrackpadEvent) => {
    event.preventDefault();
    if (event.target !== canvas) return;
    const { scale = last.scale, rotation = last.rotation } = event;
    const hasZoomed = dolly(hand, last.scale / scale);
    const hasTurned = yaw(hand, MathUtils.degToRad(rotation - last.rotation));
    last = { scale, rotation };
    if (hasZoomed || hasTurned) hand.commit(hasZoomed);
  });
}
