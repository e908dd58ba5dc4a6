// How well a text with typing errors matches the rows' terms: worse with each error. It is compared
// with every term and every word of one, a hundred thousand of them; what each is made of is noted once, so
// that few need a closer look.
import { comparisonWith } from './edit-distance.ts';
import { MATCH } from './text-score.ts';

const BLANK = 32;
const BAR = 124;

/**
 * Every word and every term of several words, four numbers each: its row's place in the list, where it
 * stands in that row's terms, its length, and which characters it holds.
 */
export type Candidates = Int32Array;

const FIELDS = 4;

/** Errors that a folded text may have. */
export function typosAllowed(text: string): number {
  if (text.length <= 4) return 1;
  return text.length <= 8 ? 2 : 3;
}

/** Of a character in a to z, 0 to 9. Some digits share a bit. */
const bitOf = (code: number) => 1 << (code >= 97 ? code - 97 : 26 + (code % 6));

function charactersOf(text: string): number {
  let characters = 0;
  for (let i = 0; i < text.length; i++) {
    const code = text.charCodeAt(i);
    if (code !== BLANK) characters |= bitOf(code);
  }
  return characters;
}

export function candidatesOf(terms: readonly string[]): Candidates {
  let found = new Int32Array(8 * FIELDS * terms.length);
  let end = 0;
  function add(row: number, start: number, length: number, characters: number): void {
    if (length === 0) return;
    if (end === found.length) {
      const more = new Int32Array(2 * end);
      more.set(found);
      found = more;
    }
    found[end] = row;
    found[end + 1] = start;
    found[end + 2] = length;
    found[end + 3] = characters;
    end += FIELDS;
  }
  for (let row = 0; row < terms.length; row++) {
    const text = terms[row]!;
    let termStart = 0;
    let wordStart = 0;
    let inTerm = 0;
    let inWord = 0;
    for (let i = 0; i <= text.length; i++) {
      const code = i < text.length ? text.charCodeAt(i) : BAR;
      if (code !== BLANK && code !== BAR) {
        inWord |= bitOf(code);
        continue;
      }
      add(row, wordStart, i - wordStart, inWord);
      inTerm |= inWord;
      inWord = 0;
      if (code === BAR) {
        if (wordStart > termStart) add(row, termStart, i - termStart, inTerm);
        termStart = i + 1;
        inTerm = 0;
      }
      wordStart = i + 1;
    }
  }
  return found.slice(0, end);
}

function hasMoreThan(count: number, characters: number): boolean {
  let left = characters;
  for (let i = 0; i < count && left !== 0; i++) left &= left - 1;
  return left !== 0;
}

/** Tells the score of every candidate that matches; a row may have several. */
export function scoreTypos(
  text: string,
  allowed: number,
  terms: readonly string[],
  candidates: Candidates,
  tell: (row: number, score: number) => void,
): void {
  const errorsTo = comparisonWith(text);
  const held = charactersOf(text);
  const shortest = text.length - allowed;
  const longest = text.length + allowed;
  for (let i = 0; i < candidates.length; i += FIELDS) {
    const length = candidates[i + 2]!;
    const characters = candidates[i + 3]!;
    // Each character that only one of the two holds is an error.
    if (length < shortest || hasMoreThan(allowed, held & ~characters)) continue;
    // Of a long candidate only the beginning counts, as if the text were still being typed.
    const isLong = length > longest;
    if (!isLong && hasMoreThan(allowed, characters & ~held)) continue;
    const compared = isLong ? text.length : length;
    const row = candidates[i]!;
    const errors = errorsTo(terms[row]!, allowed, compared, candidates[i + 1]!);
    if (errors <= allowed) tell(row, MATCH.typos + 8 * errors + Math.abs(compared - text.length));
  }
}
