// The list of the tiles of finer heights, with their sizes.

const BYTES = /\s*:\s*\{[^}]*"b"\s*:\s*(\d+)/y;

/**
 * Of a hundred thousand tiles, a tour asks about a few dozen. They are looked up in the text of the file: to parse it all
 * holds up a phone. The keys of a level have a form of their own, so that none stands there twice.
 */
export class TileList {
  readonly #text: string;
  /** What is asked for next mostly stands close behind. */
  #lastAt = 0;

  constructor(text: string) {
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
}
