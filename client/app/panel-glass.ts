// Who frosts the panels, by the address: the browser, or the map itself ("glass=map").
import { loadModule } from '../core/load-module.ts';
import type { ShellContext } from './shell-context.ts';

/** Until its code is there, and without it, the browser does. */
export async function startPanelGlass({ q, map }: Pick<ShellContext, 'q' | 'map'>): Promise<void> {
  if (q.get('glass') !== 'map') return;
  const { makeGlass } = await loadModule(() => import('../glass/map-glass.ts'));
  map.startGlass(makeGlass);
}
