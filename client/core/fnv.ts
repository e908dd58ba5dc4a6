// A short fingerprint of a text (FNV-1a, 32 bits over its UTF-16 units). Not for secrets.

const START = 0x811c9dc5;
const PRIME = 0x01000193;

export function fnv1a(text: string): number {
  let hash = START;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), PRIME);
  return hash >>> 0;
}
