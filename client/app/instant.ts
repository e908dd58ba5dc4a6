// Tells the clocks on the page that the map shows another day or hour.
import { orderedSlots } from './ordered-slots.ts';
import type { ShellContext } from './shell-context.ts';

export interface InstantNews {
  /** The answer ends the calls. */
  onWhen(changed: () => void): () => void;
}

export function createInstantNews({ map, news }: Pick<ShellContext, 'map' | 'news'>): InstantNews {
  const clocks = orderedSlots<'clock', void>(['clock']);
  map.castShadows.listen(() => clocks.tell());
  news.day.on('instant', ({ preview }) => {
    if (!preview) clocks.tell();
  });
  return { onWhen: (changed) => clocks.on('clock', () => changed()) };
}
