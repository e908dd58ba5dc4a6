import { expect, test } from '../harness.ts';

type Facts = typeof import('./facts.page.ts');
const PATH = 'e2e/spot/facts.page.ts';

test('the nearest higher peak is named, as text', async ({ lab }) => {
  const { nearestPeak } = lab.load<Facts>(PATH);
  const text = async (...question: Parameters<Facts['nearestPeak']>) =>
    (await nearestPeak(...question)).text?.replace('nearest peak', '').replaceAll('\u00a0', ' ');
  const near: [string, number, number] = ['Near', 1.26, 2400];
  expect(await text([near, ['High', 12, 2600]], 2500)).toBe('High 2,600 m (+100 m) · 12 km N');
  expect(await text([near, ['High', 12, 2600]])).toBe('Near 2,400 m · 1.3 km N');
  expect(await text([['Top', 0.03, 2600]], 2500)).toBe('Top 2,600 m (+100 m) · here');
  // The map may not have read the names of nearer ones.
  expect(await text([['Far', 41, 2600]], 2500)).toBeUndefined();
  expect((await nearestPeak([['<img src=x>', 1, 2600]], 2500)).images).toBe(0);
});

test('a station tells how right the forecast was there', async ({ lab }) => {
  const { nearestStation } = lab.load<Facts>(PATH);
  for (const [record, verdict] of [
    [{ obs_cm: 90, err_converted_cm: 0.3 }, 'model spot on Wed'],
    [{ obs_cm: 90, err_converted_cm: -2.5 }, 'model −2 cm Wed'],
    [{ obs_cm: 90, err_raw_cm: 5 }, 'model +5 cm (raw) Wed'],
    [{ err_converted_cm: 5 }, 'not graded Wed'],
    [{ obs_cm: 90 }, 'no model value Wed'],
  ] as const) {
    const said = await nearestStation([{ name: 'Mast', ...record }]);
    expect(said.map((text) => text?.replaceAll('\u00a0', ' '))).toEqual([
      'loading…',
      `Mast · here · ${verdict}`,
    ]);
  }
  const beside = await nearestStation(
    [{ name: 'Mast', obs_cm: 90, err_converted_cm: 11 }],
    0,
    true,
  );
  expect(beside[1]?.replaceAll('\u00a0', ' ')).toBe('Mast · here');
});

test('a station file that did not load is asked for again, but not at once', async ({ lab }) => {
  const { nearestStation } = lab.load<Facts>(PATH);
  const FAILED = 'the station file did not load';
  expect(await nearestStation([null, {}], 29_000)).toEqual(['loading…', FAILED, FAILED, FAILED]);
  expect((await nearestStation([null, {}], 30_000))[2]).toBe('loading…');
});
