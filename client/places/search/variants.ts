// Other spellings under which a search text is looked up.

const SAINT: readonly string[] = ['st', 'sankt', 'saint'];
const NUMBERS: readonly (readonly [digit: string, ...words: string[]])[] = [
  ['2', 'deux', 'due', 'zwei'],
  ['3', 'trois', 'tre', 'drei'],
  ['4', 'quatre', 'quattro', 'vier'],
  ['5', 'cinq', 'cinque', 'funf'],
  ['7', 'sept', 'sette', 'sieben'],
];
/** As names have them: the resort of "Les Deux Alpes" writes itself "Les 2 Alpes". */
const OTHER_NUMBERS = new Map<string, readonly string[]>(
  NUMBERS.flatMap(([digit, ...words]) => [
    [digit, words],
    ...words.map((word): [string, string[]] => [word, [digit]]),
  ]),
);

/** "koepfe" for "köpfe", where the rows hold "kopfe". */
const withoutDigraphs = (text: string) => text.replace(/([aou])e/g, '$1');

/**
 * Of a folded text, in a fixed order. A text that says "saint" in several ways is tried with each way
 * throughout and as it stands, never in every mixture: their number would double with each such word.
 */
export function searchVariants(text: string): string[] {
  const words = text.split(' ');
  const saints = new Set(words.filter((word) => SAINT.includes(word)));
  const isTried = words.length > 1 && saints.size > 0;
  const forms = isTried ? SAINT.map((form) => spell(words, form)) : [];
  if (!isTried || saints.size > 1) forms.push(text);
  const variants = new Set<string>();
  for (const form of forms) {
    variants.add(form);
    const short = withoutDigraphs(form);
    if (short.length >= 2) variants.add(short);
  }
  return [...variants];
}

/** All spellings of a folded text: its first number is also tried as a word, or the word as a digit. */
export function spellingsOf(text: string): string[] {
  const words = text.split(' ');
  const at = words.length > 1 ? words.findIndex((word) => OTHER_NUMBERS.has(word)) : -1;
  const others = OTHER_NUMBERS.get(words[at]!) ?? [];
  return [...searchVariants(text), ...others.map((other) => words.with(at, other).join(' '))];
}

/** Whether a folded text holds every word that was searched for, in one of the spellings. `text`: folded too. */
export function findsWords(text: string): (folded: string) => boolean {
  const spellings = spellingsOf(text).map((variant) => variant.split(' '));
  return (folded) => spellings.some((words) => words.every((word) => folded.includes(word)));
}

const spell = (words: readonly string[], saint: string) =>
  words.map((word) => (SAINT.includes(word) ? saint : word)).join(' ');
