import { expect, test } from 'vitest';
import { dayOf, openDanger } from '../avalanche/fake-danger.ts';
import { openTours } from './tour-over-ridges.ts';

test('a danger that only the text of the bulletin names is told along a tour, as soon as that text has come', async () => {
  const files: Record<string, object> = {
    '/2027-01-20.json': dayOf({ danger: { all_day: [{ lvl: 2 }] } }),
  };
  const { bulletin, runtime } = await openDanger(files);
  const tours = openTours();
  const before = await tours.show(bulletin, { from: 0, to: 2 });
  expect([...before.hazards, ...(before.levels?.danger.warnings ?? [])].join()).not.toMatch(/wet/i);

  const softening = { event: 'softening', problem: 'wet_snow', sun: 'sunny', period: 'later' };
  files['/conditions/v2/2027-01-20.json'] = {
    schema: 'velmora.avalanche.conditions.v2',
    regions: { here: 0 },
    vectors: [{ rules: [softening] }],
  };
  await runtime.advance(600_000);
  bulletin.refresh();
  await runtime.advance(0);
  const { hazards, levels } = await tours.told();
  expect(hazards).toContainEqual(
    expect.stringMatching(/names this: Danger of wet-snow avalanches .*, in the afternoon\.$/),
  );
  expect(levels?.danger.warnings).toEqual(['wet snow on E to S to W slopes, in the afternoon']);
});
