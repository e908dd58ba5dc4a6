import { expect, test } from '../harness.ts';

test('a saved answer stands in for a failed read, but not for a withdrawn file', async ({
  lab,
}) => {
  const { ask, savedJson } = lab.load<typeof import('./netcache.page.ts')>(
    'e2e/core/netcache.page.ts',
  );
  let answer: { status: number; body: string } | 'silence' = { status: 200, body: '{"day":1}' };
  await lab.page.route('**/answer.json', (route) => {
    if (answer !== 'silence') return route.fulfill(answer);
    return undefined;
  });
  const url = '/answer.json';
  expect(await ask(url)).toEqual({ json: { day: 1 }, cached: false });
  expect(await savedJson(url)).toEqual({ day: 1 });

  answer = { status: 503, body: '' };
  const copy = { json: { day: 1 }, cached: true };
  expect(await ask(url)).toEqual({ ...copy, words: 'the service is not answering properly' });
  answer = { status: 200, body: '<html>' };
  expect(await ask(url)).toEqual({ ...copy, words: 'it could not be read' });
  answer = 'silence';
  expect(await ask(url, { timeout: 50 })).toEqual({ ...copy, words: 'the connection is too slow' });
  await lab.page.context().setOffline(true);
  expect(await ask(url, { timeout: 50 })).toEqual({ ...copy, words: 'no connection' });
  await lab.page.context().setOffline(false);

  answer = { status: 404, body: '' };
  expect(await ask(url, { fallback404: true })).toEqual({ ...copy, words: 'not published' });
  expect(await ask(url)).toEqual({ status: 404, words: 'not published' });
  answer = { status: 503, body: '' };
  expect(await ask(url)).toEqual({ status: 503, words: 'the service is not answering properly' });
});

test('a group keeps its newest answers', async ({ lab }) => {
  const { ask, savedJson, savedUnder } = lab.load<typeof import('./netcache.page.ts')>(
    'e2e/core/netcache.page.ts',
  );
  await lab.page.route('**/weather?*', (route) => route.fulfill({ body: '{}' }));
  const urls = [1, 2, 3, 4].map((place) => `/weather?${place}`);
  for (const url of urls) {
    await ask(url, { group: '/weather', keep: 3 });
    await savedJson(url);
  }
  await expect.poll(() => savedUnder(urls)).toEqual(urls.slice(1));
});
