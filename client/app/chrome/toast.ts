// The page's one short message; a newer one takes its place.
import type { ShellContext } from '../shell-context.ts';

const SHOWN_MS = 2500;

export function createToast({
  $,
  runtime,
}: Pick<ShellContext, '$' | 'runtime'>): ShellContext['env']['toast'] {
  const line = $('toast');
  let cancel: (() => void) | undefined;
  return (text, ms = SHOWN_MS) => {
    line.textContent = text;
    line.classList.add('on');
    cancel?.();
    cancel = runtime.after(ms, () => line.classList.remove('on'));
  };
}
