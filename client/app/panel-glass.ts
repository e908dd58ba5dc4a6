// Who frosts the panels: the map itself ("glass=map"), or by the address the browser ("glass=css"), also by filters
// that bend what lies behind ("glass=liquid"), or nobody ("glass=none").
import { loadModule } from '../core/load-module.ts';
import { capsFromGL } from '../gpuenc/device-formats.ts';
import type { ShellContext } from './shell-context.ts';

/** A frame takes them seconds, for which the map's frost would lie where a panel no longer is. */
const isSlow = ({ renderer }: Pick<ShellContext['map'], 'renderer'>) =>
  capsFromGL(renderer.getContext() as WebGL2RenderingContext).softRenderer;

/** Until its code is there, and without it, the browser's plain frost shows. */
export async function startPanelGlass({
  q,
  map,
  env,
}: Pick<ShellContext, 'q' | 'map' | 'env'>): Promise<void> {
  const asked = q.get('glass');
  if (asked === 'liquid') {
    const { initLiquidGlass } = await loadModule(() => import('../glass/liquid/liquid-glass.ts'));
    initLiquidGlass(q, env.lowPerf());
  } else if (asked === 'map' || !(asked === 'css' || asked === 'none' || isSlow(map))) {
    const module = await loadModule(() => import('../glass/map-glass.ts')).catch(() => null);
    if (!module) return;
    map.startGlass(module.makeGlass);
    Object.assign(globalThis, { __glass: map.mapGlass });
  } else document.documentElement.classList.add(asked === 'none' ? 'flat' : 'frosted');
}
