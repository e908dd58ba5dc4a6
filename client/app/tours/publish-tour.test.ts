import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { newRoute } from '../../route/document/new-route.ts';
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
      const own = { ok: true, slug: 'ridge-2', url: 'https://site.example/tour/ridge-2' };
      return json(sent.length > 1 ? own : { ...own, secret: 'abc' });
    },
  };
  const tour = newRoute({ title: 'Ridge' });
  const links = [await publishTour(parts, 'ridge', tour), await publishTour(parts, 'other', tour)];
  await publishTour(parts, 'ridge', newRoute({ title: 'Ridge' }));

  expect(new Set(links)).toEqual(new Set(['https://site.example/tour/ridge-2']));
  const [first, again, another] = sent.map((text) => JSON.parse(text));
  expect(first).toEqual({ slug: 'ridge', tour });
  expect(again).toEqual({ slug: 'ridge-2', secret: 'abc', tour });
  expect(another.secret).toBeUndefined();
  expect(JSON.stringify(tour)).not.toContain('abc');
});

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
