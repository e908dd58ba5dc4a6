// The one place where the page's requests meet the copies on the phone.
import { FILE_MARK } from '../../core/net/copy-marks.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import { classify, type HeaderSource } from '../index/cache-rules.ts';
import { LinkMonitor } from '../index/link-monitor.ts';
import { type Copies, type Copy, createCopies } from './copies/copies.ts';
import { addressOf, createNetwork, type Network, signalOf } from './network/network.ts';
import { networkUrlFor } from './network/network-address.ts';
import { createRefusals } from './refusals.ts';
import { createRevalidation, type RevalidationEnv } from './revalidation.ts';
import type { StoreEnv } from './store-env.ts';

const FORCE_KEY = 'velmora.offline.force';
/** So long a request waits until the phone has told what it holds. */
const LOAD_MS = 10_000;
/** So long a request waits for the network alone where there is a copy. */
const PATIENCE_MS = 4000;

export interface OfflineStoreEnv extends StoreEnv, Pick<RevalidationEnv, 'tell'> {
  readonly plugin: FindPlugin;
  /** The web view's own. */
  readonly fetch: typeof globalThis.fetch;
  isOnline(): boolean;
  /** As the web view judges the link, such as "2g". */
  effectiveType(): string | null;
  /** The page's address asks for the test mode. */
  readonly isForced: boolean;
}

export interface Answered {
  readonly status: number;
  readonly headers: HeaderSource;
}

/** A copy's bytes, as the page and its workers get them. */
export interface CopyBody {
  readonly status?: number;
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly headers: Readonly<Record<string, string>>;
}

/** What a view has asked for. */
export interface Recording {
  readonly asked: number;
  readonly fromPhone: number;
  /** Addresses that went to the network, or were refused. */
  readonly missing: readonly string[];
}

export interface OfflineStore {
  readonly copies: Copies;
  readonly network: Network;
  readonly link: LinkMonitor;
  readonly linkPoor: boolean;
  /** The phone shows bars, and nothing comes. */
  readonly isLinkDead: boolean;
  /** The phone plays that it has no network. */
  readonly forced: boolean;
  setForced(isOn: boolean): void;
  /** What the test mode refused, by kind. */
  readonly refusedBy: ReadonlyMap<string, number>;
  /** From the phone's copies or the network. */
  fetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
  /** Takes over a request that left before the store was there. */
  adopt(asked: string, early: Promise<Response>): Promise<Response>;
  /** The phone's copy, or what the test mode says without one; null for a request that the network may answer. */
  answerFor(url: string): Promise<CopyBody | null>;
  /** Any copy, after the network has failed. */
  rescue(url: string): Promise<CopyBody | null>;
  /** Notes from now on what is asked for, for developers. The answer ends it. */
  record(): () => Recording;
  /** Offers an answer's body for the phone. */
  keep(url: string, answer: Answered, body: Uint8Array): void;
  /** The device is online again: all copies are due for a look. */
  forgetFailures(): void;
}

/** Told without a network of a file that a save's download has not found. A worker takes the bytes as its own. */
const notFound = (): CopyBody => ({
  status: 404,
  bytes: new Uint8Array(),
  headers: { 'x-velmora-offline': '1' },
});

export function createOfflineStore(env: OfflineStoreEnv): OfflineStore {
  const { runtime, page, note } = env;
  const copies = createCopies(env);
  const { stats } = copies;
  const network = createNetwork(env);
  const link = new LinkMonitor({ now: runtime.nowMs });
  const { refusedBy, refuse } = createRefusals(note);

  /** Whether an address was answered by the phone, while that is noted. */
  let recorded: Map<string, boolean> | undefined;

  const absolute = (url: string) =>
    URL.canParse(url, page.base) ? new URL(url, page.base).href : url;
  const isForced = () => env.isForced || runtime.local.read(FORCE_KEY) === '1';
  const isCutOff = () => isForced() || !env.isOnline();
  const isLinkPoor = () =>
    link.isPoor({
      onLine: env.isOnline(),
      effectiveType: env.effectiveType(),
      forced: isForced(),
    });
  const revalidation = createRevalidation({
    runtime,
    copies,
    link,
    isCutOff,
    isLinkPoor,
    ask: network.fetch,
    tell(name, detail) {
      env.tell(name, detail);
      if (revalidation.hasNoLink()) for (const look of waiting) look();
    },
  });

  const isLinkDead = () => revalidation.hasNoLink() && isLinkPoor();

  const loading = copies.reload().then(
    () => {},
    (error) => note(`the phone's copies could not be read: ${error}`),
  );
  const tooLong = new Promise<void>((over) => runtime.after(LOAD_MS, over));
  const untilLoaded = async () => {
    if (!copies.isLoaded) await Promise.race([loading, tooLong]);
  };

  async function read({ key, entry, isOther }: Copy, isStandIn: boolean): Promise<CopyBody | null> {
    try {
      const bytes = await copies.read(entry);
      stats.store++;
      copies.touch(key);
      const headers = {
        'content-type': entry.ct ?? 'application/octet-stream',
        'x-velmora-offline': '1',
        ...entry.hdr,
        ...(isStandIn && { 'x-from-sw-cache': '1' }),
        ...(isOther && { [FILE_MARK]: key }),
      };
      return { bytes, headers };
    } catch (error) {
      stats.missing++;
      copies.markUnreadable(key);
      note(`saved copy unreadable, asking the network: ${key} (${error})`);
      return null;
    }
  }

  async function rescue(url: string): Promise<CopyBody | null> {
    // After a single failure the next try may well bring the newer one.
    const copy = copies.find(url, true, isLinkPoor());
    return copy ? read(copy, true) : unpublished(url);
  }

  function unpublished(url: string): CopyBody | null {
    const saves = isCutOff() ? [...copies.index.tours.values()] : [];
    return saves.some(({ missing }) => missing?.includes(url)) ? notFound() : null;
  }

  async function answerFor(url: string, early?: Promise<Response>): Promise<CopyBody | null> {
    await untilLoaded();
    const copy = copies.find(url, isCutOff() || isLinkDead());
    const isStandIn = (found: Copy) => found.isOther || revalidation.hasFailed(found.key);
    const body = copy && (await read(copy, isCutOff() || isStandIn(copy)));
    recorded?.set(url, body !== null);
    // A kept tour leaves some files as they first came, and the map wants them as they are now.
    if (body && !copy.isOther && (copy.entry.mut || classify(url, {}, factsOf(200)).mut)) {
      revalidation.start(url, copy, early);
    }
    if (body || !isForced()) return body;
    const known = unpublished(url);
    if (known) return known;
    stats.failed++;
    throw refuse(url);
  }

  const factsOf = (status: number) => ({ status, base: page.base, pageOrigin: page.origin });

  function keep(url: string, { status, headers }: Answered, body: Uint8Array): void {
    const verdict = classify(url, headers, { ...factsOf(status), bytes: body.length });
    if (verdict.cache) copies.queueWrite(url, body, headers, verdict);
  }

  /** Reads a second copy of the body, so that the answer waits for nothing. */
  function keepLater(url: string, answer: Response, credentials?: RequestCredentials): void {
    const { status, headers } = answer;
    if (!classify(url, headers, { ...factsOf(status), credentials }).cache) return;
    answer
      .clone()
      .arrayBuffer()
      .then((body) => keep(url, { status, headers }, new Uint8Array(body)))
      // Whoever asked for it has the same failure.
      .catch(() => {});
  }

  async function fromNetwork(
    url: string,
    ask: () => Promise<Response>,
    { signal, credentials }: Pick<RequestInit, 'signal' | 'credentials'> = {},
  ): Promise<Response> {
    stats.net++;
    const startedAt = runtime.ticksMs();
    const startMs = () => runtime.ticksMs() - startedAt;
    try {
      const answer = await ask();
      const bytes = Number(answer.headers.get('content-length'));
      link.record({ startMs: startMs(), bytes, ok: answer.status < 500 });
      keepLater(url, answer, credentials);
      return answer;
    } catch (error) {
      // The map gives up many requests as it moves: that tells nothing of the link.
      if (signal?.aborted) throw error;
      link.record({ startMs: startMs(), ok: false });
      const older = await rescue(url);
      if (!older) throw error;
      return responseOf(older);
    }
  }

  /** Asked for before the link had proved dead. */
  const waiting = new Set<() => void>();

  /** From the network, or a copy once that takes long, or an older one once the link has proved dead. */
  async function unlessSilent(url: string, asked: Promise<Response>): Promise<Response> {
    let look = () => {};
    const older = new Promise<Response>((found) => {
      look = () =>
        void answerFor(url).then(
          (copy) => copy && found(responseOf(copy)),
          () => {},
        );
    });
    waiting.add(look);
    const stop = runtime.after(PATIENCE_MS, look);
    try {
      return await Promise.race([asked, older]);
    } finally {
      stop();
      waiting.delete(look);
    }
  }

  return {
    copies,
    network,
    link,
    refusedBy,
    get linkPoor() {
      return isLinkPoor();
    },
    get isLinkDead() {
      return isLinkDead();
    },
    get forced() {
      return isForced();
    },
    setForced(isOn) {
      if (isOn) runtime.local.write(FORCE_KEY, '1');
      else runtime.local.remove(FORCE_KEY);
      copies.tellChange();
    },
    async fetch(input, init) {
      const request = input instanceof Request ? input : undefined;
      const method = init?.method ?? request?.method ?? 'GET';
      const url = absolute(addressOf(input));
      if (method.toUpperCase() !== 'GET' || /^(blob|data):/.test(url)) {
        return env.fetch(input, init);
      }
      const signal = signalOf(input, init);
      signal?.throwIfAborted();
      // Asked for as it is now: a copy only stands in for the network.
      const isAnew = init?.cache === 'reload' && !isCutOff() && !isLinkDead();
      const copy = isAnew ? null : await answerFor(url);
      signal?.throwIfAborted();
      if (copy) return responseOf(copy);
      const credentials = init?.credentials ?? request?.credentials;
      const asked = fromNetwork(url, () => network.fetch(input, init), { signal, credentials });
      const answer = await unlessSilent(url, asked);
      const standIn = answer.status < 500 ? null : await answerFor(url);
      return standIn ? responseOf(standIn) : answer;
    },
    async adopt(asked, early) {
      const url = absolute(asked);
      // On the page's own address the phone app has no data.
      const isMoved = networkUrlFor(url, page) !== url;
      const copy = await answerFor(url, isMoved ? undefined : early);
      if (copy) return responseOf(copy);
      const ask = () => network.fetch(url, { cache: 'no-cache' });
      return fromNetwork(url, () => (isMoved ? ask() : early.catch(ask)));
    },
    answerFor: (url) => answerFor(url),
    rescue,
    record() {
      const own = new Map<string, boolean>();
      recorded = own;
      return () => {
        if (recorded === own) recorded = undefined;
        const missing = [...own.keys()].filter((url) => !own.get(url));
        return { asked: own.size, fromPhone: own.size - missing.length, missing };
      };
    },
    keep,
    forgetFailures: () => revalidation.forget(),
  };
}

const responseOf = ({ status = 200, bytes, headers }: CopyBody): Response =>
  new Response(bytes, { status, statusText: status === 200 ? 'OK' : '', headers });
