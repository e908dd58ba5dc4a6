// Which tour to open: one that was drawn here, or a file. Here its owner also takes one out for good.
import { fmtDateTime } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { UNTITLED } from '../../tour/name/name-tour.ts';
import type { KeptDraft } from '../document/drafts.ts';
import { iconButton, textButton } from '../panel/panel-frame.ts';
import type { EditorContext } from '../rooms.ts';
import './choose-tour.css';

/** Straight to the files where no other tour was drawn. */
export async function chooseTour(
  { host, rooms, state }: Pick<EditorContext, 'host' | 'rooms' | 'state'>,
  pickFile: () => void,
): Promise<void> {
  const all = await host.drafts.list({ without: state });
  if (!all.length) {
    pickFile();
    return;
  }

  const title = h('h2', '', t('Open a tour'));
  const close = iconButton('close', t('close'), 'x');
  const file = textButton(t('From a file…'), '', 'btn main');
  const list = h('ul');
  const box = h('dialog', 'te-choose g-read', h('header', '', title, close), file, list);
  box.ariaLabel = title.textContent;

  function rowOf(kept: KeptDraft): HTMLElement {
    const { draft, atMs } = kept;
    const name = draft.doc.velmora.title || t(UNTITLED);
    const when = atMs > 0 && h('small', '', fmtDateTime(new Date(atMs).toISOString()));
    const open = textButton('', '', 'lrow');
    open.append(h('span', '', name, when));
    open.addEventListener('click', () => {
      box.close();
      void rooms.files.openKept(draft);
    });
    const remove = textButton(t('Delete'), '', 'btn quiet');
    remove.ariaLabel = `${t('Delete')}: ${name}`;
    remove.addEventListener('click', () => {
      if (!confirm(t('Delete "{name}" for good?', { name }))) return;
      void host.drafts.remove(kept);
      row.remove();
      close.focus(); // or the keys would be the map's again
      if (!list.childElementCount) box.close();
    });
    const row = h('li', '', open, remove);
    return row;
  }
  list.append(...all.map(rowOf));

  close.addEventListener('click', () => box.close());
  file.addEventListener('click', () => {
    box.close();
    pickFile();
  });
  // The map's own keys rest meanwhile.
  box.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Escape') box.close();
  });
  box.addEventListener('click', ({ target }) => {
    if (target === box) box.close();
  });
  document.body.append(box);
  box.showModal();
  const closed = host.dialogOpened(() => box.close());
  box.addEventListener('close', () => {
    box.remove();
    closed();
  });
}
