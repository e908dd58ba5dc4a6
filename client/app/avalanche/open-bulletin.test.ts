import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { openBulletin } from './open-bulletin.ts';

const openAt = (
  runtime: ReturnType<typeof fakeRuntime>,
  { link = '', instants = { isSeen: false, listen(_: () => void) {} } } = {},
) => {
  vi.stubGlobal('document', { baseURI: 'http://127.0.0.1/', addEventListener() {} });
  const ctx = {
    runtime,
    S: { rows: [], dateIdx: 0 },
    map: { castShadows: { override: null } },
    neighbours: { wxPreview: {} },
    news: { day: { on() {} } },
    q: new URLSearchParams(link),
    roots: { AVALANCHE: 'avalanche', FOREIGN: {} },
  };
  return openBulletin(ctx as unknown as Parameters<typeof openBulletin>[0], instants);
};

test.each([
  ['somebody chose before', ''],
  ['its link names', 'avyperiod=morning'],
])('an open page goes on to the afternoon at noon, whichever half %s', async (_, link) => {
  const runtime = fakeRuntime(Date.UTC(2027, 0, 20, 10, 58)); // 11:58 in Vienna
  const bulletin = openAt(runtime, { link });
  if (!link) bulletin.showHalf('morning');
  await runtime.advance(60_000);
  expect(bulletin.days.state.period).toBe('morning');
  await runtime.advance(240_000);
  expect(bulletin.days.state.period).toBe('afternoon');
});

test('a day ahead begins with its morning, unless a clock beside it shows the afternoon', () => {
  const runtime = fakeRuntime(Date.UTC(2027, 0, 20, 14));
  const halfOf = (isSeen: boolean) => {
    const bulletin = openAt(runtime, { instants: { isSeen, listen() {} } });
    bulletin.setDay('2027-01-21', true);
    return bulletin.days.period();
  };
  expect([halfOf(false), halfOf(true)]).toEqual(['morning', 'afternoon']);
});

test('the half that was pressed for a day ahead outlives a clock beside it', () => {
  let told = () => {};
  const instants = { isSeen: false, listen: (changed: () => void) => void (told = changed) };
  const bulletin = openAt(fakeRuntime(Date.UTC(2027, 0, 20, 14)), { instants });
  bulletin.setDay('2027-01-21', true);
  bulletin.showHalf('afternoon');
  for (const isSeen of [true, false]) {
    instants.isSeen = isSeen;
    told();
    expect(bulletin.chosenHalf()).toBe('afternoon');
  }
});
