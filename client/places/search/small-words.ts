// Words that people leave out of a name, or put in: "passo rombo" is the Passo del Rombo. All texts are folded.
const SMALL = 'd|da|dal|de|dei|del|della|delle|des|di|du|el|l|la|las|le|les|los';
const alone = new RegExp(`^(?:${SMALL})$`);
const between = new RegExp(` (?:${SMALL}) `);

export const isSmall = (word: string): boolean => alone.test(word);

/** Between two others: nobody leaves out a name's first word. */
export const holdsSmall = (terms: string): boolean => between.test(terms);

/** Matches terms that hold the words in this order, with small ones between them. */
export const looselyIn = (words: readonly string[]): RegExp =>
  new RegExp(`(?:^|[ |])${words.join(`(?: (?:${SMALL}))* `)}`);
