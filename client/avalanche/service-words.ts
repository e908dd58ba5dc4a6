// The services' own headline and most important sentence, in the language that suits the reader best.
import type { AvalancheDayFile } from '../bulletins/day-file.ts';
import { parseTs } from '../bulletins/issue/validity.ts';
import { ratingBulletin } from '../bulletins/region-bulletin.ts';

/** Languages of the bulletins, each in its own. */
export const LANG_NAMES: Readonly<Record<string, string>> = {
  en: 'English',
  de: 'Deutsch',
  fr: 'Français',
  it: 'Italiano',
  es: 'Español',
  sl: 'Slovenščina',
  ca: 'Català',
};

type ByLanguage = Readonly<Record<string, string>>;

export interface TranslationsItem {
  readonly src?: string;
  readonly pub?: string;
  readonly hl?: ByLanguage;
  readonly act?: ByLanguage;
  /** The service's own language. */
  readonly orig?: string;
  /** Languages that a machine wrote, by field. */
  readonly mt?: Readonly<Partial<Record<'hl' | 'act', readonly string[]>>>;
}

export interface TranslationsFile {
  readonly schema?: string;
  readonly regions?: Readonly<Record<string, number>>;
  readonly items?: readonly TranslationsItem[];
}

export interface ServiceText {
  readonly text: string;
  readonly lang: string;
  readonly machine: boolean;
  /** Not in the reader's language. */
  readonly foreign: boolean;
  /** The service's own text, where another one is shown. */
  readonly original: { readonly text: string; readonly lang: string } | null;
}

export interface ServiceWords {
  readonly hl: ServiceText;
  readonly act: ServiceText | null;
}

/** The translations of the very issue that rates the region. */
export function overviewItem(
  trans: TranslationsFile | null | undefined,
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
): TranslationsItem | null {
  const item = trans?.items?.[trans.regions?.[regionId] ?? -1];
  const bulletin = ratingBulletin(daily, regionId);
  if (!item || !bulletin || item.src !== bulletin.src) return null;
  const published = parseTs(item.pub);
  return published !== null && published === parseTs(bulletin.pub) ? item : null;
}

/** `item` may also be a bulletin of the day file, which has only a headline. */
export function pickOverview(
  item: TranslationsItem | null | undefined,
  lang: string,
): ServiceWords | null {
  const hl = item && pickField('hl', item, lang);
  return hl ? { hl, act: pickField('act', item, lang) } : null;
}

function pickField(field: 'hl' | 'act', item: TranslationsItem, lang: string): ServiceText | null {
  const texts = item[field] ?? {};
  const languages = Object.keys(texts);
  const own = item.orig && texts[item.orig] ? item.orig : undefined;
  const shown = [lang, own, 'en', 'de', languages[0]].find((each) => each && texts[each]);
  if (!shown) return null;
  return {
    text: texts[shown],
    lang: shown,
    machine: item.mt?.[field]?.includes(shown) ?? false,
    foreign: shown !== lang,
    original: own && own !== shown ? { text: texts[own], lang: own } : null,
  };
}
