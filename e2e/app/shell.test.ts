/*
 * Drives the real panels and controls of the shell in a browser, around a map that only notes its
 * calls. Each test opens a page of its own, starts the shell in it and gets a handle whose
 * functions run in that page, so their answers are awaited. Input comes as clicks, keys, steps
 * back and raw touches; results are read from the handle or from the page's elements. Where sheets
 * slide, settled has to come before a measurement or the next gesture, or it would meet a sheet in
 * motion.
 */
import type { Page } from 'playwright-core';
import { expect, type Lab, labIn, labOn, pressBack, test } from '../harness.ts';

/**
 * The heights and positions in pixels that the phone tests expect rest on this size.
 */
const PHONE = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true };
const DESKTOP = { viewport: { width: 1280, height: 800 } };

async function startShell(lab: Lab) {
  const shell = lab.load<typeof import('./shell.page.ts')>('e2e/app/shell.page.ts');
  await shell.start();
  return shell;
}
const shellIn = async (page: Page) => startShell(await labIn(page));

/** A finger on the glass, from one point to another. `look` comes before it is lifted. */
async function drag(
  page: Page,
  [x, y]: [number, number],
  [toX, toY]: [number, number],
  look?: () => Promise<void>,
) {
  // Playwright's touchscreen only taps, so a drag is sent as raw touch events over the DevTools
  // protocol, which ties these tests to Chromium.
  const session = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: [number, number][]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([px, py]) => ({ x: px, y: py })),
    });
  await send('touchStart', [[x, y]]);
  // Eight even moves, the last exactly on the target: from 400 to 480 the finger passes 410, 420
  // and so on.
  for (let step = 1; step <= 8; step++) {
    await send('touchMove', [[x + ((toX - x) * step) / 8, y + ((toY - y) * step) / 8]]);
  }
  await look?.();
  // The protocol wants an empty list of points when the finger lifts.
  await send('touchEnd', []);
  await session.detach();
}

/** Whether no name on the map may lie under that part of the page. */
async function isClear(page: Page, shell: Awaited<ReturnType<typeof startShell>>, part: string) {
  const { x, y, width, height } = (await page.locator(part).boundingBox())!;
  // Not known before the first frame.
  const room = (await shell.labelRoom()) ?? [];
  // One box alone has to enclose the whole part; two that cover it only together don't count.
  // Without any boxes the answer is false.
  return room.some(
    ([left, top, right, bottom]) =>
      left <= x && top <= y && right >= x + width && bottom >= y + height,
  );
}

test('the back button closes what is open, and closing leaves no entry behind', async ({
  open,
}) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  // Counted after the start, so that what the start itself does to the history stays out of the
  // comparison.
  const { entries } = await shell.state();
  await page.click('#menuBtn');
  await page.click('#mHelp');
  expect(await shell.state()).toMatchObject({ open: 'sheetHelp', entries: entries + 1 });
  await page.goBack();
  expect((await shell.state()).open).toBe('');
  for (const [row, dialog] of [
    ['#mRecal', '#units'],
    ['#mSlope', '.inc-card'],
  ] as const) {
    await page.click('#menuBtn');
    // Dispatched straight to the row, without the checks of visibility and position that a real
    // click waits for.
    await page.locator(row).dispatchEvent('click');
    await page.locator(dialog).waitFor();
    await shell.settled();
    await page.goBack();
    await page.locator(dialog).waitFor({ state: 'hidden' });
  }
  await page.click('#menuBtn');
  await page.click('#sheetMenu .x');
  await shell.settled();
  // Closing by the button has to take a step back by itself; otherwise the panel's entry would
  // still be the current one.
  expect(await page.evaluate(() => history.state)).not.toHaveProperty('brelkanOverlay');
  expect(await page.evaluate(() => location.hash)).toContain('2026-12-23');
  await shell.open('sheetTrust');
  // Clicked from within the page, without the waiting of Playwright's own click, so that the next
  // panel can open while the step back is under way.
  await page.evaluate(() => document.querySelector<HTMLElement>('#sheetTrust .x')!.click());
  await shell.open('sheetDates'); // before the step back has landed
  await shell.settled();
  // Still just one more than at the start, because each panel's entry takes the place of the one
  // that a step back left ahead.
  expect(await shell.state()).toMatchObject({ open: 'sheetDates', entries: entries + 1 });
  expect(await page.evaluate(() => history.state)).toMatchObject({ brelkanOverlay: 1 });
});

test('after a reload with a panel open, one press of back leaves the map', async ({ open }) => {
  const page = await open(DESKTOP);
  await shellIn(page);
  await page.click('#menuBtn');
  // Keeps the state but changes the address of the panel's entry alone. The entry below it still
  // has the old address, which shows later whether the newest one was carried over.
  await page.evaluate(() => history.replaceState(history.state, '', '?newest=1'));
  await page.reload();
  // The reload has dropped the page's modules along with the open panel, but not the state of the
  // history entry, so the shell starts on an entry whose panel is gone.
  const shell = await startShell(labOn(page));
  await shell.settled();
  // The shell has left the stale entry, and yet the address is the newest one, not that of the
  // entry it went back to.
  expect(await page.evaluate(() => location.search)).toBe('?newest=1');
  expect(await page.evaluate(() => history.state)).not.toHaveProperty('brelkanOverlay');
  await page.click('#menuBtn');
  await page.goBack();
  // Back still closes a panel opened after this clean-up.
  expect(await page.locator('.sheet.open').count()).toBe(0);
});

test('while a tour is painted by finger, back takes back strokes first', async ({ open }) => {
  const page = await open(PHONE);
  const shell = await shellIn(page);
  await shell.open('sheetTour');
  await shell.paint(3);
  // Two of three strokes go, so the tour stays open. The next two presses take the last stroke and
  // then the panel itself.
  await pressBack(page, 2);
  expect((await shell.state()).open).toBe('sheetTour');
  expect(await page.textContent('#toast')).toBe('undone');
  await pressBack(page, 2);
  expect((await shell.state()).open).toBe('');
});

test('what lies over a tour closes before it does, and then back leads to the list of tours', async ({
  open,
}) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  for (const [tour, show] of [
    ['sheetTour', () => shell.open('sheetTour')],
    ['sheetMeasure', () => shell.showFromFinder()],
  ] as const) {
    await show();
    // Back and Escape each close only the dates and uncover the tour, which must still be open for
    // the second round.
    for (const close of [() => page.goBack(), () => page.keyboard.press('Escape')]) {
      await shell.open('sheetDates');
      await close();
      await expect.poll(async () => (await shell.state()).open).toBe(tour);
    }
    // Drops the notes so far, so that what is left after the loop comes from the last step back
    // alone, the one that closes the measuring panel. The finder noted there was opened by that
    // step, not by showFromFinder.
    await shell.takeAsked();
    await page.goBack();
    await expect.poll(async () => (await shell.state()).open).toBe('');
    await shell.settled();
  }
  expect(await shell.takeAsked()).toContainEqual(expect.stringContaining('finder'));
});

test('a drawer changes what it shows in place, and the menu button leads back', async ({
  open,
}) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  await page.click('#menuBtn');
  await shell.settled();
  // Pressed inside the menu, so one drawer takes the place of the other.
  await page.click('#mTrust');
  await page.hover('#menuBtn');
  // Polled, since the tooltip may take a moment and may first hold another text.
  await expect.poll(() => page.textContent('#hkTip.on')).toBe('Close (Shift+A)');
  expect(await page.getAttribute('#menuBtn', 'aria-label')).toBe('close');
  const { x, width } = (await page.locator('#sheetTrust').boundingBox())!;
  expect([x, width]).toEqual([0, 400]);
  expect(await shell.state()).toMatchObject({ open: 'sheetTrust', scrim: '' });
  // The same place as measured above, now given as left, top, right and bottom: 400 wide and as
  // high as the window.
  expect(await shell.labelRoom()).toContainEqual([0, 0, 400, 800]);
  // The first press leads from the inner panel to the menu, and only the second closes the drawer.
  await page.click('#menuBtn');
  expect((await shell.state()).open).toBe('sheetMenu');
  await page.click('#menuBtn');
  await shell.settled();
  expect((await shell.state()).open).toBe('');
  // Closed sheets become shut only after they have slid away, hence the poll.
  await expect.poll(() => page.locator('.sheet:not(.shut)').count()).toBe(0);
  expect(await page.getAttribute('#menuBtn', 'data-tip')).toBe('Settings menu (Shift+A)');
});

test('keys reach what a button opens and come back to the button', async ({ open }) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  const focused = () =>
    page.evaluate(() => document.activeElement?.id || document.activeElement?.className);
  await page.focus('#datePill');
  await page.keyboard.press('Enter');
  expect(await focused()).toContain('drow');
  // Tab must not lead out of the open sheet, however often it is pressed; four stops try that.
  for (let stops = 0; stops < 4; stops++) {
    await page.keyboard.press('Tab');
    expect(await page.locator('#sheetDates :focus').count()).toBe(1);
  }
  await page.keyboard.press('Escape');
  // Escape gives the focus back to the button that opened the sheet, not to the body.
  expect([(await shell.state()).open, await focused()]).toEqual(['', 'datePill']);
  await page.focus('#menuBtn');
  await page.keyboard.press('Enter');
  expect(await page.locator('#sheetMenu :focus').count()).toBe(1);
  await page.keyboard.press('Escape');
  expect(await focused()).toBe('menuBtn');
  await page.focus('#fresh');
  await page.keyboard.press('Enter');
  await shell.settled(); // the drawer has taken the pill's place
  await page.keyboard.press('Escape');
  expect(await focused()).toBe('fresh');
  await page.keyboard.press('v');
  await page.keyboard.press('Shift+W');
  // The shell starts at day 1 of three rows, so v asks for day 2.
  expect(await shell.takeAsked()).toEqual(expect.arrayContaining(['setDate 2', 'camKey tilt-up']));
  await page.keyboard.press('?');
  expect((await shell.state()).open).toBe('sheetHelp');
  await page.keyboard.press('Shift+A');
  await page.focus('#thrSlider');
  // A slider has no use for letters, so w still moves the map, while the arrow belongs to the
  // slider and must not change the day.
  await page.keyboard.press('w');
  await page.keyboard.press('ArrowLeft'); // the slider's own, elsewhere the day before
  // Typed into a field, and heard only once something else has the focus.
  const letter = { key: 'v', code: 'KeyV', bubbles: true };
  // The slider keeps the focus while the event comes from the search field. Whether a letter was
  // typed has to be judged by the event's target; judged by the focus, this v would change the
  // day.
  await page.locator('#searchInput').dispatchEvent('keydown', letter);
  // Turned into one string, so that a part of any note can be looked for.
  const asked = String(await shell.takeAsked());
  expect(asked).toContain('camKey pan-forward');
  expect(asked).not.toContain('setDate');
});

test('what moves into a panel behind a modal one can be reached once that has closed', async ({
  open,
}) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  const profile = page.locator('#profile');
  // Added directly to the body, so it is one of the elements that a modal sheet makes inert.
  await page.evaluate(() => {
    document.body.insertAdjacentHTML('beforeend', '<div id="profile"></div>');
  });
  await shell.open('sheetDates');
  expect(await profile.getAttribute('inert')).toBe('');
  // Moved while it is inert. Closing the sheet has to free the element itself, even though it is
  // no longer where it was when the sheet opened.
  await profile.evaluate((element) => document.getElementById('measureProfile')!.append(element));
  await page.keyboard.press('Escape');
  expect((await shell.state()).open).toBe('');
  expect(await profile.getAttribute('inert')).toBeNull();
});

test('a tooltip names the key, on the left of controls at the right edge', async ({ open }) => {
  const page = await open(DESKTOP);
  await shellIn(page);
  await page.hover('#ctlShare');
  expect(await page.textContent('#hkTip.on')).toBe('Share this view (Shift+C)');
  const tip = (await page.locator('#hkTip').boundingBox())!;
  const control = (await page.locator('#ctlShare').boundingBox())!;
  // From the right edge of the tip to the left edge of the button it is 10 pixels, give or take
  // half a pixel.
  expect(control.x - tip.x - tip.width).toBeCloseTo(10, 0);
  await page.mouse.move(600, 300);
  expect(await page.locator('#hkTip.on').count()).toBe(0);

  // Nobody has pointed at a button that comes to lie under the mouse.
  const controls = page.locator('#mapctl');
  // Hidden while the mouse goes there and then shown again, so the button comes under a mouse that
  // is not moving.
  await controls.evaluate((all) => all.style.setProperty('display', 'none'));
  await page.mouse.move(control.x + 20, control.y + 20);
  await controls.evaluate((all) => {
    all.style.removeProperty('display');
    // Resolves once the browser has sent its pointerover, because checking earlier would pass
    // without testing anything.
    return new Promise((resolve) => all.addEventListener('pointerover', resolve, { once: true }));
  });
  expect(await page.locator('#hkTip.on').count()).toBe(0);
});

test("a finger moves a phone's sheets", async ({ open }) => {
  const page = await open(PHONE);
  const shell = await shellIn(page);
  const openSheet = async () => (await shell.state()).open;
  const topOf = async (id: string) => (await page.locator(id).boundingBox())!.y;

  await shell.open('sheetDates');
  await shell.settled();
  const top = await topOf('#sheetDates');
  // Pulled down by 55 pixels the sheet springs back, and by 70 further below it closes, so the
  // limit lies between the two.
  await drag(page, [150, top + 20], [150, top + 75]);
  await expect.poll(openSheet).toBe('sheetDates');
  await shell.settled();
  // This one begins 60 pixels below the sheet's top instead of 20. There even a pull of 140 leaves
  // the sheet open.
  await drag(page, [150, top + 60], [150, top + 200]);
  await expect.poll(openSheet).toBe('sheetDates');
  await shell.settled();
  await drag(page, [150, top + 20], [150, top + 90]);
  await expect.poll(openSheet).toBe('');
  await shell.settled();

  await page.tap('#menuBtn');
  await shell.settled();
  // The menu is pushed out sideways: 50 pixels to the left are too few, 100 are enough.
  await drag(page, [250, 400], [200, 405]);
  await expect.poll(openSheet).toBe('sheetMenu');
  await drag(page, [250, 400], [150, 410]);
  await expect.poll(openSheet).toBe('');
  await shell.settled();

  await shell.open('sheetSpot');
  await shell.settled();
  // For a spot's card, a tap beside it folds the card to its small form instead of closing it.
  await page.tap('#scrim', { position: { x: 200, y: 60 } });
  expect(await page.locator('#sheetSpot.peek.open').count()).toBe(1);
  await shell.settled();
  // The coordinates, which a tap copies, fill much of the row that it is pulled by.
  await page.evaluate(() => {
    const title = document.getElementById('spotTtl')!;
    title.innerHTML = '<button type="button" class="coords">46.9470, 11.1054</button>';
    title.addEventListener('click', () => title.classList.add('copied'));
  });
  // The row is both a handle and a place to tap, so a touch that does not move must still arrive
  // as a click.
  await page.tap('#spotTtl > .coords');
  expect(await page.locator('#sheetSpot.peek > * > .copied').count()).toBe(1);
  const peekTop = await topOf('#sheetSpot');
  // Upwards by 60 pixels on the same row, which unfolds the card.
  await drag(page, [60, peekTop + 28], [60, peekTop - 32]);
  expect(await page.locator('#sheetSpot.open:not(.peek)').count()).toBe(1);

  const { width, height } = PHONE.viewport;
  // Upright first, then the same phone on its side.
  for (const viewport of [PHONE.viewport, { width: height, height: width }]) {
    await page.setViewportSize(viewport);
    // The card is unfolded when the loop begins, so the first tap folds it and the second unfolds
    // it, which leaves it ready for the other orientation.
    for (const form of ['.peek', ':not(.peek)']) {
      await shell.settled();
      await page.tap('#spotUp');
      await shell.settled();
      expect(await page.locator(`#sheetSpot.open${form}`).count()).toBe(1);
    }
  }
});

test("on a phone, one tap opens the menu beside a spot's card", async ({ open }) => {
  const page = await open(PHONE);
  const shell = await shellIn(page);
  await shell.open('sheetSpot');
  await page.tap('#scrim', { position: { x: 200, y: 60 } });
  await shell.settled();
  // The card is open but the menu is not, and the button has to tell the two apart.
  expect(await page.getAttribute('#menuBtn', 'aria-expanded')).toBe('false');
  await page.tap('#menuBtn');
  expect((await shell.state()).open).toBe('sheetMenu');
  const unfold = async () => {
    await shell.open('sheetSpot');
    await shell.settled();
    await page.tap('#spotUp');
    await shell.settled();
    expect(await page.locator('#sheetSpot:not(.peek)').count()).toBe(1);
  };
  await unfold();
  // Tapped by coordinates, so the touch goes to whatever lies on top there; page.tap would insist
  // on hitting the button itself.
  await page.touchscreen.tap(32, 32); // where its button is seen over the unfolded card
  expect((await shell.state()).open).toBe('sheetMenu');

  await unfold();
  const [x, y] = await page.evaluate(() => {
    const body = document.querySelector('#sheetSpot > .sheet-body')!;
    body.innerHTML = '<button type="button">Wildspitze</button><div style="height: 2000px"></div>';
    const link = body.querySelector('button')!;
    link.addEventListener('click', () => link.classList.add('pressed'));
    // Scrolls until the button is 100 pixels below the window's top: one that was at 500 needs a
    // scroll of 400. The tall block after it makes that much scrolling possible. Its place is
    // measured again afterwards, since the scroll has moved it.
    body.scrollTop = link.getBoundingClientRect().top - 100;
    const box = link.getBoundingClientRect();
    return [box.x + box.width / 2, box.y + box.height / 2];
  });
  await page.touchscreen.tap(x, y); // on the map, under which the card has scrolled its button
  // The tap counts as one beside the card: it folds the card and does not press the button that is
  // scrolled out of sight there.
  expect(await page.locator('#sheetSpot.peek').count()).toBe(1);
  expect(await page.locator('#sheetSpot .pressed').count()).toBe(0);
});

test("the phone's layers sheet stays where a finger leaves it", async ({ open }) => {
  const page = await open(PHONE);
  const shell = await shellIn(page);
  await page.tap('#ctlLayers');
  await shell.settled();
  const sheet = page.locator('#sheetLayers');
  const height = async () => Math.round((await sheet.boundingBox())!.height);
  const peek = await height();
  const pull = async (dy: number) => {
    const { y } = (await sheet.boundingBox())!;
    // Taken 20 pixels below wherever the sheet's top is now, so that pulls can follow one another.
    await drag(page, [120, y + 20], [120, y + 20 + dy]);
    await shell.settled();
  };
  await pull(-50);
  // Pulled up by 50, it stays exactly 50 higher.
  expect(await height()).toBe(peek + 50);
  await pull(45);
  // 45 of the 50 pixels back leave it 5 above its first height, near enough to settle there.
  expect(await height()).toBe(peek);
  // Down by two fifths of its height, the sheet closes.
  await pull(peek * 0.4);
  expect((await shell.state()).open).toBe('');
});

test("a phone's sheet with a tour has three heights, on whose lowest the day stands, and no pull closes it", async ({
  open,
}) => {
  const page = await open(PHONE);
  const shell = await shellIn(page);
  await shell.open('sheetMeasure');
  await page.evaluate(() => {
    document.getElementById('measureBody')!.innerHTML = '<div class="tv">Wildspitze</div>';
  });
  const sheet = page.locator('#sheetMeasure');
  const heightNow = async () => {
    await shell.settled();
    return Math.round((await sheet.boundingBox())!.height);
  };
  const pull = async (dy: number) => {
    const { y } = (await sheet.boundingBox())!;
    await drag(page, [120, y + 20], [120, y + 20 + dy]);
    return heightNow();
  };
  // The entries are awaited in order, each pull starting where the last one ended. From 350 up by
  // 300 gives 650, which settles at 658; down by 300 gives 358, which settles at 350; down by 340
  // would leave 10, and the sheet stops at 62.
  expect([await heightNow(), await pull(-300), await pull(300), await pull(340)]).toEqual([
    350, 658, 350, 62,
  ]);
  const bottomOf = async (part: string) => {
    const { y, height } = (await page.locator(part).boundingBox())!;
    return y + height;
  };
  // The lowest sheet begins at 844 - 62 = 782, so the bar ends 10 pixels above it.
  expect([await bottomOf('#bar'), await bottomOf('#ctlLocate')]).toEqual([772, 640]);

  // Days lie over it for a moment, and leave it as it was.
  const { entries } = await shell.state();
  for (const close of [() => page.click('#sheetDates .x'), () => page.goBack()]) {
    await page.click('#datePill'); // so soon after a pull, browsers make no click of a finger's tap
    await shell.settled();
    // The sheet gives way while the days are open, but keeps its height for when they close.
    expect(await sheet.isVisible()).toBe(false);
    await close();
    expect(await heightNow()).toBe(62);
    expect((await shell.state()).open).toBe('sheetMeasure');
  }
  // Opening the days twice has added one entry, not two, since the second took the place of the
  // one left ahead.
  expect((await shell.state()).entries).toBe(entries + 1);

  // The keyboard can raise the sheet too, from the lowest height to the middle one.
  await page.locator('#tourRow').press('Enter');
  expect(await heightNow()).toBe(350);
  // Though no pull closes this sheet, back does.
  await page.goBack();
  await expect.poll(async () => (await shell.state()).open).toBe('');
});

test("a tablet's panel of a measured line is pulled straight down, with the ground behind it", async ({
  open,
}) => {
  const page = await open({ viewport: { width: 820, height: 1180 }, hasTouch: true });
  const shell = await shellIn(page);
  await shell.open('sheetMeasure');
  await shell.settled();
  const placeOf = async (id: string) => {
    const { x, y } = (await page.locator(id).boundingBox())!;
    return [x, y];
  };
  const [, top] = await placeOf('#sheetMeasure');
  // The finger goes 40 pixels sideways and 50 down. The sheet follows only the 50, and the ground
  // behind it moves by the same amount, which can be seen only before the finger lifts.
  await drag(page, [120, top! + 20], [160, top! + 70], async () => {
    await expect.poll(() => placeOf('#sheetMeasure')).toEqual([0, top! + 50]);
    expect(await placeOf('#dockFrost')).toEqual([0, 50]);
  });
  await shell.settled();
  // 50 pixels are not enough to close it, so it returns to its place; the 70 below are enough.
  expect(await placeOf('#sheetMeasure')).toEqual([0, top]);
  await drag(page, [120, top! + 20], [160, top! + 90]);
  expect((await shell.state()).open).toBe('');
});

test('a narrowed window gets the layout of phones, open sheets and all', async ({ open }) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  // The rows exist once and move between two parents, so the parent's id tells which layout is in
  // force.
  const rowsIn = () =>
    page.evaluate(() => document.getElementById('overlayRows')!.parentElement!.id);
  await page.click('#menuBtn');
  expect(await rowsIn()).toBe('goodiesPop');
  await page.setViewportSize(PHONE.viewport);
  await expect.poll(rowsIn).toBe('lpGoodies');
  // The menu stays open through the change and gains the scrim, which it lacks in a wide window.
  expect(await shell.state()).toMatchObject({ open: 'sheetMenu', scrim: 'on clear' });
  // Names make room for the map's controls there, not for sheets.
  const top = await page.evaluate(() => document.getElementById('sheetMenu')!.offsetTop);
  // The second number of a box is its top, so no box may begin where the sheet does.
  expect((await shell.labelRoom())!.map((box) => box[1])).not.toContain(top);
});

test('the scale shows on a flat map alone, with no names under it', async ({ open }) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  // A map that is not flat has no scale, which scaleAt answers with null.
  expect(await shell.scaleAt(0)).toBeNull();
  expect(await shell.scaleAt(1)).toBe('4 km');
  const { x, y, width, height } = (await page.locator('#scale').boundingBox())!;
  // The measured position and size are turned into the corners that the room is given in.
  expect(await shell.labelRoom()).toContainEqual([x, y, x + width, y + height]);
  expect(await page.locator('body.map2d').count()).toBe(1);
});

test('names keep clear of the download pill while it shows', async ({ open }) => {
  const page = await open(DESKTOP);
  const shell = await shellIn(page);
  const isPillClear = () => isClear(page, shell, '#pill');
  expect(await isPillClear()).toBe(false);
  // A download that is over within two frames never brings up the pill, so short ones do not make
  // it flash.
  expect(await shell.downloadShortly()).toBe(false);
  await shell.beginDownload('snow');
  await expect.poll(isPillClear).toBe(true);
  // Its text grows with what it tells of, and the scale lifts it.
  await shell.beginDownload('places of the whole range');
  await shell.scaleAt(1);
  // Waits for the longer text first, as the room has to fit the pill at its new width.
  await expect.poll(() => page.locator('#pillText').textContent()).toContain('whole range');
  await expect.poll(isPillClear).toBe(true);
  const topOfPill = (await page.locator('#pill').boundingBox())!.y;
  const toast = (await page.locator('#toast').boundingBox())!;
  // The toast ends above the pill even after the scale has lifted the pill.
  expect(toast.y + toast.height).toBeLessThan(topOfPill);
  // Both downloads have to end before the pill goes and the names get its room back.
  await shell.endDownload('snow');
  await shell.endDownload('places of the whole range');
  await expect.poll(isPillClear).toBe(false);
});

test('on a phone, names keep clear of the search and of a spot that grows', async ({ open }) => {
  const page = await open(PHONE);
  const shell = await shellIn(page);
  // Set before the sheet opens, so that the card appears in its small form.
  await page.evaluate(() => document.getElementById('sheetSpot')!.classList.add('peek'));
  await shell.open('sheetSpot');
  await shell.settled();
  const isSpotClear = () => isClear(page, shell, '#sheetSpot');
  await expect.poll(isSpotClear).toBe(true);
  // Grown by style alone, with no call to the shell, so the room has to follow the element's
  // actual size.
  await page.evaluate(() => {
    document.querySelector<HTMLElement>('#sheetSpot')!.style.minHeight = '360px';
  });
  await expect.poll(isSpotClear).toBe(true);
  // The controls have moved up with it.
  await expect.poll(() => isClear(page, shell, '#ctlNorth')).toBe(true);
  // Shown directly as well, without the shell being told.
  await page.evaluate(() => {
    document.getElementById('search')!.hidden = false;
  });
  await expect.poll(() => isClear(page, shell, '#search')).toBe(true);
});
