// What the map's names cost a frame in motion. At rest they are not placed at all.
import { inLab } from './lab/in-lab.ts';
import type { LabelTimes } from './labels.page.ts';

export function benchLabels(): Promise<{ name: string; value: string }[]> {
  return inLab(async (page) => {
    const panOver = (near: number, all: number) =>
      page.evaluate(
        (call) =>
          (window as unknown as { callModule(call: unknown): Promise<LabelTimes> }).callModule(
            call,
          ),
        ['/bench/labels.page.ts', 'panOver', [near, all]],
      );
    const near = await panOver(500, 500);
    const range = await panOver(500, 20_000);
    const ms = ({ movingMs }: LabelTimes) => `${movingMs.toFixed(2)} ms`;
    return [
      { name: `Placing 500 names, ${near.drawn} of them drawn, in a moving view`, value: ms(near) },
      { name: 'The same among the 20000 names of a range', value: ms(range) },
    ];
  });
}
