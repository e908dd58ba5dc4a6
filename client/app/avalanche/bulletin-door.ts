// The way to the shown day's avalanche bulletin. Its code comes when somebody first asks.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import type { ShellContext } from '../shell-context.ts';

export type LoadBulletin = () => Promise<ShownBulletin>;

export const bulletinDoor = (ctx: ShellContext): LoadBulletin =>
  loadOnce(async () => {
    const { openBulletin } = await loadModule(() => import('./open-bulletin.ts'));
    return openBulletin(ctx);
  });
