import { expect, test } from 'vitest';
import { setSiteClock, siteMs } from './site-clock.ts';

test('a clock that the site has set right stays so while only saved copies answer', () => {
  const sentMs = Date.UTC(2027, 0, 20, 11);
  const deviceMs = sentMs + 86_400_000;
  setSiteClock(deviceMs, { sentMs, today: '2027-01-20' });
  setSiteClock(deviceMs + 5000, { today: '2027-01-19' });
  expect(siteMs(deviceMs + 5000)).toBe(sentMs + 5000);
  // Its owner has set it meanwhile.
  setSiteClock(sentMs + 9000, { sentMs: sentMs + 8000 });
  expect(siteMs(sentMs + 9000)).toBe(sentMs + 9000);
});
