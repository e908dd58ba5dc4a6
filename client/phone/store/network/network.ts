// Asks the network: through the web view, or through the phone where a host refuses web views.
import type { FindPlugin } from '../../bridge/plugin-types.ts';
import { type NativeAnswer, nativeHttpFetch, responseOf } from './native-http.ts';
import { networkUrlFor, type PagePlace } from './network-address.ts';

export interface NetworkEnv {
  readonly page: PagePlace;
  readonly plugin: FindPlugin;
  /** The web view's own. */
  readonly fetch: typeof globalThis.fetch;
  isOnline(): boolean;
  note(text: string): void;
}

export interface Network {
  fetch(input: RequestInfo | URL, init?: RequestInit): Promise<Response>;
  /** Past the web view, for an address that it has just failed to read or is known to refuse. */
  native(url: string): Promise<NativeAnswer>;
  /** The web view isn't even asked. */
  isRefused(url: string): boolean;
  /** A host that has answered the web view once is never taken for one that refuses it. */
  noteAnswer(url: string): void;
}

const hostOf = (url: string): string => (URL.canParse(url) ? new URL(url).host : '');

export const addressOf = (input: RequestInfo | URL): string =>
  input instanceof Request ? input.url : String(input);

export const signalOf = (input: RequestInfo | URL, init: RequestInit = {}) =>
  init.signal ?? (input instanceof Request ? input.signal : undefined);

export function createNetwork(env: NetworkEnv): Network {
  const refusing = new Set<string>();
  const answering = new Set<string>();
  const hasNative = () => env.plugin('Http') !== null;

  function noteAnswer(url: string): void {
    const host = hostOf(url);
    if (answering.has(host)) return;
    answering.add(host);
    refusing.delete(host);
    env.note(`${host}: WebView fetch`);
  }

  async function native(url: string, init?: RequestInit): Promise<NativeAnswer> {
    const answer = await nativeHttpFetch(env.plugin, url, init);
    const host = hostOf(url);
    if (!answering.has(host) && !refusing.has(host)) {
      refusing.add(host);
      env.note(`${host}: refuses the WebView, native HTTP from now on`);
    }
    return answer;
  }

  const isRefused = (url: string) => refusing.has(hostOf(url)) && hasNative();

  return {
    isRefused,
    noteAnswer,
    native,
    async fetch(input, init) {
      const asked = addressOf(input);
      const url = networkUrlFor(asked, env.page);
      if (isRefused(url)) return responseOf(await native(url, init));
      const isMoved = url !== asked;
      const target = isMoved && input instanceof Request ? new Request(url, input) : url;
      try {
        const answer = await env.fetch(isMoved ? target : input, init);
        noteAnswer(url);
        return answer;
      } catch (error) {
        const isWanted = !signalOf(input, init)?.aborted;
        if (!isWanted || !env.isOnline() || !hasNative()) throw error;
        return responseOf(await native(url, init));
      }
    },
  };
}
