// Where a request goes. The phone app serves its own copy of the page, and no data beside it.
import { isPageCode } from '../../index/cache-rules.ts';

export interface PagePlace {
  /** What relative addresses start from. */
  readonly base: string;
  readonly origin: string;
  /** The page runs from the phone app's own folder. */
  readonly isOwnCopy: boolean;
  /** The site that the app takes its data and its updates from, without a slash at its end. */
  readonly channel: string;
}

/** Text that is no address stays as it is. */
export function networkUrlFor(url: string, { base, channel, isOwnCopy }: PagePlace): string {
  if (!URL.canParse(url, base)) return url;
  const address = new URL(url, base);
  // Under the app's own scheme all addresses have the same `origin`.
  const { protocol, host } = new URL(base);
  const isElsewhere = address.protocol !== protocol || address.host !== host;
  if (!isOwnCopy || !channel || isElsewhere || isPageCode(address.pathname)) return address.href;
  return channel + address.pathname + address.search;
}
