// What the editor tells and asks over the map, on every kind of screen. To look at it oneself:
// PICTURES=folder npm run page -- e2e/editor/panel
import { join } from 'node:path';
import { expect, labIn, test } from '../harness.ts';
import { sizeOf, WINDOWS } from '../windows.ts';

const { PICTURES } = process.env;
const GROUND = 'linear-gradient(#7aa7d8, #e8eef6 40%, #fff)';

test.for(WINDOWS)('at $size in $locale the editor leaves room', async (window, { open }) => {
  const viewport = sizeOf(window);
  const page = await open({ ...window, viewport, reducedMotion: 'reduce' });
  const editor = (await labIn(page)).load<typeof import('./panel.page.ts')>(
    'e2e/editor/panel.page.ts',
  );
  const shot = async (name: string) => {
    if (!PICTURES) return;
    await page.waitForTimeout(1000);
    await page.screenshot({ path: join(PICTURES, `${name}-${window.size}.png`) });
  };
  const isTouch = 'hasTouch' in window;
  const covered = () =>
    page.evaluate(() => {
      const apart =
        '#top > button, #top .status, #legend, #bar, #mapctl, #ctlNorth, #teMapTools, #teFab, #sheetTour, #profileStrip';
      const boxes = [...document.querySelectorAll(apart)]
        .filter((each) => each.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
        .filter((each) => !each.matches('.te-strip > *, .menu-open #menuBtn'))
        .map((each) => ({ id: each.id, ...each.getBoundingClientRect().toJSON() }));
      return boxes.flatMap((a, at) =>
        boxes
          .slice(at + 1)
          .filter(
            (b) =>
              a.left < b.right - 1 &&
              b.left < a.right - 1 &&
              a.top < b.bottom - 1 &&
              b.top < a.bottom - 1,
          )
          .map((b) => `${a.id} lies on ${b.id}`),
      );
    });

  await editor.open(GROUND, 'tour', isTouch);
  await page.locator('.pg-leg').first().waitFor({ state: 'attached' });
  await shot('tour');
  await expect.poll(covered).toEqual([]);
  const tools = page.locator('#teMapTools');
  expect(await tools.evaluate((all) => all.scrollHeight - all.clientHeight)).toBeLessThan(2);

  const head = page.locator('#sheetTour > .sheet-head');
  if (await page.locator('body.te-phone').count()) {
    const { x, y } = (await head.boundingBox())!;
    await page.mouse.move(x + 100, y + 20);
    await page.mouse.down();
    await page.mouse.move(x + 100, y - 240, { steps: 3 });
    await page.mouse.up();
    await expect.poll(() => page.locator('#sheetTour').getAttribute('class')).toContain('te-full');
    await shot('full');
    await expect.poll(covered).toEqual([]);
    const raised = page.locator('#sheetTour:not(.te-line)');
    while (await raised.count()) await head.click({ position: { x: 90, y: 30 } });
  }
  const freeShare = await page.evaluate(() => {
    const middles = Array.from({ length: 50 }, (_, at) => (at + 0.5) / 50);
    const seen = middles.flatMap((y) =>
      middles.map((x) => document.elementFromPoint(x * innerWidth, y * innerHeight)),
    );
    return seen.filter((each) => each?.closest('#view')).length / seen.length;
  });
  expect(freeShare).toBeGreaterThan(0.22);

  await editor.select('B');
  await editor.busy('finding the way…');
  await shot('variant');
  await expect.poll(covered).toEqual([]);

  // Escape leaves the text, and nothing else hears of it.
  const reason = page.locator('.pg-fork-cond');
  await reason.focus();
  const isLeft = await page.evaluate(
    () =>
      new Promise((resolve) => {
        addEventListener('keydown', (event) => resolve(event.defaultPrevented), { once: true });
        document.activeElement?.dispatchEvent(
          new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
        );
      }),
  );
  expect([isLeft, await reason.evaluate((field) => field === document.activeElement)]).toEqual([
    true,
    false,
  ]);

  // Without a route the foot of the window is the map's, and a file can be opened at once.
  await editor.open(GROUND, 'empty', isTouch);
  await shot('empty');
  await expect.poll(covered).toEqual([]);
  expect(await page.locator('#profileStrip').isVisible()).toBe(false);
  const openFile = page.getByText(/^(Open|Öffnen|Ouvrir)\W+$/);
  await openFile.scrollIntoViewIfNeeded();
  const { y, height } = (await openFile.boundingBox())!;
  expect(y + height).toBeLessThanOrEqual(viewport.height);
});

test('on a phone, a finger pulls the sheet up by the profile, and reads along it', async ({
  open,
}) => {
  const page = await open({
    viewport: { width: 390, height: 844 },
    isMobile: true,
    hasTouch: true,
  });
  const editor = (await labIn(page)).load<typeof import('./panel.page.ts')>(
    'e2e/editor/panel.page.ts',
  );
  await editor.open(GROUND, 'tour', true);
  const sheet = page.locator('#sheetTour');
  if (await sheet.and(page.locator('.te-line')).count()) {
    await sheet.locator('> .sheet-head').click({ position: { x: 90, y: 30 } });
  }
  await page.waitForTimeout(500);
  const fingers = await page.context().newCDPSession(page);
  const { x, y } = (await sheet.locator('canvas').first().boundingBox())!;
  const swipe = async (dx: number, dy: number) => {
    const at = (share: number) => [{ x: x + 100 + share * dx, y: y + 100 + share * dy }];
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share?: number) =>
      fingers.send('Input.dispatchTouchEvent', {
        type,
        touchPoints: share === undefined ? [] : at(share),
      });
    await touch('touchStart', 0);
    for (const share of [0.2, 0.4, 0.6, 0.8, 1]) await touch('touchMove', share);
    await touch('touchEnd');
    return sheet.getAttribute('class');
  };
  expect(await swipe(150, -30)).toContain('te-peek');
  expect(await swipe(20, -200)).toContain('te-full');
});

test('who has named the tour goes on by keyboard, and a closed editor takes no focus', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' });
  const editor = (await labIn(page)).load<typeof import('./panel.page.ts')>(
    'e2e/editor/panel.page.ts',
  );
  await editor.open(GROUND, 'tour');
  await page.fill('#teTitle', 'Karhütte');
  await page.keyboard.press('Enter');
  expect(await page.locator('#sheetTour .sheet-head:focus').count()).toBe(1);
  const files = page.locator('.te-files .btn');
  await files.first().focus();
  await editor.select('B');
  expect(await files.first().evaluate((each) => each.matches(':focus'))).toBe(true);
  await page.locator('#teMapTools button').first().focus();
  await editor.close();
  expect(await page.locator('#teMapTools :focus').count()).toBe(0);
});

test('a route comes out from under its profile once it is there, and not again', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' });
  const editor = (await labIn(page)).load<typeof import('./panel.page.ts')>(
    'e2e/editor/panel.page.ts',
  );
  await editor.open(GROUND, 'empty');
  expect([await editor.drawFirst(), await editor.drawFirst()]).toEqual([1, 0]);
});

test('the list tells which lifts run, and only of closed runs', async ({ open }) => {
  const page = await open({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' });
  const editor = (await labIn(page)).load<typeof import('./panel.page.ts')>(
    'e2e/editor/panel.page.ts',
  );
  await editor.open(GROUND, 'tour');
  const told = () => page.locator('.pg-lift').allTextContents();
  expect(await told()).toEqual(['Open.', 'Closed.']);
  await editor.closeOnly('k7');
  expect(await told()).toEqual([expect.stringMatching(/^Closed\./)]);
  await editor.select('B');
  expect(await told(), 'on the way to where B leaves').toEqual(['Closed.']);
  await editor.closeOnly('k8');
  expect(await told(), 'the same lift').toEqual(['Open.']);
});

test('a note is drawn, written, found again, taken back, and told when the editor has closed', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 1280, height: 800 }, reducedMotion: 'reduce' });
  const editor = (await labIn(page)).load<typeof import('./panel.page.ts')>(
    'e2e/editor/panel.page.ts',
  );
  await editor.open(GROUND, 'tour');
  const before = await editor.notesNow();
  const write = async (radiusPx?: number) => {
    await editor.circle(radiusPx);
    await page.locator('#teNoteT').fill('Crevasses');
    if (PICTURES) await page.screenshot({ path: join(PICTURES, 'note-box.png') });
    await page.locator('#teNoteT').press('Enter');
  };
  const told = page.locator('.te-nl.on > .te-nl-text', { hasText: 'Crevasses' });
  await write();
  expect(await editor.notesNow()).toEqual([...before, ['Polygon', 'Crevasses']]);
  expect(await page.locator('#teNoteBox').isHidden()).toBe(true);

  // Paper can't be asked: each sign leads to its text there.
  await page.emulateMedia({ media: 'print' });
  const printed = page.locator('.te-notes > p').nth(before.length);
  expect([await printed.isVisible(), await printed.textContent()]).toEqual([true, 'Crevasses']);
  const sign = page.locator(`.te-nl-sign[data-number="${before.length + 1}"]`);
  expect(await sign.isVisible()).toBe(true);
  await page.emulateMedia({ media: null });

  expect(await editor.tap()).toBe(true);
  await told.waitFor();
  if (PICTURES) await page.screenshot({ path: join(PICTURES, 'note.png') });
  await page.locator('.te-nl.on .link').click();
  await editor.undo();
  expect(await editor.notesNow()).toEqual(before);
  expect(await page.locator('#teNoteBox').isHidden()).toBe(true);

  await write(0);
  await editor.close();
  // Its sign comes to stand at the window's edge.
  const { x: signX } = (await sign.boundingBox())!;
  const width = Math.ceil(signX) + 30;
  await page.setViewportSize({ width, height: 800 });
  expect(await editor.tap()).toBe(true);
  await told.waitFor();
  const { x, width: wide } = (await told.boundingBox())!;
  expect(x + wide).toBeLessThanOrEqual(width);
});
