/** Most names are nothing else in small letters, and they come by tens of thousands. */
const PLAIN = /^[a-z0-9]+(?: [a-z0-9]+)*$/;

/** Text as it is compared in searches: a to z, 0 to 9 and single blanks. */
export function normalizeSearchText(value: unknown): string {
  const text = String(value ?? '').toLowerCase();
  if (PLAIN.test(text)) return text;
  return text
    .replaceAll('ß', 'ss')
    .replaceAll('æ', 'ae')
    .replaceAll('œ', 'oe')
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}
