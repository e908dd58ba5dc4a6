// Who told of a published tour, with links to where they did.
import { outsideLink } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { isSpecificSourceUrl } from '../../core/source-links.ts';
import type { TourPage } from './tour-page.ts';

const CLUBS = 'ÖAV / DAV / AVS ski touring network';
/**
 * Several sources may share one name, as osm and openstreetmap do.
 */
const NAMES: Readonly<Record<string, string>> = {
  alpenvereinaktiv: 'alpenvereinaktiv',
  camptocamp: 'Camptocamp',
  osm: 'OpenStreetMap',
  openstreetmap: 'OpenStreetMap',
  swisstopo: 'swisstopo',
  petzl: 'Petzl Foundation / Skitourenguru',
  petzl_network: 'Petzl Foundation / Skitourenguru',
  skitourenguru_italy: 'Skitourenguru Italy',
};

function nameOf({ src = '', credit }: NonNullable<TourPage['records']>[number]): string {
  if (src === 'oeav_network') return t(CLUBS);
  // A name from the table wins, then the record's own credit, then the bare source key. The
  // own-property check keeps a src such as "constructor" from finding what each object inherits.
  return (Object.hasOwn(NAMES, src) && NAMES[src]) || credit || src;
}

/** Each record once. */
export function pageCredit({ records }: Pick<TourPage, 'records'>): DocumentFragment {
  const all = (Array.isArray(records) ? records : []) as NonNullable<typeof records>;
  // A repeated source and id keeps the place of its first record but the content of its last.
  // Records of one source that all lack an id share a key like "osm|undefined", so only one of
  // them is named.
  const each = new Map(all.map((record) => [`${record.src}|${record.id}`, record]));
  const credit = new DocumentFragment();
  for (const record of each.values()) {
    if (credit.childNodes.length) credit.append(' · ');
    const name = nameOf(record);
    credit.append(isSpecificSourceUrl(record.url) ? outsideLink(record.url, name) : name);
    const about = [record.author, record.licence].filter(Boolean).join(', ');
    if (about) credit.append(` (${about})`);
  }
  return credit;
}
