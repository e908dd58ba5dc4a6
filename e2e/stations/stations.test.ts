/*
 * Works the list of stations, a mast's card and its chart in a real browser, on the made-up season
 * of the page module. Each test loads that module into the page and must call start first, because
 * it builds the document and the context that the other calls use. Results are read from the
 * page's text and from seen, which tells how many days were read, where the map was sent and which
 * day is shown. The last test hands accuracy summaries straight to the renderer.
 */
import { expect, labIn, test } from '../harness.ts';

/** A folder for pictures to look at. */
const { PICTURES } = process.env;
const MODULE = 'e2e/stations/stations.page.ts';
const WINDOWS = [
  { name: 'desktop', viewport: { width: 1280, height: 800 } },
  { name: 'phone', viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true },
];

test.for(WINDOWS)('on a $name a mast is found in the list and read', async (window, { open }) => {
  const page = await open(window);
  const stations = (await labIn(page)).load<typeof import('./stations.page.ts')>(MODULE);
  // Does nothing unless a folder is set, so ordinary runs do not pay for the wait before each
  // picture.
  const picture = async (name: string) => {
    if (!PICTURES) return;
    await page.waitForTimeout(600);
    await page.screenshot({ path: `${PICTURES}/${name}-${window.name}.png` });
  };
  await stations.start();
  await stations.showStations();
  await stations.openList();
  await picture('list');

  // Typed in lower case and without the umlaut, the search must still find "Söhne", and no other
  // mast.
  await page.getByPlaceholder('Search a name or network').fill('sohne');
  expect(await page.locator('.st-row').count()).toBe(1);
  // A name from a file is text, whatever it holds.
  await page.getByRole('button', { name: /^<img src=x/ }).click();
  await page.getByText(/^Read from 7 of 111/).waitFor();
  await picture('card');
  const numbers = page.locator('.sc-numbers');
  expect(await numbers.textContent()).toMatch(/104 days not loaded yet.*7 days graded/);
  const { daysRead, flights } = await stations.seen();
  // Opening a card reads a week and not the season: 7 of the 111 graded days, which leaves the 104
  // named above.
  expect(daysRead).toBe(7);
  // The place of the mast at index 1: 11 + 1/50, 46.9 + 1/50, and a height of 2000 + 150.
  expect(flights).toEqual([[11.02, 46.92, { dist: 8000, y: 2150 }]]);

  await page.getByRole('button', { name: 'Load the season' }).click();
  await page.getByText(/^Read from 111 of 111/).waitFor();
  // The keyboard focus must not get lost when the button has done its work.
  expect(await page.locator(':focus').textContent()).toBe('Season');
  expect(await numbers.textContent()).toContain('111 days graded');
  await page.getByText('the whole season, 1 Oct to 23 Jan').waitFor();
  await page.locator('.sc-foot').scrollIntoViewIfNeeded();
  await picture('season');

  await page.getByRole('button', { name: 'Fly to' }).click();
  // A phone's card lies over the map that one wants to see.
  expect(await page.locator('#sheetStation.open').count()).toBe(window.isMobile ? 0 : 1);
});

test('on a phone the keys find each order of the list in sight', async ({ open }) => {
  const page = await open(WINDOWS[1]);
  const stations = (await labIn(page)).load<typeof import('./stations.page.ts')>(MODULE);
  await stations.start();
  await stations.openList();
  // Starting in the search field, each Tab should reach the next pill. Its box must then lie
  // wholly within the 390 px of the window, so a row that is wider has to scroll along.
  await page.focus('#stSearch');
  const orders = page.locator('#stPills button');
  for (let i = 0; i < (await orders.count()); i++) {
    await page.keyboard.press('Tab');
    const { x, width } = (await page.locator('#stPills :focus').boundingBox())!;
    expect([x >= 0, x + width <= 390]).toEqual([true, true]);
  }
});

test('a day is read with the keys and put on the map, and the card goes along', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 900, height: 900 }, reducedMotion: 'reduce' });
  const stations = (await labIn(page)).load<typeof import('./stations.page.ts')>(MODULE);
  await stations.start();
  await stations.showStations();
  await stations.openMast(0);
  await page.getByText(/^Read from/).waitFor();
  const chart = page.locator('.sc-plot');
  const readout = page.locator('.sc-read');
  await chart.focus();
  // Three steps back from 19 January, the last graded day, end on the 16th.
  for (let i = 0; i < 3; i++) await chart.press('ArrowLeft');
  expect(await readout.textContent()).toContain('Sat 16 Jan · click: show on map');
  await chart.press('Enter');
  await page.getByText('Saturday 16 January').waitFor();
  expect((await stations.seen()).shownDay).toBe('2027-01-16');
  expect(await readout.textContent()).toContain('Sat 16 Jan · on the map');
  // Today's file makes 112 graded days, and the card now rests on 8, one more than the week that
  // it opens with.
  await stations.gradeToday();
  await page.getByText(/^Read from 8 of 112/).waitFor();
  // Its other days may have been corrected.
  await chart.press('ArrowLeft');
  // Four digits can only come from the correction of 1000 cm, so they show that this earlier day
  // was read again.
  await expect.poll(() => readout.textContent()).toMatch(/Fri 15 Jan.*observed1,\d{3} cm/);

  // Dragged to the right by three days, and held still.
  const { x, y, width } = (await chart.boundingBox())!;
  await page.mouse.move(x + 100, y + 80);
  await page.mouse.down();
  // The plot is taken as its width less 50 px, shared by 9 days. At a width of 500 px a day has 50
  // px, and the pointer is dragged by 150.
  await page.mouse.move(x + 100 + (3 * (width - 50)) / 9, y + 80, { steps: 4 });
  // Without this pause, letting go could count as a fling and carry the chart past the three days.
  await page.waitForTimeout(120);
  await page.mouse.up();
  await page.getByRole('button', { name: 'Today', exact: true }).waitFor();
  // The three days that came into view were read too, 8 + 3. The map keeps its day, as a drag must
  // not count as a click on the chart.
  await page.getByText(/^Read from 11 of 112/).waitFor();
  expect((await stations.seen()).shownDay).toBe('2027-01-16');
});

test('a season that comes late is not shown for another mast', async ({ open }) => {
  const page = await open({ viewport: { width: 900, height: 900 }, reducedMotion: 'reduce' });
  const stations = (await labIn(page)).load<typeof import('./stations.page.ts')>(MODULE);
  // With no free files, all reading waits until letGo.
  await stations.start(0);
  // Not awaited here: the promise cannot settle before letGo, so the test would hang.
  const diamonds = stations.showStations();
  await stations.openMast(0);
  await page.locator('.sc-big', { hasText: 'loading…' }).waitFor();
  // The mast changes while the files asked for by the first are still held. When they arrive, the
  // card must show this mast, the one without a conversion.
  await stations.openMast(2);
  await stations.letGo();
  await diamonds;
  await page.getByText(/^Read from 7/).waitFor();
  expect(await page.locator('#sheetStation h2').textContent()).toBe('Moosalm');
  await page.getByText('This mast has no point conversion: these numbers are raw.').waitFor();
});

const score = { mae_cm: 15, bias_cm: -3.2, mae_raw_cm: 21.4, n: 40 };
/**
 * Each entry sets off a certain sentence. The null for the season's error has to follow the
 * spread, which would otherwise put 15 back. Of the 40 station-days in the bands 30 lie in the
 * lower one, hence the 75 %. The tags in its name must come out as text.
 */
const summary = {
  as_of: '2027-01-20T06:10:00Z',
  today: { date: '2000-11-24', n_stations: 38, ...score, detail: { raw_all: score } },
  season: { from: '2000-10-01', n_station_days: 1900, ...score, mae_cm: null, label: 'Holdout' },
  by_band: [
    { band: '<b>0</b>', ...score, n: 30 },
    { band: '1500–2000', ...score, n: 10 },
  ],
  model: { id: 'm1' },
};

test('accuracy is told with what it rests on', async ({ open }) => {
  const page = await open({ viewport: { width: 1280, height: 1400 } });
  const stations = (await labIn(page)).load<typeof import('./stations.page.ts')>(MODULE);
  const chip = page.locator('#accChip');
  const card = page.locator('#accCard');
  await stations.start();
  await stations.showAccuracy(summary);
  // The comma is optional, because browsers differ in how they write a short date.
  expect(await chip.textContent()).toMatch(/^station error Fri,? 24 Nov ±15 cm$/);
  expect(await chip.locator('.good').count()).toBe(1);
  const text = await card.textContent();
  expect(await card.locator('p').first().textContent()).toMatch(
    /^Typically 15 cm off on Fri,? 24 Nov\.$/,
  );
  for (const part of [
    'ran shallow −3.2 cm',
    'n 38 stations',
    'early season',
    'expected from the 2025-26 holdout',
    '75 % of the graded station-days are below 1,500 m',
    '<b>0</b> m',
    'without a conversion. Graded the morning after',
    'Model: m1.',
  ]) {
    expect(text).toContain(part);
  }
  if (PICTURES) await page.screenshot({ path: `${PICTURES}/accuracy.png` });

  // Just above the 15 cm that still counted as good, this one must warn. It also has no date or
  // count, which the chip must cope with.
  await stations.showAccuracy({ today: { mae_cm: 15.1 } });
  expect(await chip.textContent()).toBe('station error ±15 cm');
  expect(await chip.locator('.warn').count()).toBe(1);
  await stations.showAccuracy(null);
  expect(await chip.textContent()).toBe('accuracy: no file yet');
});
