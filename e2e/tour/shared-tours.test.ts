/*
 * Plays through what happens to published tours in a real browser: finding, reading, editing,
 * leaving and publishing them. Each test starts from its own address, two of them with drafts put
 * into local storage beforehand, and then acts through the page as a reader would. The address,
 * the open sheet and the editor's title are the main witnesses of which tour is at hand. Steps
 * build on one another within a test, above all in the long first one, where the history entries
 * made earlier decide what going back leads to.
 */
import { json } from 'node:stream/consumers';
import { addLeg } from '../../client/route/document/edit.ts';
import { newRoute } from '../../client/route/document/new-route.ts';
import type { TourDocument } from '../../client/route/document/types.ts';
import { answering, expect, pressBack, siteUrl, test } from '../harness.ts';

/**
 * Part of the tour's address as well as the name of its `.tour` file, so one constant serves both.
 */
const SHARED = 'zuckerhuetl-und-hinaus-nach-ranalt';

/**
 * A drawing in the form the browser keeps it: a route with one short leg of two points.
 */
const drawn = (title: string) => {
  const doc = newRoute({ title });
  addLeg(doc, {
    coords: [
      [11.15, 47.0],
      [11.16, 47.01],
    ],
    mode: 'skin',
  });
  // `addLeg` has put the leg into `doc` itself, so the same object is handed on.
  return { doc, start: null };
};

/** What the reader's browser has kept of earlier visits. */
async function keptState(values: Record<string, unknown>) {
  // Local storage belongs to an origin, so the site's address must be known before the state can
  // be written. Each value is stored as JSON text.
  const { origin } = new URL(await siteUrl());
  const localStorage = Object.entries(values).map(([name, value]) => ({
    name,
    value: JSON.stringify(value),
  }));
  return { cookies: [], origins: [{ origin, localStorage }] };
}

/** The next step back takes as long as in a busy browser. Settles once the page has heard of it. */
function lateStep(): Promise<void> {
  // Laid over the browser's own method as a property of this one object. The first call deletes
  // it, which uncovers the real `go`, and passes the step on 600 ms later. Without the delete, the
  // delayed call would end up here again and never step.
  history.go = (steps) => {
    Reflect.deleteProperty(history, 'go');
    setTimeout(() => history.go(steps), 600);
  };
  // Settled from a timer inside the listener, so that the page's own listeners for the same event
  // have run by then.
  return new Promise((landed) => {
    addEventListener('popstate', () => setTimeout(landed), { once: true });
  });
}

test('a shared tour is found, edited and left again, and the reader’s own drawing outlives it', async ({
  site,
}) => {
  // The current draft and one older drawing are there from the start. Their different titles tell
  // below which of the two the editor holds.
  const page = await site('?lon=11.2&lat=47&d=9000&tilt=60&tour=1', {
    viewport: { width: 1280, height: 800 },
    storageState: await keptState({
      'velmora.route.draft': drawn('Eigener Grat'),
      'velmora.route.drafts': [drawn('Alte Runde')],
    }),
  });
  await answering(page);

  // Read from the page at each call, as the address changes while the test runs.
  const path = () => new URL(page.url()).pathname;
  const rows = page.locator('#searchResults .sr');
  const search = async (text: string) => {
    await page.keyboard.press('Control+k');
    await page.locator('#searchInput').fill(text);
  };
  const title = () => page.locator('#teTitle').inputValue();
  const cover = () => page.locator('#bar [data-terrain].on').getAttribute('data-terrain');
  await expect.poll(title).toBe('Eigener Grat');
  await page.locator('.te-files button').first().click();
  const list = page.locator('dialog.te-choose');
  await expect.poll(() => list.innerText()).toContain('Alte Runde');
  // One step back may close the list and nothing more: the editor's sheet has to be open still.
  await pressBack(page);
  await expect.poll(() => list.count()).toBe(0);
  expect(await page.locator('#sheetTour.open').count()).toBe(1);
  await search('alte runde');
  await rows.first().click();
  await expect.poll(title).toBe('Alte Runde');
  // Opening the older drawing replaced the current one, and a single undo must bring that back.
  await page.keyboard.press('Control+z');
  await expect.poll(title).toBe('Eigener Grat');
  await page.locator('#sheetTour.open .x').click();

  await search('hinaus nach ranalt');
  await rows.first().click();
  const edit = page.locator('#sheetMeasure.open .tv-acts .main');
  await edit.waitFor();
  const panelText = () => page.locator('#sheetMeasure').innerText();
  expect(await panelText()).toContain('by Lena · published on 28 Mar 2026');
  await expect.poll(path).toBe(`/tour/${SHARED}`);
  await search('habicht');
  await page.keyboard.press('Escape');
  expect(path()).toBe(`/tour/${SHARED}`); // whoever looks something up keeps it
  // The wait for the download begins before the click. The other way round, a quick download could
  // be over before anyone listened.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.locator('.tv-acts .btn', { hasText: '.tour' }).click(),
  ]);
  const [copy, shared] = await Promise.all([
    download.createReadStream().then(json) as Promise<TourDocument>,
    fetch(new URL(`/tour/${SHARED}.tour`, page.url())).then((answer) => answer.json()),
  ]);
  // The id is set aside because it must differ, while everything else that was told has to be in
  // the copy. `toMatchObject` allows the copy to hold more.
  const { id, ...told } = shared.velmora;
  expect(copy.velmora).toMatchObject(told);
  expect(copy.velmora.id).not.toBe(id); // a copy never takes the place of what it was made from

  await edit.click();
  await page.locator('#sheetTour.open .x').click();
  await expect.poll(panelText).toContain('published on 28 Mar 2026');
  expect(path()).toBe(`/tour/${SHARED}`);
  await expect.poll(cover).toBe('slope'); // as Lena saw it
  // A cover chosen by the reader while the tour is on show. The steps back and forth that follow
  // must not undo it, which is checked once the tour is closed.
  await page.locator('#bar [data-terrain="avalanche"]').click();
  await page.goBack();
  await page.locator('#sheetMeasure.open').waitFor({ state: 'detached' });
  expect(path()).toBe('/');
  await page.goForward();
  await edit.waitFor();
  // Not awaited here: it settles only on the step back that the next click causes, so waiting at
  // once would never end. It must be under way before the click, or that step would not be
  // delayed.
  const landed = page.evaluate(lateStep);
  await page.locator('#sheetMeasure .x').click();
  await landed;
  expect(path()).toBe('/');
  expect(await cover()).toBe('avalanche');

  // Of the tours' network, with another way down.
  await search('zuckerhütl über sulzenau');
  await rows.first().click();
  const ways = page.locator('#sheetMeasure.open .tv-way');
  const other = ways.and(page.locator('[aria-pressed=false]')).first();
  // Read before the click, because `other` is looked up anew at each use. Once pressed, the button
  // no longer matches `aria-pressed=false`, and the locator would mean a different one.
  const words = await other.innerText();
  await other.click();
  const chosen = ways.and(page.locator('[aria-pressed=true]'));
  // The list must hold exactly this one text, so a former choice that stayed pressed would fail as
  // well. The same check is repeated after going back and forth and after a reload.
  await expect.poll(() => chosen.allInnerTexts()).toEqual([words]);
  await page.goBack();
  await ways.first().waitFor({ state: 'detached' });
  await page.goForward();
  await expect.poll(() => chosen.allInnerTexts()).toEqual([words]);
  await page.reload();
  await answering(page);
  await expect.poll(() => chosen.allInnerTexts()).toEqual([words]);
  await page.locator('#sheetMeasure .x').click();
  // Closing a tour of the network has to take its part out of the address too.
  await expect.poll(() => page.url()).not.toContain('tirol');

  // Whoever only looked at others goes on with their own.
  await page.locator('#menuBtn').click();
  await page.locator('#mTour').click();
  await expect.poll(title).toBe('Eigener Grat');
  await page.locator('#sheetTour.open .x').click();

  // Whoever changes one sends a link to what they see, and not to what it was.
  await search('hinaus nach ranalt');
  await rows.first().click();
  // Opening the editor alone leaves the shared address as it is. It is the new title that makes
  // the tour another one.
  await edit.click();
  expect(path()).toBe(`/tour/${SHARED}`);
  await page.locator('#teTitle').fill('Mein Weg');
  await page.locator('#sheetTour.open .x').click();
  await edit.waitFor();
  expect(path()).toBe('/');
}, 240_000);

test('whoever looks for their position while a tour is read stays there', async ({ site }) => {
  const page = await site('?lon=11.2&lat=47&d=9000&tilt=60', {
    viewport: { width: 1280, height: 800 },
    geolocation: { longitude: 11.3, latitude: 47.05 },
    permissions: ['geolocation'],
  });
  await answering(page);
  // A placeholder until the promise below hands over its resolver, which happens at once, as the
  // promise is created.
  let arrive = () => {};
  const held = new Promise<void>((letGo) => {
    arrive = letGo;
  });
  // Holds back the tour's file, so that the position can be asked for while the tour is still on
  // its way.
  await page.route(`**/${SHARED}.tour`, (route) => held.then(() => route.continue()));
  await page.keyboard.press('Control+k');
  await page.locator('#searchInput').fill('hinaus nach ranalt');
  await page.locator('#searchResults .sr').first().click();
  const follows = page.locator('#ctlLocate[aria-pressed=true]');
  await page.locator('#ctlLocate').click();
  await follows.waitFor();
  // Released only after following has begun, which is the order under test: the tour arrives late
  // and must not carry the map off.
  arrive();
  await page.locator('#sheetMeasure.open .tv-acts .main').waitFor();
  // A flight elsewhere would have ended it by then.
  await page.evaluate(() => new Promise((drawn) => setTimeout(requestAnimationFrame, 200, drawn)));
  // Asked once and not polled. A poll would be content with the state before any flight, whereas
  // this looks after 200 ms and one more frame.
  expect(await follows.count()).toBe(1);
});

test('a note that is being written when the editor closes stays with the tour on show, beside its known hazards', async ({
  site,
}) => {
  const page = await site(`tour/${SHARED}`, { viewport: { width: 1280, height: 800 } });
  await answering(page);
  const hazards = page.locator('#sheetMeasure.open .tv-haz');
  // Seen first on the panel and then in the editor, so the last check can tell that the hazard
  // survived the edit and was not missing before.
  await expect.poll(() => hazards.innerText()).toContain('Der Sattel ist überwächtet.');
  await page.locator('#sheetMeasure.open .tv-acts .main').click();
  await page.locator('.te-hazards', { hasText: 'Der Sattel ist überwächtet.' }).waitFor();
  await page.locator('.te-annotate').click();
  // Draws the note's stroke from one point to the other. The move is split into 4 steps, so the
  // page gets points in between and not just the end.
  await page.mouse.move(620, 240);
  await page.mouse.down();
  await page.mouse.move(720, 270, { steps: 4 });
  await page.mouse.up();
  // The text is typed but not confirmed in any way. Closing the sheet straight after must still
  // keep it.
  await page.locator('#teNoteT').fill('cornice');
  await page.locator('#sheetTour.open .x').click();
  await expect.poll(() => new URL(page.url()).pathname).toBe('/'); // it is no longer the shared one
  expect(await page.locator('#sheetMeasure.open .tv-note').allInnerTexts()).toContain('cornice');
  await expect.poll(() => hazards.innerText()).toContain('Der Sattel ist überwächtet.');
});

test('a tour that is published again, since the answer got lost, has one entry under one link', async ({
  site,
}) => {
  const page = await site('?lon=11.2&lat=47&d=9000&tilt=60&tour=1', {
    viewport: { width: 1280, height: 800 },
    storageState: await keptState({ 'velmora.route.draft': drawn('Verlorene Antwort') }),
  });
  await answering(page);
  await page.route(
    '**/api/tour',
    async (route) => {
      // The request does reach the server and is carried out. Only then is it aborted, so the page
      // sees a failure for a tour that is in fact published. This holds for one request, and the
      // second attempt goes through.
      await route.fetch();
      await route.abort();
    },
    { times: 1 },
  );
  const publish = page.getByRole('button', { name: 'Publish tour' });
  const toast = page.locator('#toast');
  await publish.click();
  await expect.poll(() => toast.textContent()).toContain('Publish failed');
  await publish.click();
  // The end of the text is part of the pattern, so a link with something appended to the name, as
  // for a second entry, would not pass.
  await expect.poll(() => toast.textContent()).toMatch(/tour\/verlorene-antwort$/);
  const answer = await fetch(new URL('/api/tours', page.url()));
  const list: { slug: string; name: string }[] = await answer.json();
  const own = list.filter(({ name }) => name === 'Verlorene Antwort');
  // Compared as a whole list: two entries of that name would fail, and so would one under another
  // link.
  expect(own.map(({ slug }) => slug)).toEqual(['verlorene-antwort']);
});
