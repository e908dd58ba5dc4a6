// The first data requests, which leave before any module has loaded, and how the start takes them over.

export interface EarlyRequest {
  /** As it was asked for; may be relative to the page. */
  readonly url: string;
  /** When, by the device's clock: the code that takes the answer may come much later. */
  readonly askedMs: number;
  /** The phone app's offline store puts its own answer here. */
  p: Promise<Response>;
}

/** An entry is deleted when it is taken. */
export interface EarlyRequests {
  current?: EarlyRequest;
  currentBeta?: EarlyRequest;
  terrain?: EarlyRequest;
}

interface EarlyRoots {
  readonly DATA_LIVE: string;
  readonly DATA_BETA: string | undefined;
  readonly TERRAIN: string;
}

declare global {
  var __early: EarlyRequests | undefined;
}

/** A request that hangs is given up and made anew; sooner where two manifests are compared. */
export const manifestDeadline = ({ DATA_BETA }: Pick<EarlyRoots, 'DATA_BETA'>): AbortSignal =>
  AbortSignal.timeout(DATA_BETA ? 12_000 : 30_000);

function ask(url: string, options?: RequestInit): EarlyRequest {
  const p = fetch(url, options);
  // Whoever takes the answer sees the failure; one that nobody takes is no fault of the page.
  p.catch(() => {});
  return { url, askedMs: Date.now(), p };
}

export function requestEarly(roots: EarlyRoots): EarlyRequests {
  const manifest = (root: string) =>
    ask(`${root}/current.json`, { cache: 'no-cache', signal: manifestDeadline(roots) });
  return {
    current: manifest(roots.DATA_LIVE),
    ...(roots.DATA_BETA && { currentBeta: manifest(roots.DATA_BETA) }),
    terrain: ask(`${roots.TERRAIN}/index.json`),
  };
}

/** The early answer to exactly this address, once. */
export function takeEarly(
  name: keyof EarlyRequests,
  url: string,
  early: EarlyRequests | undefined = globalThis.__early,
  base: string = document.baseURI,
): Promise<Response> | undefined {
  const entry = early?.[name];
  if (!early || !entry || new URL(entry.url, base).href !== new URL(url, base).href) {
    return undefined;
  }
  delete early[name];
  return entry.p;
}
