// Short fingerprints (FNV-1a, 32 bits, and a longer one made of two). Not for secrets.

export const FNV_START = 0x811c9dc5;
const PRIME = 0x01000193;

/** Takes a byte, or a whole number of up to 32 bits, into a fingerprint. */
export const fnvStep = (hash: number, unit: number): number => Math.imul(hash ^ unit, PRIME);

/** Of a text by its UTF-16 units. */
export function fnv1a(text: string): number {
  let hash = FNV_START;
  for (let i = 0; i < text.length; i++) hash = fnvStep(hash, text.charCodeAt(i));
  return hash >>> 0;
}

/** By its UTF-8 bytes, as published files are sorted. */
export function fnv1aBytes(text: string): number {
  let hash = FNV_START;
  for (const byte of new TextEncoder().encode(text)) hash = fnvStep(hash, byte);
  return hash >>> 0;
}

const SECOND_START = 0xcbf29ce4;

/** 16 hex digits, of a text by its UTF-16 units. */
export function hash64(text: string): string {
  let first = FNV_START;
  let second = SECOND_START;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    first = fnvStep(first, unit);
    second = fnvStep(second, unit ^ (first >>> 24));
  }
  return [first, second].map((half) => (half >>> 0).toString(16).padStart(8, '0')).join('');
}
