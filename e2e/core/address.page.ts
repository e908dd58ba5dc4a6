// Runs in the page: an address is opened, used as its callers do, and read back.
import { type AddressState, createAddressState } from '../../client/core/address/address-state.ts';

let address: AddressState;

const here = () => location.pathname + location.search + location.hash;

export function open(path: string, base = '/') {
  history.replaceState({ entry: 1 }, '', location.origin + path);
  address = createAddressState(window, base);
  return here();
}

export const facts = () => ({
  slug: address.urlState.slug,
  legacyLink: address.legacyLink,
  query: String(address.viewQuery()),
  state: history.state as unknown,
});

export function editQuery(change: Record<string, string | null>) {
  const url = address.stateUrl();
  for (const [key, value] of Object.entries(change)) {
    if (value === null) url.searchParams.delete(key);
    else url.searchParams.set(key, value);
  }
  address.commitUrl(url);
  return here();
}

/** The address after each change that is made, and read, while it is held, and once it no longer is. */
export function editHeld(...changes: Record<string, string | null>[]) {
  const write = address.holdAddress();
  const seen = changes.map((change) => {
    const now = editQuery(change);
    address.viewQuery();
    return now;
  });
  write();
  return [...seen, here()];
}

/** As a unit does that knows only the browser's own history. */
export function pushRaw(path: string) {
  history.pushState(null, '', path);
  return here();
}

export function atPlace(place: { lat: number; lon: number }, camera: { lat: number; lon: number }) {
  address.urlState.anchor = place;
  address.urlState.setCamera(camera);
  const share = new URL(location.href);
  share.pathname = '/';
  share.hash = '';
  share.search = String(address.viewQuery());
  share.searchParams.delete('place');
  return [here(), address.compactHref(share)];
}

export function openPlace(name: string, keepCamera = false) {
  address.pushPath(address.pathFor(name), null, { keepCamera });
  return [here(), address.urlState.hasCamera()];
}

export function nameOpen(name: Parameters<AddressState['nameOpen']>[0]) {
  address.nameOpen(name);
  return here();
}
