// Ground without colours is told to be unknown, but not right after the layer has come on or its day was chosen: they may
// be on their way.
import { PATIENCE_OVER_MS } from '../../shading/avy-far.ts';
import type { ShellContext } from '../shell-context.ts';

export function awaitColours({ S, map, runtime }: Pick<ShellContext, 'S' | 'map' | 'runtime'>) {
  if (!S.ts || S.terrain !== 'avalanche') return;
  S.ts.shared.avyChosen.value = runtime.ticksMs() / 1000;
  runtime.after(PATIENCE_OVER_MS, map.poke);
}
