import { expect, test } from 'vitest';
import { statusError } from '../../core/net/fetches.ts';
import { createCorrectedTree } from '../../forecast/corrected-tree.ts';
import type { FieldEntry } from '../../forecast/records.ts';
import { dayRow, entryOf, fakeForecast } from './fake-forecast.ts';
import { createStationTree } from './station-tree.ts';

const DAYS = ['14', '15', '16', '17', '18', '19', '20'].map((day) => `2027-01-${day}`);
const manifest = (newest?: string) => ({
  dates: Object.fromEntries(
    DAYS.map((date) => {
      const entry = entryOf(date);
      return [date, { dezorozer_30m: date === newest ? { ...entry, run: '2027012012' } : entry }];
    }),
  ),
});

const BROKEN = 'broken';

function setUp({ files, stored }: { files: Record<string, unknown>; stored?: string }) {
  const { ctx, S, runtime } = fakeForecast([]);
  if (stored) runtime.local.write('brelkan.ingestStations', stored);
  const elements: Record<string, Record<string, unknown>> = {};
  const $ = (id: string) => {
    elements[id] ??= { textContent: 'built in' };
    return elements[id];
  };
  const days: unknown[] = [];
  const setDate = async (...change: unknown[]) => void days.push(change);
  Object.assign(ctx, { $, setDate, roots: { DATA_ST: 'st' } });
  Object.assign(ctx.map, { poke: () => {} });
  S.current = manifest('2027-01-20');
  S.rows = [dayRow('2027-01-13'), ...DAYS.map((date) => dayRow(date))];
  S.dateIdx = 6;
  const asked: string[] = [];
  const tree = createCorrectedTree(ctx, async (url) => {
    asked.push(url);
    const file = files[url.slice(3)];
    if (file === undefined || file === BROKEN) throw statusError(file ? 503 : 404, url);
    return file;
  });
  const { toggleIngest } = createStationTree(ctx, tree, () => {});
  const rootOf = (date: string) => {
    tree.layRows(manifest('2027-01-20'));
    return S.rows.find((row) => row.date === date)?.fine?.root;
  };
  const { waitForIngest, renew } = tree;
  return { toggleIngest, waitForIngest, renew, S, runtime, asked, days, elements, rootOf };
}

const FILES = { 'ingest.json': { generated: '2027-01-20T02:00Z' }, 'current.json': manifest() };

test('corrected days take the place of those with the same run, and the shown day stays', async () => {
  const { S, runtime, days, elements, rootOf, toggleIngest } = setUp({ files: FILES });
  toggleIngest(); // nothing is known yet
  S.firstPass = true;
  await new Promise((done) => setTimeout(done));
  await runtime.advance(1000);
  expect(days).toEqual([]);
  S.firstPass = false;
  await runtime.advance(500);
  expect(['2027-01-18', '2027-01-19', '2027-01-20'].map(rootOf)).toEqual([
    undefined,
    'st',
    undefined,
  ]);
  const [[index, options]] = days as [[number, object]];
  expect([S.rows[index].date, options]).toEqual(['2027-01-19', { fromUser: false }]);
  expect(elements).toMatchObject({
    ingestRow: { hidden: false },
    ingestShow: { ariaChecked: 'true' },
  });

  toggleIngest();
  expect([rootOf('2027-01-19'), runtime.local.read('brelkan.ingestStations')]).toEqual([
    undefined,
    '0',
  ]);
  toggleIngest();
  S.fixture = true;
  expect(rootOf('2027-01-19')).toBeUndefined();
});

test('a tree that could not be read, and a newer one, take their place on an open page', async () => {
  const files: Record<string, unknown> = { ...FILES, 'ingest.json': BROKEN };
  const { S, runtime, asked, elements, renew, waitForIngest, rootOf } = setUp({ files });
  await waitForIngest();
  expect(elements.ingestThrough?.textContent).toContain('is not available right now');
  Object.assign(files, FILES);
  await runtime.advance(2000);
  await expect.poll(() => rootOf('2027-01-19')).toBe('st');

  const keys = ['st|a', 'data|a'];
  for (const key of keys) S.fields.set(key, {} as FieldEntry);
  asked.length = 0;
  await renew();
  expect([asked, [...S.fields.map.keys()]]).toEqual([['st/ingest.json'], keys]);
  files['ingest.json'] = { generated: '2027-01-20T14:00Z' };
  files['current.json'] = manifest('2027-01-20');
  await renew();
  expect([rootOf('2027-01-20'), [...S.fields.map.keys()]]).toEqual(['st', ['data|a']]);
});

test('without a corrected forecast the menu says so, after a single request', async () => {
  const { runtime, asked, days, elements, waitForIngest } = setUp({ files: {} });
  await waitForIngest();
  await runtime.advance(0);
  expect([asked, days]).toEqual([['st/ingest.json'], []]);
  expect(elements).toMatchObject({
    ingestRow: { hidden: false },
    ingestDesc: { textContent: 'built in' },
    ingestThrough: { textContent: expect.stringContaining('is not available right now') },
  });
});

test.each([
  ['switched off', { files: FILES, stored: '0' }],
  ['without days', { files: { ...FILES, 'current.json': {} } }],
])('a corrected forecast %s is not laid over', async (_, options) => {
  const { days, rootOf, waitForIngest } = setUp(options);
  await waitForIngest();
  await new Promise((done) => setTimeout(done));
  expect([days, rootOf('2027-01-19')]).toEqual([[], undefined]);
});
