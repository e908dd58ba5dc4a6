// The Share button: the system's own sheet on phones, the clipboard on desktops.
import { compactHref, openName } from '../../core/address/urlstate.ts';
import { copyText } from '../../core/clipboard.ts';
import { t } from '../../core/language/i18n.ts';
import type { ShellContext } from '../shell-context.ts';

const TOLD_MS = 1200;
const LACK_MS = 5000;

export function createShareButton(ctx: ShellContext): void {
  const { $, neighbours, runtime } = ctx;
  const desktop = matchMedia('(pointer: fine)');
  const told = $('copyModal');
  let cancel: (() => void) | undefined;

  async function share(): Promise<void> {
    // Without a frame there is no view to link to, and the click does nothing.
    if (!ctx.S.frame) return;
    const { phone, tourEd } = neighbours;
    const view = ctx.env.viewUrl();
    // The address names other people's tours, but not one that is drawn here.
    const isOwnTour = tourEd.hasTour && !openName();
    const tourPath = isOwnTour ? tourEd.sharedPath : null;
    if (tourPath) view.pathname = tourPath;
    const url = phone.site + compactHref(view);
    const hasTrack = !$('mGpxClear').hidden;
    // A missing tour is told before a missing track, and only one of them is told. False when the
    // link lacks nothing.
    const lack =
      isOwnTour && !tourPath
        ? t('The link shows the map without the tour: publish the tour for one that has it')
        : hasTrack && t('The link does not include the GPX tour');
    if (!desktop.matches && navigator.share) {
      if (lack) ctx.env.toast(lack, LACK_MS);
      try {
        await navigator.share({ url });
        return;
      } catch (error) {
        // Who closes the system's sheet wants no link, so nothing is copied. After other errors
        // the clipboard takes over below.
        if ((error as Error).name === 'AbortError') return;
      }
    }
    const isCopied = await copyText(url);
    if (isCopied && lack) {
      ctx.env.toast(`${t('Link copied')} · ${lack}`, LACK_MS);
      return;
    }
    if (!isCopied || !desktop.matches) {
      ctx.env.toast(t(isCopied ? 'Link copied' : 'could not copy the link'));
      return;
    }
    told.classList.add('on');
    // Without this, a second click after 1000 ms would have its sign taken away 200 ms later by
    // the first click's timer, and not after the full 1200.
    cancel?.();
    cancel = runtime.after(TOLD_MS, () => told.classList.remove('on'));
  }

  $('ctlShare').addEventListener('click', () => void share());
}
