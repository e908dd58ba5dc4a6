// A short fingerprint (FNV-1a, 32 bits). Not for secrets.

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
