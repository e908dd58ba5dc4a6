// Which brush a key paints with while it is held. Pure.
import { BRUSHES, type Brush } from '../../route/document/types.ts';

const KEYS: Readonly<Record<Brush, readonly string[]>> = {
  A: ['Space', 'KeyA'],
  B: ['KeyB'],
  C: [],
};

/** By the letter on the key, as the hints have it: its place differs. Keys without Latin letters go by place. */
export function brushOfKey({ code, key }: Pick<KeyboardEvent, 'code' | 'key'>): Brush | null {
  const place = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : code;
  return BRUSHES.find((brush) => KEYS[brush].includes(place)) ?? null;
}
