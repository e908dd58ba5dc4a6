// What it costs to compute the snow's temperature along a piste.
import { callInLab, inLab } from './lab/in-lab.ts';
import type { Bench } from './lab/take.ts';
import type { LineTimes } from './snow-line.page.ts';

export const benchSnowLine: Bench = (take) =>
  inLab(async (page) => {
    // Each call makes a new client in the page, so the two measurements share no workers.
    const compute = (cores: number) =>
      callInLab<LineTimes>(page, '/bench/snow-line.page.ts', 'computeLine', cores);
    const seconds = (ms: number) => `${(ms / 1000).toFixed(1)} s`;
    await take(async () => {
      // The counts in the name below are written by hand and have to follow the constants of the
      // page's module.
      const { allMs, firstMs } = await compute(5);
      return [
        { name: 'Snow along a piste: 40 places, 51 members, 4 cases', value: seconds(allMs) },
        { name: 'Its first case', value: seconds(firstMs) },
      ];
    });
    // Two cores are told to the client here, not one: the argument is the number of cores, not of
    // workers.
    await take(async () => [
      { name: 'All of it with one worker', value: seconds((await compute(2)).allMs) },
    ]);
  });
