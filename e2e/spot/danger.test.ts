import { answering, expect, test } from '../harness.ts';

test('a tapped slope says that its danger is not known while the link is weak, and tells it in the open card after', async ({
  site,
}) => {
  const page = await site('?lon=11.05&lat=46.95&d=3000', {
    viewport: { width: 390, height: 664 },
    isMobile: true,
    hasTouch: true,
  });
  await page.route(/\/desk[^/]*\.js/, (route) => route.abort());
  await page.route(/\/avalanche\/[\d-]+\.json/, (route) => route.fulfill({ status: 503 }));
  await answering(page);
  await page.touchscreen.tap(195, 230);
  const said = () => page.locator('#spotBody').innerText({ timeout: 60_000 });
  await expect.poll(said, { timeout: 90_000 }).toContain('Avalanche danger unknown');

  await page.unroute(/\/desk[^/]*\.js/);
  await expect.poll(said, { timeout: 90_000 }).toMatch(/bulletin for .* could not be read/);

  await page.unroute(/\/avalanche\/[\d-]+\.json/);
  await expect.poll(said, { timeout: 90_000 }).toMatch(/^Danger level · Main ridge west/);
}, 360_000);

test('who hears the map is told the danger of a slope first, and anew on another day', async ({
  site,
}) => {
  const page = await site('?lon=11.05&lat=46.95&d=3000', {
    viewport: { width: 1000, height: 700 },
  });
  await answering(page);
  const session = await page.context().newCDPSession(page);
  async function described(): Promise<string> {
    const { root } = await session.send('DOM.getDocument');
    const card = { nodeId: root.nodeId, selector: '#readout' };
    const { nodeId } = await session.send('DOM.querySelector', card);
    const { nodes } = await session.send('Accessibility.getPartialAXTree', { nodeId });
    return nodes.find(({ role }) => role?.value === 'dialog')?.description?.value ?? '';
  }
  await page.keyboard.press('i');
  await expect
    .poll(described, { timeout: 60_000 })
    .toMatch(/^Danger level · Main ridge west .*depth/);

  await page.keyboard.press('v');
  await expect
    .poll(() => page.locator('#dayStatus').textContent())
    .toMatch(/^Tomorrow · Thu 21 Jan/);
  const heard = page.locator('#readout [aria-live=polite]');
  await expect
    .poll(() => heard.innerText(), { timeout: 60_000 })
    .toMatch(/^Danger level .* Tomorrow/);
}, 240_000);

test('the fold of a slope opens into view, and the next slope begins with its danger', async ({
  site,
}) => {
  const page = await site('#avalanche,@46.9_11.12,d6k,t40,v2', {
    viewport: { width: 1000, height: 700 },
  });
  await answering(page);
  const card = page.locator('#readout');
  const slopeAt = async (x: number, y: number) => {
    await page.mouse.click(x, y, { button: 'right' });
    await card.getByText('Slope risk').waitFor({ timeout: 60_000 });
  };
  const scrolled = () => card.locator('.card-body').evaluate(({ scrollTop }) => scrollTop);
  await slopeAt(800, 380);
  await card.locator('summary').press('Enter');
  await expect.poll(scrolled).toBeGreaterThan(0);
  await slopeAt(880, 300);
  expect(await scrolled()).toBe(0);
}, 240_000);
