// The page's one short message; a newer one takes its place, and a long one comes back after it.
import { button, h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { OUTDATED } from '../../core/missing-part.ts';
import type { ShellContext } from '../shell-context.ts';

const SHOWN_MS = 2500;
/** For each letter: a long message takes longer to read. */
const LETTER_MS = 70;
const LONG_MS = 8000;

export function createToast({
  $,
  runtime,
}: Pick<ShellContext, '$' | 'runtime'>): ShellContext['env']['toast'] {
  const line = $('toast');
  let cancel: (() => void) | undefined;
  /** Waits until something is done about it, also behind others. */
  let standing: readonly (Node | string)[] = [];
  /** A long one that has not had its time yet. */
  let unread: readonly [text: string, ms: number] | null = null;

  function say(text: string, ms: number): void {
    line.textContent = text;
    cancel = runtime.after(ms, () => {
      if (text === unread?.[0]) unread = null;
      rest();
    });
  }

  function rest(): void {
    if (unread) say(...unread);
    else if (standing.length) line.replaceChildren(...standing);
    else line.classList.remove('on');
  }

  function stand(text: string): void {
    const reload = button(t('Reload'), 'btn main', () => location.reload());
    const close = button(h('i', 'i i-close'), 'x', () => {
      standing = [];
      rest();
    });
    close.ariaLabel = t('close');
    standing = [text, reload, close];
    rest();
  }

  return (text, ms = Math.max(SHOWN_MS, LETTER_MS * text.length)) => {
    cancel?.();
    line.classList.add('on');
    if (text === t(OUTDATED)) {
      stand(text);
      return;
    }
    if (ms >= LONG_MS) unread = [text, ms];
    say(text, ms);
  };
}
