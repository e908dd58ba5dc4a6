// The panels that slide over or beside the map: one is open at a time, and the page makes room for it.
import { t } from '../../core/language/i18n.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { PanelPress } from '../../spot/host.ts';
import type { SheetId } from '../page-elements.ts';
import type { ShellBase, ShellContext } from '../shell-context.ts';
import {
  isClosedBy,
  isLeftPanel,
  isModalSheet,
  type OpenSheet,
  pageLook,
  sheetClasses,
  staysOpen,
} from './sheet-rules.ts';

export type Sheet = HTMLElement & { readonly id: SheetId };

const allSheets = () => [...document.querySelectorAll<Sheet>('.sheet')];

export function setClasses(element: Element, classes: Readonly<Record<string, boolean>>): void {
  for (const [name, isOn] of Object.entries(classes)) element.classList.toggle(name, isOn);
}

type Listeners = Map<SheetId, Set<() => void>>;

export type Sheets = Pick<
  ShellContext,
  | 'openSheet'
  | 'closeSheet'
  | 'closeSheets'
  | 'makeWay'
  | 'onLookElsewhere'
  | 'closesAt'
  | 'closeAt'
  | 'syncScrim'
  | 'syncMenuBtn'
  | 'onSheetOpening'
  | 'onSheetClosed'
> & {
  /** A panel that was built after the start gets what its row in the table says. */
  registerMenuPanel(id: SheetId): void;
  /** The open panel of the menu, and whether it was opened from the menu. */
  menuPanel(): { readonly id: SheetId; readonly isFromMenu: boolean } | null;
};

/**
 * Also of those that are out of reach, which the browser doesn't find by a place. Not in sheets: what one has scrolled
 * out of sight still has a place there.
 */
const buttonAt = (x: number, y: number) =>
  [...document.querySelectorAll<HTMLButtonElement>('button:not(.sheet *)')].find((button) => {
    if (!button.checkVisibility({ opacityProperty: true, visibilityProperty: true })) return false;
    const { left, top, right, bottom } = button.getBoundingClientRect();
    return x >= left && x < right && y >= top && y < bottom;
  });

export function createSheets(ctx: ShellBase & Pick<ShellContext, 'syncLabelRoom'>): Sheets {
  const { $, mqPhone, panelFocus, runtime } = ctx;
  const opening: Listeners = new Map();
  const closed: Listeners = new Map();
  const elsewhere = new Set<() => void>();
  /** Takes back what is to happen after a sheet has slid out. */
  const pending = new WeakMap<HTMLElement, () => void>();
  let fromMenu = false;

  const factsOf = ({ id, classList }: Sheet): OpenSheet => ({
    id,
    peek: classList.contains('peek'),
  });
  const isAtLeft = (id: SheetId) => isLeftPanel(id, mqPhone.matches);
  /** On phones, the spot's low card and the editor lie beside the menu button, which is no way out of them. */
  const isBeside = (sheet: Sheet) => mqPhone.matches && !isModalSheet(factsOf(sheet), true);
  const openMenuPanels = () =>
    allSheets().filter((sheet) => sheet.matches('.mpanel.open') && !isBeside(sheet));

  function listen(listeners: Listeners, id: SheetId, run: () => void): void {
    const heard = listeners.get(id) ?? new Set();
    listeners.set(id, heard.add(run));
  }

  function tell(listeners: Listeners, id: SheetId): void {
    for (const run of listeners.get(id) ?? []) run();
  }

  /** The next who opens it begins at its top. The menu is also come back to. */
  function ended(sheet: HTMLElement): void {
    pending.delete(sheet);
    if (sheet.id !== 'sheetMenu') sheet.querySelector('.sheet-body')?.scrollTo(0, 0);
  }

  function unshut(sheet: HTMLElement): void {
    const cancel = pending.get(sheet);
    cancel?.();
    if (cancel) ended(sheet);
    sheet.classList.remove('shut');
  }

  /** A sheet that has slid out costs no drawing. */
  function shutLater(sheet: HTMLElement): void {
    // Asked at once for what moves, the browser would style the page between the changes that follow.
    const cancel = runtime.nextFrame(async () => {
      await Promise.allSettled(sheet.getAnimations().map(({ finished }) => finished));
      if (pending.get(sheet) !== cancel) return;
      ended(sheet);
      sheet.classList.add('shut');
    });
    pending.set(sheet, cancel);
  }

  function openSheet(id: SheetId): void {
    const sheet = document.getElementById(id);
    if (!sheet) return;
    if (id === 'sheetMenu') fromMenu = false;
    else if (sheet.matches('.mpanel')) fromMenu = isOpen($('sheetMenu'));
    const drawers = allSheets().filter((each) => each.matches('.lpanel'));
    const isSwap =
      isAtLeft(id) && drawers.some((each) => each !== sheet && isOpen(each) && isAtLeft(each.id));
    if (isSwap) for (const drawer of drawers) drawer.classList.add('instant');
    tell(opening, id);
    makeWay(id);
    ctx.neighbours.search.close();
    unshut(sheet);
    sheet.classList.add('open');
    panelFocus.enter(sheet);
    ctx.overlays.opened(id);
    syncScrim();
    if (!isSwap) return;
    // The first frame still draws the drawer in its old place.
    runtime.nextFrame(() =>
      runtime.nextFrame(() => {
        for (const drawer of drawers) drawer.classList.remove('instant');
      }),
    );
  }

  function closeSheet(id: SheetId): void {
    const sheet = document.getElementById(id);
    if (sheet && isOpen(sheet)) {
      sheet.classList.remove('open');
      shutLater(sheet);
      tell(closed, id);
      ctx.overlays.closed(id);
      syncScrim();
      panelFocus.leave(sheet);
    }
  }

  function closeSheets(except: readonly SheetId[] = []): void {
    for (const { id } of allSheets()) if (!except.includes(id)) closeSheet(id);
  }

  function makeWay(next?: SheetId): void {
    const { isOnShow } = ctx.neighbours.tourView;
    for (const { id } of allSheets()) {
      if (id !== next && !staysOpen(id, next, isOnShow)) closeSheet(id);
    }
    if (!next) for (const run of elsewhere) run();
  }

  /** What the map is worked on with goes on behind it. */
  function closeModal(): void {
    for (const sheet of allSheets()) {
      if (isModalSheet(factsOf(sheet), mqPhone.matches)) closeSheet(sheet.id);
    }
  }

  const closing = (press: PanelPress) =>
    allSheets().filter(
      (sheet) => isOpen(sheet) && isClosedBy(press, factsOf(sheet), mqPhone.matches),
    );

  function syncScrim(): void {
    const isPhone = mqPhone.matches;
    for (const sheet of allSheets()) {
      panelFocus.setModal(sheet, isOpen(sheet) && isModalSheet(factsOf(sheet), isPhone));
    }
    const look = pageLook(allSheets().filter(isOpen).map(factsOf), isPhone);
    setClasses($('scrim'), look.scrim);
    setClasses(document.body, look.body);
    syncMenuBtn();
    ctx.syncLabelRoom();
  }

  function syncMenuBtn(): void {
    const button = $('menuBtn');
    const isWayBack = document.body.matches('.menu-open'); // its sign goes by the same
    button.ariaLabel = t(isWayBack ? 'close' : 'menu: layer, dumps, stations, freshness');
    button.dataset.tipName = isWayBack ? 'Close' : 'Settings menu';
    button.ariaExpanded = String(openMenuPanels().length > 0);
    $('ctlLayers').ariaExpanded = String(isOpen($('sheetLayers')) || isOpen($('layerMenu')));
  }

  for (const sheet of allSheets()) {
    setClasses(sheet, { ...sheetClasses(sheet.id), shut: !isOpen(sheet) });
  }
  document.addEventListener('click', ({ target }) => {
    const closing = (target as Element).closest('.x')?.closest<Sheet>('.sheet');
    if (closing) closeSheet(closing.id);
  });
  $('scrim').addEventListener('click', ({ clientX, clientY }) => {
    const isBigSpot = isOpen($('sheetSpot')) && !$('sheetSpot').matches('.peek');
    const pressed = $('scrim').matches('.clear') ? buttonAt(clientX, clientY) : undefined;
    if (mqPhone.matches && isBigSpot) ctx.neighbours.spot.setSpotBig(false);
    else closeModal();
    pressed?.click(); // it was seen as clearly as ever
  });

  return {
    openSheet,
    closeSheet,
    closeSheets,
    makeWay,
    onLookElsewhere: (run) => void elsewhere.add(run),
    closesAt: (press) => closing(press).length > 0,
    closeAt(press) {
      for (const { id } of closing(press)) closeSheet(id);
    },
    syncScrim,
    syncMenuBtn,
    onSheetOpening: (id, run) => listen(opening, id, run),
    onSheetClosed: (id, run) => listen(closed, id, run),
    registerMenuPanel(id) {
      const sheet = document.getElementById(id);
      if (sheet) setClasses(sheet, sheetClasses(id));
    },
    menuPanel() {
      const panel = openMenuPanels().find(({ id }) => id !== 'sheetMenu');
      return panel ? { id: panel.id, isFromMenu: fromMenu } : null;
    },
  };
}
