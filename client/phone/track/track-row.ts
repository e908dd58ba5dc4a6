// The menu's rows of the recorder: its switch, and the tracks that the phone keeps.
import { button, h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { mayDelete } from '../may-delete.ts';
import type { Recorder } from './recorder.ts';
import type { TrackFile } from './track-file.ts';
import { rowText } from './track-text.ts';

const ABOUT =
  'Records your GPS track while the app is open (the phone stops giving positions a few seconds after it is put away) and keeps it on this phone; nothing is uploaded. Share a track as GPX from here.';

export interface TrackRowHost {
  share(track: TrackFile): unknown;
  /** On the map. */
  show(track: TrackFile): void;
  /** Its line may be on the map. */
  removed(id: string): void;
}

export interface TrackRow {
  /** Reads the kept tracks anew when they may have changed. */
  render(reload: boolean): Promise<void>;
}

/** All that the row needs of a track, whose points would take a megabyte. */
interface Entry extends Pick<TrackFile, 'id' | 'name' | 'startedAt'> {
  readonly isEmpty: boolean;
  readonly text: string;
}

const entryOf = ({ id, name, startedAt, points }: TrackFile): Entry => ({
  id,
  name,
  startedAt,
  isEmpty: !points.length,
  text: rowText(points),
});

export const NO_TRACK_ROW: TrackRow = { render: async () => {} };

/** Stays away from a page without a menu. */
export function createTrackRow(recorder: Recorder, host: TrackRowHost): TrackRow {
  const group = document.getElementById('languageRow')?.closest('.mset');
  if (!group || document.getElementById('trackRow')) return NO_TRACK_ROW;

  const status = h('small');
  const go = button('', 'switch', () => (recorder.recording ? recorder.stop() : recorder.start()));
  go.id = 'trkGo';
  go.role = 'switch';
  go.ariaLabel = t('Record track');
  const list = h('div');
  list.id = 'trkList';
  const label = h('label', 'row', h('span', '', t('Record track'), status), go);
  const row = h('div', 'mset', label, list, h('p', 'hint', t(ABOUT)));
  row.id = 'trackRow';
  (document.getElementById('offlineRow') ?? group).before(row);

  async function remove({ id, name }: Entry): Promise<void> {
    if (!mayDelete(name)) return;
    await recorder.remove(id);
    host.removed(id);
    await render(true);
  }

  async function open(id: string, use: (track: TrackFile) => unknown): Promise<void> {
    const track = await recorder.read(id);
    if (track) use(track);
  }

  function rowOf(entry: Entry): HTMLElement {
    const { id, name, text } = entry;
    const gone = button('✕', 'round', () => remove(entry));
    gone.ariaLabel = t('delete');
    return h(
      'div',
      'off-t',
      h('span', '', h('b', '', name), h('small', '', text)),
      button(t('Share GPX'), 'chip', () => open(id, host.share)),
      button(t('Show'), 'chip', () => open(id, host.show)),
      gone,
    );
  }

  /** Of tracks that have ended, and change no more. */
  const known = new Map<string, Entry>();

  /** One after the other: a phone has no room for all of them at once. */
  async function readEntries(): Promise<Entry[]> {
    const entries: Entry[] = [];
    for (const id of await recorder.ids()) {
      let entry = known.get(id);
      if (!entry) {
        const track = await recorder.read(id);
        if (!track) continue;
        entry = entryOf(track);
        if (track.endedAt !== null) known.set(id, entry);
      }
      entries.push(entry);
    }
    return entries;
  }

  /** Null until they have been read: only for somebody who looks, since each track is a file of a megabyte. */
  let entries: Entry[] | null = null;
  let isSeen = false;
  let reading = 0;

  function paint(): void {
    const { recording, unsaved } = recorder;
    // A busy phone takes a minute to write a track, and to list it.
    entries &&= [
      ...entries.filter(({ id }) => !unsaved.has(id)),
      ...[...unsaved.values()].map(entryOf),
    ].sort((a, b) => b.startedAt - a.startedAt);
    go.ariaChecked = String(recording !== null);
    const saved = entries && t('{n} saved', { n: entries.length });
    status.textContent = recording ? t('recording') : saved;
    const shown = entries?.filter(({ id, isEmpty }) => id !== recording?.id && !isEmpty) ?? [];
    list.replaceChildren(...shown.map(rowOf));
  }

  async function render(reload: boolean): Promise<void> {
    if (recorder.recording) known.delete(recorder.recording.id);
    paint();
    if (!reload || !isSeen) return;
    const own = ++reading;
    const read = await readEntries();
    if (own !== reading) return;
    entries = read;
    paint();
  }

  const sight = new IntersectionObserver(([entry]) => {
    if (!entry?.isIntersecting) return;
    sight.disconnect();
    isSeen = true;
    void render(true);
  });
  sight.observe(row);
  return { render };
}
