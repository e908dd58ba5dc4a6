// What people leave out of a name, and what they add to it: "passo rombo" is the Passo del Rombo, and "sölden ski"
// the ski area there. All texts are folded.
import { isNamedAfter } from './named-after.ts';
import type { ScoredRow } from './order.ts';
import { type SearchRow, textsOf } from './row-texts.ts';
import { MATCH, plainScore } from './text-score.ts';

const SMALL = 'd|da|dal|de|dei|del|della|delle|des|di|du|el|l|la|las|le|les|los';
const isSmall = new RegExp(`^(?:${SMALL})$`);

const KINDS: Readonly<Record<string, string>> = {
  ski: 'ski skigebiet skigebiete skiarea skiresort area resort domaine skiable comprensorio esqui piste pistes pisten',
  hut: 'hutte hutten huette hut huts rifugio refuge refugio refugi cabane capanna chalet bivacco bivouac biwak',
  pass: 'pass passo joch col coll colle puerto port forcella scharte',
};
const kindOf = new Map(
  Object.entries(KINDS).flatMap(([kind, words]) => words.split(' ').map((word) => [word, kind])),
);
/** Of a word that is still being typed. */
const SHORTEST_START = 2;

/** The kind that the text says, and the name beside it. */
function saidKind(text: string, isUnfinished: boolean) {
  const words = text.split(' ');
  const last = words.at(-1)!;
  if (isUnfinished && last.length >= SHORTEST_START && !kindOf.has(last)) {
    const whole = [...kindOf.keys()].find((word) => word.startsWith(last));
    if (whole) words[words.length - 1] = whole;
  }
  const kind = words.map((word) => kindOf.get(word)).find(Boolean);
  if (!kind) return null;
  const name = words.filter((word) => kindOf.get(word) !== kind);
  while (name.length && isSmall.test(name[0]!)) name.shift();
  return { kind, name: name.join(' ') };
}

/** Rows of the kind that the text says, by the name beside it if any. `isUnfinished`: its last word may go on. */
export function findOfKind<Row extends SearchRow>(
  rows: readonly Row[],
  text: string,
  isUnfinished = false,
): ScoredRow<Row>[] {
  const said = saidKind(text, isUnfinished);
  if (!said || said.name.length === 1) return [];
  const { kind, name } = said;
  const { terms, skiAreas } = textsOf(rows);
  const found: ScoredRow<Row>[] = [];
  for (let i = 0; i < rows.length; i++) {
    const item = rows[i]!;
    if (item.kind !== kind) continue;
    const asTyped = plainScore(text, terms[i]!);
    if (!name) {
      found.push({ item, s: Math.min(asTyped, MATCH.inside), lead: false });
      continue;
    }
    const isNamed = skiAreas[i] !== '' && isNamedAfter(skiAreas[i]!, name);
    const byName = isNamed ? MATCH.word : Number.POSITIVE_INFINITY;
    const s = Math.min(asTyped, byName, plainScore(name, terms[i]!));
    if (s < MATCH.inside) found.push({ item, s, lead: true });
  }
  return found;
}

/** Rows that hold all words of the text in their order, with small ones between them. */
export function findWithoutSmall<Row extends SearchRow>(
  rows: readonly Row[],
  text: string,
): ScoredRow<Row>[] {
  const words = text.split(' ').filter((word) => !isSmall.test(word));
  if (words.length < 2) return [];
  const pattern = new RegExp(`(?:^|[ |])${words.join(`(?: (?:${SMALL}))* `)}`);
  const longest = words.reduce((a, b) => (b.length > a.length ? b : a));
  const { terms } = textsOf(rows);
  const found: ScoredRow<Row>[] = [];
  for (let i = 0; i < rows.length; i++) {
    // Most rows lack even one of them, which is found out much faster.
    if (!terms[i]!.includes(longest) || !pattern.test(terms[i]!)) continue;
    found.push({ item: rows[i]!, s: MATCH.word, lead: false });
  }
  return found;
}
