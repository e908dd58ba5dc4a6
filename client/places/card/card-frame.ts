// One card tells of what was opened on the map: in the panel beside it, or on phones over its lower edge.
import { h } from '../../core/dom.ts';
import type { PanelFocus } from '../../core/panel-focus.ts';
import type { Clock } from '../../core/runtime.ts';
import { namePanel } from '../../look/panel-name.ts';
import type { PanelRoom, PlaceOnMap } from '../../look/panel-room.ts';

/** The tap that opened a floating card also clicks on whatever lies under the finger by now. */
const GHOST_MS = 400;

export interface CardHost {
  $(id: 'ovCard' | 'ovBody' | 'ovClose' | 'sheetPlace' | 'placeBody'): HTMLElement;
  readonly panelRoom: PanelRoom;
  readonly panelFocus: PanelFocus;
  readonly mqPhone: Pick<MediaQueryList, 'matches' | 'addEventListener'>;
  readonly runtime: Pick<Clock, 'ticksMs'>;
  readonly overlays: { opened(id: 'ovcard'): void; closed(id: 'ovcard'): void };
  openSheet(id: 'sheetPlace'): void;
  closeSheet(id: 'sheetPlace'): void;
}

export interface CardContent {
  /** What kind of thing the card tells of. */
  readonly heading: string;
  /** Its name, and what that is. It stays while the rest scrolls. */
  readonly head: HTMLElement;
  readonly more: readonly Node[];
  /** Over the map in every layout, since the two are to be compared. */
  readonly floats?: boolean;
  /** Where the thing lies; without it the map is on its way there. */
  readonly at?: PlaceOnMap;
  /** Told when the card goes. */
  readonly ended?: () => void;
}

export interface CardFrame {
  /** In place of the card that is open. */
  open(card: CardContent): void;
  /** False when there was none. */
  close(): boolean;
  /** The panel has closed by itself. */
  panelClosed(): void;
  /** The map is on its way to something else that the open card tells of. */
  leavePlace(): void;
}

interface OpenCard {
  readonly isInPanel: boolean;
  readonly ended?: () => void;
}

export function createCardFrame(host: CardHost): CardFrame {
  const { $, mqPhone, overlays, panelFocus, panelRoom, runtime } = host;
  const floating = $('ovCard');
  let card: OpenCard | null = null;
  let openedMs = Number.NEGATIVE_INFINITY;

  const bodyOf = ({ isInPanel }: OpenCard) => $(isInPanel ? 'placeBody' : 'ovBody');
  const panelOf = ({ isInPanel }: OpenCard) => (isInPanel ? $('sheetPlace') : floating);

  /** What closes with it must find no card any more. */
  function close(): boolean {
    const closing = card;
    if (!closing) return false;
    card = null;
    closing.ended?.();
    bodyOf(closing).replaceChildren();
    panelRoom.close(panelOf(closing));
    if (closing.isInPanel) host.closeSheet('sheetPlace');
    else {
      floating.classList.remove('open');
      overlays.closed('ovcard');
      panelFocus.leave(floating);
    }
    return true;
  }

  floating.addEventListener(
    'click',
    (event) => {
      if (runtime.ticksMs() - openedMs >= GHOST_MS) return;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
  $('ovClose').addEventListener('click', close);
  // A card can't move between the two forms while the window is pulled.
  mqPhone.addEventListener('change', close);

  return {
    close,

    open({ heading, head, more, floats, at, ended }) {
      const last = card;
      const isInPanel = !mqPhone.matches && !floats;
      if (last && last.isInPanel !== isInPanel) close();
      else last?.ended?.();
      card = { isInPanel, ended };
      openedMs = runtime.ticksMs();
      const panel = panelOf(card);
      panel.ariaLabel = heading;
      const body = bodyOf(card);
      body.replaceChildren(h('div', 'ovc-more', ...more));
      if (isInPanel) namePanel(panel, head);
      else body.prepend(head);
      body.scrollTop = 0;
      if (isInPanel) host.openSheet('sheetPlace');
      else {
        floating.classList.add('open');
        overlays.opened('ovcard');
        panelFocus.enter(floating);
      }
      panelRoom.open(panel, at);
    },

    panelClosed() {
      if (card?.isInPanel) close();
    },

    leavePlace() {
      if (card) panelRoom.open(panelOf(card));
    },
  };
}
