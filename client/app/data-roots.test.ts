import { expect, test } from 'vitest';
import { BETA_HOST_NAME, LIVE_ORIGIN } from '../core/site.ts';
import { dataRoots, type PageFacts } from './data-roots.ts';

function rootsAt(address: string, facts: Partial<PageFacts> = {}) {
  const location = new URL(address);
  return dataRoots({
    location,
    base: location.href,
    query: location.searchParams,
    isNative: false,
    ...facts,
  });
}

test.each([
  ['https://brelkan.example/', '.'],
  ['https://brelkan.example/some-hut', '.'],
  ['https://brelkan.example/beta3/', '..'],
  ['https://brelkan.example/tours/abc', '..'],
  ['https://brelkan.example/betaboard/', '.'],
])('%s reads from %s', (address, site) => {
  expect(rootsAt(address)).toEqual({
    BETA_HOST: false,
    SITE: site,
    TERRAIN: `${site}/terrain`,
    MERC_ROOT: `${site}/terrain/merc`,
    DATA_LIVE: `${site}/data`,
    DATA_BETA: undefined,
    DATA_FIXTURE: `${site}/fixtures`,
    DATA_ST: `${site}/data-stations`,
    AVALANCHE: `${site}/avalanche`,
    COVERAGE: `${site}/coverage/v1/`,
    FOREIGN: {},
  });
});

test('takes roots from the address, less a final slash', () => {
  const roots = rootsAt(
    'https://brelkan.example/?data=https://data.example/x/&terrain=/t/&data_st=stations/',
  );
  expect(roots).toMatchObject({
    DATA_LIVE: 'https://data.example/x',
    TERRAIN: '/t',
    MERC_ROOT: '/t/merc',
    DATA_ST: 'stations',
  });
});

test("knows which roots only the address names, but for the site's own hosts", () => {
  const foreign = (address: string, facts?: Partial<PageFacts>) => rootsAt(address, facts).FOREIGN;
  const page = 'https://brelkan.example/';
  const there = 'https://data.example:81/x';
  expect(foreign(`${page}?data=${there}/&avalanche=//other.example/&data_st=${page}`)).toEqual({
    [there]: 'data.example:81',
    '//other.example': 'other.example',
  });
  expect(foreign(`${page}?terrain=${there}`)).toEqual({
    [there]: 'data.example:81',
    [`${there}/merc`]: 'data.example:81',
  });
  expect(foreign(`${page}?avalanche=https://brelkan.example@evil.example`)).toEqual({
    'https://brelkan.example@evil.example': 'evil.example',
  });
  expect(foreign(`${page}?data=/other/&avalanche=there`)).toEqual({});
  const live = `?data=${LIVE_ORIGIN}/data&avalanche=${LIVE_ORIGIN}/avalanche`;
  expect(foreign(`https://${BETA_HOST_NAME}/${live}`)).toEqual({});
  expect(foreign(`https://localhost/${live}`, { isNative: true })).toEqual({});
});

test.each([
  'data:application/json,{}%23',
  'blob:https://brelkan.example/1',
  'https://',
  '',
  // All files below it would be that one tour, which anybody may have published.
  '/tour/nice.tour%3F',
  '/tour/nice.tour%23',
])('takes no root from "%s"', (root) => {
  const roots = rootsAt(
    `https://brelkan.example/?data=${root}&terrain=${root}&merc=${root}&data_st=${root}&avalanche=${root}`,
  );
  expect(roots).toEqual(rootsAt('https://brelkan.example/'));
  // An empty one asks for no forecast of mobile coverage.
  const { COVERAGE } = rootsAt(`https://brelkan.example/?coverage=${root}`);
  expect(COVERAGE).toBe(root ? './coverage/v1/' : null);
});

test('takes mobile coverage from its own hosts alone: nothing beside it could tell of another', () => {
  const coverageOf = (root: string) =>
    rootsAt(`https://brelkan.example/?coverage=${root}`).COVERAGE;
  expect(coverageOf('https://data.example/cov')).toBe('./coverage/v1/');
  expect(coverageOf('/cov')).toBe('/cov/');
});

test('on the beta host reads the live data, and the beta publisher beside it', () => {
  const beta = `https://${BETA_HOST_NAME}`;
  expect(rootsAt(`${beta}/`)).toMatchObject({
    SITE: LIVE_ORIGIN,
    TERRAIN: `${LIVE_ORIGIN}/terrain`,
    MERC_ROOT: `${beta}/terrain/merc`,
    DATA_BETA: `${beta}/data`,
    DATA_ST: `${beta}/data-stations`,
  });
  expect(rootsAt(`${beta}/?data=/d`).DATA_BETA).toBeUndefined();
  expect(rootsAt(`${beta}/?terrain=/t`).MERC_ROOT).toBe('/t/merc');
});

test("in the phone app the update channel decides whether it is the beta's page", () => {
  const app = { isNative: true };
  expect(rootsAt('https://localhost/', app)).toMatchObject({
    BETA_HOST: true,
    DATA_BETA: `https://${BETA_HOST_NAME}/data`,
  });
  const live = { ...app, channel: LIVE_ORIGIN };
  expect(rootsAt('https://localhost/', live)).toMatchObject({ BETA_HOST: false, SITE: '.' });
});
