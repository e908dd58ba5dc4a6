import { expect, test } from '../harness.ts';
import { groundM } from './peaks.ts';

const SUNS = [
  { az: 140, el: 10 },
  { az: 215, el: 20 },
  { az: 135, el: 5 },
];
const EARTH_RADIUS_M = 6_371_000;

/** Whether the sun is seen from the ground at a place, looked for every few metres. */
function isLit(x: number, z: number, { az, el }: (typeof SUNS)[number]): boolean {
  const [east, south] = [Math.sin((az * Math.PI) / 180), -Math.cos((az * Math.PI) / 180)];
  const eyeM = groundM(x, z) + 2;
  for (let m = 15; m < 40_000; m += 15) {
    const rayM = eyeM + m * Math.tan((el * Math.PI) / 180) + m ** 2 / (2 * EARTH_RADIUS_M);
    if (groundM(x + m * east, z + m * south) > rayM) return false;
  }
  return true;
}

test('ground lies in shadow where a peak hides the sun, one far beyond the window too', async ({
  lab,
}) => {
  const { lightUnder } = lab.load<typeof import('./shadow-bake.page.ts')>(
    'e2e/sky/shadow-bake.page.ts',
  );
  const { w, N, rasters } = await lightUnder(SUNS);
  const pitch = w.S / N;
  const wrong: string[] = [];
  const found = { lit: 0, dark: 0 };
  for (const [s, sun] of SUNS.entries()) {
    for (let j = 8; j < N; j += 16) {
      for (let i = 8; i < N; i += 16) {
        const [x, z] = [w.x0 + (i + 0.5) * pitch, w.z0 + (j + 0.5) * pitch];
        const lit = isLit(x, z, sun);
        const around = [-2, 0, 2].flatMap((dx) => [-2, 0, 2].map((dz) => [dx * pitch, dz * pitch]));
        if (around.some(([dx, dz]) => isLit(x + dx, z + dz, sun) !== lit)) continue; // an edge
        found[lit ? 'lit' : 'dark']++;
        const light = rasters[s][j * N + i];
        if (lit !== light > 127) wrong.push(`${light} at ${x}, ${z} under ${sun.az}°`);
      }
    }
  }
  expect(wrong).toEqual([]);
  expect(Math.min(found.lit, found.dark)).toBeGreaterThan(40);
});
