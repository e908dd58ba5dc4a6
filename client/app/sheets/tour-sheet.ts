// The sheet of a tour on show. On a phone held upright it has the three heights of the editor's: its row alone leaves
// the map with the day and the controls, and pulled up, one reads on. Elsewhere, and for a measured line, it shows all
// at once, and is pulled down until it closes.
import { followFinger } from '../../core/finger-drag.ts';
import { isOpen } from '../../core/panel-focus.ts';
import { WINDOWS } from '../../core/windows.ts';
import { createPulledSheet } from '../../editor/panel/pulled-sheet.ts';
import { type SheetState, STATES } from '../../editor/panel/sheet-heights.ts';
import type { ShellContext } from '../shell-context.ts';
import { HANDLE_PX, isControl } from './sheet-gestures.ts';

const CLOSE_PX = 60;

export function createTourSheet(ctx: ShellContext): void {
  const { $, mqPhone, panelRoom, runtime } = ctx;
  const { body } = document;
  const sheet = $('sheetMeasure');
  const row = $('tourRow');
  const sideways = matchMedia(WINDOWS.sideways);
  /** Behind it on tablets, whose sheet has no ground of its own. */
  const frost = $('dockFrost');
  let isFollowed = false;

  const isTour = () => sheet.querySelector('.tv') !== null;
  const isSheet = () => mqPhone.matches && !sideways.matches && isTour();

  /** What the map's controls stand on, if anything. */
  function stand(look?: SheetState): void {
    for (const each of STATES) body.classList.toggle(`tour-${each}`, each === look);
  }

  const pulled = createPulledSheet(sheet, $('measureHead'), {
    clock: runtime,
    isSheet,
    moved(ridePx, look) {
      body.style.setProperty('--tourH', `${ridePx}px`);
      stand(look);
    },
    released(state) {
      const isRaised = pulled.state === 'line' && state !== 'line';
      setState(state);
      // Whoever looked elsewhere meanwhile wants to see what it tells of.
      if (isRaised) ctx.neighbours.tourView.bringBack();
    },
  });

  function setState(state: SheetState): void {
    pulled.setState(state);
    row.ariaExpanded = String(state !== 'line');
    keepInView();
  }

  function layout(): void {
    sheet.classList.toggle('of-tour', isTour());
    if (isSheet()) setState(pulled.state);
    else {
      pulled.clear();
      stand();
      keepInView();
    }
  }

  /** While the map follows somebody, their dot stands beside the sheet, as a card's place does. */
  function keepInView(): void {
    const isFront = body.matches('.measure-sheet') && !isOpen($('ovCard'));
    const isWanted = isFront && isTour() && $('ctlLocate').ariaPressed === 'true';
    if (isWanted !== isFollowed) {
      isFollowed = isWanted;
      if (isWanted) panelRoom.open(sheet, 'followed');
      else panelRoom.close(sheet);
    }
  }

  function pullDown(downPx: number): void {
    for (const part of [sheet, frost]) {
      part.style.transform = downPx > 0 ? `translateY(${downPx}px)` : '';
    }
  }

  followFinger(sheet, {
    begins(event) {
      const fromTop = event.clientY - sheet.getBoundingClientRect().top;
      const begins =
        !sideways.matches &&
        !isSheet() &&
        isOpen(sheet) &&
        !isControl(event) &&
        fromTop <= HANDLE_PX;
      if (begins) for (const part of [sheet, frost]) part.classList.add('drag');
      return begins;
    },
    moves: (_, dy) => pullDown(dy),
    ends(_, dy) {
      for (const part of [sheet, frost]) part.classList.remove('drag');
      pullDown(0);
      const closes = dy > CLOSE_PX;
      if (closes) ctx.closeSheet('sheetMeasure');
      return closes;
    },
    holdsPage: () => true,
  });
  // Its highest would leave no map to see the tour on.
  ctx.onSheetOpening('sheetMeasure', () =>
    setState(sideways.matches || pulled.hasMiddle ? 'peek' : 'line'),
  );
  // What they look for would lie behind it.
  ctx.onLookElsewhere(() => {
    if (isOpen(sheet)) setState('line');
  });
  // A measurement has the same panel.
  new MutationObserver(layout).observe($('measureBody'), { childList: true });
  addEventListener('resize', layout);
  const watch = new MutationObserver(keepInView);
  watch.observe($('ctlLocate'), { attributeFilter: ['aria-pressed'] });
  for (const each of [body, $('ovCard')]) watch.observe(each, { attributeFilter: ['class'] });
}
