import { expect, test } from '../harness.ts';

test('a rope hangs where pointers look for it, and clear of the ground from afar', async ({
  lab,
}) => {
  const { ropeRows } = lab.load<typeof import('./lift.page.ts')>('e2e/extras/lift.page.ts');
  for (const awayM of [700, 2500]) {
    const rows = await ropeRows(awayM);
    expect(rows.length).toBeGreaterThan(3);
    for (const { offPx, aboveGroundPx } of rows) {
      expect(Math.abs(offPx)).toBeLessThan(1.5);
      expect(aboveGroundPx).toBeGreaterThan(5);
    }
  }
});
