import { afterEach, expect, test, vi } from 'vitest';
import { fetchJSON } from './fetches.ts';

afterEach(() => vi.unstubAllGlobals());

test.each([0, 1, 2])(
  'a large file is read whole, wherever its letters are cut (%d)',
  async (shift) => {
    const names = [' '.repeat(shift), ...Array.from({ length: 40_000 }, (_, i) => `Ötztal € ${i}`)];
    vi.stubGlobal('fetch', async () => new Response(JSON.stringify(names)));
    expect(await fetchJSON('names.json')).toEqual(names);
  },
);
