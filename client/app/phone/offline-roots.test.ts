/*
 * Checks the roots that a save is planned with, in two states of the page: before the map has its
 * heights and snow, and once it has started. A made-up page state goes through `offlineCtx` with a
 * fixed base address in place of the document's, and the results are compared as absolute
 * addresses.
 */
import { expect, test } from 'vitest';
import type { DayRow } from '../../forecast/records.ts';
import { offlineCtx, type RootsContext } from './offline-roots.ts';

/**
 * Its last segment has no slash after it, so "./terrain" resolves beside it, to "/terrain" and not
 * to "/wildspitze/terrain".
 */
const BASE = 'https://brelkan.example/wildspitze';

function page(state: object): RootsContext {
  const roots = {
    SITE: '.',
    TERRAIN: './terrain',
    MERC_ROOT: './terrain/merc',
    DATA_ST: './data-stations',
    AVALANCHE: './avalanche',
    COVERAGE: './coverage/v1/',
  };
  // A page that knows nothing yet; each test's `state` overrides only what it names.
  const S = { rows: [], avy: null, imagery: null, merc: null, terrainIndex: null, ...state };
  return { S, roots, env: { row: () => ({ date: '2027-01-20' }) } } as unknown as RootsContext;
}

// The terrain index alone is not enough: `merc` is still null, so the ground's roots are left out
// even though `dataRoot` is known.
test('gives no root of the ground before heights and snow are known', () => {
  const early = offlineCtx(page({ terrainIndex: {}, dataRoot: './data' }), BASE);
  expect(early).toMatchObject({
    avalanche: 'https://brelkan.example/avalanche',
    avyDay: null,
    coverage: 'https://brelkan.example/coverage/v1/',
    winter: null,
    resting: ['https://brelkan.example/terrain/winter', 'https://brelkan.example/data-stations/'],
  });
  // `toMatchObject` passes over keys that it was not given, so the missing root needs a check of
  // its own.
  expect(early).not.toHaveProperty('terrain');
});

// The slash at the end of "./data/" is dropped. One row with `fineSt` is enough to add the
// stations' root, and with the winter imagery there too, nothing is left in `resting`.
test('gives all roots once the map has started, and those of what it shows', () => {
  const winterRow = { url: 'w/{z}/{x}/{y}', indexUrl: null, bbox: null, minZoom: 10, maxZoom: 17 };
  const started = page({
    terrainIndex: {},
    merc: { cov: {} },
    dataRoot: './data/',
    avy: {},
    imagery: { winter: true, winterRow },
    rows: [{ fineSt: {} } as DayRow],
  });
  expect(offlineCtx(started, BASE)).toMatchObject({
    terrain: 'https://brelkan.example/terrain',
    merc: 'https://brelkan.example/terrain/merc',
    data: 'https://brelkan.example/data',
    stations: 'https://brelkan.example/data-stations',
    avyDay: '2027-01-20',
    winter: { url: 'w/{z}/{x}/{y}', maxZoom: 17 },
    resting: [],
  });
});
