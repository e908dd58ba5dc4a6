// The site that the phone app takes its data and its updates from.
import type { TextStore } from '../../core/runtime.ts';
import { BETA_HOST_NAME } from '../../core/site.ts';

const DEFAULT_CHANNEL = `https://${BETA_HOST_NAME}`;

/** A phone is pointed at another site by a stored address, which the app itself never writes. */
export const channelUrl = (local: TextStore): string =>
  local.read('velmora.channel')?.replace(/\/+$/, '') || DEFAULT_CHANNEL;
