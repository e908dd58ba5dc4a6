import { expect, test } from 'vitest';
import { statusError } from '../../core/net/fetches.ts';
import type { DayRow } from '../../forecast/records.ts';
import type { StationFile } from '../../map/ports/stations.ts';
import { NO_TOUR_EDITOR } from '../../neighbours/tour-editor.ts';
import { createWxPreview } from '../../spot/wx-preview.ts';
import { createDayChange } from './change-day.ts';
import { dayRow, fakeForecast } from './fake-forecast.ts';
import { createStationFiles } from './station-files.ts';

const CELL = 'E0111_N0469';
const ROWS = ['2027-01-18', '2027-01-19', '2027-01-20'].map((date) => dayRow(date));

/** Notes what is asked of everybody around. Each plan ends when the test says so. */
function setUp() {
  const world = fakeForecast([CELL]);
  const { ctx, S, ts } = world;
  const asked: string[] = [];
  const note =
    (name: string) =>
    (...values: unknown[]) =>
      void asked.push([name, ...values].join(' '));
  const plans: (() => void)[] = [];
  const dayStatus = { textContent: '' };
  const updateLOD = () => new Promise<void>((done) => plans.push(done));
  S.rows = ROWS;
  Object.assign(ctx, {
    $: (id: string) => (id === 'dayStatus' ? dayStatus : {}),
    map: { updateLOD },
    closeSheet: note('close'),
    setDepthScaleNow: () => {},
    ovDay: async () => false,
    renderDatePill: () => asked.push(`pill, cell ${ts.tile(CELL).fieldA ? 'full' : 'empty'}`),
    reloadStations: note('stations'),
    schedulePrefetch: note('read ahead'),
  });
  world.env.redrapeOverlays = note('lines');
  ctx.neighbours.wxPreview = { ...ctx.neighbours.wxPreview, commit: note('commit') };
  ctx.neighbours.spot = { ...ctx.neighbours.spot, refreshReadout: note('readout') };
  const { setDate } = createDayChange(ctx, {
    selectDateInList: () => {},
    paintIngest: () => {},
    hideDayNotice: () => {},
    updateDayNotice: () => {},
    writeDate: (iso, { fromUser }) => note('address')(iso, fromUser ? 'chosen' : 'given'),
  });
  const field = {} as NonNullable<ReturnType<typeof ts.tile>['fieldA']>;
  ts.tile(CELL).setFields(field, null);
  return { ...world, asked, plans, setDate, dayStatus };
}

test('a new day takes the old snow away before it is named, and is told once it is drawn', async () => {
  const { S, runtime, asked, plans, setDate } = setUp();
  await setDate(3);
  await setDate(-1);
  expect([asked, S.dateIdx]).toEqual([[], 3]);

  void setDate(1);
  void setDate(2);
  const change = (index: number) => [
    `commit ${index}`,
    'close sheetStation',
    `address ${ROWS[index].date} chosen`,
    'pill, cell empty',
    'lines',
    `stations ${index}`,
  ];
  expect(asked.splice(0)).toEqual([...change(1), ...change(2)]);
  plans[0]();
  await runtime.advance(0);
  expect(asked.splice(0)).toEqual(['read ahead']);
  plans[1]();
  await runtime.advance(0);
  expect(asked).toEqual(['readout', 'read ahead']);
});

test('a day under the pointer of a weather chart is drawn, and nothing else', async () => {
  const { S, runtime, asked, plans, setDate } = setUp();
  void setDate(0, { preview: true });
  plans[0]();
  await runtime.advance(0);
  expect([asked, S.dateIdx]).toEqual([['pill, cell empty', 'lines'], 0]);
});

test.each([
  ['at once', []],
  ['over its own column', ['2027-01-20']],
])(
  'a tour is told the chosen day again once the pointer has left a weather chart %s',
  async (_, way) => {
    const { ctx, S, runtime, setDate } = setUp();
    S.dateIdx = 2;
    let told = S.dateIdx;
    const readTour = () => {
      told = S.dateIdx;
    };
    Object.assign(ctx.neighbours, { tourEd: { ...NO_TOUR_EDITOR, refreshSnow: readTour } });
    const preview = createWxPreview({
      clock: runtime,
      shadows: { on: false, override: null, minutes: () => 0, setTime() {} },
      enabled: () => true,
      dayIndex: (iso) => S.rows.findIndex(({ date }) => date === iso),
      shown: () => S.dateIdx,
      showDay: (index) => void setDate(index, { preview: true }),
      snowShown: () => true,
      reduced: () => true,
    });
    ctx.neighbours.wxPreview = preview;
    preview.hover('2027-01-18');
    await runtime.advance(1000);
    expect(told).toBe(2);
    readTour(); // snow lands, of whatever day
    for (const iso of way) preview.hover(iso);
    await runtime.advance(1000);
    preview.hover(null);
    expect([told, S.dateIdx]).toEqual([2, 2]);
  },
);

test('a day that somebody chose is read out, of many under a held key the last', async () => {
  const { runtime, setDate, dayStatus } = setUp();
  void setDate(0, { preview: true });
  void setDate(1, { fromUser: false });
  await runtime.advance(1000);
  expect(dayStatus.textContent).toBe('');
  void setDate(1);
  void setDate(2);
  expect(dayStatus.textContent).toBe('');
  await runtime.advance(1000);
  expect(dayStatus.textContent).toBe('Today · Wed 20 Jan');
});

test('stations of a near day stand in, and an older answer never replaces a newer', async () => {
  const { ctx, S, runtime } = fakeForecast([]);
  const graded = { ...ROWS[1], stations: 'stations/19.json' };
  S.rows = [{ ...ROWS[0], stations: 'stations/18.json' }, graded, ROWS[2]];
  const built: (StationFile | null)[] = [];
  const rows: Record<number, DayRow> = { 0: S.rows[0], 1: graded, 2: graded };
  ctx.neighbours.stations = {
    ...ctx.neighbours.stations,
    gradedStationRow: (_, index) => rows[index],
    buildStations: () => built.push(S.stations),
  };
  const answers: [url: string, settle: (file: unknown) => void][] = [];
  const fetchJSON = (url: string) => new Promise<unknown>((settle) => answers.push([url, settle]));
  const { reloadStations } = createStationFiles(ctx, { fetchJSON });
  reloadStations(0);
  reloadStations(2);
  reloadStations(2);
  expect([S.stationsFallback, S.stationsLoading, answers.map(([url]) => url)]).toEqual([
    true,
    true,
    ['data/stations/18.json', 'data/stations/19.json'],
  ]);
  const mast = { id: 'net:mast', lon: 11, lat: 47 };
  answers[1][1]({ stations: [null, mast] });
  answers[0][1]({ stations: [] });
  await runtime.advance(0);
  expect(built).toEqual([{ stations: [mast] }]);

  S.stationsByDate.clear();
  reloadStations(1);
  answers[2][1](Promise.reject(statusError(503, 'data/stations/18.json')));
  await runtime.advance(0);
  expect(S).toMatchObject({
    stations: null,
    stationsLoading: false,
    stationsError: 'the station file did not load (the service is not answering properly)',
  });
  await runtime.advance(60_000);
  answers[3][1]({ stations: [mast] });
  await runtime.advance(0);
  expect(S).toMatchObject({ stations: { stations: [mast] }, stationsError: null });
});
