/*
 * Checks which language a reader is shown, and when translations belong to the bulletin that rates
 * a region.
 */
import { expect, test } from 'vitest';
import { overviewItem, pickOverview } from './service-words.ts';

const hl = { de: 'Triebschnee meiden', en: 'Avoid wind slabs' };

// Without a French text, the service's own German comes before English and needs no original
// beside it.
test.each([
  ['fr', { lang: 'de', foreign: true, machine: false, original: null }],
  ['en', { lang: 'en', foreign: false, machine: true, original: { text: hl.de, lang: 'de' } }],
])('a reader of %s', (lang, shown) => {
  const words = pickOverview({ hl, orig: 'de', mt: { hl: ['en'] } }, lang);
  expect(words).toMatchObject({ hl: shown, act: null });
});

test('translations count for the very issue only, whatever offset its time has', () => {
  const daily = {
    bulletins: [{ src: 'AT-07', pub: '2026-12-21T17:00:00+01:00' }],
    regions: { a: 0 },
    coverage: { 'AT-07': { status: 'ok' } },
  };
  const item = (src: string, pub: string) => {
    const trans = { regions: { a: 0 }, items: [{ src, pub, hl }] };
    return overviewItem(trans, daily, 'a') !== null;
  };
  // 17:00 at +01:00 is 16:00Z: moments are compared, so the same digits at another offset do not
  // match.
  expect(item('AT-07', '2026-12-21T16:00:00Z')).toBe(true);
  expect(item('AT-07', '2026-12-21T17:00:00Z')).toBe(false);
  expect(item('IT-32', '2026-12-21T16:00:00Z')).toBe(false);
});
