/*
 * Checks translation, number format and the change of language in a page opened with a German
 * locale. That page is not the lab's own, so its module is called through the window's callModule.
 */
import { expect, test } from '../harness.ts';

test('the page speaks the browser’s language, and another at a press', async ({ open, lab }) => {
  void lab;
  const page = await open({ locale: 'de-DE' });
  const url = lab.page.url();
  await page.goto(`${url}?debug=1#snow`);
  const run = (name: string, ...args: string[]) =>
    page.evaluate(
      (call) =>
        (window as unknown as { callModule(call: unknown): Promise<unknown> }).callModule(call),
      ['/e2e/core/language.page.ts', name, args],
    );
  const install = (markup: string) => run('install', markup);
  const markup =
    '<button aria-label="close">\n  Reference   length: <b>end</b> </button><svg><title>Menu</title></svg><p>Habicht</p>';
  // Three spaces inside the phrase do not keep it from being found, and the line break before it
  // stays.
  expect(await install(markup)).toEqual({
    text: '<button aria-label="schließen">\n  Referenzlänge: <b>Ende</b> </button><svg><title>Menu</title></svg><p>Habicht</p>',
    lang: 'de-AT',
    pills: 'ENDEFRITES',
  });
  expect(await run('depths')).toEqual(['9,1 d', '1 d = 2,54 cm · Freedom Units']);
  // The French texts are announced at an address that yields none, so a press on FR ends in the
  // pills' callback.
  await install('<meta name="texts" lang="fr" content="/gone.json">');
  await page.getByText('FR', { exact: true }).click();
  await page.getByText('no texts').waitFor();
  // A press on IT loads the page anew, so the wait starts together with the click.
  await Promise.all([page.waitForEvent('load'), page.getByText('IT', { exact: true }).click()]);
  expect(await install('<p>Menu</p><p>Snow</p>')).toMatchObject({
    lang: 'it-IT',
    text: '<p>Menu</p><p>Neve</p>',
  });
  expect(page.url()).toBe(`${url}?debug=1#snow`);
});
