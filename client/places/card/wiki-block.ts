// The encyclopedia's part of a place's card, read when a card first wants it.
import { button } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { readServices } from '../../core/services.ts';
import { loadWiki } from './wiki-load.ts';
import { wikiHTML } from './wiki-text.ts';

/** `again` asks once more for what could not be read. */
export async function wikiBlock(wd: string, again: () => void): Promise<DocumentFragment> {
  const info = await loadWiki(wd);
  const template = document.createElement('template');
  // The only values in it that come from outside have been escaped.
  template.innerHTML = wikiHTML(info, wd, readServices().encyclopedia?.items ?? '');
  const picture = template.content.querySelector('img');
  const credit = template.content.querySelector('.ovc-credit');
  picture?.addEventListener('error', () => {
    picture.parentElement?.remove();
    credit?.remove();
  });
  if (!info) template.content.append(button(t('Try again'), 'btn', again));
  return template.content;
}
