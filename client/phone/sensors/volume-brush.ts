// While somebody paints a tour on Android, the volume keys hold its brushes down.
import type { Note } from '../bridge/log.ts';
import type { FindPlugin, VolumeKeyEvent } from '../bridge/plugin-types.ts';
import { ifAvailable } from '../bridge/plugins.ts';

export interface BrushEvent {
  readonly brush: 'A' | 'B';
  /** Held, or let go. */
  readonly on: boolean;
}

const BRUSH_OF_KEY: Readonly<Record<string, BrushEvent['brush']>> = { down: 'A', up: 'B' };

/** Null for a key that is held on, and for any other key. */
export function brushEvent({ key, action, repeat = 0 }: VolumeKeyEvent): BrushEvent | null {
  const brush = Object.hasOwn(BRUSH_OF_KEY, key) ? BRUSH_OF_KEY[key] : null;
  return brush && repeat <= 0 ? { brush, on: action === 'down' } : null;
}

/** The editor marks the page's body while it paints. */
const PAINTING = 'te-paint';

/** True when the keys can be taken. */
export function installVolumeBrush(plugin: FindPlugin, note: Note): boolean {
  const own = plugin('VelmoraNative');
  if (!own) return false;
  const held = new Set<BrushEvent['brush']>();
  let isCaptured = false;

  function tell(event: BrushEvent): void {
    if (event.on) held.add(event.brush);
    else held.delete(event.brush);
    window.dispatchEvent(new CustomEvent('velmora:brush', { detail: event }));
  }

  function capture(enabled: boolean): void {
    if (enabled === isCaptured) return;
    isCaptured = enabled;
    // The phone keeps the release of a key that isn't captured any more.
    if (!enabled) for (const brush of held) tell({ brush, on: false });
    void (async () => {
      await own?.setVolumeKeyCapture?.({ enabled });
      note('volume', enabled ? 'capture ON (tour editor paint mode)' : 'capture off');
    })().catch(() => {});
  }

  void ifAvailable(() =>
    own.on?.('volumeKey', (event) => {
      const { key, action, repeat = 0 } = event;
      note('volume', `${key} ${action}${repeat ? ` (repeat ${repeat})` : ''}`);
      const brush = brushEvent(event);
      if (brush) tell(brush);
    }),
  );

  const follow = () => capture(document.body.classList.contains(PAINTING));
  function watchBody(): void {
    new MutationObserver(follow).observe(document.body, { attributeFilter: ['class'] });
    follow();
  }
  if (document.body) watchBody();
  else document.addEventListener('DOMContentLoaded', watchBody, { once: true });
  window.addEventListener('pagehide', () => capture(false));
  return true;
}
