// Which brush a key paints with while it is held. Pure.
import type { Brush } from '../../route/document/types.ts';

const BRUSHES: Readonly<Record<string, Brush | undefined>> = { Space: 'A', KeyA: 'A', KeyB: 'B' };

/** By the letter on the key, as the hints have it: its place differs. Keys without Latin letters go by place. */
export function brushOfKey({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>): Brush | null {
  const place = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code;
  return BRUSHES[place] ?? null;
}
