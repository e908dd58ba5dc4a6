import { expect, test } from '../harness.ts';

test.for([0, 4])(
  'snow falls before the sky and behind a near wall (%i samples)',
  async (samples, { lab }) => {
    const { snowOver } = lab.load<typeof import('./snowfall.page.ts')>(
      'e2e/weather/snowfall.page.ts',
    );
    const near = await snowOver(6, samples);
    expect(near).toMatchObject({ below: 0, sky: [51, 102, 153, 255], wall: [0, 255, 0, 255] });
    expect(near.above).toBeGreaterThan(0.003);
    const far = await snowOver(200, samples);
    expect(far.below).toBeGreaterThan(0.003);
  },
);
