import { expect, labIn, test } from '../harness.ts';

const PIXEL = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64');

const widthOf = (picture: HTMLElement | SVGElement) => (picture as HTMLImageElement).naturalWidth;

test('the times of a webcam are pulled along, and its sheet down until it closes', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 390, height: 844 }, hasTouch: true });
  const asked: string[] = [];
  let isOffline = true;
  // It writes once an hour.
  await page.route('**/webcam/**', (route) => {
    const [, name = ''] = /eisgrat\/(.+)\.jpg/.exec(route.request().url()) ?? [];
    asked.push(name);
    const isThere = !isOffline && !/30_/.test(name);
    return route.fulfill(
      isThere ? { contentType: 'image/gif', body: PIXEL } : { status: 404, body: '' },
    );
  });
  const lab = await labIn(page);
  await lab.load<typeof import('./webcam-card.page.ts')>('e2e/extras/webcam-card.page.ts').open();
  const caption = page.locator('.cam-head small');
  expect(await caption.textContent()).toBe('live now');
  const offline = page.getByText('this webcam is offline right now');
  await offline.waitFor();
  isOffline = false;
  await page.getByText('live', { exact: true }).click();
  await expect.poll(() => page.locator('.cam-picture img').evaluate(widthOf)).toBe(1);
  expect(await offline.isVisible()).toBe(false);
  expect(asked.splice(0)).toEqual(['current/400', 'current/400']);

  const noon = page.getByText('12:00', { exact: true });
  isOffline = true;
  await page.context().setOffline(true);
  await noon.click();
  await page.getByText('Webcams need a network connection').waitFor();
  isOffline = false;
  await page.context().setOffline(false);
  await noon.click();
  await expect.poll(() => page.locator('.cam-picture img').evaluate(widthOf)).toBe(1);
  await page.getByText('live', { exact: true }).click();
  await expect.poll(() => caption.textContent()).toBe('live now');
  asked.length = 0;

  const times = await page.locator('.cam-times').boundingBox();
  if (!times) throw new Error('no strip');
  const [x, y] = [times.x + 4, times.y + times.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  // Four times are 68 pixels each.
  await page.mouse.move(x + 8, y);
  await page.mouse.move(x + 4 * 68, y);
  await page.mouse.up();
  await expect.poll(() => caption.textContent()).toBe('11:00 · 20 Jan · Innsbruck time');
  await expect
    .poll(() => page.locator('.cam-times :disabled').allTextContents())
    .toEqual(['11:30']);
  expect(asked).toEqual(['2027/01/20/1130_la', '2027/01/20/1100_la']);

  const card = page.locator('#ovCard');
  const heightPx = async () => (await card.boundingBox())?.height ?? 0;
  const fullPx = await heightPx();
  await page.locator('.cam-grab').tap();
  const lowPx = await heightPx();
  expect(lowPx).toBeLessThan(fullPx - 100);
  await page.locator('.cam-grab').tap();
  expect(await heightPx()).toBe(fullPx);

  const finger = await page.context().newCDPSession(page);
  const touch = (type: string, top: number) =>
    finger.send('Input.dispatchTouchEvent', {
      type: type as 'touchStart',
      touchPoints: type === 'touchEnd' ? [] : [{ x: 195, y: top }],
    });
  const from = (await card.boundingBox())?.y ?? 0;
  await touch('touchStart', from + 10);
  for (const share of [0.3, 0.6, 0.9]) await touch('touchMove', from + 10 + share * fullPx);
  await touch('touchEnd', 0);
  await expect.poll(() => card.count()).toBe(0);
});

test('a live picture is renewed for whoever comes back to it, or tells its time', async ({
  open,
}) => {
  const page = await open({ viewport: { width: 700, height: 600 } });
  let isBroken = false;
  const asked: string[] = [];
  await page.route('**/webcam/**', (route) => {
    asked.push(new URL(route.request().url()).pathname.split('/').pop()!);
    return route.fulfill(
      isBroken ? { status: 404, body: '' } : { contentType: 'image/gif', body: PIXEL },
    );
  });
  const lab = await labIn(page);
  const card = lab.load<typeof import('./webcam-card.page.ts')>('e2e/extras/webcam-card.page.ts');
  await card.open();
  const picture = page.locator('.cam-picture img');
  const caption = page.locator('.cam-head small');
  await expect.poll(() => picture.evaluate(widthOf)).toBe(1);

  isBroken = true;
  await card.comeBack(60);
  await expect.poll(() => asked).toEqual(['400.jpg', '400.jpg']);
  expect(await caption.textContent()).toBe('13:20 · 20 Jan · Innsbruck time');
  expect(await picture.evaluate(widthOf)).toBe(1);

  isBroken = false;
  await card.comeBack(60);
  await expect.poll(() => caption.textContent()).toBe('live now');

  await page.getByText('14:00', { exact: true }).click();
  await card.comeBack(60);
  expect(await caption.textContent()).toBe('14:00 · 20 Jan · Innsbruck time');
});
