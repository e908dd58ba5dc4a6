// Which letter takes up which brush, and paints while it is held. Pure.
import type { Brush } from '../../route/document/types.ts';

const LETTERS: Readonly<Record<string, Brush>> = { KeyA: 'A', KeyB: 'B' };

/** By the letter on the key, as the hints have it: its place differs. Keys without Latin letters go by place. */
export function brushOfKey({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>): Brush | null {
  const place = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code;
  return LETTERS[place] ?? null;
}
