// Parses a long table piece by piece, so that the page can answer people meanwhile.
import { yieldTick } from '../yield-tick.ts';

/** Letters that a phone parses within a frame or two. */
const PIECE = 131_072;

/** A member that lists rows, with how its first one begins: lists within a row mostly begin otherwise. */
const LIST = /("(\w+)":\[)([[{]"?)/;

/**
 * Rows may be cut where one seems to end: a piece that parses on its own began and ended between rows. One that
 * doesn't, as with such letters within a text, has the file parsed at once.
 */
async function parsePieces(text: string, rest: () => Promise<void>): Promise<unknown> {
  if (text.startsWith('[')) {
    const wrapped = await parsePieces(`{"rows":${text}}`, rest);
    return (wrapped as { rows: unknown } | undefined)?.rows;
  }
  const found = LIST.exec(text);
  if (!found) return;
  const [, opening = '', name = '', start = ''] = found;
  let at = found.index + opening.length;
  // Fails unless the list belongs to the outermost object.
  const before = JSON.parse(`${text.slice(0, at)}]}`);
  const between = `${start.startsWith('[') ? ']' : '}'},${start}`;
  const pieces: unknown[][] = [];
  while (true) {
    const comma = text.indexOf(between, at + PIECE) + 1;
    if (!comma) break;
    pieces.push(JSON.parse(`[${text.slice(at, comma)}]`));
    at = comma + 1;
    await rest();
  }
  const last = JSON.parse(`{${opening}${text.slice(at)}`);
  return { ...before, ...last, [name]: [...pieces, last[name]].flat() };
}

/** What `JSON.parse` makes of it. `rest` lets the page go on. */
export async function parseRows(text: string, rest = yieldTick): Promise<unknown> {
  if (text.length <= PIECE) return JSON.parse(text);
  const value = await parsePieces(text, rest).catch(() => undefined);
  return value ?? JSON.parse(text);
}
