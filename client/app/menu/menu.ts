// The menu: its button with the way back, its rows, and the switch between ranges.

import { number, t } from '../../core/language/i18n.ts';
import { openModal } from '../../core/language/unit-card.ts';
import { loadModule } from '../../core/load-module.ts';
import { missingPart } from '../../core/missing-part.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { RegionId } from '../../geo/regions.ts';
import { openRange } from '../ranges/open-range.ts';
import { overlayEntries } from '../sheets/overlay-entry.ts';
import type { Sheets } from '../sheets/sheets.ts';
import type { ShellContext } from '../shell-context.ts';

/** Phones whose browser wants to be asked, from a tap. */
type AskingMotionEvent = { requestPermission?(): Promise<string> };

export interface MenuParts {
  readonly sheets: Pick<Sheets, 'menuPanel'>;
  /** Field reports that wait for a network. */
  countReports(): Promise<number>;
}

export function createMenu(ctx: ShellContext, { sheets, countReports }: MenuParts) {
  const { $, S } = ctx;

  // The row repeats what the top bar shows: the dot's class, then both texts. "Today" and "12 cm"
  // become "Today · 12 cm"; an empty one is filtered out, so no separator is left over.
  function paintTrustRow(): void {
    const [dot, line] = $('fresh').children;
    const rowDot = $('mTrust').querySelector('.dot');
    if (rowDot && dot) rowDot.className = dot.className;
    const error = ($('accChip').textContent ?? '').trim();
    const parts = [line?.textContent, error];
    $('mTrustNow').textContent = parts.filter(Boolean).join(' · ');
  }

  // One button, several meanings, and the first case that fits wins. An edited tour ends its
  // editing, a place sheet with steps behind it goes back one, a panel that came from the menu
  // returns there, and what else is open closes. With nothing open, the menu opens.
  function pressMenu(): void {
    const panel = sheets.menuPanel();
    const { isEdited, editDone } = ctx.neighbours.tourView;
    if (panel?.id === 'sheetTour' && isEdited) editDone();
    else if (panel?.id === 'sheetTgPlace' && overlayEntries(history.state) > 1) history.back();
    else if (panel?.isFromMenu) ctx.openSheet('sheetMenu');
    else if (panel || isOpen($('sheetMenu'))) ctx.closeSheet(panel?.id ?? 'sheetMenu');
    else {
      if (isEdited) editDone(); // on a phone: the tour stays on show, where it would go with the editor
      ctx.openSheet('sheetMenu');
    }
  }

  function toggleSheet(id: 'sheetTrust' | 'sheetHelp'): void {
    if (isOpen($(id))) ctx.closeSheet(id);
    else ctx.openSheet(id);
  }

  const regionButtons = () => $('regionSeg').querySelectorAll<HTMLButtonElement>('[data-region]');

  // Reads the range from the shared state and not from the click, so with no range set no button
  // is on. Class and aria-pressed change together.
  function paintRegion(): void {
    for (const button of regionButtons()) {
      const isOn = button.dataset.region === S.region?.id;
      button.classList.toggle('on', isOn);
      button.ariaPressed = String(isOn);
    }
  }

  // On phones the way is cleared before the range opens. The buttons are painted after the wait,
  // from whatever range is then the present one.
  async function chooseRegion(id: RegionId): Promise<void> {
    if (ctx.mqPhone.matches) ctx.makeWay();
    await openRange(ctx, id);
    paintRegion();
  }

  // Opening the menu and two window events can ask for a count at the same time. A call that comes
  // during a count is dropped, not queued.
  let isCounting = false;

  async function refreshOutbox(): Promise<void> {
    if (isCounting) return;
    isCounting = true;
    // Stays 0 when the count fails, which hides the row.
    let waiting = 0;
    try {
      waiting = await countReports();
    } catch {
      // Unreadable reports are not told of here.
    } finally {
      isCounting = false;
    }
    $('mOutbox').hidden = waiting === 0;
    // The plural also serves 0, but the row is hidden then.
    const text = waiting === 1 ? '{n} report waiting to send' : '{n} reports waiting to send';
    $('mOutbox').textContent = t(text, { n: number(waiting) });
  }

  // Where the browser has no such question, the answer is 'granted'. A rejected request becomes
  // 'denied', so whoever awaits the promise gets a word and no exception.
  function askForMotion(): Promise<string> {
    const { requestPermission } = (globalThis.DeviceMotionEvent ?? {}) as AskingMotionEvent;
    if (!requestPermission) return Promise.resolve('granted');
    return requestPermission().catch(() => 'denied');
  }

  // The permission is asked for before the first await, while the tap still counts, and its
  // promise is handed on unawaited: the question can stand open while the code loads.
  async function openSlopeMeter(): Promise<void> {
    const perm = askForMotion(); // only a tap may ask
    ctx.closeSheet('sheetMenu');
    try {
      const { openInclinometer } = await loadModule(
        () => import('../../ground/readouts/inclinometer.ts'),
      );
      const { overlays } = ctx;
      // What openInclinometer returns is registered as the way to close the meter, and onClose
      // reports back, so that the shared list of open overlays loses 'slope' again.
      overlays.opened(
        'slope',
        openInclinometer({ perm, t, onClose: () => overlays.closed('slope') }),
      );
    } catch (error) {
      console.warn('inclinometer', error);
      ctx.env.toast(missingPart(ctx.S, 'the slope meter could not load'));
    }
  }

  $('menuBtn').addEventListener('click', pressMenu);
  for (const id of ['fresh', 'accChip'] as const) {
    $(id).addEventListener('click', () => toggleSheet('sheetTrust'));
  }
  $('mTrust').addEventListener('click', () => ctx.openSheet('sheetTrust'));
  $('mHelp').addEventListener('click', () => ctx.openSheet('sheetHelp'));
  $('mStations').addEventListener('click', () => ctx.neighbours.stations.openStationsSheet());
  $('mRecal').addEventListener('click', () => {
    ctx.closeSheet('sheetMenu');
    openModal();
  });
  // Shown if any one of three holds: a coarse pointer, the native app, or `incline=1` in the
  // query.
  $('mSlope').hidden = !(
    matchMedia('(pointer: coarse)').matches ||
    ctx.neighbours.phone.nativeOn() ||
    ctx.q.get('incline') === '1'
  );
  $('mSlope').addEventListener('click', () => void openSlopeMeter());
  for (const button of regionButtons()) {
    const { region } = button.dataset;
    button.addEventListener('click', () => void chooseRegion(region as RegionId));
  }
  // The row is a copy, so it is painted again when children of either button are replaced.
  const trustWatch = new MutationObserver(paintTrustRow);
  for (const id of ['fresh', 'accChip'] as const) trustWatch.observe($(id), { childList: true });
  // Range and count may have changed while the menu was closed, so both are brought up to date at
  // each opening. The count arrives later and does not hold the menu up.
  ctx.onSheetOpening('sheetMenu', () => {
    paintRegion();
    void refreshOutbox();
    ctx.neighbours.mapOv.menuOpened();
  });
  for (const event of ['brelkan:outbox', 'online']) {
    window.addEventListener(event, () => void refreshOutbox());
  }

  return { toggleHelp: () => toggleSheet('sheetHelp') };
}
