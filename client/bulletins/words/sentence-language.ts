// The sentences about a bulletin are written in English and in German; other readers get English.

export type SentenceLang = 'en' | 'de';

export type InBoth = Readonly<Record<SentenceLang, string>>;

export const sentenceLang = (lang: string | null | undefined): SentenceLang =>
  lang === 'de' ? 'de' : 'en';

/** "gullies, hollows and ridges". */
export function listWords(items: readonly string[], lang: SentenceLang): string {
  const last = items.at(-1) ?? '';
  if (items.length < 2) return last;
  return `${items.slice(0, -1).join(', ')} ${lang === 'de' ? 'und' : 'and'} ${last}`;
}

export const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);
/** For what goes on after a colon. */
export const uncapital = (text: string) => text.charAt(0).toLowerCase() + text.slice(1);
