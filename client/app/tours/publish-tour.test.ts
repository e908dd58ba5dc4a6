/*
 * Runs publishTour against a fake store and a fetcher that notes each request body, so a test can
 * compare what was sent with what the site answered before. The store carries slug and secret from
 * one call to the next, which makes the order of the calls part of each test. The last test goes
 * through the failures and the words that the reader gets for them.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { exampleTour } from '../../route/document/example-tour.ts';
import { newRoute } from '../../route/document/new-route.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { publishTour } from './publish-tour.ts';

const json = (body: object, status = 200) => new Response(JSON.stringify(body), { status });

test('a tour that is shared again keeps its link, and its secret stays on the device', async () => {
  const { local } = fakeRuntime();
  const sent: string[] = [];
  const parts = {
    address: '/api/tour',
    local,
    async fetcher(_: string, { body }: RequestInit) {
      sent.push(String(body));
      return json({ ok: true, slug: 'ridge-2', url: 'https://site.example/tour/ridge-2' });
    },
  };
  const tour = exampleTour();
  // The same tour twice, then one with another id. All three wish for 'ridge', but the second
  // sends 'ridge-2', because the slug from the first answer was kept under the tour's id.
  for (const each of [tour, tour, newRoute()]) {
    expect(await publishTour(parts, 'ridge', each)).toBe('https://site.example/tour/ridge-2');
  }

  const [first, again, another] = sent.map((text) => JSON.parse(text));
  const { secret } = first;
  expect(first).toEqual({ slug: 'ridge', secret: expect.stringMatching(/^[\da-f-]{36}$/), tour });
  expect(again).toEqual({ slug: 'ridge-2', secret, tour });
  expect(another.slug).toBe('ridge');
  expect(another.secret).not.toBe(secret);
  // The secret lives beside the tour in the store: written into the document, it would travel with
  // every copy.
  expect(JSON.stringify(tour)).not.toContain(secret);
});

test('two groups that are led the same way have a link each', async () => {
  const { local } = fakeRuntime();
  const sent: { slug: string; secret: string }[] = [];
  const fetcher = async (_: string, { body }: RequestInit) => {
    const { slug, secret } = JSON.parse(String(body));
    sent.push({ slug, secret });
    // Numbers the slugs by request: the first tour gets 'ridge-1' and the second 'ridge-2', so a
    // later request shows whose entry it was built from.
    return json({ ok: true, slug: `${slug}-${sent.length}`, url: 'https://site.example/tour' });
  };
  const [ben, dora] = [exampleTour(), exampleTour()];
  const publish = (tour: TourDocument) =>
    publishTour({ address: '/api/tour', local, fetcher }, 'ridge', tour);
  await publish(ben);
  await publish(dora);
  // A changed text must not make it another tour, since the kept entry is found by id alone.
  dora.velmora.description = 'Meet at 5:30';
  await publish(dora);
  await publish(ben);
  const [first, second, changed, again] = sent;
  expect(second.secret).not.toBe(first.secret);
  expect(changed).toEqual({ slug: 'ridge-2', secret: second.secret });
  expect(again).toEqual({ slug: 'ridge-1', secret: first.secret });
});

test('a site that makes up the secret itself is answered with that one', async () => {
  const sent: string[] = [];
  const parts = {
    address: '/api/tour',
    local: fakeRuntime().local,
    async fetcher(_: string, { body }: RequestInit) {
      sent.push(JSON.parse(String(body)).secret);
      return json({ ok: true, slug: 'a', url: 'https://site.example/tour/a', secret: 'its own' });
    },
  };
  const tour = newRoute();
  await publishTour(parts, 'a', tour);
  await publishTour(parts, 'a', tour);
  // The first request carried a secret drawn on the device; the one in the answer has replaced it
  // in the store.
  expect(sent[1]).toBe('its own');
});

// A 400 passes on the site's own words, while a 503 drops them for general ones. A body that is no
// JSON and an answer without a url both fail despite status 200, and a rejected fetch is put into
// words too.
test.each([
  [async () => json({ ok: false, error: 'tour has no legs' }, 400), 'tour has no legs'],
  [async () => json({ ok: false, error: 'no storage' }, 503), 'not answering properly'],
  [async () => new Response('<html>'), 'could not be read'],
  [async () => json({ ok: true, slug: 'a' }), 'could not be read'],
  [async () => Promise.reject(new TypeError('Failed to fetch')), 'no connection'],
])('says why a tour was not shared', async (fetcher, words) => {
  const parts = { address: '/api/tour', local: fakeRuntime().local, fetcher };
  await expect(publishTour(parts, 'ridge', newRoute())).rejects.toThrow(words);
});
