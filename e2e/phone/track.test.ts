import { join } from 'node:path';
import { expect, labIn, test } from '../harness.ts';

const { PICTURES } = process.env;

test('a person records a track from the menu, looks at it and deletes it', async ({ open }) => {
  const page = await open({ viewport: { width: 390, height: 844 }, hasTouch: true });
  const lab = await labIn(page);
  const example = lab.load<typeof import('../app/example.page.ts')>('e2e/app/example.page.ts');
  await example.show('#7aa7d8', 'sheetMenu');
  const track = lab.load<typeof import('./track.page.ts')>('e2e/phone/track.page.ts');
  expect(await track.inBrowser()).toBe(false);
  expect(await page.locator('#trackRow').count()).toBe(0);
  expect(await track.inPhone()).toBe(true);

  const go = page.getByRole('switch', { name: 'Record track' });
  const pill = page.locator('#trkPill');
  await go.click();
  await expect.poll(() => pill.textContent()).toBe('waiting for GPS…Stop');
  await track.walk(0, 500, 3000);
  await expect.poll(() => pill.textContent()).toMatch(/^3\.00 km · 0:0\d min · ↑ 0 m/);
  if (PICTURES) await page.screenshot({ path: join(PICTURES, 'track-running.png') });
  await track.showMenu(false);
  if (PICTURES) await page.screenshot({ path: join(PICTURES, 'track-on-map.png') });
  await pill.getByRole('button').click();
  await track.showMenu(true);

  const list = page.locator('#trkList');
  await expect.poll(() => list.textContent()).toMatch(/3\.00 km · 2:00 min · ↑ 0 m · 3 points/);
  expect(await go.getAttribute('aria-checked')).toBe('false');
  expect(await pill.count()).toBe(0);
  await page.locator('#trackRow').scrollIntoViewIfNeeded();
  if (PICTURES) await page.screenshot({ path: join(PICTURES, 'track-kept.png') });
  await list.getByRole('button', { name: 'Show' }).click();
  expect(await track.flown()).toEqual([[11, expect.closeTo(2700, 0)]]);

  page.on('dialog', (dialog) => void dialog.accept());
  await list.getByRole('button', { name: 'delete' }).click();
  await expect.poll(() => list.textContent()).toBe('');
});
