/*
 * Checks what a spot's card says of the slopes above it. One test compares it with the profile of
 * a tour over the same points, on the same search. Another holds searches open by hand to see that
 * an answer for a place already left is not told. The last goes through the words for single
 * findings, where a gap in the search has to show.
 */
import { expect, test, vi } from 'vitest';
import { type FoundDanger, searchLeg } from '../../editor/checks/leg-search.ts';
import { openTours } from '../finder/tour-over-ridges.ts';
import { dayOf, openDanger } from './fake-danger.ts';
import { createSlopesAbove, slopesAbove } from './slopes-above.ts';

const FILES = {
  '/2027-01-20.json': {
    ...dayOf({
      danger: { all_day: [{ lvl: 3 }] },
      problems: [{ type: 'wind_slab', asp: ['N', 'E'], lo: 2100 }],
    }),
    regions: { here: 0, there: 0 },
  },
};

test.each([{ along: 'here' }, { along: 'there' }, { from: 0, to: 4 }] as const)(
  'a spot tells the slope above it as the profile of a tour over it does: %j',
  async (way) => {
    const { bulletin } = await openDanger(FILES);
    const tours = openTours();
    const { profile } = await tours.show(bulletin, way);
    const { runtime, host } = tours.ctx;
    const frame = host.frame()!;
    const ctx = { S: { frame }, runtime } as unknown as Parameters<typeof createSlopesAbove>[0];
    const landed = vi.fn();
    // The tour's own terrain and router serve the spot too, so both answers rest on the same
    // ground.
    const above = createSlopesAbove(
      ctx,
      bulletin,
      landed,
      async () => (point, regions, signal) => searchLeg(tours.ctx, point, regions, { signal }),
    );
    const told: (string | undefined)[] = [];
    const ofTour: string[] = [];
    for (const { at, text } of profile.filter((_, i) => i % 5 === 0)) {
      const [x, z] = frame.toWorld(...at);
      landed.mockClear();
      // The first call only starts the search; once `landed` has been called, asking again for the
      // same place gives the answer.
      expect(above({ x, z })?.text).toBe('slopes above: reading …');
      await vi.waitFor(() => expect(landed).toHaveBeenCalled());
      told.push(above({ x, z })?.text);
      ofTour.push(/\w+-risk slope \d+ m above/.exec(text)?.[0] ?? 'no risky slope directly above');
    }
    expect(told).toEqual(ofTour);
    // Without this the comparison would also hold if no spot had a risky slope above it.
    expect(told.join()).toMatch(/high-risk slope/);
  },
);

test('a search is given up when the card goes to another place, whose own answer it then tells', async () => {
  const { bulletin, runtime } = await openDanger(FILES);
  const searches: { signal: AbortSignal; end: (found: FoundDanger) => void }[] = [];
  const frame = { toGeo: (x: number, z: number) => [10.5 + x, 47.5 + z] };
  const ctx = { S: { frame }, runtime } as unknown as Parameters<typeof createSlopesAbove>[0];
  const above = createSlopesAbove(
    ctx,
    bulletin,
    () => {},
    async () => (_, __, signal) => new Promise((end) => void searches.push({ signal, end })),
  );
  const [first, second] = [0, 0.01].map((x) => ({ x, z: 0 }));
  above(first);
  await runtime.advance(0);
  above(second);
  await runtime.advance(0);
  expect(searches.map(({ signal }) => signal.aborted)).toEqual([true, false]);
  // The search that was given up still ends, and with the worse danger of the two; the second
  // place must go on reading until its own has ended.
  searches[0].end(found({ under: 1 }));
  await runtime.advance(0);
  expect(above(second)?.text).toBe('slopes above: reading …');
  searches[1].end(found({ under: 2 / 3 }));
  await runtime.advance(0);
  expect(above(second)?.text).toBe('elevated-risk slope 230 m above');
});

interface Hazards {
  readonly under?: number;
  readonly on?: number;
  readonly msa?: number;
}

function found(
  { under = 0, on = 0, msa = 12 }: Hazards,
  { isWhole = true, groundM = 10 } = {},
): FoundDanger {
  // Lists for a single point. The 234 m are told as 230 m.
  const lists = { on: [on], msa: [msa], under: [under], underDist: [234] };
  return { hazards: lists as unknown as FoundDanger['hazards'], isWhole, groundM, density: 1 };
}

// A gap is told as long as it could change the answer. With `under` at 2/3 a worse slope may still
// be found, so "searched in part" stays; at 1 none can be worse, and it is left out. Missing
// values are NaN, not 0, which would read as no danger.
test.each([
  ['all was searched', found({}), 'no risky slope directly above'],
  ['heights are missing', found({}, { isWhole: false }), 'slopes above: searched in part'],
  ['heights lie far apart', found({}, { groundM: 60 }), 'slopes above: searched roughly'],
  ['nobody rates the place', found({ on: Number.NaN }), 'slopes above: not rated here'],
  ['its own height is unknown', found({ msa: Number.NaN }), 'slopes above: not searched'],
  ['there is no ground', { ...found({}), hazards: null }, 'slopes above: not searched'],
  [
    'a worse one may come',
    found({ under: 2 / 3 }, { isWhole: false }),
    'elevated-risk slope 230 m above · searched in part',
  ],
  ['none can be worse', found({ under: 1 }, { isWhole: false }), 'high-risk slope 230 m above'],
])('no slope passes for safe that was not searched: %s', (_, danger, text) => {
  expect(slopesAbove({ danger }).text).toBe(text);
});
