/*
 * Checks how byAspect joins the snow file with the bulletin for the region around a point. Three
 * regions lie side by side and share the same snow, so differing problems come from the bulletins
 * alone. The point and the last bulletin change between the calls, so the order of the
 * expectations matters.
 */
import { expect, test } from 'vitest';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { createRegionalSnow } from './regional-snow.ts';

/** A degree wide. */
const region = (id: string, w: number) => {
  const ring = [
    [w, 47],
    [w + 1, 47],
    [w + 1, 48],
    [w, 48],
  ];
  const geometry = { type: 'Polygon' as const, coordinates: [ring] };
  return { id, geometry, properties: { n: { en: `The ${id}` } } };
};

test('aspects are named by the bulletin in force where tours are listed, whatever the snow file holds', async () => {
  const regions = indexRegions({
    features: [region('west', 10), region('east', 11), region('far', 12)],
  });
  // The numbers under regions are positions in bulletins: west has the first, east the second.
  const daily = {
    regions: { west: 0, east: 1, far: 2 },
    bulletins: [
      { src: 'A', problems: [{ asp: ['N', 'NE', 'E'] }] },
      { src: 'B', problems: [{ asp: ['S'] }] },
      { src: 'A', problems: [{ type: 'wet_snow' }, { type: 'wind_slab', asp: ['N'] }] },
    ],
    coverage: { A: { status: 'ok' }, B: { status: 'failed' } },
  };
  // The file's own problems differ from those of the bulletins, so they would show if they were
  // used.
  const snow = { aspects: [['N', 12]], problems: ['N', 'S'] };
  let middle: LonLat = [10.5, 47.5];
  const { byAspect } = createRegionalSnow(
    {
      date: () => '2027-01-20',
      readNew: async () => ({
        fields: ['aspect', 'new1_cm'],
        regions: { west: snow, east: snow, far: snow },
      }),
      bulletin: async () => ({
        regions: async () => regions,
        standing: () => 'held',
        issue: () => ({ daily }),
        listen: () => () => {},
      }),
      runtime: { nowMs: () => 0 },
    } as never,
    () => middle,
  );
  const newCm = [12, 0, 0, 0, 0, 0, 0, 0];
  expect(await byAspect()).toEqual({
    region: 'The west',
    newCm,
    problems: [true, true, true, false, false, false, false, false],
  });
  // Source B has failed, so its problem on S is not reported, while the snow stays.
  middle = [11.5, 47.5];
  expect(await byAspect()).toEqual({ region: 'The east', newCm, problems: null });
  middle = [12.5, 47.5];
  // The wet snow names no aspect and so counts for all eight, though the wind slab names only N.
  expect((await byAspect())?.problems).toEqual(newCm.map(() => true));
  // A level without any problem doesn't make an aspect harmless.
  daily.bulletins[2].problems = [];
  expect((await byAspect())?.problems).toBeNull();
});
