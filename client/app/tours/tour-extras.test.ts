import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import { createTourExtras, type TourAbout } from './tour-extras.ts';

test('photos come for as long as the tour is on show', async () => {
  const runtime = fakeRuntime();
  const extras = createTourExtras(
    { runtime, roots: { SITE: '..' } },
    () => {},
    async (url) => {
      if (url === '../places/overlays/tourdetails/c2c/01.json') return { 65: { img: [['a.jpg']] } };
      throw statusError(404, url);
    },
  );
  const [about, late]: TourAbout[] = [{}, {}];
  extras.read(about, { base: 'tirol/', c: 65, isWanted: () => true });
  extras.read(late, { base: 'tirol/', c: 65, isWanted: () => false });
  await runtime.advance(100);
  expect(about.photos?.list).toMatchObject([{ name: 'a.jpg' }]);
  expect(late).toEqual({});
});
