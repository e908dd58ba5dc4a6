// The encyclopedia's part of a place's card, read when a card first wants it.
import { readServices } from '../../core/services.ts';
import { loadWiki } from './wiki-load.ts';
import { wikiHTML } from './wiki-text.ts';

export async function wikiBlock(wd: string): Promise<DocumentFragment> {
  const info = await loadWiki(wd);
  const template = document.createElement('template');
  // The only values in it that come from outside have been escaped.
  template.innerHTML = wikiHTML(info, wd, readServices().encyclopedia?.items ?? '');
  const picture = template.content.querySelector('img');
  picture?.addEventListener('error', () => picture.parentElement?.remove());
  return template.content;
}
