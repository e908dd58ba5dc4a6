// Questions to routers that many sites share: some are busy for minutes, and never say so.

const LONGEST_MS = 30_000;

/** Rejects for any answer but a good one, and for none. */
export async function askRouter(
  name: string,
  url: string,
  fetch: typeof globalThis.fetch,
): Promise<unknown> {
  const response = await fetch(url, { signal: AbortSignal.timeout(LONGEST_MS) });
  if (!response.ok) throw new Error(`${name} ${response.status}`);
  return response.json();
}
