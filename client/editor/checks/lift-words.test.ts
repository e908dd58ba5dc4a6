import { expect, test } from 'vitest';
import type { AreaStatus, LiveStatus } from '../../extras/status/live-status.ts';
import { liftWords } from './lift-words.ts';

const LIVE: LiveStatus = {
  open: true,
  stale: false,
  name: 'Kar',
  url: '',
  updated: '',
  savedAt: 0,
  fail: null,
};
const QUIET: AreaStatus = { mapped: true, loading: false, fail: null };
test.each<[Partial<LiveStatus> | null, Partial<AreaStatus> | null, string, string]>([
  [{}, {}, 'open', 'Open.'],
  [{ open: false }, {}, 'closed', 'Closed.'],
  // A copy may have been open days ago: nobody relies on it, but a closed lift is worth a plan.
  [{ savedAt: 1 }, {}, 'unknown', 'Open when last seen'],
  [{ savedAt: 1, open: false, fail: 'no connection' }, {}, 'closed', 'now no connection'],
  [{ stale: true }, {}, 'unknown', 'out of date'],
  [null, { loading: true }, 'unknown', 'Reading'],
  [null, { fail: 'no connection' }, 'unknown', 'no connection'],
  [null, { mapped: false }, 'unknown', 'no live status'],
  [{ open: null }, {}, 'unknown', 'not known.'],
  // Of a tour that knows no more than the lift's name, the resort may well tell.
  [null, null, 'unknown', 'not known.'],
])('a lift with %o in an area with %o is told as %s: %s', (status, area, tone, text) => {
  const words = liftWords(status && { ...LIVE, ...status }, area && { ...QUIET, ...area }, 2, null);
  expect(words).toEqual({ tone, text: expect.stringContaining(text) });
});
