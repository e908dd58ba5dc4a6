// PICTURES=folder keeps a picture of each view.
import { join } from 'node:path';
import { expect, labIn, test } from '../harness.ts';
import type { Look, Shown } from './labels.page.ts';

const { PICTURES } = process.env;
const DESKTOP = { viewport: { width: 1280, height: 800 } };

test('shots', async ({ open }) => {
  const page = await open(DESKTOP);
  const lab = (await labIn(page)).load<typeof import('./labels.page.ts')>(
    'e2e/places/labels.page.ts',
  );
  console.log(await lab.fill());
  const looks: Look[] = [
    { x: 0, z: 0, d: 14000, tilt: 68 },
    { x: 0, z: 0, d: 24000, tilt: 55, bearing: 40 },
    { x: 0, z: 0, d: 40000, tilt: 0, flat: 1 },
  ];
  for (const [i, look] of looks.entries()) {
    const r = await lab.rest(look);
    console.log(
      r.shown.length,
      r.writes,
      r.frames,
      (await lab.curves()).map((c) => [c.text, c.alpha]),
    );
    if (PICTURES) await page.screenshot({ path: join(PICTURES, `labels-${i}.png`) });
  }
});
