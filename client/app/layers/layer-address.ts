import { commitUrl, stateUrl } from '../../core/address/urlstate.ts';
import type { ShellContext } from '../shell-context.ts';

/** Writes the layer choice into the page's address, without a step in its history. */
export function writeLayerAddress(ctx: Pick<ShellContext, 'setLayerParams'>): void {
  const address = stateUrl();
  ctx.setLayerParams(address);
  commitUrl(address);
}
