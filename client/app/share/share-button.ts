// The Share button: the system's own sheet on phones, the clipboard on desktops.
import { compactHref } from '../../core/address/urlstate.ts';
import { t } from '../../core/language/i18n.ts';
import type { ShellContext } from '../shell-context.ts';

const TOLD_MS = 1200;

/** Answers whether the text reached the clipboard. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyBySelection(text);
  }
}

/** For pages whose clipboard is out of reach. */
function copyBySelection(text: string): boolean {
  const field = document.createElement('textarea');
  field.value = text;
  field.style.cssText = 'position:fixed;opacity:0';
  document.body.append(field);
  field.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    field.remove();
  }
}

export function createShareButton(ctx: ShellContext): void {
  const { $, runtime } = ctx;
  const desktop = matchMedia('(min-width:701px) and (pointer:fine)');
  const told = $('copyModal');
  let cancel: (() => void) | undefined;

  async function share(): Promise<void> {
    if (!ctx.S.frame) return;
    const url = compactHref(ctx.env.viewUrl());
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
