import { expect, test } from '../harness.ts';

test('a ski pass is found and chosen by keys alone, and drawn while pistes are on', async ({
  lab,
}) => {
  const { about, build, heard, spoken, switchPistes } = lab.load<
    typeof import('./ski-pass.page.ts')
  >('e2e/extras/ski-pass.page.ts');
  const { keyboard } = lab.page;
  await build();
  await keyboard.press('Tab');
  expect(await spoken()).toEqual(['Show all']);
  await keyboard.press('ArrowDown');
  const passes = [
    'Tyrol · Austria',
    'Hochgurgl Card',
    'Bavaria · Germany',
    'Zugspitz Card',
    'Other',
    'Lifts without scannerslifts without scanners',
  ];
  expect(await spoken()).toEqual(['Show all', '> Show all', ...passes]);
  await keyboard.press('ArrowUp');
  expect((await spoken()).at(-1)).toMatch(/^> Lifts/);
  await keyboard.press('Escape');
  expect([await spoken(), await heard()]).toEqual([['Show all'], []]);

  await keyboard.type('austria hoch');
  expect(await spoken()).toEqual(['austria hoch', 'Tyrol · Austria', '> Hochgurgl Card']);
  await keyboard.press('Enter');
  expect([await spoken(), await heard()]).toEqual([
    ['Hochgurgl Card'],
    ['drawn by Hochgurgl Card'],
  ]);
  await keyboard.type('Ischgl');
  expect((await spoken())[1]).toBe('No ski pass matches “Ischgl”');
  await keyboard.press('Tab');
  await expect.poll(spoken).toEqual(['Hochgurgl Card']);
  await keyboard.press('Escape');
  expect(await heard()).toEqual(['sheet closed']);

  await switchPistes(false);
  await lab.page.click('[role=combobox]');
  await lab.page.getByRole('option', { name: 'Lifts without' }).click();
  expect([await about(), await heard()]).toEqual([
    'Switch on Ski areas & pistes to see which lifts are drawn normally.',
    ['drawn as ever'],
  ]);
  await switchPistes(true);
  expect(await heard()).toEqual(['drawn by Lifts without scanners']);
  await lab.page.click('[role=combobox]');
  await lab.page.getByRole('option', { name: 'Show all' }).click();
  expect(await heard()).toEqual(['drawn as ever']);
});
