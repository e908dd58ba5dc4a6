// Searches by more or fewer words than a name has: "sölden ski" is the ski area there, and "passo rombo" the Passo
// del Rombo. All texts are folded.
import { isNamedAfter } from './named-after.ts';
import type { ScoredRow } from './order.ts';
import { type SearchRow, textsOf } from './row-texts.ts';
import { isSmall, looselyIn } from './small-words.ts';
import { MATCH, plainScore } from './text-score.ts';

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
  while (name.length && isSmall(name[0]!)) name.shift();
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

/** Rows that hold all words of the text in their order, but for the small ones on either side. */
export function findWithoutSmall<Row extends SearchRow>(
  rows: readonly Row[],
  text: string,
): ScoredRow<Row>[] {
  const typed = text.split(' ');
  const words = typed.filter((word) => !isSmall(word));
  if (words.length < 2) return [];
  const { terms, withSmall } = textsOf(rows);
  const pattern = looselyIn(words);
  // Without a small word on either side, a row would have been found as it stands.
  const candidates = words.length < typed.length ? terms.keys() : withSmall;
  const found: ScoredRow<Row>[] = [];
  for (const at of candidates) {
    const rowTerms = terms[at]!;
    // The pattern alone costs several times as much.
    if (!words.every((word) => rowTerms.includes(word)) || !pattern.test(rowTerms)) continue;
    found.push({ item: rows[at]!, s: MATCH.word, lead: false });
  }
  return found;
}
