// The first few of many tours that people have shared: anybody can share one, so they must not push others away.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';

const FEW = 3;

/** With a button that puts the others in its place. */
export function fewFirst<Tour>(
  tours: readonly Tour[],
  rowOf: (tour: Tour) => HTMLElement,
  resized: () => void = () => {},
): HTMLElement[] {
  const rows = tours.slice(0, FEW).map(rowOf);
  if (tours.length <= FEW) return rows;
  const button = h('button', 'link others', t('Show all ({n})', { n: number(tours.length) }));
  button.addEventListener('click', () => {
    const hadFocus = document.activeElement === button;
    const others = tours.slice(FEW).map(rowOf);
    button.replaceWith(...others);
    if (hadFocus) others[0].focus();
    resized();
  });
  return [...rows, button];
}
