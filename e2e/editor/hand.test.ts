/*
 * Paints and writes in the tour editor with mouse and keyboard, then checks what the document
 * holds. Two of the tests ask what becomes of unfinished work, a stroke or a note, when another
 * tour takes the place of the one being edited. Each test opens its own page through `openEditor`;
 * within a test the tours follow one another in the same editor, so later steps build on earlier
 * ones.
 */
import type { Page } from 'playwright-core';
import { expect, labIn, test } from '../harness.ts';
import type { Coming } from './hand.page.ts';

const OTHERS: readonly Coming[] = ['file', 'draft', 'search', 'spot', 'clear'];
/**
 * `undo` is kept apart because it brings an earlier tour back; the test of notes calls it after
 * each of the others.
 */
const WAYS: readonly Coming[] = [...OTHERS, 'undo'];

async function openEditor(page: Page) {
  const lab = await labIn(page);
  const editor = lab.load<typeof import('./hand.page.ts')>('e2e/editor/hand.page.ts');
  await editor.open();
  return { page, editor };
}

/**
 * Paints with Space held, from (500, 300) to (700, 380). `meanwhile` runs at (600, 340) with the
 * button still down, so whatever it changes is followed by more moves and the release of the same
 * stroke.
 */
async function paint(page: Page, meanwhile = async () => {}): Promise<void> {
  await page.mouse.move(500, 300);
  await page.keyboard.down('Space');
  await page.mouse.down();
  await page.mouse.move(600, 340, { steps: 4 });
  await meanwhile();
  await page.mouse.move(700, 380, { steps: 4 });
  await page.mouse.up();
  await page.keyboard.up('Space');
}

test('the chosen brush paints, also once its stroke is taken back, and another tour begins with A', async ({
  open,
}) => {
  const { page, editor } = await openEditor(await open({ viewport: { width: 1000, height: 700 } }));
  const brushes: string[] = [];
  const paintOn = async () => {
    await paint(page);
    brushes.push(await editor.lastBrush());
  };
  // Sent to the button itself, because the canvas is laid over the window and a mouse click could
  // land on that.
  await page.locator('.te-add').dispatchEvent('click');
  await paintOn();
  // Takes the stroke away, but must not take back the choice of B.
  await page.keyboard.press('Control+z');
  await paintOn();
  await editor.come('search');
  await paintOn();
  expect(brushes).toEqual(['B', 'B', 'A']);
});

test('a stroke that begins or ends on a name does so at its place, and one that crosses it goes on', async ({
  open,
}) => {
  const { page, editor } = await openEditor(await open({ viewport: { width: 1000, height: 700 } }));
  type Point = readonly [x: number, y: number];
  async function tipsOf(begin: Point, ...way: Point[]) {
    await page.mouse.move(...begin);
    await page.keyboard.down('Space');
    await page.mouse.down();
    for (const at of way) await page.mouse.move(...at, { steps: 8 });
    await page.mouse.up();
    await page.keyboard.up('Space');
    return editor.lastTips();
  }
  const far: Point = [600, 500];
  const name: Point = [850, 370];
  const hut: Point = [850, 400];
  const beyond: Point = [900, 200];
  // The name gives the hut's place, 30 px lower: (850, 370) becomes (850, 400).
  expect(await tipsOf(far, name)).toEqual([far, hut]);
  expect(await tipsOf(name, far)).toEqual([hut, far]);
  // The name is only passed on the way, so the stroke must end at its last point and not stay
  // caught at the hut.
  expect(await tipsOf(far, name, beyond)).toEqual([far, beyond]);
});

test('a stroke that is under way when another tour comes is not painted on that one', async ({
  open,
}) => {
  const { page, editor } = await openEditor(await open({ viewport: { width: 1000, height: 700 } }));
  const stroke = async (meanwhile = async () => {}) => {
    await paint(page, meanwhile);
    return editor.painted();
  };
  // Without an interruption first, to show that this movement does leave a stroke.
  expect(await stroke()).toBe(1);
  const left: Partial<Record<Coming, number>> = {};
  for (const way of WAYS) left[way] = await stroke(() => editor.come(way));
  expect(left).toEqual(Object.fromEntries(WAYS.map((way) => [way, 0])));
});

test('what is being written of a tour stays with it when another one comes, it is saved or the page is put away', async ({
  open,
}) => {
  const { page, editor } = await openEditor(await open({ viewport: { width: 1000, height: 700 } }));
  // Ends without Enter or Save, so the text is still being written when the next step comes.
  const write = async (text: string) => {
    await editor.beginNote();
    await page.mouse.move(500, 300);
    await page.mouse.down();
    await page.mouse.move(600, 340, { steps: 4 });
    await page.mouse.up();
    await page.keyboard.type(text);
  };
  for (const way of OTHERS) {
    await write(way);
    await editor.come(way);
    expect(await editor.written()).toEqual([]);
    // Returns to the tour the note was written on, so the notes add up from one round to the next.
    await editor.come('undo');
  }
  await write('cornice');
  expect(await editor.download()).toContain('cornice');
  await write('wind');
  await editor.putAway();
  expect(await editor.written()).toEqual([...OTHERS, 'cornice', 'wind']);
  // The note is kept when the page is put away, yet its field stays open: more typing turns wind
  // into wind slab and adds no second note.
  await page.keyboard.type(' slab');
  await page.keyboard.press('Enter');
  expect(await editor.written()).toEqual([...OTHERS, 'cornice', 'wind slab']);
});

test('the space key presses what the keys have reached in a note and over the editor', async ({
  open,
}) => {
  const { page, editor } = await openEditor(await open({ viewport: { width: 1000, height: 700 } }));
  await editor.beginNote();
  await page.mouse.move(500, 300);
  await page.mouse.down();
  await page.mouse.move(600, 340, { steps: 4 });
  await page.mouse.up();
  await page.keyboard.type('cornice');
  // Space is also the key held for painting, so on a focused button it has to press that button
  // instead.
  await page.getByRole('button', { name: 'Save', exact: true }).focus();
  await page.keyboard.press('Space');
  expect(await editor.written()).toEqual(['cornice']);

  await editor.come('search');
  await page.getByRole('button', { name: 'Open…' }).dispatchEvent('click');
  await page.locator('dialog .lrow').first().focus();
  await page.keyboard.press('Space');
  // The tour with the note comes back from the list some time after the key press, hence the
  // polling.
  await expect.poll(editor.written).toEqual(['cornice']);
});
