// What the signs on the map cost a frame in motion. At rest they are not drawn at all.
import { inLab } from './lab/in-lab.ts';

const EACH = 300;

export function benchSigns(): Promise<{ name: string; value: string }[]> {
  return inLab(async (page) => {
    const medianMs = await page.evaluate(
      (call) =>
        (window as unknown as { callModule(call: unknown): Promise<number> }).callModule(call),
      ['/bench/signs.page.ts', 'panOverSigns', [EACH]],
    );
    return [
      {
        name: `Choosing and drawing signs, ${EACH} of each kind in a moving view`,
        value: `${medianMs.toFixed(2)} ms`,
      },
    ];
  });
}
