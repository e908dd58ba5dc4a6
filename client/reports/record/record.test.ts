/*
 * Holds the validator to its exact answers. Sound reports of each kind must give an empty list;
 * then single members of a sound report are changed or taken out, and the errors must match in
 * wording, number and order. The last table checks local time where the clocks change.
 */
import { expect, test } from 'vitest';
import { fakeReport, SNOW } from '../fake-report.ts';
import type { Payload } from './field-report.ts';
import { innsbruckIso } from './make-report.ts';
import { validate } from './validate-report.ts';

const TEST: Payload = {
  kind: 'avy_test',
  avy: {
    slope_measured_deg: 38,
    slope_source: 'phone',
    test: 'ect',
    result: 'ectp',
    taps: 12,
    weak_layer_cm: 40,
    flags: ['whumpfing'],
  },
};
const SLIDE: Payload = {
  kind: 'avy_slid',
  avy: { size: 'large', when: 'today', where: 'seen', trigger: null },
};

test.each([SNOW, TEST, SLIDE, { kind: 'avy_nosigns', avy: { dug: false } } as const])(
  'a report of $kind is right as it is made',
  (payload) => expect(validate(fakeReport(payload))).toEqual([]),
);

// 912 cm is over the greatest depth a record may tell, so the model's depth becomes null, which
// the validator accepts.
test('where the snow is out of bounds, the report counts without that number', () => {
  const report = fakeReport(SNOW, { model: { depthCm: 912 } });
  expect(validate(report)).toEqual([]);
  expect(report.model.depth_cm).toBeNull();
});

/** The report with one member, named by its path, changed; undefined takes it out. */
function changed(payload: Payload, path: string, value: unknown): unknown {
  // The copy through JSON is deep, so a change does not leak into the payload constants that the
  // other cases share.
  const report = JSON.parse(JSON.stringify(fakeReport(payload)));
  const names = path.split('.');
  const last = names.pop()!;
  // Walks to the owner of the last name: for 'snow.you_cm' that is report.snow, where you_cm is
  // then set.
  const owner = names.reduce((at, name) => at[name], report);
  // Deleting differs from setting null: model.product may be null but may not be absent.
  if (value === undefined) delete owner[last];
  else owner[last] = value;
  return report;
}

// Without a payload of its own, a row changes the SNOW report. One change can break several rules:
// lo_cm at 151 lies above both hi and you, while 501 is no valid depth and gives only its own
// error. A square taken out fails all four of its checks and does not throw.
test.each<[path: string, value: unknown, errors: string[], payload?: Payload]>([
  ['schema', 'v2', ['schema']],
  ['id', 'abc', ['id is not a uuid']],
  ['t_utc', '2027-01-20T09:30:15.700Z', ['t_utc is not a UTC timestamp']],
  ['observer', null, ['observer']],
  ['observer.name', 'x'.repeat(81), ['observer.name']],
  ['device', undefined, ['device']],
  ['square.cell', 'E011_N0472', ['square.cell']],
  ['square.cell', 'W0005_N0425', []],
  ['square', undefined, ['square.cell', 'square.col', 'square.row', 'square size']],
  ['square.h_m', 0, ['square size']],
  ['gps.acc_m', 10_000, []],
  ['gps.acc_m', 10_001, ['gps.acc_m']],
  ['gps.acc_m', null, ['gps.acc_m']],
  ['gps.source', 'map', ['gps.acc_m']],
  ['dem', null, ['dem']],
  ['dem.slope_deg', null, ['dem.slope_deg']],
  ['model.depth_cm', 501, ['model.depth_cm']],
  ['model.product', undefined, ['model.product']],
  ['kind', 'ice', ['kind']],
  ['avy', { dug: true }, ['snow payload']],
  ['snow', [], ['snow payload']],
  ['snow.you_cm', null, ['snow needs here or pow']],
  ['snow.you_cm', 90, ['you below lo']],
  ['snow.you_cm', 160, ['you above hi']],
  ['snow.lo_cm', 501, ['snow.lo_cm']],
  ['snow.lo_cm', 151, ['lo above hi', 'you below lo']],
  ['snow.pow_cm', 130, ['pow above here']],
  ['snow.pow_cm', undefined, ['snow.pow_cm']],
  ['detail', 'deep', ['detail']],
  [
    'detail',
    { pow_quality: 6, pow_on: null, surface: ['mud'] },
    ['detail.pow_quality', 'detail.wind', 'detail.surface'],
  ],
  ['avy', undefined, ['avy payload'], SLIDE],
  ['avy.trigger', 'yeti', ['avy.trigger'], SLIDE],
  ['avy.slope_measured_deg', null, ['avy.slope_measured_deg'], TEST],
  ['avy.result', 'ctv', ['avy.result'], TEST],
  ['avy.taps', 0, ['avy.taps'], TEST],
  ['avy.test', 'none', ['avy.result without a test', 'avy taps without a test'], TEST],
  ['avy.flags', 'whumpfing', ['avy.flags'], TEST],
])('%s as %j gives %j', (path, value, errors, payload = SNOW) => {
  expect(validate(changed(payload, path, value))).toEqual(errors);
});

// An array is an object to typeof, so it has to be turned away by a check of its own.
test.each([null, 'report', [], undefined])('%j is no report', (value) => {
  expect(validate(value)).toEqual(['not an object']);
});

// In March the clock jumps from 02:00 to 03:00 at 01:00 UTC. In October 00:30 and 01:30 UTC both
// read 02:30, and only the offset tells them apart.
test.each([
  ['2026-03-29T01:00:00Z', '2026-03-29T03:00:00+02:00'],
  ['2026-01-15T07:05:09Z', '2026-01-15T08:05:09+01:00'],
  ['2026-10-25T00:30:00Z', '2026-10-25T02:30:00+02:00'],
  ['2026-10-25T01:30:00Z', '2026-10-25T02:30:00+01:00'],
])('%s is %s in Innsbruck', (instant, local) => {
  expect(innsbruckIso(new Date(instant))).toBe(local);
});
