// How many typing errors lie between two texts.

/** Three rows of the table are enough, and serve every comparison. */
let older = new Int32Array(64);
let old = new Int32Array(64);
let row = new Int32Array(64);

/**
 * Between `a` and the `length` characters of `b` from `offset`: each inserted, missing, wrong or swapped
 * character counts 1. Answers `cap + 1` as soon as there must be more than `cap`.
 */
export function editDistance(
  a: string,
  b: string,
  cap: number,
  length = b.length,
  offset = 0,
): number {
  const tooFar = cap + 1;
  if (Math.abs(a.length - length) > cap) return tooFar;
  if (row.length <= length) {
    older = new Int32Array(length + 1);
    old = new Int32Array(length + 1);
    row = new Int32Array(length + 1);
  }
  for (let j = 0; j <= length; j++) row[j] = j;
  for (let i = 1; i <= a.length; i++) {
    const free = older;
    older = old;
    old = row;
    row = free;
    // Farther than `cap` from the diagonal, the distance is greater in any case.
    const from = Math.max(1, i - cap);
    const to = Math.min(length, i + cap);
    if (i + cap <= length) old[to] = tooFar;
    row[from - 1] = from === 1 ? i : tooFar;
    const char = a.charCodeAt(i - 1);
    const charBefore = a.charCodeAt(i - 2);
    let least = row[from - 1]!;
    for (let j = from; j <= to; j++) {
      const other = b.charCodeAt(offset + j - 1);
      let distance = Math.min(old[j]! + 1, row[j - 1]! + 1, old[j - 1]! + (char === other ? 0 : 1));
      if (
        i > 1 &&
        j > 1 &&
        char === b.charCodeAt(offset + j - 2) &&
        charBefore === other &&
        older[j - 2]! + 1 < distance
      ) {
        distance = older[j - 2]! + 1;
      }
      row[j] = distance;
      if (distance < least) least = distance;
    }
    if (least > cap) return tooFar;
  }
  return Math.min(row[length]!, tooFar);
}

/** Compares one text with many: `length` characters of `b` from `offset`, as `editDistance` does. */
export type Comparison = (b: string, cap: number, length: number, offset: number) => number;

/** One bit for each character must fit into a small integer, with one to spare for the carry. */
const BITS = 29;
const ascii = new Int32Array(128);

/**
 * Most texts are short enough for the method of Myers and Hyyrö, which works out a column of the table with a
 * few operations on bits: bit i tells of character i. The last one made is valid. All texts are in ASCII.
 */
export function comparisonWith(a: string): Comparison {
  if (a.length > BITS) return (b, cap, length, offset) => editDistance(a, b, cap, length, offset);
  ascii.fill(0);
  for (let i = 0; i < a.length; i++) ascii[a.charCodeAt(i)]! |= 1 << i;
  const all = (1 << a.length) - 1;
  const last = 1 << (a.length - 1);

  return (b, cap, length, offset) => {
    let distance = a.length;
    let rises = all; // down the column, the distance grows by one here
    let falls = 0;
    let stays = 0; // on the diagonal
    let equalBefore = 0;
    for (let j = 0; j < length; j++) {
      const equal = ascii[b.charCodeAt(offset + j)]!;
      const swapped = ((~stays & equal) << 1) & equalBefore;
      stays = (((equal & rises) + rises) ^ rises) | equal | falls | swapped;
      const grows = falls | (~(stays | rises) & all); // along the row
      const shrinks = stays & rises;
      if (grows & last) distance++;
      else if (shrinks & last) distance--;
      if (distance - (length - j - 1) > cap) return cap + 1;
      const next = (grows << 1) | 1;
      rises = ((shrinks << 1) | ~(stays | next)) & all;
      falls = next & stays & all;
      equalBefore = equal;
    }
    return distance <= cap ? distance : cap + 1;
  };
}
