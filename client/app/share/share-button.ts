// The Share button: the system's own sheet on phones, the clipboard on desktops.
import { compactHref } from '../../core/address/urlstate.ts';
import { copyText } from '../../core/clipboard.ts';
import { t } from '../../core/language/i18n.ts';
import type { ShellContext } from '../shell-context.ts';

const TOLD_MS = 1200;

export function createShareButton(ctx: ShellContext): void {
  const { $, neighbours, runtime } = ctx;
  const desktop = matchMedia('(pointer: fine)');
  const told = $('copyModal');
  let cancel: (() => void) | undefined;

  async function share(): Promise<void> {
    if (!ctx.S.frame) return;
    const url = neighbours.phone.site + compactHref(ctx.env.viewUrl());
    if (!desktop.matches && navigator.share) {
      try {
        await navigator.share({ url });
        return;
      } catch (error) {
        if ((error as Error).name === 'AbortError') return;
      }
    }
    const isCopied = await copyText(url);
    if (!isCopied || !desktop.matches) {
      ctx.env.toast(t(isCopied ? 'Link copied' : 'could not copy the link'));
      return;
    }
    told.classList.add('on');
    cancel?.();
    cancel = runtime.after(TOLD_MS, () => told.classList.remove('on'));
  }

  $('ctlShare').addEventListener('click', () => void share());
}
