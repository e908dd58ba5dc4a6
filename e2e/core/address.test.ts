/*
 * Checks how an address is read, rewritten in its short form and changed by later edits. Each test
 * opens an address in the page through the lab, then compares the path, query and hash that
 * result. The history tests also follow real page loads, after which the page's modules start
 * afresh.
 */
import { expect, type Lab, labOn, test } from '../harness.ts';

const load = (lab: Lab) => lab.load<typeof import('./address.page.ts')>('e2e/core/address.page.ts');

test('an old link opens as the view it meant, in the short form', async ({ lab }) => {
  const page = load(lab);
  // The distance stands in both places, and the hash wins: 12 km, not 9000 m. Layer and huts move
  // into the hash, while debug stays in the query.
  expect(await page.open('/habicht/?layer=snow&huts=1&debug=1&d=9000#d12k')).toBe(
    '/habicht?debug=1#snow,d12k,+huts,v2',
  );
  expect(await page.facts()).toMatchObject({
    slug: 'habicht',
    legacyLink: true,
    query: 'debug=1&layer=snow&huts=1&d=12000&place=habicht',
    state: { entry: 1 },
  });
});

test('the app keeps its own slash, on which relative addresses rest', async ({ lab }) => {
  const page = load(lab);
  // Without its last slash, a relative address on /beta would resolve against the root instead of
  // the app's folder.
  expect([await page.open('/beta//', '/beta/'), await page.open('//')]).toEqual(['/beta/', '/']);
});

test('what units write as a query lands in the hash', async ({ lab }) => {
  const page = load(lab);
  expect(await page.open('/beta/?data=x#slope,o70,v2', '/beta/')).toBe(
    '/beta/?data=x#slope,o70,v2',
  );
  expect((await page.facts()).legacyLink).toBe(false);
  expect(await page.editQuery({ opacity: null, since: '2' })).toBe('/beta/?data=x#slope,p2,v2');
  // The pushed address has no hash, yet slope and p2 survive from the view before. The new
  // background joins them, sun stays in the query, and data=x is gone.
  expect(await page.pushRaw('/beta/?bg=topo&sun=0930')).toBe('/beta/?sun=0930#slope,topo,p2,v2');
});

test('a link in the hash alone opens anew, as does the step back from it, but no step of the page’s own', async ({
  lab,
}) => {
  const page = load(lab);
  await page.open('/e2e/lab.html#slope,v2');
  await page.pushRaw('/e2e/lab.html?bg=topo');
  // This step back stays within the document, so the module is still loaded and can be asked for
  // its view.
  await lab.page.goBack();
  expect(await page.facts()).toMatchObject({ query: 'terr=slope&bg=topo' });
  // The wait begins before the hash changes, since a load that was already over would not be
  // noticed.
  const isOpened = lab.page.waitForEvent('load');
  await lab.page.evaluate(() => {
    location.hash = 'snow,d5k';
  });
  await isOpened;
  expect(await lab.page.evaluate(() => [location.hash, history.state])).toEqual([
    '#snow,d5k',
    null,
  ]);
  // The load discarded the page's modules, so a new lab is made on the same page.
  await load(labOn(lab.page)).open('/e2e/lab.html#snow,d5k');
  const isBack = lab.page.waitForEvent('load');
  await lab.page.goBack();
  await isBack;
  expect(await lab.page.evaluate(() => location.hash)).toBe('#slope,v2');
});

test('an address that is held takes all changes at once when it is let go', async ({ lab }) => {
  const page = load(lab);
  await page.open('/habicht?sun=0930#slope,v2');
  // Both edits still read the old address while it is held; only the release writes them,
  // together.
  expect(await page.editHeld({ sun: null, debug: '1' }, { since: '2' })).toEqual([
    '/habicht?sun=0930#slope,v2',
    '/habicht?sun=0930#slope,v2',
    '/habicht?debug=1#slope,p2,v2',
  ]);
});

test('a place in the path locates the camera', async ({ lab }) => {
  const page = load(lab);
  await page.open('/habicht');
  const habicht = { lat: 47.043, lon: 11.291 };
  // The camera stands exactly on the place, so the path alone is enough. The shared address drops
  // the name and has to carry the coordinates.
  expect(await page.atPlace(habicht, habicht)).toEqual(['/habicht', '/#@47.043_11.291,v2']);
  expect(await page.openPlace('piz palü')).toEqual(['/piz%20pal%C3%BC', false]);
});

test('what opens takes the place of whatever else the address named', async ({ lab }) => {
  const page = load(lab);
  expect(await page.open('/solden?debug=1&page=tirol/hut:n12#snow,v2')).toBe(
    '/?debug=1&page=tirol%2Fhut%3An12#snow,v2',
  );
  expect((await page.facts()).slug).toBeNull();
  // The calls run in order, each on the address that the one before left. Naming nothing leaves
  // the place in the path.
  expect([
    await page.nameOpen({ kind: 'shared', id: 'my-trip' }),
    await page.nameOpen({ kind: 'tour', id: 'tirol/t-7' }),
    (await page.openPlace('habicht'))[0],
    await page.nameOpen(null),
    await page.nameOpen({ kind: 'tour', id: 'tirol/t-7' }),
  ]).toEqual([
    '/tour/my-trip?debug=1#snow,v2',
    '/?debug=1&tour=tirol%2Ft-7#snow,v2',
    '/habicht?debug=1#snow,v2',
    '/habicht?debug=1#snow,v2',
    '/?debug=1&tour=tirol%2Ft-7#snow,v2',
  ]);
});

test('a hostile address changes nothing but the view', async ({ lab }) => {
  const page = load(lab);
  // 1e999 overflows to Infinity, and the last piece is a cut-off percent sequence, on which
  // decodeURIComponent throws.
  const hash = '#<script>,javascript:x,+__proto__,@1e999_2,d1e9,az--3,2026-99-99,%E0%A4%A';
  expect(await page.open(`//evil.example/x/?layer=%3Cb%3E&lon=NaN&d=Infinity${hash}`)).toBe(
    '/evil.example/x#2026-99-99,v2',
  );
});
