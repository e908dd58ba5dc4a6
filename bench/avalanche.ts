// What the avalanche layer costs: its worker for a tile of heights, and the page's own thread for a day's
// bulletins.
import { createAvyJobs } from '../client/avalanche/worker/jobs.ts';
import type { Answers } from '../client/avalanche/worker/protocol.ts';
import type { AvalancheDayFile } from '../client/bulletins/day-file.ts';
import { bulletinTable } from '../client/bulletins/inputs/bulletin-table.ts';
import { evaluateAll } from '../client/bulletins/matching/evaluate-all.ts';
import { readDayFile } from '../client/bulletins/read-files.ts';
import { siteOf } from '../client/bulletins/site/site-of.ts';
import { statementsForRegion } from '../client/bulletins/statements/region-statements.ts';
import { SEG } from '../client/geo/mercator.ts';
import { dayFile } from '../sample/bulletins/day-file.ts';
import { fractal } from '../sample/ground/noise.ts';
import type { Bench } from './lab/take.ts';

const RUNS = 15;
/** Metres between the heights of the levels that have a model lattice of their own, and of a coarser one. */
const SPACINGS = [1.6, 3.3, 6.5, 13];
const REGIONS = 400;
const DAY = '2027-01-20';
const SITE = siteOf({ z: 2400, msa: 36, mask: 0b11, treeline: null, period: 'morning' });

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** Decimetres, as the page hands them over. */
const mountains = (spacingM: number) =>
  Uint16Array.from({ length: (SEG + 1) ** 2 }, (_, i) => {
    const [x, z] = [(i % (SEG + 1)) * spacingM, Math.floor(i / (SEG + 1)) * spacingM];
    return 10 * (1500 + 1500 * fractal(x / 2000, z / 2000, 6, 4));
  });

async function tileMs(spacingM: number): Promise<number> {
  const answers: Answers['terrain'][] = [];
  const run = createAvyJobs({ post: (answer) => answers.push(answer as Answers['terrain']) });
  const u16 = mountains(spacingM);
  for (let id = 1; id <= 2 * RUNS; id++) {
    await run({ id, op: 'terrain', u16, N: SEG, dx: spacingM, dz: spacingM, mode: 'native' });
  }
  return median(answers.slice(RUNS).map(({ ms }) => ms));
}

/** Each region with a bulletin of its own, as if no two shared one. */
function manyRegions(): string {
  const { bulletins = [], ...day } = dayFile(DAY);
  const ids = Array.from({ length: REGIONS }, (_, i) => `XX-${i}`);
  return JSON.stringify({
    ...day,
    bulletins: ids.map((id, i) => ({ ...bulletins[i % bulletins.length], id })),
    regions: Object.fromEntries(ids.map((id, i) => [id, i])),
  } satisfies AvalancheDayFile);
}

function bulletinsMs(text: string): number {
  const startMs = performance.now();
  const day = readDayFile(JSON.parse(text));
  const ids = Object.keys(day?.regions ?? {});
  bulletinTable(day, [null, ...ids], { period: 'morning' });
  for (const id of ids) evaluateAll(statementsForRegion(day, null, null, id), SITE);
  return performance.now() - startMs;
}

export const benchAvalanche: Bench = async (take) => {
  for (const spacingM of SPACINGS) {
    const name = `Avalanche terrain of a tile with heights ${spacingM} m apart`;
    await take(async () => [{ name, value: `${(await tileMs(spacingM)).toFixed(1)} ms` }]);
  }
  const text = manyRegions();
  const first = bulletinsMs(text);
  const name = `Reading and matching the bulletins of ${REGIONS} regions`;
  await take(() => {
    const later = median(Array.from({ length: RUNS }, () => bulletinsMs(text)));
    return [{ name, value: `${later.toFixed(1)} ms, the first time ${first.toFixed(1)} ms` }];
  });
};
