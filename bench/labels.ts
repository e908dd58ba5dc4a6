// What the map's names cost a frame in motion. At rest they are not placed at all.
import { callInLab, inLab } from './lab/in-lab.ts';
import type { Bench } from './lab/take.ts';
import type { LabelTimes } from './labels.page.ts';

export const benchLabels: Bench = (take) =>
  inLab(async (page) => {
    const panOver = (near: number, all: number) =>
      callInLab<LabelTimes>(page, '/bench/labels.page.ts', 'panOver', near, all);
    const ms = ({ movingMs }: LabelTimes) => `${movingMs.toFixed(2)} ms`;
    await take(async () => {
      const near = await panOver(500, 500);
      const name = `Placing 500 names, ${near.drawn} of them drawn, in a moving view`;
      return [{ name, value: ms(near) }];
    });
    await take(async () => {
      const range = await panOver(500, 20_000);
      return [{ name: 'The same among the 20000 names of a range', value: ms(range) }];
    });
  });
