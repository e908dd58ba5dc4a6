// A short fingerprint (FNV-1a, 32 bits). Not for secrets.

const START = 0x811c9dc5;
const PRIME = 0x01000193;

/** Of a text by its UTF-16 units. */
export function fnv1a(text: string): number {
  let hash = START;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), PRIME);
  return hash >>> 0;
}

/** By its UTF-8 bytes, as published files are sorted. */
export function fnv1aBytes(text: string): number {
  let hash = START;
  for (const byte of new TextEncoder().encode(text)) hash = Math.imul(hash ^ byte, PRIME);
  return hash >>> 0;
}
