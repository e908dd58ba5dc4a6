// Offers the newer build of the page that the phone holds.
import './reload-note.css';
import { h } from '../../core/dom.ts';

const ID = 'vmReloadNote';
const OFFER = 'Newer version ready: reload';

/** Rejects `onReload` when the phone app can't switch: the person may try again. */
export function showReloadNote(onReload: () => Promise<unknown>): void {
  if (document.getElementById(ID)) return;
  const note = h('button', 'g-ctl told', OFFER);
  note.type = 'button';
  note.id = ID;
  note.lang = 'en';
  note.addEventListener('click', async () => {
    note.disabled = true;
    note.textContent = 'Reloading…';
    try {
      await onReload();
    } catch {
      note.disabled = false;
      note.textContent = OFFER;
    }
  });
  document.getElementById('top')?.append(note);
}
