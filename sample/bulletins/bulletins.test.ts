import { expect, test } from 'vitest';
import { indexRegions, regionAt } from '../../client/bulletins/danger/region-index.ts';
import type { AvalancheDayFile } from '../../client/bulletins/day-file.ts';
import { bulletinTable } from '../../client/bulletins/inputs/bulletin-table.ts';
import { resolve } from '../../client/bulletins/issue/resolve.ts';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { decodeRle } from '../../client/core/mobile-coverage/tiles.ts';
import { encodeRle } from '../mobile-coverage.ts';
import { dayFile, emptyDay, levelOf, staleDay } from './day-file.ts';
import { REGIONS } from './regions.ts';

const TODAY = '2027-01-20';

test("the regions cover all of the sample's ground, without a gap or an overlap", () => {
  const index = indexRegions(REGIONS);
  const alone = index.regs.map(({ id }) =>
    indexRegions({ features: REGIONS.features?.filter((feature) => feature.id === id) }),
  );
  const odd: string[] = [];
  for (let lon = 10.5037; lon < 11.75; lon += 0.0131) {
    for (let lat = 46.5573; lat < 47.45; lat += 0.0107) {
      const holders = alone.filter((region) => regionAt(region, lon, lat)).length;
      if (holders !== 1) odd.push(`${lon.toFixed(3)} ${lat.toFixed(3)}: ${holders}`);
    }
  }
  expect(odd).toEqual([]);
  const places = { Sölden: [11.0, 46.98], Sterzing: [11.433, 46.898], Aneto: [0.657, 42.631] };
  const ids = Object.values(places).map(([lon, lat]) => regionAt(index, lon, lat)?.id);
  expect(ids).toEqual(['AT-S1', 'IT-S3', 'ES-S1']);
});

test.each<[string, number, AvalancheDayFile, string]>([
  ['today', 0, dayFile(TODAY), 'official'],
  ['a preview for tomorrow', 1, dayFile(advanceDay(TODAY, 1), { outlook: true }), 'official'],
  [
    'an issue that reaches into the next morning',
    -1,
    staleDay(advanceDay(TODAY, -2)),
    'previous-issue',
  ],
  ['a day that rates nobody', -3, emptyDay(advanceDay(TODAY, -3)), 'official'],
])('%s', (_name, rel, doc, kind) => {
  const want = advanceDay(TODAY, rel);
  const now = Date.parse(`${TODAY}T09:00Z`);
  expect(resolve({ want, doc, period: 'morning', now }).kind).toBe(kind);
  const ids = [null, ...indexRegions(REGIONS).regs.map(({ id }) => id)];
  const { summary } = bulletinTable(doc, ids, { period: 'morning' });
  // Sterzing has no bulletin, and one service did not answer.
  const rated = ids.filter((id) => id && id !== 'IT-S3' && !id.startsWith('SI-S'));
  expect(summary.rated).toBe(rel === -3 ? 0 : rated.length);
});

test('the danger follows the snowfalls', () => {
  const levels = (share: number) =>
    new Set(Array.from({ length: 18 }, (_, i) => levelOf(advanceDay(TODAY, i), share)));
  expect([levels(1), levels(1.5)]).toEqual([new Set([2, 3]), new Set([2, 3, 4])]);
});

test('a tile of coverage comes back as it was', () => {
  const cells = Uint8Array.from(
    { length: 12_000 },
    (_, i) => [30, 80, 29, 112, 30][Math.floor(i / 700) % 5],
  );
  expect(decodeRle(encodeRle(cells))).toEqual(cells);
  expect(encodeRle(new Uint8Array(12_000).fill(30))).toHaveLength(2);
});
