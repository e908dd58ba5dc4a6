// Runs in the page: a read as its caller sees it, in plain data.
import {
  failWords,
  getJSON,
  type JsonRequest,
  type ReadFailure,
  saved,
} from '../../client/core/net/netcache.ts';

export async function ask(url: string, options?: JsonRequest) {
  try {
    const { json, cached, error } = await getJSON(url, options);
    return { json, cached, ...(error && { words: failWords(error) }) };
  } catch (error) {
    const { status, words } = error as ReadFailure;
    return { status, words };
  }
}

/** Saving runs behind the answer: wait for its end. */
export async function savedJson(url: string) {
  for (let tries = 0; tries < 50; tries++) {
    const copy = await saved(url);
    if (copy) return copy.json;
    await new Promise((resolve) => setTimeout(resolve, 10));
  }
  return undefined;
}

export async function savedUnder(urls: string[]) {
  const copies = await Promise.all(urls.map((url) => saved(url)));
  return urls.filter((_, index) => copies[index]);
}
