// In the phone app, one finger paints while a volume key is held, each key with a brush of its own.
import type { Brush } from '../../route/document/types.ts';

export interface FingerBrush {
  /** The editor is open. */
  isActive(): boolean;
  /** One finger paints, and does not move the map. */
  isOn(): boolean;
  setOn(on: boolean): void;
  select(brush: Brush): void;
}

export function followVolumeKeys(finger: FingerBrush, page: EventTarget = window): void {
  const held = new Set<Brush>();
  let wasOn = false;
  page.addEventListener('velmora:brush', (event) => {
    const { brush, on } = (event as CustomEvent<{ brush: Brush; on: boolean }>).detail;
    if (on) {
      if (!finger.isActive()) return;
      if (!held.size) wasOn = finger.isOn();
      held.add(brush);
      finger.select(brush);
      finger.setOn(true);
    } else if (held.delete(brush) && !held.size && !wasOn) {
      finger.setOn(false);
    }
  });
}
