/*
 * Checks that an open page turns from the morning's half to the afternoon's by its clock alone,
 * even if the morning was chosen by hand or named in the link.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { openBulletin } from './open-bulletin.ts';

test.each([
  ['somebody chose before', ''],
  ['its link names', 'avyperiod=morning'],
])('an open page goes on to the afternoon at noon, whichever half %s', async (_, link) => {
  vi.stubGlobal('document', { baseURI: 'http://127.0.0.1/', addEventListener() {} });
  const runtime = fakeRuntime(Date.UTC(2027, 0, 20, 10, 58)); // 11:58 in Vienna
  const bulletin = openBulletin({
    runtime,
    S: { rows: [], dateIdx: 0 },
    map: { castShadows: { override: null, listen() {} } },
    neighbours: { wxPreview: {} },
    news: { day: { on() {} } },
    q: new URLSearchParams(link),
    roots: { AVALANCHE: 'avalanche', FOREIGN: {} },
  } as unknown as Parameters<typeof openBulletin>[0]);
  if (!link) bulletin.showHalf('morning');
  // 11:59, still before the turn. The next four minutes lead to 12:03, which leaves the regular
  // look time to come round after noon.
  await runtime.advance(60_000);
  expect(bulletin.days.state.period).toBe('morning');
  await runtime.advance(240_000);
  expect(bulletin.days.state.period).toBe('afternoon');
});
