// Answers that the handler shapes itself bear a header that says how.

export type EdgeTag = 'pass' | 'shell' | 'folder' | 'prev' | 'prev-live' | 'redirect' | 'api';

export const TAG_HEADER = 'x-velmora-edge';

export function tag(response: Response, value: EdgeTag): Response {
  const tagged = new Response(response.body, response);
  tagged.headers.set(TAG_HEADER, value);
  return tagged;
}

export function jsonRes(value: unknown, status = 200): Response {
  return jsonText(JSON.stringify(value), status);
}

/** For JSON that is stored as text already. */
export function jsonText(body: BodyInit | null, status = 200): Response {
  return new Response(body, {
    status,
    headers: {
      'content-type': 'application/json; charset=utf-8',
      'cache-control': 'no-cache',
    },
  });
}
