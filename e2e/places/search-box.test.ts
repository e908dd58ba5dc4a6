import { expect, test } from '../harness.ts';

test('the search lists what comes, when it comes, and keeps the marked row', async ({ lab }) => {
  const { addPlaces, addSkiAreas, addTours, build, endsReading, heard, learnDays, lines } =
    lab.load<typeof import('./search-box.page.ts')>('e2e/places/search-box.page.ts');
  const { keyboard } = lab.page;
  await build();
  await lab.page.click('#opener');
  expect(await lines()).toEqual(['Loading places…']);
  await keyboard.type('hoch');
  await addPlaces();
  await endsReading();
  await keyboard.press('ArrowUp');
  const nord = '> Hochalm <b>Nord</b>, Peak';
  expect(await lines()).toEqual(['Hochalm, Peak', nord]);

  await addSkiAreas();
  await addTours();
  const places = ['Hochalm Sud, Ski area · Pyrenees', 'Hochalm, Peak'];
  expect(await lines()).toEqual([
    'Hochalm, Peak',
    places[0],
    nord,
    'Tours from and to these places',
    'Hochalm bei Nacht, Published tour',
    'Hochalm Runde, Ski tour',
  ]);
  await learnDays();
  expect((await lines()).at(-1)).toBe('Hochalm Runde, Ski tour, 20 cm new');
  await keyboard.press('Enter');
  expect(await heard()).toEqual(['opened', 'closed', 'picked Hochalm <b>Nord</b>']);

  await lab.page.click('#opener');
  await keyboard.press('Backspace'); // the old text is marked
  expect((await lines()).slice(2)).toEqual([
    'Published tours',
    '> Hochalm bei Nacht, Published tour',
    'Serles, Published tour',
  ]);
  await keyboard.press('Escape');
  expect(await lab.page.evaluate(() => document.activeElement?.id)).toBe('opener');
  await keyboard.press('Enter');
  await lab.page.click('.sr-adv');
  expect(await heard()).toEqual(['opened', 'closed', 'opened', 'closed', 'finder for ""']);
});

test('of a thousand shared tours, rows are made where the reader looks', async ({ lab }) => {
  const { addPlaces, build, heard, lines, shareTours } = lab.load<
    typeof import('./search-box.page.ts')
  >('e2e/places/search-box.page.ts');
  const { keyboard } = lab.page;
  await build();
  await addPlaces();
  await shareTours(1000);
  await lab.page.click('#opener');
  expect(await lines()).toContain('> Runde 1, Published tour');
  expect((await lines()).length).toBeLessThan(200);
  const marked = async () => {
    const id = await lab.page.getAttribute('input', 'aria-activedescendant');
    return lab.page.locator(`#${id}`).getAttribute('aria-posinset');
  };
  await keyboard.press('Escape');
  await keyboard.press('Enter');
  expect(await marked()).toBe('1');
  await keyboard.press('ArrowUp');
  expect((await lines()).at(-1)).toBe('> Runde 1000, Published tour');
  expect(await marked()).toBe('1000');

  // Another list begins at its top.
  await keyboard.type('runde');
  const list = lab.page.locator('#list');
  await list.evaluate((each) => each.scrollTo(0, 100));
  await keyboard.type(' 1');
  expect(await list.evaluate(({ scrollTop }) => scrollTop)).toBe(0);
  await keyboard.press('Enter');
  expect(await heard()).toEqual(['opened', 'closed', 'opened', 'closed', 'picked Runde 1']);
});

test('while places are missing, a name that resembles the text is no answer', async ({ lab }) => {
  const { addNamesake, build, endsReading, heard, lines } = lab.load<
    typeof import('./search-box.page.ts')
  >('e2e/places/search-box.page.ts');
  const { keyboard } = lab.page;
  await build();
  await addNamesake();
  await lab.page.click('#opener');
  await keyboard.type('davos');
  expect(await lines()).toEqual(['Loading places…']);
  await keyboard.press('Enter');
  await endsReading(false);
  expect(await lines()).toEqual(['Some places are missing', 'Navis, Village']);
  await keyboard.press('Enter');
  expect(await heard()).toEqual(['opened']);
  await keyboard.press('ArrowUp');
  await keyboard.press('Enter');
  expect(await heard()).toEqual(['closed', 'picked Navis']);

  await lab.page.click('#opener');
  await keyboard.type('navij');
  expect(await lines()).toEqual(['> Navis, Navijs · Village']);
});

test('the search answers for tours only once they have been read', async ({ lab }) => {
  const { addNamesake, build, endsReading, endsTours, heard, lines } = lab.load<
    typeof import('./search-box.page.ts')
  >('e2e/places/search-box.page.ts');
  const { keyboard } = lab.page;
  await build({ hasTours: true });
  await addNamesake();
  await lab.page.click('#opener');
  await endsReading();
  await keyboard.type('davos');
  expect(await lines()).toEqual(['Loading places…', 'Navis, Village']);
  await keyboard.press('Enter');
  expect(await heard()).toEqual(['opened']);
  await keyboard.type('er');
  expect(await lines()).toEqual(['Loading places…']);
  await endsTours({ hasFailed: true });
  expect(await lines()).toEqual(['The tours could not be read.']);

  await keyboard.press('Escape');
  await lab.page.click('#opener');
  await endsReading();
  await endsTours();
  expect(await lines()).toEqual(['No place or tour matches that']);
});

test('Enter waits for the places, unless the text changes', async ({ lab }) => {
  const { addPlaces, build, heard } = lab.load<typeof import('./search-box.page.ts')>(
    'e2e/places/search-box.page.ts',
  );
  const { keyboard } = lab.page;
  for (const [more, outcome] of [
    ['', ['opened', 'closed', 'picked Hochalm']],
    ['m', ['opened']],
  ] as const) {
    await build();
    await lab.page.click('#opener');
    await keyboard.type('hochal');
    await keyboard.press('Enter');
    await keyboard.type(more);
    await addPlaces();
    expect(await heard()).toEqual(outcome);
  }
});
