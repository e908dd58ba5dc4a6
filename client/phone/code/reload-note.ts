// Offers the newer build of the page that the phone holds.
import './reload-note.css';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';

const ID = 'vmReloadNote';

/** Rejects `onReload` when the phone app can't switch: the person may try again. */
export function showReloadNote(onReload: () => Promise<unknown>): void {
  if (document.getElementById(ID)) return;
  const offer = t('Newer version ready: reload');
  const note = h('button', 'g-ctl told', offer);
  note.id = ID;
  note.addEventListener('click', async () => {
    note.disabled = true;
    note.textContent = t('Reloading…');
    try {
      await onReload();
    } catch {
      note.disabled = false;
      note.textContent = offer;
    }
  });
  document.getElementById('top')?.append(note);
}
