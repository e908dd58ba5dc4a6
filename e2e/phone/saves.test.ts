import { join } from 'node:path';
import { expect, labIn, siteUrl, test } from '../harness.ts';

const { PICTURES } = process.env;

test('a person keeps a tour, draws an area, and is asked before mobile data is used', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 390, height: 844 }, hasTouch: true });
  const lab = await labIn(page);
  const example = lab.load<typeof import('../app/example.page.ts')>('e2e/app/example.page.ts');
  await example.show('#7aa7d8', 'sheetMenu');
  const saves = lab.load<typeof import('./saves.page.ts')>('e2e/phone/saves.page.ts');
  await saves.start();
  const shot = async (name: string) => {
    if (!PICTURES) return;
    await page.waitForTimeout(500); // a sheet slides in
    await page.screenshot({ path: join(PICTURES, `${name}.png`) });
  };

  const row = page.locator('#offOpen');
  await expect.poll(() => row.textContent()).toBe('Offline1 KB of 2 GB');
  await saves.save('Ridge');
  await expect.poll(saves.lastSaid).toBe('Saved for offline: Ridge (1 KB)');
  await row.click();
  const body = page.locator('#offBody');
  await expect.poll(() => body.textContent()).toMatch(/RidgeTour · 1 KB · forecast of \d+ \w+Open/);
  await shot('saves-panel');

  // A tour is nowhere else: the first press is a slip of the finger.
  const remove = body.getByRole('button', { name: 'Remove Ridge' });
  await remove.click();
  page.once('dialog', (dialog) => void dialog.accept());
  await remove.click();
  await expect.poll(() => remove.count()).toBe(0);

  await saves.connect('cellular');
  await body.getByRole('button', { name: 'Download an area' }).click();
  await shot('saves-draw');
  await page.mouse.move(100, 300);
  await page.mouse.down();
  await page.mouse.move(200, 300);
  await page.mouse.up();
  const card = page.locator('#areaCard');
  await expect
    .poll(() => card.textContent())
    .toMatch(/^Hochjoch, 759 m.*about [\d.]+ [KM]B, \d+ files/);
  await shot('saves-card');
  await card.getByRole('button', { name: 'Download' }).click();

  const question = page.getByRole('alertdialog');
  await expect
    .poll(() => question.textContent())
    .toMatch(/^Hochjoch, 759 mYou are on mobile data\./);
  await shot('saves-question');
  await question.getByRole('button', { name: 'Download now' }).click();
  await expect.poll(saves.lastSaid).toMatch(/^Saved for offline: Hochjoch/);
  expect(await question.count()).toBe(0);
});

test('a mapped tour has its sources with it, until somebody makes it their own', async ({
  lab,
}) => {
  const { reopened } = lab.load<typeof import('./mapped-by.page.ts')>(
    'e2e/phone/mapped-by.page.ts',
  );
  const credit = (link: string) => `${link} (A. Guide, CC BY-SA 3.0)`;
  expect(await reopened('https://www.camptocamp.org/routes/65', 1)).toBe(
    credit(
      '<a href="https://www.camptocamp.org/routes/65" target="_blank" rel="noopener noreferrer">Camptocamp</a>',
    ),
  );
  // Anybody may have written the file.
  expect(await reopened('javascript:alert(1)', 1)).toBe(credit('Camptocamp'));
  expect(await reopened('https://www.camptocamp.org/routes/65', 2)).toBe(null);
});

test('in the phone app all workers of the map read by way of the page', async ({ open }) => {
  const page = await open();
  await page.addInitScript({ path: '.cache/phone/phone.js' });
  await page.goto(`${await siteUrl()}?phone=android`);
  await expect.poll(() => page.workers().length, { timeout: 30_000 }).toBeGreaterThan(1);
  const codes = page.workers().map((worker) => new URL(worker.url()).pathname);
  expect(codes).toEqual(codes.map(() => expect.stringContaining('offline-worker')));
});
