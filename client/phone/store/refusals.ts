// In test mode: what the page asked for that isn't on the phone.
import { outsideAddresses } from '../index/outside-addresses.ts';

const MOST_NOTED = 40;

/** Pictures by their host and zoom, all else by its first two folders. */
function refusalKind(url: string, { pictures } = outsideAddresses()): string {
  if (!URL.canParse(url)) return url;
  const { host, pathname } = new URL(url);
  if (!pictures.some((start) => url.startsWith(start))) {
    return `/${pathname.split('/').slice(1, 3).join('/')}`;
  }
  const zoom = /\/a(\d+)\./.exec(pathname)?.[1].length ?? '?';
  return `picture ${host.split('.').slice(-2).join('.')} z${zoom}`;
}

export function createRefusals(note: (text: string) => void) {
  const refusedBy = new Map<string, number>();
  let noted = 0;
  return {
    refusedBy,
    refuse(url: string): TypeError {
      const kind = refusalKind(url);
      refusedBy.set(kind, (refusedBy.get(kind) ?? 0) + 1);
      if (noted++ < MOST_NOTED) note(`test mode refused (not saved here): ${url}`);
      return new TypeError('Failed to fetch (no network: offline test mode)');
    },
  };
}
