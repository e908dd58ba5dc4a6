// What the signs on the map cost a frame in motion. At rest they are not drawn at all.
import { callInLab, inLab } from './lab/in-lab.ts';
import type { Bench } from './lab/take.ts';

const EACH = 300;

export const benchSigns: Bench = (take) =>
  inLab((page) =>
    take(async () => {
      const medianMs = await callInLab<number>(page, '/bench/signs.page.ts', 'panOverSigns', EACH);
      return [
        {
          name: `Choosing and drawing signs, ${EACH} of each kind in a moving view`,
          value: `${medianMs.toFixed(2)} ms`,
        },
      ];
    }),
  );
