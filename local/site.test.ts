import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { gunzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { verifyFileHash } from '../client/phone/code/snapshot-plan.ts';
import { folderBucket } from './folder-bucket.ts';
import { type LocalServer, listen } from './http.ts';
import { createSite } from './site.ts';

const root = mkdtempSync(join(tmpdir(), 'site-'));
const folders = {
  page: join(root, 'page'),
  world: join(root, 'world'),
  published: join(root, 'published'),
};
let server: LocalServer;

beforeAll(async () => {
  const files = {
    'secret.txt': 'secret',
    'page/index.html': '<head><!-- services --></head>',
    'page/app-files.json': '{"id":"a","files":{"index.html":["",0]}}',
    'page/js/main.js': 'script '.repeat(100),
    'page/.hidden.txt': 'secret',
    'world/data/ten.nq.gz': '0123456789',
    'world/data/empty.json': '',
    'world/tour/index.json': '[{"slug":"sample"}]',
    'world/tour/sample.tour': '{}',
  };
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
  }
  symlinkSync(root, join(root, 'world/data/link'), 'junction'); // a link that Windows lets anybody make
  server = await listen(createSite(folders, { aerial: '</script>$&' }), 0);
});

afterAll(async () => {
  await server.close();
  rmSync(root, { recursive: true });
});

/** As sent: `fetch` would tidy the path and unpack the answer. */
function ask(path: string, headers = {}, method = 'GET') {
  return new Promise<{ status?: number; headers: Record<string, unknown>; body: Buffer }>(
    (resolve, reject) => {
      const asked = request({ port: server.port, path, headers, method }, async (answer) => {
        const pieces: Buffer[] = [];
        for await (const piece of answer) pieces.push(piece);
        resolve({
          status: answer.statusCode,
          headers: answer.headers,
          body: Buffer.concat(pieces),
        });
      });
      asked.on('error', reject).end();
    },
  );
}

test.each([
  '/none.json',
  '/data/none',
  '/data/',
  '/data/link/secret.txt',
  '/.hidden.txt',
  '/data/../../secret.txt',
  '/data/%2e%2e/%2e%2e/secret.txt',
  '/data/..%2f..%2fsecret.txt',
  '/data/..%5c..%5csecret.txt',
  '/data/%00.json',
  '/data/%ff.json',
])('%s is not there', async (path) => {
  const { status, body } = await ask(path);
  expect([status, body.toString()]).toEqual([404, 'no such file']);
});

test.each([
  ['bytes=2-4', 206, '234', 'bytes 2-4/10'],
  ['bytes=7-', 206, '789', 'bytes 7-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=8-99', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=0-1,4-5', 200, '0123456789', undefined],
])('the range %s is answered with %i', async (range, status, text, contentRange) => {
  const answer = await ask('/data/ten.nq.gz', { range, 'accept-encoding': 'gzip' });
  expect(answer.body.toString()).toBe(text);
  expect(answer).toMatchObject({ status });
  expect(answer.headers['content-range']).toBe(contentRange);
  expect(answer.headers['content-encoding']).toBeUndefined();
});

test('files can be asked for their head, and whether they changed', async () => {
  const head = await ask('/data/ten.nq.gz', {}, 'HEAD');
  expect(head).toMatchObject({ status: 200, headers: { 'content-length': '10' } });
  expect(head.body).toHaveLength(0);
  const known = { 'if-none-match': head.headers.etag };
  expect((await ask('/data/ten.nq.gz', known)).status).toBe(304);
  expect((await ask('/data/empty.json')).status).toBe(200);
});

test('a host that no address can have is refused', async () => {
  expect((await ask('/', { host: 'a:b@c' })).status).toBe(400);
});

test('a visitor who leaves before the answer is no fault', async () => {
  const told = vi.spyOn(console, 'error').mockReturnValue();
  const late = await listen(async () => {
    visitor.destroy();
    await pause(100);
    return new Response('late');
  }, 0);
  const visitor = request({ port: late.port }).on('error', () => {});
  visitor.end();
  await pause(300);
  await late.close();
  expect(told).not.toHaveBeenCalled();
  told.mockRestore();
});

test('the page names the outside services, and its scripts come packed', async () => {
  const page = await ask('/serles');
  const [, record = ''] = /<script [^>]*id="services">(.*?)<\/script>/.exec(`${page.body}`) ?? [];
  expect(JSON.parse(record)).toEqual({ aerial: '</script>$&' });
  const script = await ask('/js/main.js', { 'accept-encoding': 'gzip' });
  expect(gunzipSync(script.body).toString()).toBe('script '.repeat(100));
});

test('a tour published here joins the sample’s own, with the headers of its storage', async () => {
  const answer = await fetch(`${server.origin}/api/tour`, {
    method: 'POST',
    body: JSON.stringify({
      type: 'FeatureCollection',
      velmora: { title: 'Habicht' },
      features: [
        {
          properties: { velmora: 'leg' },
          geometry: {
            coordinates: [
              [11, 47],
              [11, 48],
            ],
          },
        },
      ],
    }),
  });
  expect(await answer.json()).toMatchObject({ ok: true, url: `${server.origin}/tour/habicht` });
  const list = JSON.parse(`${(await ask('/api/tours')).body}`);
  expect(list.map(({ slug }: { slug: string }) => slug)).toEqual(['habicht', 'sample']);
  expect((await ask('/tour/habicht.tour')).headers).toMatchObject({
    'content-type': 'application/json',
    'content-encoding': 'identity',
    'cache-control': 'no-cache',
  });
});

test('of those who write an object at the same moment, one succeeds', async () => {
  const bucket = folderBucket([join(root, 'raced')]);
  const race = async (condition: HeadersInit) => {
    const onlyIf = new Headers(condition);
    const puts = await Promise.all(
      ['a', 'b', 'c'].map((text) => bucket.put('x', text, { onlyIf })),
    );
    return puts.filter(Boolean).length;
  };
  expect(await race({ 'if-none-match': '*' })).toBe(1);
  const { httpEtag = '' } = (await bucket.get('x')) ?? {};
  await bucket.put('x', 'another');
  expect(await race({ 'if-match': httpEtag })).toBe(0);
});

test('a folder lists its objects page after page', async () => {
  const bucket = folderBucket([join(root, 'many'), folders.world]);
  for (const name of ['a', 'b', 'c/d', 'e']) await bucket.put(`tour/${name}.tour`, name);
  await bucket.put('other/f.tour', 'f');
  const keys: string[] = [];
  let cursor: string | undefined;
  do {
    const page = await bucket.list({ prefix: 'tour/', limit: 2, cursor });
    expect(page.objects.length).toBeLessThanOrEqual(2);
    keys.push(...page.objects.map(({ key }) => key.slice(5)));
    cursor = page.truncated ? page.cursor : undefined;
  } while (cursor);
  expect(keys).toEqual(['a.tour', 'b.tour', 'c/d.tour', 'e.tour', 'index.json', 'sample.tour']);
  await expect(bucket.put('../out', '')).rejects.toThrow();
});

test('the list of the build tells of the page as it is served', async () => {
  const [page, list] = await Promise.all([ask('/index.html'), ask('/app-files.json')]);
  const { id, files } = JSON.parse(list.body.toString());
  const [sha, size] = files['index.html'];
  expect(id).toBe('a');
  expect(await verifyFileHash(new Uint8Array(page.body), sha, size)).toMatchObject({ ok: true });
});
