import { expect, test } from 'vitest';
import { type PillFacts, pillView } from './pill-text.ts';

const file = (label: string, w: number, got = 0, total = 0) => ({ label, w, got, total });
const facts = (rest: Partial<PillFacts>): PillFacts => ({
  files: [],
  note: '',
  shot: null,
  bitsPerSecond: undefined,
  isSnowMissing: false,
  isDetailed: false,
  ...rest,
});

test.each<[string, PillFacts, string | undefined]>([
  ['nothing', facts({}), undefined],
  ['the note on the ground', facts({ note: '30 m terrain' }), '30 m terrain'],
  [
    'ground that loads, before the note',
    facts({ note: '30 m terrain', files: [file('5 m terrain', 2e6), file('snow', 1e6, 1, 2)] }),
    'Sharpening the map… · snow · 2.5\u00a0MB left',
  ],
  [
    'ground and pictures in one',
    facts({ files: [file('5 m terrain', 1e6), file('5 m imagery', 0)], bitsPerSecond: 8e6 }),
    'Sharpening the map…',
  ],
  [
    'how fine they are, to those who watch it at work',
    facts({
      files: [file('5 m terrain', 1e6), file('10 m imagery', 0)],
      bitsPerSecond: 48_300,
      isDetailed: true,
    }),
    'Loading 5\u00a0m terrain… · 10 m imagery · 48\u00a0kbit/s',
  ],
  [
    'the two largest',
    facts({ files: [file('a', 1e5), file('b', 3e5), file('c', 2e5)], bitsPerSecond: 8e6 }),
    'b, c · 600\u00a0kB left',
  ],
  [
    'a size that came with the transfer',
    facts({ files: [file('a', 0, 1e5, 4e5)] }),
    'a · 300\u00a0kB left',
  ],
  [
    'no size while one is unknown',
    facts({ files: [file('snow', 1e5), file('Wikipedia', 0)] }),
    'snow, Wikipedia',
  ],
  [
    'snow that is still to come, before all else',
    facts({ isSnowMissing: true, files: [file('120 m snow', 1e6), file('5 m terrain', 2e6)] }),
    'Reading the snow… · 3\u00a0MB left',
  ],
  ['nothing when no more comes', facts({ isSnowMissing: true }), undefined],
  [
    'a view that sharpens',
    facts({ shot: { status: 'loading', pending: 3 }, files: [file('x', 1e6, 1, 4)] }),
    'Sharpening view… · 750\u00a0kB left',
  ],
  [
    'a sharp view',
    facts({ shot: { status: 'ready', pixelRatio: 3, readyMs: 1 } }),
    'Sharpest view ready',
  ],
])('the pill tells of %s', (_, given, text) => {
  expect(pillView(given)?.text).toBe(text);
});
