import { expect, test } from 'vitest';
import { lastingFiles } from './lasting-files.ts';

/** What the signs of a filter mean in a pattern of ours. */
const SIGNS: Readonly<Record<string, string>> = {
  '*': '[^/]*',
  '.': '\\.',
  '{': '(?:',
  ',': '|',
  '}': ')',
};

/** As rclone reads a filter: the first pattern that fits decides. */
function lasts(path: string): boolean {
  const rule = lastingFiles.split('\n').find((line) => {
    const pattern = line
      .slice(2)
      .replace(/^\//, '')
      .replace(/\*\*?|[.{},]/g, (sign) => SIGNS[sign] ?? '.*');
    return new RegExp(`^${pattern}$`).test(path) || line === '- *';
  });
  return rule?.startsWith('+') ?? true;
}

test('an upload lets browsers keep for good only what never changes in place', () => {
  const kept = [
    'js/first-1a2b3c4d.js',
    'data/30m/2027-01-20/2027012000/cells/E0110_N0469.nq.gz',
    'terrain/merc/r1/17/69/45.nq.gz',
  ];
  const asked = [
    'index.html',
    'sw.js',
    'app-files.json',
    'data/current.json',
    'data-stations/30m/2027-01-20/cells/E0110_N0469.nq.gz',
    'terrain/merc/manifest.json',
    'terrain/overview/index.json',
    'places/overlays/pistes/alps/3_4.json',
    'tour/serles.tour',
    'robots.txt',
  ];
  expect([...kept, ...asked].filter(lasts)).toEqual(kept);
});
