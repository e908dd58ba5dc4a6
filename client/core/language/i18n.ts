// The page's language, chosen once as it loads. English texts are the keys of the message table;
// another language means a new page.
import { h } from '../dom.ts';
import { browserRuntime, type TextStore } from '../runtime.ts';
import { TRANSLATIONS } from './messages/row.ts';

export interface Language {
  readonly code: 'en' | (typeof TRANSLATIONS)[number];
  readonly name: string;
  readonly locale: string;
}

const ENGLISH: Language = { code: 'en', name: 'English', locale: 'en-GB' };

const TRANSLATED: Readonly<Record<(typeof TRANSLATIONS)[number], Omit<Language, 'code'>>> = {
  de: { name: 'Deutsch', locale: 'de-AT' },
  fr: { name: 'Français', locale: 'fr-FR' },
  it: { name: 'Italiano', locale: 'it-IT' },
  es: { name: 'Español', locale: 'es-ES' },
};

/** In the order of the pills. */
export const LANGUAGES: readonly Language[] = [
  ENGLISH,
  ...TRANSLATIONS.map((code) => ({ code, ...TRANSLATED[code] })),
];

const KEY = 'brelkan.language';

/** The first wish that names one of ours, whatever its region. */
export function chooseLanguage(wishes: readonly (string | null | undefined)[]): Language {
  for (const wish of wishes) {
    const [code] = (wish ?? '').toLowerCase().split('-');
    const language = LANGUAGES.find((each) => each.code === code);
    if (language) return language;
  }
  return ENGLISH;
}

const readerWishes = () => [
  new URLSearchParams(location.search).get('lang'),
  browserRuntime.local.read(KEY),
  ...(globalThis.navigator?.languages ?? []),
];

/** Without a page there is no reader: what Node tells are its system's languages. */
const chosen = chooseLanguage(globalThis.location ? readerWishes() : []);

export const language = chosen.code;
export const locale = chosen.locale;

/** English texts, and what stands for them in another language. */
export type Texts = Readonly<Record<string, string>>;

/** Stays empty in English. */
let texts: Texts = {};

/** Before any text is shown. */
export function speak(given: Texts): void {
  texts = given;
}

/** The page names two files for each language but English: what it starts with, and all else. */
type TextsFor = 'start' | 'later';

/** Null for a file that does not come. */
async function readTexts(code: string, use: TextsFor, how?: RequestInit): Promise<Texts | null> {
  const name = use === 'start' ? 'texts' : 'later-texts';
  const file = document.querySelector<HTMLMetaElement>(`meta[name=${name}][lang=${code}]`);
  if (!file) return {};
  try {
    return await (await fetch(file.content, how)).json();
  } catch (error) {
    console.warn('translations', error);
    return null;
  }
}

/** The map waits for them. */
const START_MS = 10_000;

/**
 * A page whose file does not come speaks English. The first read takes over the request of the page's head, which may
 * have failed long ago or hang. The second goes past the browser's own copies, or it would wait for that one too.
 */
export async function loadTexts(): Promise<void> {
  const read = (cache: RequestCache) =>
    readTexts(language, 'start', { cache, signal: AbortSignal.timeout(START_MS) });
  speak((await read('default')) ?? (await read('reload')) ?? {});
}

let later: Promise<void> | undefined;

/** For all code that comes later, before it runs. What does not come is asked for again with the next part. */
export function loadLaterTexts(): Promise<void> {
  if (language === 'en') return Promise.resolve();
  later ??= readTexts(language, 'later').then((given) => {
    if (given) speak({ ...texts, ...given });
    else later = undefined;
  });
  return later;
}

const VOWEL = /^[aeiouàâäéèêëîïôöùûü]/i;
/** Numbers that Italian reads aloud with a vowel first: 8, 11, and 1 where it is no date. French says "de 8". */
const VOWEL_NUMBER = /^(8|11(?!\d)|1(?=\s%|$))/;

/** French writes "d’Innsbruck" and "de Vent", Italian "l’8 gen" and "il 9 gen". Texts have the short form. */
const LONG_FORMS: Readonly<Record<string, string>> = {
  'd’': 'de ',
  'l’': 'il ',
  'L’': 'Il ',
  'all’': 'al ',
  'dall’': 'dal ',
  'dell’': 'del ',
  'nell’': 'nel ',
  'sull’': 'sul ',
};
const TOKEN = new RegExp(`(${Object.keys(LONG_FORMS).join('|')})?\\{(\\w+)\\}(\\.?)`, 'g');

export type Translate = (key: string, args?: Readonly<Record<string, unknown>>) => string;

/**
 * The translation of an English text, with `{name}` filled from `args`. It may hold names from
 * files: show it as text, never as markup. A full stop after an abbreviation, as in "19. Jän.",
 * is not written twice.
 */
export const t: Translate = (key, args = {}) => {
  const text = Object.hasOwn(texts, key) ? texts[key] : key;
  return text.replace(TOKEN, (token, short = '', name: string, stop: string) => {
    if (!Object.hasOwn(args, name)) return token;
    const value = String(args[name]);
    const isShort = VOWEL.test(value) || (short !== 'd’' && VOWEL_NUMBER.test(value));
    const start = isShort ? short : (LONG_FORMS[short] ?? '');
    return start + (value.endsWith('.') ? value : value + stop);
  });
};

/**
 * What went wrong, for the reader. Words that are none of ours, such as a system's or a worker's, help in English
 * alone: readers of other languages get `instead`.
 */
export function errorText(error: unknown, instead: string): string {
  const words = error instanceof Error ? error.message : String(error ?? '');
  const isEnglish = Object.keys(texts).length === 0;
  return t(words && (isEnglish || Object.hasOwn(texts, words)) ? words : instead);
}

/** For a word that English uses in several senses: the key tells the one that is meant, as in "Off (a switch)". */
export const sense: Translate = (key, args) => t(key, args).replace(/ \([^)]*\)$/, '');

/** French sets a blank before the colon. */
export const labelled = (label: string, value = ''): string =>
  t('{label}: {value}', { label, value });

/** As wide as a plus, so that signed numbers line up. */
export const MINUS = '−';

const formatters = new Map<string, Intl.NumberFormat>();

/**
 * What rounds to nothing has no minus. Making a formatter costs far more than using it, so each set of options has
 * one, and small whole numbers, which all our languages write alike, need none.
 */
export function number(value: number, options?: Intl.NumberFormatOptions): string {
  if (!options && Number.isInteger(value) && Math.abs(value) < 1000)
    return withMinus(String(value));
  const key = JSON.stringify(options);
  let formatter = formatters.get(key);
  if (!formatter) {
    formatter = new Intl.NumberFormat(locale, { signDisplay: 'negative', ...options });
    formatters.set(key, formatter);
  }
  return withMinus(formatter.format(value));
}

const withMinus = (text: string) => text.replace('-', MINUS);

/** Translates the static page, before anything else is in it. */
export function installLanguage(): void {
  if (chosen === ENGLISH) return;
  document.documentElement.lang = locale;
  document.title = t(document.title);
  translatePage(document.body);
}

/** `failed` is told when the texts of a language can't be had, which is not chosen then. */
export const languagePills = (failed: () => void): HTMLButtonElement[] =>
  LANGUAGES.map((each) => pill(each, failed));

const UNTRANSLATED = 'script, style, svg, svg *';
const ATTRIBUTES = ['aria-label', 'title', 'placeholder'];

function translatePage(root: HTMLElement): void {
  for (const element of [root, ...root.querySelectorAll<HTMLElement>(`:not(${UNTRANSLATED})`)]) {
    for (const name of ATTRIBUTES) {
      const text = element.getAttribute(name);
      if (text) element.setAttribute(name, t(text));
    }
    for (const node of element.childNodes) {
      if (node.nodeType === Node.TEXT_NODE) translateText(node as Text);
    }
  }
}

/** Keeps the blanks around a text, which hold it apart from its neighbours. */
function translateText(node: Text): void {
  const text = node.data.trim();
  const key = text.replace(/\s+/g, ' ');
  const translation = t(key);
  if (translation !== key) node.data = node.data.replace(text, () => translation);
}

function pill({ code, name, locale: lang }: Language, failed: () => void): HTMLButtonElement {
  const isOn = code === language;
  const button = h('button', isOn ? 'chip on' : 'chip', code.toUpperCase());
  button.lang = lang;
  button.title = name;
  button.ariaLabel = `${button.textContent}, ${name}`;
  button.ariaPressed = String(isOn);
  if (!isOn) {
    button.addEventListener('click', async () => {
      if (!(await readTexts(code, 'start'))) return failed();
      history.replaceState(history.state, '', addressIn(code, location.href, browserRuntime.local));
      location.reload();
    });
  }
  return button;
}

/** Stores the language, or where that is refused lets the address carry it. */
export function addressIn(code: string, address: string, store: TextStore): string {
  const url = new URL(address);
  if (store.write(KEY, code)) url.searchParams.delete('lang');
  else url.searchParams.set('lang', code);
  return url.href;
}
