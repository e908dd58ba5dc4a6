/*
 * Puts the addresses that the client builds to the sample's weather answers and reads the replies
 * with the client's own parsers, so that request, answer and reader have to agree. No server runs:
 * the answer functions are called directly. The first test goes on to the panel's layout in weeks
 * with and without a clock change, the second looks at a batch of two places.
 */
import { expect, test } from 'vitest';
import { parseBatch } from '../../client/snowtemp/forcing/answer.ts';
import { buildUrl } from '../../client/snowtemp/forcing/request.ts';
import { parseEnsemble, parseForecast } from '../../client/weather/answers.ts';
import { layOut } from '../../client/weather/panel/layout.ts';
import { buildUrls } from '../../client/weather/requests.ts';
import { ensemble, forecast } from './weather.ts';

// Seven days of 24 hours with both ends counted make 169 times; a lost hour leaves 168, a repeated
// one gives 170. The instants are noon in Vienna, at 10:00 UTC in summer time and 11:00 in winter
// time.
test.each([
  ['winter', '2027-01-20T11:00Z', 169],
  ['the loss of an hour today', '2027-03-28T10:00Z', 168],
  ['the loss of an hour yesterday', '2027-03-29T10:00Z', 168],
  ['the loss of an hour ahead', '2027-03-26T11:00Z', 168],
  ['an hour that comes twice today', '2027-10-31T11:00Z', 170],
])(
  'a week with %s has seven whole days, and noon stands in the middle of the third',
  async (_, now, hours) => {
    const urls = buildUrls(47, 11, 2000, { today: now.slice(0, 10) });
    const ask = async ({ answer }: typeof forecast, path: string) =>
      (await answer(new URL(path, 'http://weather'))).json();
    const fc = parseForecast(await ask(forecast, urls.forecast));
    const ens = parseEnsemble(await ask(ensemble(Date.now), urls.ensemble), fc);
    const layout = layOut({
      fc,
      ens,
      hasRanges: true,
      contentPx: 400,
      nowMs: Date.parse(now),
      off: new Set(),
      ele: 2000,
      heights: [],
      ours: null,
    });
    // Today is the third day, so its noon lies 2.5 days from the left edge, even when a day before
    // it has 23 hours.
    expect([fc.times.length, layout.now]).toEqual([hours, 2.5]);
    expect(layout.partial).toEqual(new Array(7).fill(false));
  },
);

test('a line gets whole members for each of its places, over the days around the sample’s today', async () => {
  const points = [
    { lat: 47, lon: 11, ele: 2000 },
    { lat: 47.1, lon: 11, ele: 2600 },
  ];
  const { answer } = ensemble(() => Date.parse('2027-01-20T11:00Z'));
  const json = await (await answer(new URL(buildUrl(points, 'ifs'), 'http://weather'))).json();
  expect([json].flat()[0].hourly.time).toContain('2027-01-20T12:00');
  const parsed = parseBatch(json, 'ifs');
  expect(parsed).toMatchObject({ unavailable: null, hours: expect.any(Number) });
  expect([parsed.locations.length, parsed.ids.length]).toEqual([2, 20]);
  // In the order of the points asked: the second lies 600 m higher and must be colder in the first
  // hour.
  const [low, high] = parsed.locations.map(({ members }) => members[0]!);
  expect(high!.T[0]).toBeLessThan(low!.T[0]!);
  expect(Math.max(...low!.ghi)).toBeGreaterThan(100);
});
