// Ski areas that are named after a place: "Stubaier Gletscher" after Stubai. All texts are folded.

/** What may follow the "er" of such an adjective within one word. */
const HEADS: ReadonlySet<string> = new Set(
  '|alm|alpe|gletscher|berg|bahn|bahnen|lifte|ski'.split('|'),
);
const SHORTEST_STEM = 3;

function isAdjectiveOf(word: string, place: string): boolean {
  for (let at = word.indexOf('er', SHORTEST_STEM); at >= 0; at = word.indexOf('er', at + 1)) {
    const stem = word.slice(0, at);
    if (HEADS.has(word.slice(at + 2)) && (place === stem || place === `${stem}s`)) return true;
  }
  return false;
}

/** The text may be the beginning of the name, still being typed. */
export const isNamedAfter = (areaName: string, text: string): boolean =>
  ` ${areaName} `.includes(` ${text} `) ||
  areaName.split(' ', 1)[0]!.startsWith(text) ||
  areaName.split(' ').some((word) => isAdjectiveOf(word, text));
