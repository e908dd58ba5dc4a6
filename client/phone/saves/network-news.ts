// Tells the page that the connection, or what may use it, has changed.
import { connectionNow } from './phone-env.ts';

export const tellNetwork = (): boolean =>
  dispatchEvent(new CustomEvent('velmora:network-status', { detail: connectionNow() }));
