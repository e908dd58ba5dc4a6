// Words that people leave out of a name, or put in: "passo rombo" is the Passo del Rombo. All texts are folded.
const SMALL = 'd|da|dal|de|dei|del|della|delle|des|di|du|el|l|la|las|le|les|los';
const alone = new RegExp(`^(?:${SMALL})$`);
const INITIALS = new Set(SMALL.split('|').map((word) => word.charCodeAt(0)));
const between = new RegExp(` (?:${SMALL}) `);

export const isSmall = (word: string): boolean => alone.test(word);

/** Between two others: nobody leaves out a name's first word. */
export function holdsSmall(terms: string): boolean {
  // All places and tours are asked, and the pattern costs several times as much as a look at where words begin.
  for (let blank = terms.indexOf(' '); blank >= 0; blank = terms.indexOf(' ', blank + 1)) {
    if (INITIALS.has(terms.charCodeAt(blank + 1))) return between.test(terms);
  }
  return false;
}

/** Matches terms that hold the words in this order, with small ones between them. */
export const looselyIn = (words: readonly string[]): RegExp =>
  new RegExp(`(?:^|[ |])${words.join(`(?: (?:${SMALL}))* `)}`);
