// How well a row's search terms match a text: lower is better, and below 50 the text stands in them.
// All texts are folded; a row's terms are one text, joined by "|".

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
  if (first === start) return beyond === 0 ? 0 : Math.min(19, 10 + beyond);
  let beginsWord = Number.POSITIVE_INFINITY;
  if (isWord) {
    let word = 0;
    for (let i = start; i < end; i++) {
      if (terms[i] !== ' ') continue;
      word++;
      if (!terms.startsWith(text, i + 1)) continue;
      const after = i + 1 + text.length;
      if (after === end || terms[after] === ' ') return 20 + word;
      beginsWord = Math.min(beginsWord, 24 + word);
    }
  }
  return beginsWord < Number.POSITIVE_INFINITY ? beginsWord : 32 + Math.min(12, first - start);
}
