// Other spellings under which a search text is looked up.

const SAINT: readonly string[] = ['st', 'sankt', 'saint'];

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

/** Whether a folded text holds every word that was searched for, in one of the spellings. `text`: folded too. */
export function findsWords(text: string): (folded: string) => boolean {
  const spellings = searchVariants(text).map((variant) => variant.split(' '));
  return (folded) => spellings.some((words) => words.every((word) => folded.includes(word)));
}

const spell = (words: readonly string[], saint: string) =>
  words.map((word) => (SAINT.includes(word) ? saint : word)).join(' ');
