// What the tour editor's panel costs each time that the tour has changed.
import { callInLab, inLab } from './lab/in-lab.ts';
import type { Bench } from './lab/take.ts';

const LEGS = 40;

export const benchTourPanel: Bench = (take) =>
  inLab((page) =>
    take(async () => {
      const medianMs = await callInLab<number>(page, '/bench/tour-panel.page.ts', 'redraw', LEGS);
      return [
        {
          name: `Drawing the panel of a tour of ${LEGS} legs, one of them changed`,
          value: `${medianMs.toFixed(1)} ms`,
        },
      ];
    }),
  );
