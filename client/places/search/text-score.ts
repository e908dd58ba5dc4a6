// How well a row's search terms match a text: lower is better.
// All texts are folded; a row's terms are one text, joined by "|".

/**
 * Where the kinds of matches begin, the closest first. Within one, a shorter term and an earlier place in it
 * count for more.
 */
export const MATCH = {
  whole: 0,
  beginning: 10,
  word: 20,
  wordBeginning: 24,
  inside: 32,
  typos: 50,
};

const BLANK = 32;

/** Of a text that stands in `terms`; Infinity when it does not. */
export function plainScore(text: string, terms: string): number {
  const isWord = !text.includes(' ');
  let best = Number.POSITIVE_INFINITY;
  let at = terms.indexOf(text);
  while (at >= 0) {
    const start = terms.lastIndexOf('|', at) + 1;
    const end = endOf(terms, at);
    best = Math.min(best, termScore(text, terms, start, end, at, isWord));
    at = terms.indexOf(text, end);
  }
  return best;
}

function endOf(terms: string, from: number): number {
  const end = terms.indexOf('|', from);
  return end < 0 ? terms.length : end;
}

/** Of the term from `start` to `end`, in which the text first stands at `first`. */
function termScore(
  text: string,
  terms: string,
  start: number,
  end: number,
  first: number,
  isWord: boolean,
): number {
  const beyond = end - start - text.length;
  if (first === start) {
    return beyond === 0 ? MATCH.whole : Math.min(MATCH.word - 1, MATCH.beginning + beyond);
  }
  let beginsWord = Number.POSITIVE_INFINITY;
  let at = isWord ? first : -1;
  for (; at >= 0 && at < end; at = terms.indexOf(text, at + 1)) {
    if (terms.charCodeAt(at - 1) !== BLANK) continue;
    const word = blanksBetween(terms, start, at);
    const after = at + text.length;
    if (after === end || terms.charCodeAt(after) === BLANK) return MATCH.word + word;
    beginsWord = Math.min(beginsWord, MATCH.wordBeginning + word);
  }
  return beginsWord < Number.POSITIVE_INFINITY
    ? beginsWord
    : MATCH.inside + Math.min(12, first - start);
}

function blanksBetween(terms: string, start: number, end: number): number {
  let count = 0;
  for (let i = start; i < end; i++) if (terms.charCodeAt(i) === BLANK) count++;
  return count;
}
