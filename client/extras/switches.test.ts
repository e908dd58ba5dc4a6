/*
 * Checks how the starting state of the map's switches is settled, and what a later press leaves in
 * the store and the address. The table feeds one address and a few remembered facts at a time
 * through `startSwitches`. The last test runs `createSwitches` on a fake store and one `URL` that
 * `writeUrl` hands over to be changed in place, so its steps build on each other and must keep
 * their order.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { createSwitches, EXTRAS_KEY, NAMES_KEY, startSwitches } from './switches.ts';

/**
 * `query` stands after the spread, so the address given as text wins over a `query` among the
 * facts.
 */
const start = (address: string, facts: Partial<Parameters<typeof startSwitches>[0]> = {}) =>
  startSwitches({
    extras: null,
    names: null,
    isLegacyLink: false,
    linkedWinter: undefined,
    keptWinter: undefined,
    ...facts,
    query: new URLSearchParams(address),
  });

// Without `pistes` in the address, the two stored switches are joined by "or": false for the
// pistes and true for the names gives true. With `pistes=0` in the address the names no longer
// count, and the result is false.
test.each([
  ['a first visit', start(''), { huts: true, winter: true, roads: false }],
  ['a link from before huts were usual', start('', { isLegacyLink: true }), { huts: false }],
  [
    'the device before that',
    start('', { isLegacyLink: true, extras: '{"huts":true}' }),
    { huts: true },
  ],
  ['the address before the device', start('huts=0', { extras: '{"huts":true}' }), { huts: false }],
  ['no booleans', start('huts=2', { extras: '{"huts":"no","wc":1}' }), { huts: true, wc: false }],
  ['no record', start('', { extras: 'null' }), { huts: true }],
  [
    'names of ski areas',
    start('', { extras: '{"pistes":false}', names: '{"ski":true}' }),
    { pistes: true },
  ],
  ['neither', start('', { extras: '{"pistes":false}', names: '{"ski":false}' }), { pistes: false }],
  ['an address without pistes', start('pistes=0', { names: '{"ski":true}' }), { pistes: false }],
  ['a former summer background', start('', { keptWinter: false }), { winter: false }],
  [
    'a switch turned since',
    start('', { keptWinter: false, extras: '{"winter":true}' }),
    { winter: true },
  ],
  [
    'an old link to summer',
    start('', { linkedWinter: false, extras: '{"winter":true}' }),
    { winter: false },
  ],
  ['a link that names the switch', start('winter=1', { linkedWinter: false }), { winter: true }],
])('%s decides what is on', (_, { extras, names }, expected) => {
  // Just the switches that a row names are compared; the others may have any value.
  expect(extras).toMatchObject(expected);
  // Holds for each row: ski names and pistes share one state, whichever of them was stored.
  expect(names.ski).toBe(extras.pistes);
});

test('only a kept choice is stored and written into the address', () => {
  const { local } = fakeRuntime();
  // Must be written before `createSwitches`, which reads its starting state from the store once.
  local.write(EXTRAS_KEY, '{"tours":false}');
  const address = new URL('https://map.example/?date=2027-01-20&lifts=1&tours=1&lbl-towns=0');
  const switches = createSwitches({
    local,
    query: address.searchParams,
    isLegacyLink: false,
    linkedWinter: undefined,
    keptWinter: undefined,
    writeUrl: (change) => change(address),
  });
  // Without `keep` the switch turns for this visit, but neither the store nor the address is
  // touched.
  switches.set('huts', false, false);
  expect([switches.isOn('huts'), local.read(EXTRAS_KEY)]).toEqual([false, '{"tours":false}']);

  switches.set('pistes', false, true);
  switches.set('lbl-peaks', false, true);
  // A kept press writes the whole state, so the earlier `huts` shows up too. `tours=1` goes
  // because it is the default, and `lifts` because it is a former key. `lbl-towns` keeps its
  // place, as new keys are added at the end.
  expect(address.search).toBe('?date=2027-01-20&lbl-towns=0&pistes=0&huts=0&lbl-peaks=0');
  // `tours` stays false although the link had turned it on, and `huts` is absent because its press
  // was not kept.
  expect(JSON.parse(local.read(EXTRAS_KEY) ?? '')).toEqual({ tours: false, pistes: false });
  // The press on `pistes` is stored as `ski` here as well; `towns`, switched off by the link
  // alone, is not.
  expect(JSON.parse(local.read(NAMES_KEY) ?? '')).toEqual({ peaks: false, ski: false });

  // Back at their defaults, the switches drop out of the address one by one.
  for (const id of ['huts', 'pistes', 'lbl-peaks', 'lbl-towns'] as const) {
    switches.set(id, true, true);
  }
  expect(address.search).toBe('?date=2027-01-20');
});
