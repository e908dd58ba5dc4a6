// The running recording's numbers at the top of the map, with the button that ends it.
import { h } from '../../core/dom.ts';
import { sense } from '../../core/language/i18n.ts';
import type { Clock } from '../../core/runtime.ts';
import type { ActiveRecording } from './recorder.ts';
import { pillText } from './track-text.ts';

const REFRESH_MS = 1000;

export interface TrackPill {
  render(): void;
}

export function createTrackPill(
  recorder: { readonly recording: ActiveRecording | null; stop(): unknown },
  clock: Pick<Clock, 'nowMs' | 'after'>,
): TrackPill {
  const text = h('span');
  const stop = h('button', '', sense('Stop (a recording)'));
  stop.addEventListener('click', () => void recorder.stop());
  const pill = h('div', 'told', h('i'), text, stop);
  pill.id = 'trkPill';
  pill.role = 'status';
  pill.ariaLive = 'off'; // it changes every second
  let cancel: (() => void) | undefined;

  function render(): void {
    cancel?.();
    const { recording } = recorder;
    if (!recording) {
      pill.remove();
      return;
    }
    // Whoever looks again has it written anew: until then nobody is to sum up hours of points.
    if (document.hidden) return;
    text.textContent = pillText(recording, clock.nowMs());
    if (!pill.isConnected) document.getElementById('top')?.append(pill);
    cancel = clock.after(REFRESH_MS, render);
  }
  return { render };
}
