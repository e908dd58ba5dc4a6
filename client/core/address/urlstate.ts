// This page's address, read once when the first unit asks for it.
import { createAddressState } from './address-state.ts';

/** The app's own path. All built code lies one folder below it, wherever the app is served. */
export const BASE = new URL(/* @vite-ignore */ '..', import.meta.url).pathname;

export const {
  urlState,
  legacyLink,
  isSent,
  canonPath,
  flush,
  holdAddress,
  viewQuery,
  stateUrl,
  commitUrl,
  compactHref,
  openName,
  nameOpen,
  pushPath,
  pathFor,
  setNoindex,
} = createAddressState(window, BASE);
