// By chance: whatever somebody has done to the map, a fresh visit to its link shows the same. Walks take a minute or two,
// so `SEEDS` tells how many are wanted. With `PICTURES=/tmp`, both ends of each are kept.
import type { Page } from 'playwright-core';
import { randomFrom } from '../../client/core/fake-runtime.ts';
import { answering, expect, test } from '../harness.ts';
import { sizeOf } from '../windows.ts';

const SEEDS = Number(process.env.SEEDS ?? 0);

const SIZES = ['1280x593', '1000x700', '640x593', '390x844', '844x390'];
const CAMERA_KEYS = [...'wasdqezxxxnro', 'Shift+KeyW', 'Shift+KeyS'];
/** Of layers, days and extras. */
const OTHER_KEYS = [...'1356btttg`ccv', 'Shift+Digit1', 'Shift+Digit2', 'Shift+Digit5'];

/** Of 255: so much may a square of the picture be off, and all of them together. Finer ground from near by stays. */
const SQUARE_OFF = 30;
const MEAN_OFF = 5;

/** Each does one thing to the page, and answers with its name. */
function handsOn(page: Page, random: () => number) {
  const one = <Item>(list: readonly Item[]) => list[Math.floor(random() * list.length)]!;
  return {
    async camera() {
      const key = one(CAMERA_KEYS);
      await page.keyboard.press(key, { delay: 600 * random() });
      return key;
    },
    async other() {
      const key = one(OTHER_KEYS);
      await page.keyboard.press(key);
      return key;
    },
    async drag() {
      const { width, height } = page.viewportSize()!;
      const reach = () =>
        [width * (0.3 + 0.4 * random()), height * (0.3 + 0.4 * random())] as const;
      const button = one(['left', 'right'] as const);
      await page.mouse.move(...reach());
      await page.mouse.down({ button });
      await page.mouse.move(...reach(), { steps: 8 });
      await page.mouse.up({ button });
      return `${button} drag`;
    },
    async resize() {
      const size = one(SIZES);
      await page.setViewportSize(sizeOf({ size }));
      return size;
    },
    async loseContext() {
      const context = await page.evaluateHandle(() =>
        brelkan.renderer.getContext().getExtension('WEBGL_lose_context'),
      );
      await context.evaluate((it) => it?.loseContext());
      await page.waitForTimeout(1000 * random());
      await context.evaluate((it) => it?.restoreContext());
      return 'lost context';
    },
  };
}

async function wander(page: Page, random: () => number): Promise<string> {
  const { camera, other, drag, resize, loseContext } = handsOn(page, random);
  const hands = [camera, camera, other, other, other, drag, resize, loseContext];
  const done: string[] = [];
  for (let left = 8 + 17 * random(); left > 0; left--) {
    done.push(await hands[Math.floor(random() * hands.length)]!());
    await page.waitForTimeout(1500 * random() ** 2);
  }
  return done.join(', ');
}

async function rest(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  await page.mouse.move(1, page.viewportSize()!.height / 2);
  await page.evaluate(() => brelkan.view.settled({ quietMs: 2500, timeoutMs: 60_000 }));
}

/** What the page says, and what can be pressed. */
const said = (page: Page) =>
  page.evaluate(() => {
    const isSeen = (element: HTMLElement) =>
      element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
    const { S } = brelkan;
    const texts = ['legend', 'bar', 'topleft', 'top'].map((id) => {
      const element = document.getElementById(id)!;
      return isSeen(element) ? element.textContent.replace(/\s+/g, ' ').trim() : '';
    });
    const buttons = [...document.querySelectorAll<HTMLButtonElement>('button[id]')]
      .filter(isSeen)
      .map(({ id, ariaPressed }) => `${id} ${ariaPressed ?? ''}`);
    return { day: S.rows[S.dateIdx]?.date, layers: [S.layer, S.terrain], texts, buttons };
  });

/** The mean colours of the ground's squares of 40 pixels. Names keep their places, and depend on the way. */
async function squares(page: Page, name: string): Promise<number[]> {
  await page.evaluate(() => {
    const bare = new CSSStyleSheet();
    bare.replaceSync('body > :not(#view), body > :not(#view) * { visibility: hidden !important }');
    document.adoptedStyleSheets.push(bare);
  });
  const { PICTURES } = process.env;
  const path = PICTURES && `${PICTURES}/walk-${name}.png`;
  const bytes = [...(await page.screenshot({ path }))];
  return page.evaluate(async (bytes) => {
    const picture = await createImageBitmap(new Blob([new Uint8Array(bytes)]));
    const [width, height] = [Math.ceil(innerWidth / 40), Math.ceil(innerHeight / 40)];
    const context = new OffscreenCanvas(width, height).getContext('2d')!;
    context.imageSmoothingQuality = 'high';
    context.drawImage(picture, 0, 0, width, height);
    return [...context.getImageData(0, 0, width, height).data];
  }, bytes);
}

test.skipIf(!SEEDS).for(Array.from({ length: SEEDS || 1 }, (_, seed) => seed))(
  'after walk %i the map shows what its link shows',
  { retry: 0 },
  async (seed, { site }) => {
    const random = randomFrom(seed);
    const open = async (path: string, size: { width: number; height: number }) => {
      const page = await site(path, {
        isDrawn: true,
        isFrosted: false,
        viewport: size,
        deviceScaleFactor: 0.5,
      });
      await answering(page);
      return page;
    };
    const start = `#snow,alps,@46.95_11.1,d${3 + Math.floor(13 * random())}k,t${Math.floor(70 * random())},v2`;
    const walked = await open(start, sizeOf({ size: SIZES[seed % SIZES.length]! }));
    const steps = await wander(walked, random);
    await rest(walked);
    const fresh = await open(new URL(walked.url()).hash, walked.viewportSize()!);
    await rest(fresh);
    expect(await said(walked), steps).toEqual(await said(fresh));

    // The link rounds the view.
    const view = await walked.evaluate(() => {
      const { camera, controls } = brelkan;
      return { from: camera.position.toArray(), to: controls.target.toArray() };
    });
    await fresh.evaluate(({ from, to }) => {
      const { camera, controls } = brelkan;
      camera.position.fromArray(from);
      controls.target.fromArray(to);
      controls.update();
      controls.dispatchEvent({ type: 'change' });
    }, view);
    await rest(fresh);
    const [a, b] = [await squares(walked, `${seed}-end`), await squares(fresh, `${seed}-fresh`)];
    const off = a.map((value, at) => Math.abs(value - b[at]!));
    expect(Math.max(...off), steps).toBeLessThan(SQUARE_OFF);
    expect(off.reduce((sum, each) => sum + each, 0) / off.length, steps).toBeLessThan(MEAN_OFF);
  },
);
