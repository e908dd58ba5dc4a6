// The menu's rows of the recorder: its switch, and the tracks that the phone keeps.
import { h } from '../../core/dom.ts';
import { trackStats } from '../../tour/recorded/track-gpx.ts';
import type { Recorder } from './recorder.ts';
import type { TrackFile } from './track-file.ts';
import { rowText } from './track-text.ts';

/** Metres from which a track is looked at. */
const NEAREST = 2500;
const FARTHEST = 20_000;
const ABOUT =
  'Records your GPS track while the app is open (the phone stops giving positions a few seconds after it is put away) and keeps it on this phone; nothing is uploaded. Share a track as GPX from here.';

export interface TrackRowHost {
  share(track: TrackFile): unknown;
  draw(track: TrackFile): void;
  /** Its line may be on the map. */
  removed(id: string): void;
  flyTo(lon: number, lat: number, distM: number): void;
}

export interface TrackRow {
  /** Reads the kept tracks anew when they may have changed. */
  render(reload: boolean): Promise<void>;
}

export const NO_TRACK_ROW: TrackRow = { render: async () => {} };

function button(text: string, cls: string, run: () => unknown): HTMLButtonElement {
  const made = h('button', cls, text);
  made.type = 'button';
  made.addEventListener('click', () => void run());
  return made;
}

/** Stays away from a page without a menu. */
export function createTrackRow(recorder: Recorder, host: TrackRowHost): TrackRow {
  const group = document.getElementById('languageRow')?.closest('.mset');
  if (!group || document.getElementById('trackRow')) return NO_TRACK_ROW;

  const status = h('small');
  const go = button('', 'switch', () => (recorder.recording ? recorder.stop() : recorder.start()));
  go.id = 'trkGo';
  go.role = 'switch';
  go.ariaLabel = 'Record track';
  const list = h('div');
  list.id = 'trkList';
  const label = h('label', 'row', h('span', '', 'Record track', status), go);
  const row = h('div', 'mset', label, list, h('p', 'hint', ABOUT));
  row.id = 'trackRow';
  (document.getElementById('offlineRow') ?? group).before(row);

  function show(track: TrackFile): void {
    host.draw(track);
    const { points } = track;
    const { lon, lat } = points[Math.floor(points.length / 2)]!;
    const { distance } = trackStats(points);
    host.flyTo(lon, lat, Math.max(NEAREST, Math.min(FARTHEST, 0.9 * distance)));
  }

  async function remove({ id, name }: TrackFile): Promise<void> {
    if (!confirm(`Delete "${name}" from this phone?`)) return;
    await recorder.remove(id);
    host.removed(id);
    await render(true);
  }

  function entry(track: TrackFile): HTMLElement {
    const gone = button('✕', 'round', () => remove(track));
    gone.ariaLabel = 'delete';
    return h(
      'div',
      'off-t',
      h('span', '', h('b', '', track.name), h('small', '', rowText(track.points))),
      button('Share GPX', 'chip', () => host.share(track)),
      button('Show', 'chip', () => show(track)),
      gone,
    );
  }

  let tracks: TrackFile[] | undefined;
  let reading = 0;
  async function render(reload: boolean): Promise<void> {
    if (reload || !tracks) {
      const own = ++reading;
      const read = await recorder.list();
      if (own !== reading) return;
      tracks = read;
    }
    const { recording } = recorder;
    go.ariaChecked = String(recording !== null);
    status.textContent = recording ? 'recording' : `${tracks.length} saved`;
    const shown = tracks.filter(({ id, points }) => id !== recording?.id && points.length);
    list.replaceChildren(...shown.map(entry));
  }
  return { render };
}
