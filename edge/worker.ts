// The request handler in front of the site's bucket. It keeps nothing between requests.
import { TAG_HEADER, tag } from './answers.ts';
import type { Bucket } from './bucket.ts';
import { PREV, route } from './route.ts';
import { handleApi } from './tours.ts';

export interface EdgeEnv {
  TOUR_BUCKET?: Bucket;
}

/** Where an answer may lie, and how it is tagged then. */
type Choice = readonly [path: string, as: Parameters<typeof tag>[1]];

/** Reads the published objects; the platform's `fetch` when deployed. */
export type Origin = (request: Request) => Promise<Response>;

export async function handle(request: Request, env: EdgeEnv, origin: Origin): Promise<Response> {
  const url = new URL(request.url);
  if (url.pathname === '/api/tour' || url.pathname === '/api/tours') {
    return handleApi(request, env, url);
  }
  if (request.method !== 'GET' && request.method !== 'HEAD') return origin(request);

  const read = (path: string) => {
    const address = new URL(path, url.origin);
    return origin(new Request(address, request));
  };
  /** The first path that is published; the last one's 404 otherwise. */
  async function firstOf(...choices: readonly Choice[]): Promise<Response> {
    let answer = new Response(null, { status: 404 });
    for (const [path, as] of choices) {
      await answer.body?.cancel(); // left unread, it would hold its connection
      answer = tag(await read(path), as);
      if (answer.status !== 404) break;
    }
    return answer;
  }
  const redirect = (to: string) =>
    new Response(null, {
      status: 301,
      headers: {
        location: to + url.search,
        'cache-control': 'no-cache',
        [TAG_HEADER]: 'redirect',
      },
    });
  /** The page that is published for the folder. The map's own finds its code only from the folder above. */
  async function pageOf(folder: string, ...choices: readonly Choice[]): Promise<Response> {
    const answer = await firstOf(...choices);
    if (answer.status !== 404) return answer;
    await answer.body?.cancel();
    return redirect(folder.replace(/[^/]*\/+index\.html$/, ''));
  }

  const decision = route(url.pathname);
  switch (decision.kind) {
    case 'pass':
      return tag(await origin(request), 'pass');
    case 'shell':
      return firstOf(['/index.html', 'shell']);
    case 'folder':
      return pageOf(decision.path, [decision.path, 'folder']);
    case 'prev-shell':
      return firstOf([`/${PREV}/index.html`, 'prev'], ['/index.html', 'prev-live']);
    case 'prev-file':
      return firstOf([`/${PREV}${decision.path}`, 'prev'], [decision.path, 'prev-live']);
    case 'prev-folder':
      return pageOf(
        `/${PREV}${decision.path}`,
        [`/${PREV}${decision.path}`, 'prev'],
        [decision.path, 'prev-live'],
      );
    case 'redirect':
      return redirect(decision.to);
  }
}
