// Looks on the network whether a copy that may change has changed, after it has answered.
import { setSiteClock } from '../../core/days/site-clock.ts';
import { readPieces, sentOf } from '../../core/net/fetches.ts';
import { type Link, watchSilence } from '../../core/net/silence.ts';
import type { LinkMonitor } from '../index/link-monitor.ts';
import type { Copies, Copy } from './copies/copies.ts';
import type { StoreEnv } from './store-env.ts';

/** Half as long as for other files: by the list of forecasts a dead link is told. */
const SILENCE_MS = 15_000;
const PAUSE_MS = 60_000;
const AT_ONCE = 2;

export interface RevalidationEnv extends Pick<StoreEnv, 'runtime'> {
  readonly copies: Copies;
  readonly link: LinkMonitor;
  /** Neither offline nor in test mode. */
  isCutOff(): boolean;
  isLinkPoor(): boolean;
  ask(url: string, init: RequestInit): Promise<Response>;
  /** An event of the page. */
  tell(name: 'velmora:offline-fresh' | 'velmora:offline-reval', detail: object): void;
}

export interface Revalidation {
  /** `early` is a request for the same address that is under way. */
  start(url: string, copy: Copy, early?: Promise<Response>): void;
  /** The copy stands in for a network that didn't answer. */
  hasFailed(key: string): boolean;
  /** A list of forecasts, which are asked for before all else, got no answer, and nothing else has since. */
  hasNoLink(): boolean;
  /** After a time without a network all are due again. */
  forget(): void;
}

/** All that is shown depends on it, and it is small. */
const isManifest = (key: string): boolean => key.endsWith('/current.json');

/** The danger may have risen since the evening before. The regions' outlines are large, and can wait. */
const isBulletin = (key: string): boolean => /^~\/avalanche\/.+-\d\d\.json$/.test(key);

const isSame = (a: Uint8Array, b: Uint8Array): boolean =>
  a.length === b.length && a.every((byte, i) => byte === b[i]);

function untilAborted<Value>(promise: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
    promise.then(resolve, reject);
  });
}

export function createRevalidation(env: RevalidationEnv): Revalidation {
  const { copies, link, runtime } = env;
  const { stats } = copies;
  const running = new Set<string>();
  /** A start reads many files at once, and each gets its turn. */
  const waiting = new Map<string, () => void>();
  const askedAt = new Map<string, number>();
  const failed = new Set<string>();
  /** Of all looks: on a slow link some bring nothing while they wait for their turn. */
  const heardOf: Link = { heardMs: Number.NEGATIVE_INFINITY };
  let hasNoLink = false;

  function start(url: string, copy: Copy, early?: Promise<Response>): void {
    const { key } = copy;
    // Whoever looks for a dead link's end asks more often.
    const isRecent =
      !failed.has(key) && runtime.nowMs() - (askedAt.get(key) ?? -Infinity) < PAUSE_MS;
    if (env.isCutOff() || running.has(key) || isRecent) return;
    const begin = () => {
      running.add(key);
      void revalidate(url, copy, early).then(startNext);
    };
    if (isManifest(key) || isBulletin(key)) begin();
    else {
      waiting.set(key, begin);
      startNext();
    }
  }

  /** Until the first answer of a start has come, nobody knows how good its link is. */
  function startNext(): void {
    for (const [key, begin] of waiting) {
      if (running.size >= AT_ONCE || env.isLinkPoor()) return;
      waiting.delete(key);
      begin();
    }
  }

  async function ask(url: string, signal: AbortSignal, early?: Promise<Response>) {
    const startedAt = runtime.ticksMs();
    const again = () => env.ask(url, { cache: 'no-cache', signal });
    const answer = await untilAborted(early ? early.catch(again) : again(), signal);
    hasNoLink = false;
    const startMs = runtime.ticksMs() - startedAt;
    const bytes = Number(answer.headers.get('content-length'));
    link.record({ startMs, bytes, ok: answer.status < 500 });
    return answer;
  }

  /** Tells whether the copy is another one now. */
  async function compare(copy: Copy, answer: Response, heard: () => void): Promise<boolean> {
    const fresh = await readPieces(answer, heard);
    const old = await copies.read(copy.entry).catch(() => null);
    if (old && isSame(old, fresh)) return false;
    const type = answer.headers.get('content-type') ?? copy.entry.ct ?? 'application/json';
    await copies.change(copy, fresh, type);
    return true;
  }

  async function revalidate(url: string, copy: Copy, early?: Promise<Response>): Promise<void> {
    const { key } = copy;
    const { signal, heard, end } = watchSilence(SILENCE_MS, null, runtime, heardOf);
    const askedMs = runtime.nowMs();
    let answer: Response | undefined;
    try {
      answer = await ask(url, signal, early);
      if (answer.status >= 500) throw new Error(`HTTP ${answer.status}`);
      // The page reads the copy, which tells no time. When an early request has left is not known here.
      const sent = isManifest(key) && answer.ok && !early && sentOf(answer.headers);
      if (sent) setSiteClock([askedMs, runtime.nowMs()], sent);
      const isChanged = answer.ok && (await untilAborted(compare(copy, answer, heard), signal));
      failed.delete(key);
      // One that has changed bears its own time, unless the phone was too full for it.
      if (answer.ok && !isChanged) copies.confirm(copy);
      stats.revalOk++;
      if (isChanged) {
        stats.revalChanged++;
        env.tell('velmora:offline-fresh', { key, url });
      }
      const status = answer.ok ? {} : { status: answer.status };
      env.tell('velmora:offline-reval', { key, url, ok: true, ...status });
    } catch (error) {
      if (!answer) {
        link.record({ ok: false });
        hasNoLink ||= isManifest(key);
      }
      failed.add(key);
      stats.revalFailed++;
      env.tell('velmora:offline-reval', { key, url, ok: false, error: String(error) });
    } finally {
      end();
      askedAt.set(key, runtime.nowMs());
      running.delete(key);
    }
  }

  return {
    start,
    hasFailed: (key) => failed.has(key),
    hasNoLink: () => hasNoLink,
    forget() {
      askedAt.clear();
      failed.clear();
      hasNoLink = false;
    },
  };
}
