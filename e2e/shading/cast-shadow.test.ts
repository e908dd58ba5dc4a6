import { expect, test } from '../harness.ts';

test('shadows darken snow fully, pictures less, and end softly with their raster', async ({
  lab,
}) => {
  const { shadowed } = lab.load<typeof import('./cast-shadow.page.ts')>(
    'e2e/shading/cast-shadow.page.ts',
  );
  const snow = { x: 0.5, grey: 1, imageShare: 0, night: 0 };
  const cases = [
    { ground: snow, wanted: [0.67, 0.703, 0.78] },
    { ground: { ...snow, imageShare: 1 }, wanted: [0.67, 0.703, 0.78] },
    {
      ground: { ...snow, grey: 0.5, imageShare: 1 },
      wanted: [0.5 * 0.802, 0.5 * 0.8218, 0.5 * 0.868],
    },
    { ground: { ...snow, night: 1 }, wanted: [0.26 * 0.472, 0.3 * 0.5248, 0.42 * 0.648] },
    { ground: { ...snow, x: -0.5 }, wanted: [0.67, 0.703, 0.78] },
    { ground: { ...snow, x: -1.34 }, wanted: [0.835, 0.8515, 0.89] },
    { ground: { ...snow, x: -1.5 }, wanted: [1, 1, 1] },
    { ground: { ...snow, x: 2.6 }, wanted: [1, 1, 1] },
  ];
  const found = await shadowed(cases.map(({ ground }) => ground));
  const off = cases.filter(({ wanted }, i) =>
    wanted.some((channel, c) => Math.abs(255 * channel - found[i][c]) > 1),
  );
  expect(off, `drawn: ${JSON.stringify(found)}`).toEqual([]);
});

test('the first warm light lies only where the sun reaches, however faint its shadows are', async ({
  lab,
}) => {
  const { warmed } = lab.load<typeof import('./cast-shadow.page.ts')>(
    'e2e/shading/cast-shadow.page.ts',
  );
  const warm = Math.round(255 * 0.5 * 1.16);
  const found = await warmed([
    [0.5, 0.1],
    [2.6, 0.1],
    [0.5, 0.0001], // from one minute to the next, no valley turns cold
  ]);
  expect(found).toEqual([128, warm, warm]);
});
