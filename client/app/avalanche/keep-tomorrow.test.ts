/*
 * Checks that a page left open reads the next day's bulletin at once, and again whenever it is
 * seen after a long time hidden.
 */
import { expect, test } from 'vitest';
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { keepTomorrow } from './keep-tomorrow.ts';

test('a page from the morning that is seen again in the evening reads the bulletin of the next day', async () => {
  const clock = fakeRuntime(Date.UTC(2027, 0, 20, 7));
  const page = Object.assign(new EventTarget(), { hidden: false }) as unknown as Document;
  const read: string[] = [];
  const bulletin = { readAhead: (iso: string) => void read.push(iso) } as ShownBulletin;
  await keepTomorrow(async () => bulletin, { clock, page });
  expect(read.splice(0)).toEqual(['2027-01-21']);

  for (const evening of ['2027-01-21', '2027-01-22']) {
    Object.assign(page, { hidden: true });
    // From 08:00 in Innsbruck, 11 hours lead to 19:00 of the same day, so the 21st is read again;
    // 24 more make it the 22nd.
    clock.sleep((evening === '2027-01-21' ? 11 : 24) * 3_600_000);
    Object.assign(page, { hidden: false });
    page.dispatchEvent(new Event('visibilitychange'));
    expect(read.splice(0)).toEqual([evening]);
  }
});
