// What `JSON.parse` gives, for a long list of large objects: one after the other, so that the page lives on
// between them.

/** Strings whole, since they may hold brackets. */
const MARK = /"(?:[^"\\]|\\.)*"|[[\]{}]/g;

export async function parseList(text: string, pause: () => Promise<unknown>): Promise<unknown> {
  const list: unknown[] = [];
  let depth = 0;
  let start = 0;
  /** Where the last object ended, or the list began. */
  let end = 0;
  for (const { 0: mark, index } of text.matchAll(MARK)) {
    if (mark === '[' || mark === '{') {
      depth++;
      if (depth === 1 && mark === '{') break;
      if (depth === 1) end = index + 1;
      if (depth !== 2) continue;
      if (text.slice(end, index).trim() !== (list.length ? ',' : '')) break;
      start = index;
    } else if (mark === ']' || mark === '}') {
      depth--;
      if (depth === 0 && list.length && text.slice(end).trim() === ']') return list;
      if (depth !== 1) continue;
      end = index + 1;
      await pause();
      list.push(JSON.parse(text.slice(start, end)));
    }
  }
  return JSON.parse(text); // not such a list, or none at all
}
