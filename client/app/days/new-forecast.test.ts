import { expect, test, vi } from 'vitest';
import { innsbruckToday } from '../../core/days/dates.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { buildRows } from '../../forecast/calendar.ts';
import { createForecastInForce } from '../../forecast/in-force.ts';
import type { ImageryRegistry } from '../../ground/pictures/imagery-registry.ts';
import { startState } from '../../map/app-state.ts';
import { createCastShadows } from '../../sky/cast-shadows.ts';
import { openBulletin } from '../avalanche/open-bulletin.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import type { ShellContext } from '../shell-context.ts';
import { shellNews } from '../shell-news.ts';
import { createForecastPage } from './new-forecast.ts';

const HOUR_MS = 3_600_000;

/** On 20 January at 15:00 in Vienna. */
async function openPage() {
  const dates = Object.fromEntries(
    [19, 20, 21, 22].map((day) => [`2027-01-${day}`, { coarse_120m: { run: '2027012000' } }]),
  );
  const runtime = fakeRuntime(Date.UTC(2027, 0, 20, 14));
  vi.stubGlobal('document', { baseURI: 'https://brelkan.example/', addEventListener() {} });
  vi.stubGlobal('navigator', { onLine: true });
  vi.stubGlobal('fetch', async () => Response.json({ dates }));
  const S = startState({} as ImageryRegistry, 1);
  const castShadows = createCastShadows({ clock: runtime, date: () => null, poke() {} } as never);
  const news = shellNews();
  const ctx = {
    S,
    runtime,
    news,
    q: new URLSearchParams('avyperiod=afternoon'),
    roots: { DATA_LIVE: './data', AVALANCHE: 'avalanche', FOREIGN: {} },
    $: () => ({}),
    map: { castShadows, loadSky() {}, updateLOD: async () => {} },
    neighbours: fakeNeighbours(),
    syncLabelRoom() {},
    async setDate(index: number, { fromUser = true } = {}) {
      S.dateIdx = index;
      news.day.tell({ row: S.rows[index]!, fromUser, preview: false, keepStation: false });
    },
  } as unknown as ShellContext;
  const nothing = () => {};
  const page = createForecastPage(ctx, {
    invalidateDateList: nothing,
    updateFreshness: nothing,
    loadAccuracy: async () => {},
    writeHour: nothing,
  });
  const tree = {
    renew: async () => {},
    forgetSnow: nothing,
    waitForIngest: async () => {},
    layRows: (current: Parameters<typeof buildRows>[0]) =>
      void (S.rows = buildRows(current, innsbruckToday(runtime.nowMs()))),
  };
  const forecast = createForecastInForce({ ...ctx, net: { listeners: new Set() }, tree }, page);
  await forecast.start({ failed: nothing, triesAgain: nothing });
  await ctx.setDate(await forecast.firstDay(null), { fromUser: false });
  S.firstPass = false;
  return { ctx, S, runtime, castShadows, forecast };
}

test.each([
  ['end with today', 0, '2027-01-21', 840, null, 'morning'],
  ['stay with tomorrow, which has come', 1, '2027-01-21', 660, 660, 'afternoon'],
  ['stay with a coming day', 2, '2027-01-22', 660, 660, 'afternoon'],
])(
  'on a page that is open over night, hour and half %s',
  async (_, ahead, day, set, hour, half) => {
    const { ctx, S, runtime, castShadows, forecast } = await openPage();
    const bulletin = openBulletin(ctx);
    if (ahead) await ctx.setDate(S.dateIdx + ahead);
    castShadows.setTime(set);
    bulletin.showHalf('afternoon');
    runtime.sleep(16 * HOUR_MS);
    await forecast.refreshCurrent();
    bulletin.clockMoved();
    const shown = [S.rows[S.dateIdx]?.date, castShadows.override, bulletin.days.period()];
    expect(shown).toEqual([day, hour, half]);
  },
);

test("a link's half that nobody has used ends with its day, too", async () => {
  const { ctx, runtime, forecast } = await openPage();
  runtime.sleep(16 * HOUR_MS);
  await forecast.refreshCurrent();
  expect(openBulletin(ctx).days.period()).toBe('morning');
});
