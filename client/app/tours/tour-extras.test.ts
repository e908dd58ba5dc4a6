import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { createTourExtras, type TourAbout } from './tour-extras.ts';

const roots = { SITE: '..' };
const LINE: LonLat[] = [
  [11.2, 47],
  [11.3, 47],
];
const caution = {
  properties: { id: 7, kind: 'caution', label: 'Steilhang' },
  geometry: {
    type: 'Polygon',
    coordinates: [
      [
        [11.26, 46.99],
        [11.28, 46.99],
        [11.28, 47.01],
        [11.26, 47.01],
      ],
    ],
  },
};

test('hazards that could not be read are told as unread until they have come, and drawn while the tour shows', async () => {
  const runtime = fakeRuntime();
  const drawn: unknown[] = [];
  const answers: (() => unknown)[] = [
    () => {
      throw statusError(500, '');
    },
    () => ({ features: [caution] }),
  ];
  let answer = answers[0];
  const read = async (url: string) => {
    if (url === '../places/overlays/tourdetails/c2c/01.json') return { 65: { img: [['a.jpg']] } };
    // Of two tiles, the western one has none.
    if (!url.includes('/hazards/10/544/')) throw statusError(404, url);
    return answer();
  };
  const onMap = {
    showHazardsFor: (_: unknown, ids: unknown) => void drawn.push(ids),
    hideHazards: () => void drawn.push('none'),
  };
  const about: TourAbout = {};
  let isWanted = true;
  const extras = createTourExtras({ runtime, roots }, onMap, () => {}, read);
  extras.read(about, { line: LINE, base: 'tirol/', c: 65, isWanted: () => isWanted });
  await runtime.advance(100);
  expect(about).toMatchObject({ hazards: [], areHazardsUnread: true });
  expect(about.photos?.list).toMatchObject([{ name: 'a.jpg' }]);
  answer = answers[1];
  await runtime.advance(5000);
  expect(about).toMatchObject({ hazards: [{ label: 'Steilhang' }], areHazardsUnread: false });
  expect(drawn).toEqual(['none', ['7']]);

  const late: TourAbout = {};
  extras.read(late, { line: LINE, base: 'tirol/', isWanted: () => isWanted });
  isWanted = false;
  await runtime.advance(100);
  expect([late, drawn]).toEqual([{}, ['none', ['7']]]);
});

test('a tour that reaches too far for its hazards to be read is not told to be without any', async () => {
  const about: TourAbout = {};
  const onMap = { showHazardsFor() {}, hideHazards() {} };
  const extras = createTourExtras(
    { runtime: fakeRuntime(), roots: { SITE: '.' } },
    onMap,
    () => {},
    async () => ({}),
  );
  const line: LonLat[] = [
    [6, 44],
    [12, 47],
  ];
  extras.read(about, { line, base: 'tirol/', isWanted: () => true });
  await Promise.resolve();
  expect(about.areHazardsUnread).toBe(true);
});
