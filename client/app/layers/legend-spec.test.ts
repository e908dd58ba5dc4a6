import { expect, test } from 'vitest';
import { dayRow } from '../fields/fake-forecast.ts';
import { type LegendFacts, legendSpec } from './legend-spec.ts';

const facts: LegendFacts = {
  layer: 'powder',
  terrain: 'off',
  row: dayRow('2027-01-20'),
  since: 3,
  hasBase: true,
  depthTopM: 2,
  depthText: String,
  stationsDay: null,
  modelNote: '',
  foreignHost: '',
  landcover: null,
  hasLandcoverFailed: false,
  avalanche: { note: '', warnings: [], hasColours: true },
};

test('a change without a day to start from shows no colours, but names that day', () => {
  const shown = legendSpec(facts);
  expect(shown?.note).toMatch(/^Change in modelled snow depth from Sun 17 Jan to Wed 20 Jan\./);
  expect(shown?.cmap).toBeDefined();
  const bare = legendSpec({ ...facts, hasBase: false });
  expect(bare?.note).toMatch(/^No data for Sun 17 Jan\. Pick another day/);
  expect(bare?.cmap).toBeUndefined();
});
