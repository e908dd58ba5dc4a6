// What stands around the map and follows it: scale, compass, the bar's place, and the room for names.
import type { ShellContext } from '../shell-context.ts';
import { type AfterRenderParts, createAfterRender } from './after-render.ts';
import { createBarAnchor } from './bar-anchor.ts';
import { createLabelRoom } from './label-room.ts';
import { createScale } from './scale.ts';

export type Chrome = Pick<ShellContext, 'syncChromeState' | 'syncLabelRoom'> &
  Pick<ShellContext['env'], 'afterRender'>;

export function createChrome(ctx: ShellContext, parts: Omit<AfterRenderParts, 'scale'>): Chrome {
  const scale = createScale(ctx);
  const { syncChromeState } = createBarAnchor(ctx, scale);
  return {
    syncChromeState,
    ...createLabelRoom(ctx, scale),
    afterRender: createAfterRender(ctx, { ...parts, scale }),
  };
}
