// What it costs to compute the snow's temperature along a piste.
import { inLab } from './lab/in-lab.ts';
import type { LineTimes } from './snow-line.page.ts';

export function benchSnowLine(): Promise<{ name: string; value: string }[]> {
  return inLab(async (page) => {
    const compute = (cores: number) =>
      page.evaluate(
        (call) =>
          (window as unknown as { callModule(call: unknown): Promise<LineTimes> }).callModule(call),
        ['/bench/snow-line.page.ts', 'computeLine', [cores]],
      );
    const one = await compute(2);
    const four = await compute(5);
    const seconds = (ms: number) => `${(ms / 1000).toFixed(1)} s`;
    return [
      { name: 'Snow along a piste: 40 places, 51 members, 4 cases', value: seconds(four.allMs) },
      { name: 'Its first case', value: seconds(four.firstMs) },
      { name: 'All of it with one worker', value: seconds(one.allMs) },
    ];
  });
}
