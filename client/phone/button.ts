// A button of the phone app's own screens.
import { h } from '../core/dom.ts';

export function button(text: string, cls: string, run: () => unknown): HTMLButtonElement {
  const made = h('button', cls, text);
  made.type = 'button';
  made.addEventListener('click', () => void run());
  return made;
}
