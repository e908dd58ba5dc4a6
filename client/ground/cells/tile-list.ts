// The list of the tiles of finer heights, with their sizes.
import { parsed } from '../../core/foreign-json.ts';

const LEVEL = /"(\w+)"\s*:\s*\{[^{}]*"keys"/g;
const BYTES = /\s*:\s*\{[^}]*"b"\s*:\s*(\d+)/y;

/** A torn file ends with its last tile, or within it. */
function isWhole(text: string): boolean {
  const list = text.trim();
  const levels = list.slice(1, -1);
  const isOpen = levels.lastIndexOf('{') > levels.lastIndexOf('}');
  return list.startsWith('{') && list.endsWith('}') && !isOpen;
}

/**
 * Of a hundred thousand tiles, a tour asks about a few dozen. They are looked up in the text of the file: to parse it all
 * holds up a phone. The keys of a level have a form of their own, so that none stands there twice.
 */
export class TileList {
  readonly #text: string;
  /** What is asked for next mostly stands close behind. */
  #lastAt = 0;

  /** Throws where the text is another file, or a part of one. */
  constructor(text: string) {
    if (!isWhole(text)) throw new SyntaxError('no whole list of tiles');
    this.#text = text;
  }

  /** Undefined for a tile that is not there. */
  bytesOf(key: string): number | undefined {
    const name = `"${key}"`;
    let at = this.#text.indexOf(name, this.#lastAt);
    if (at < 0) at = this.#text.indexOf(name);
    if (at < 0) return undefined;
    this.#lastAt = at;
    BYTES.lastIndex = at + name.length;
    const [, bytes] = BYTES.exec(this.#text) ?? [];
    return bytes === undefined ? undefined : Number(bytes);
  }

  /** By level, what the file has of the tiles in some cells. */
  levelsIn(cells: readonly string[]): Readonly<Record<string, Readonly<Record<string, unknown>>>> {
    const levels = Array.from(this.#text.matchAll(LEVEL), ({ 1: name, index }) => ({
      name,
      index,
      tiles: {} as Record<string, unknown>,
    }));
    const tile = new RegExp(`"((?:${cells.join('|')})\\w*)"\\s*:\\s*(\\{[^}]*\\})`, 'g');
    for (const { 1: key, 2: entry, index } of this.#text.matchAll(tile)) {
      const level = levels.findLast((each) => each.index < index);
      if (level) level.tiles[key] = parsed(entry);
    }
    return Object.fromEntries(levels.map(({ name, tiles }) => [name, tiles]));
  }
}
