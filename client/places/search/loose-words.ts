// What people leave out of a name, and what they add to it: "passo rombo" is the Passo del Rombo, and "sölden ski"
// the ski area there. All texts are folded.
import { isNamedAfter } from './named-after.ts';
import type { ScoredRow } from './order.ts';
import { type SearchRow, textsOf } from './row-texts.ts';
import { MATCH, plainScore } from './text-score.ts';

const SMALL = 'd|da|dal|de|dei|del|della|delle|des|di|du|el|l|la|las|le|les|los';
const isSmall = new RegExp(`^(?:${SMALL})$`);

const KINDS: Readonly<Record<string, readonly string[]>> = {
  ski: ['ski', 'skigebiet', 'skiarea', 'pisten', 'pistes', 'piste'],
  hut: ['hutte', 'huette', 'hut', 'rifugio', 'refuge', 'refugio', 'cabane'],
  pass: ['pass', 'passo', 'joch', 'col', 'puerto'],
};
const kindOf = new Map(
  Object.entries(KINDS).flatMap(([kind, words]) => words.map((word) => [word, kind])),
);

/** Rows of the kind that the text says beside their name. */
export function findOfKind<Row extends SearchRow>(
  rows: readonly Row[],
  text: string,
): ScoredRow<Row>[] {
  const words = text.split(' ');
  const said = words.find((word) => kindOf.has(word));
  const name = words.filter((word) => word !== said && !isSmall.test(word)).join(' ');
  if (!said || name.length < 2) return [];
  const kind = kindOf.get(said);
  const { terms, skiAreas } = textsOf(rows);
  return rows.flatMap((item, i) => {
    if (item.kind !== kind) return [];
    const s = isNamedAfter(skiAreas[i]!, name) ? MATCH.word : plainScore(name, terms[i]!);
    return s < MATCH.inside ? [{ item, s, lead: true }] : [];
  });
}

/** Rows that hold all words of the text in their order, with small ones between them. */
export function findWithoutSmall<Row extends SearchRow>(
  rows: readonly Row[],
  text: string,
): ScoredRow<Row>[] {
  const words = text.split(' ').filter((word) => !isSmall.test(word));
  if (words.length < 2) return [];
  const pattern = new RegExp(`(?:^|[ |])${words.join(`(?: (?:${SMALL}))* `)}`);
  const { terms } = textsOf(rows);
  return rows.flatMap((item, i) =>
    pattern.test(terms[i]!) ? [{ item, s: MATCH.word, lead: false }] : [],
  );
}
