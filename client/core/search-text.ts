/** Text as it is compared in searches: a to z, 0 to 9 and single blanks. */
export function normalizeSearchText(value: unknown): string {
  return String(value ?? '')
    .toLocaleLowerCase('de')
    .replaceAll('ß', 'ss')
    .replaceAll('æ', 'ae')
    .replaceAll('œ', 'oe')
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}
