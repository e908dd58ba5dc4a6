/*
 * Opens the page at four addresses and checks that its content security policy blocks an inline
 * event handler in markup added later.
 */
import { expect, siteUrl, test } from '../harness.ts';

test('markup that slips into the page runs no script, whatever address opened it', async ({
  open,
}) => {
  const site = await siteUrl();
  // The same server under another host name, which to a browser is another origin.
  const phone = `${site.replace('127.0.0.1', 'localhost')}?phone=android`;
  for (const address of [site, `${site}_prev/`, `${site}tour/some-tour`, phone]) {
    const page = await open();
    await page.goto(address, { waitUntil: 'domcontentloaded' });
    const end = await page.evaluate(
      () =>
        new Promise<string>((resolve) => {
          // Whichever happens first settles the promise; a later resolve has no effect.
          Object.assign(globalThis, { hasRun: () => resolve('it ran') });
          const markup = document
            .createRange()
            .createContextualFragment('<img src onerror="hasRun()">');
          markup.firstChild!.addEventListener('securitypolicyviolation', (event) => {
            event.stopPropagation(); // any other one is a fault of the page
            resolve('blocked');
          });
          document.body.append(markup);
        }),
    );
    // The address stands on both sides so that a failure names it.
    expect([address, end]).toEqual([address, 'blocked']);
    await page.close();
  }
});
