// What a search result says of itself under its name. Pure.

import { number, t } from '../../core/language/i18n.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import { isSmall } from './small-words.ts';
import { isTour, type SearchResult, type SearchTourRow } from './tour-rows.ts';
import { spellingsOf } from './variants.ts';

/** Message keys. */
const KIND_LABEL: Readonly<Record<string, string>> = {
  peak: 'Peak',
  summit: 'Summit',
  ski: 'Ski area',
  area: 'Start area',
  town: 'Town',
  parking: 'Car park',
  village: 'Village',
  bus: 'Bus stop',
  hut: 'Hut',
  train: 'Train station',
  glacier: 'Glacier',
  lift_bottom: 'Lift bottom',
  valley: 'Valley',
  lift_top: 'Lift top',
  pass: 'Pass',
  place: 'Place',
  lake: 'Lake',
  range: 'Region',
};

export const placeKind = (kind: string): string => t(KIND_LABEL[kind] ?? kind);

function tourKind({ published, own, traverse }: SearchTourRow): string {
  if (published) return 'Published tour';
  if (own) return 'Your tour';
  return traverse ? 'Traverse' : 'Ski tour';
}

const ends = ({ from, to }: SearchTourRow) =>
  from && to && from !== to ? `${from} → ${to}` : from || to;

/** Files may hold names in small letters, and "Moso in Passiria" keeps some of them. */
const withCapitals = (name: string) =>
  name.replace(/\p{L}+/gu, (word, at: number) =>
    at > 0 && (word.length < 3 || isSmall(word))
      ? word
      : word.charAt(0).toUpperCase() + word.slice(1),
  );

/** The name in another language by which a text found the row; empty when its own name answers. */
function otherName({ name, terms = '' }: SearchResult, query: string): string {
  const texts = spellingsOf(normalizeSearchText(query));
  const answers = (term: string) => texts.some((text) => normalizeSearchText(term).includes(text));
  return answers(name) ? '' : withCapitals(terms.split('|').find(answers) ?? '');
}

/** `where` tells more of where it lies. */
export function resultLine(row: SearchResult, query: string, where: string): string {
  const parts = isTour(row)
    ? [t(tourKind(row)), ends(row)]
    : [otherName(row, query), placeKind(row.kind)];
  const height = 'ele' in row && row.ele ? `${number(row.ele)} m` : '';
  return [...parts, height, where].filter(Boolean).join(' · ');
}

/** Names the same row after its range's rows have been read anew. */
export const rowKey = (row: SearchResult): string =>
  [row.region, row.kind, 'slug' in row ? row.slug : '', row.name, row.lat, row.lon].join('|');
