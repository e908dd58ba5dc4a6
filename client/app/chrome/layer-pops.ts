// Where the map's extras and layers are chosen: a sheet on phones, a popover on the desktop's bar. Above a docked
// profile, the column of narrow windows shows only when its button is pressed.
import { isOpen } from '../../core/panel-focus.ts';
import type { LayersSheet } from '../sheets/layers-sheet.ts';
import type { ShellContext } from '../shell-context.ts';
import { dockPx } from './dock.ts';
import { besideCard, type FreeWidth, goodiesPlace } from './goodies-place.ts';

/** To the row on top. */
const GAP_PX = 8;
/** Above a tour's profile there is room for the switches alone. */
const LOW_PX = 240;

/** Does nothing while the box is closed. */
const focusFirst = (box: HTMLElement) => box.querySelector('button')?.focus();

export function createLayerPops(ctx: ShellContext, layersSheet: Pick<LayersSheet, 'open'>) {
  const { $, runtime, mqPhone } = ctx;
  const pop = $('goodiesPop');
  const button = $('goodiesBtn');
  const column = $('layerMenu');

  function layerPop(open: boolean): void {
    if (!open || !mqPhone.matches) {
      ctx.closeSheet('sheetLayers');
      return;
    }
    layersSheet.open();
    ctx.openSheet('sheetLayers');
    ctx.neighbours.mapOv.menuOpened();
  }

  function layerColumn(open: boolean): void {
    if (open === isOpen(column)) return;
    if (!open && column.contains(document.activeElement)) $('ctlLayers').focus();
    column.classList.toggle('open', open);
    ctx.syncMenuBtn();
  }

  function placeGoodiesIn(free: FreeWidth): void {
    const bar = $('bar').getBoundingClientRect();
    const { width, left, bottom, isCompact } = goodiesPlace(bar, free, innerHeight);
    Object.assign(pop.style, { width: `${width}px`, left: `${left}px`, bottom: `${bottom}px` });
    const room = innerHeight - bottom - $('top').offsetHeight - GAP_PX;
    pop.style.setProperty('--room', `${room}px`);
    pop.classList.toggle('gp-compact', isCompact);
    pop.classList.toggle('gp-low', room < LOW_PX);
  }

  /** Beside an open drawer, and beside a card that it would lie under. */
  function placeGoodiesPop(): void {
    if (pop.hidden) return;
    const free = { left: Math.max(dockPx('--dockL'), dockPx('--drawer')), right: innerWidth };
    placeGoodiesIn(free);
    const { left, right, top } = pop.getBoundingClientRect();
    const card = [$('readout'), $('ovCard')].find(isOpen)?.getBoundingClientRect();
    if (card && card.bottom > top && card.left < right && left < card.right) {
      placeGoodiesIn(besideCard(free, card));
    }
  }

  function goodiesPop(open: boolean): void {
    const isShown = open && !mqPhone.matches;
    if (isShown === !pop.hidden) return;
    if (!isShown && pop.contains(document.activeElement)) button.focus();
    pop.hidden = !isShown;
    button.ariaExpanded = String(isShown);
    button.classList.toggle('on', isShown);
    if (!isShown) return;
    placeLayerNodes(); // the bar had no room yet behind the loading screen
    ctx.neighbours.mapOv.menuOpened();
    window.dispatchEvent(new Event('lg-rescan'));
    placeGoodiesPop();
  }

  /** The extras' rows move with their switches as they are. */
  function placeLayerNodes(): void {
    const host = mqPhone.matches
      ? $('lpGoodies')
      : button.checkVisibility()
        ? pop
        : $('layerGoodies');
    const rows = $('overlayRows');
    if (rows.parentElement === host) return;
    const focused = document.activeElement;
    host.append(rows);
    if (focused instanceof HTMLElement && rows.contains(focused)) focused.focus();
  }

  $('ctlLayers').addEventListener('click', (event) => {
    event.stopPropagation();
    if (mqPhone.matches) layerPop(!isOpen($('sheetLayers')));
    else layerColumn(!isOpen(column));
  });
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    goodiesPop(pop.hidden === true);
  });
  for (const type of ['pointerdown', 'focusin']) {
    column.addEventListener(type, () => ctx.neighbours.mapOv.menuOpened(), { once: true });
  }
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      const pressed = target as Element;
      if (!pressed.closest('#goodiesPop, #goodiesBtn, .cb-list')) goodiesPop(false);
      if (!pressed.closest('#layerMenu, #ctlLayers')) layerColumn(false);
    },
    { capture: true },
  );
  document.addEventListener(
    'keydown',
    (event) => {
      // An open flyout of the column goes first.
      const isColumn = isOpen(column) && !column.matches('[data-expanded]');
      if (event.key !== 'Escape' || (pop.hidden && !isColumn)) return;
      event.stopPropagation(); // it would close a sheet too
      goodiesPop(false);
      layerColumn(false);
    },
    { capture: true },
  );
  window.addEventListener('resize', () => runtime.nextFrame(placeGoodiesPop));

  return {
    placeLayerNodes,
    closeLayerPops(): void {
      layerPop(false);
      goodiesPop(false);
      layerColumn(false);
    },
    /** What the layers key does. */
    toggleLayers(): void {
      if (mqPhone.matches) layerPop(!isOpen($('sheetLayers')));
      else if (button.checkVisibility()) {
        goodiesPop(pop.hidden === true);
        focusFirst(pop);
      } else if ($('ctlLayers').checkVisibility()) {
        layerColumn(!isOpen(column));
        focusFirst(column);
      } else if ($('layerMenu').checkVisibility()) ctx.neighbours.layerSelector.toggle();
    },
  };
}
