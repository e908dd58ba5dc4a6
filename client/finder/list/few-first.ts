// The first few of many tours that people have shared: anybody can share one, so they must not push others away.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { yieldTick } from '../../core/yield-tick.ts';

const FEW = 3;
/** Of a thousand, so many are made in one go. */
const SLICE = 100;

/** With a button that puts the others in its place. */
export function fewFirst<Tour>(
  tours: readonly Tour[],
  rowOf: (tour: Tour) => HTMLElement,
  resized: () => void = () => {},
): HTMLElement[] {
  const rows = tours.slice(0, FEW).map(rowOf);
  if (tours.length <= FEW) return rows;
  const button = h('button', 'link others', t('Show all ({n})', { n: number(tours.length) }));
  button.addEventListener('click', async () => {
    const hadFocus = document.activeElement === button;
    let last: HTMLElement = button;
    for (let at = FEW; at < tours.length && last.isConnected; at += SLICE) {
      const others = tours.slice(at, at + SLICE).map(rowOf);
      last.after(...others);
      last = others.at(-1)!;
      if (at === FEW) {
        button.remove();
        if (hadFocus) others[0]?.focus();
      }
      resized();
      await yieldTick();
    }
  });
  return [...rows, button];
}
