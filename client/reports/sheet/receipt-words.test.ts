/*
 * Checks that the receipt tells a report back faithfully and claims no more than has happened to
 * it. The table turns snow and column-test payloads into reports with a model depth of 108 cm and
 * compares the lines word for word. The last test looks only at how the status text begins.
 */
import { expect, test } from 'vitest';
import { fakeReport, SNOW } from '../fake-report.ts';
import type { Payload, SnowAnswer, TestAnswer } from '../record/field-report.ts';
import { receiptLines, savedText } from './receipt-words.ts';

/**
 * The check of `kind` narrows the union so that `SNOW.snow` can be spread; `change` is applied
 * last and wins.
 */
const snow = (change: Partial<SnowAnswer>): Payload =>
  SNOW.kind === 'snow' ? { kind: 'snow', snow: { ...SNOW.snow, ...change } } : SNOW;
const column = (change: Partial<TestAnswer>): Payload => ({
  kind: 'avy_test',
  avy: {
    slope_measured_deg: null,
    slope_source: 'dem',
    test: 'ect',
    result: 'ectx',
    taps: null,
    weak_layer_cm: null,
    flags: null,
    ...change,
  },
});

// Null and zero must stay apart: `lo_cm: null` gives a dash, `pow_cm: 0` gives 0 cm. Where the
// ground was not reached, 120 − 108 becomes "+12 or more". With both bounds null their line is
// left out.
test.each<[payload: Payload, lines: string[]]>([
  [
    snow({ reached_ground: false, lo_cm: null, pow_cm: 0 }),
    [
      'Here, to the ground: 120 cm (at least)',
      'Min – max in the square: – – 150 cm',
      'Pow here (no model number): 0 cm',
      'Model said: 108 cm (you +12 or more)',
    ],
  ],
  [
    snow({ you_cm: 108, lo_cm: null, hi_cm: null }),
    ['Here, to the ground: 108 cm', 'Model said: 108 cm (you +0)'],
  ],
  [
    column({}),
    ['Slope (DEM): – vs DEM 32°', 'Column test: ectx · – taps · – cm', 'Red flags: not answered'],
  ],
  [
    column({ slope_source: 'phone', slope_measured_deg: 38, test: 'none', flags: ['none_seen'] }),
    ['Slope (phone): 38° vs DEM 32°', 'Column test: none', 'Red flags: none_seen'],
  ],
])('%j is told back', (payload, lines) => {
  const report = fakeReport(payload, { model: { depthCm: 108 } });
  expect(receiptLines(report).map((line) => line.join(': '))).toEqual(lines);
});

test('nothing is called sent, or saved for long, that is not', () => {
  const report = fakeReport();
  const texts = [
    savedText({ report, isSent: false, isKept: true }, false),
    savedText({ report, isSent: false, isKept: true }, true),
    savedText({ report, isSent: false, isKept: false }, true),
    savedText({ report, isSent: true, isKept: true }, true),
  ];
  // Each pair is [begins with Sent, begins with Saved]. The third report, with `isKept` false, may
  // claim neither.
  expect(texts.map((text) => [/^Sent\b/.test(text), /^Saved\b/.test(text)])).toEqual([
    [false, true],
    [false, true],
    [false, false],
    [true, false],
  ]);
});
