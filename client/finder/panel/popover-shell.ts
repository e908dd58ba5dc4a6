// The one popover that holds whichever filter is open: under its tile on a wide screen, a sheet that a finger can
// pull down on a phone.
import { onDay } from '../../core/days/day-words.ts';
import { h } from '../../core/dom.ts';
import { followFinger } from '../../core/finger-drag.ts';
import { t } from '../../core/language/i18n.ts';
import type { PanelFocus } from '../../core/panel-focus.ts';
import { settleHeight } from '../../core/sheet-stops.ts';
import { placeUnder } from './place-under.ts';
import type { MountedPopover, Popover } from './popovers/popover.ts';
import { POPS, type PopoverId } from './popovers/popovers.ts';

/** Heights and aspects stand on a narrower control. */
const NARROW: readonly PopoverId[] = ['band', 'rose'];
const FIRST = 'input, [role=slider], [role=button][tabindex="0"], button';

export interface PopoverShell {
  readonly openId: PopoverId | null;
  /** Of its own tile, it closes the popover. */
  toggle(id: PopoverId, opener: HTMLElement): void;
  /** `isKept`: something else follows at once, so nothing is stored and the focus stays. */
  close(isKept?: boolean): void;
  /** Under its tile again, after the window has changed its size. */
  place(): void;
  /** The list has changed. */
  refreshed(): void;
}

export interface PopoverShellParts {
  /** What the popover floats over. */
  readonly window: HTMLElement;
  readonly panelFocus: PanelFocus;
  phone(): boolean;
  /** The shown day, YYYY-MM-DD. */
  date(): string | null;
  /** Fills the body; `isOpen` tells whether that opening still stands. */
  mount(popover: Popover, body: HTMLElement, isOpen: () => boolean): MountedPopover | undefined;
  reset(id: PopoverId): void;
  closed(): void;
  /** How many tours the list has. */
  count(): string;
}

/** Appends itself to `host`. */
export function createPopoverShell(host: HTMLElement, parts: PopoverShellParts): PopoverShell {
  const dim = h('div', 'pop-dim');
  const grab = h('div', 'grab');
  const title = h('h3');
  title.id = 'finderPopTitle';
  const button = (cls: string, content: string | Node, run: () => void) => {
    const made = h('button', cls, content);
    made.addEventListener('click', run);
    return made;
  };
  const cross = button('x', h('i', 'i i-close'), () => close());
  cross.ariaLabel = t('close');
  const resetButton = button('link', t('Reset'), reset);
  const head = h('header', '', title, resetButton, cross);
  const body = h('div', 'pop-body');
  const count = h('span', 'count');
  count.role = 'status';
  const foot = h(
    'footer',
    '',
    count,
    button('btn main', t('Done'), () => close()),
  );
  const shell = h('div', 'pop g-read', grab, head, body, foot);
  shell.role = 'dialog';
  shell.setAttribute('aria-labelledby', title.id);
  host.append(dim, shell);
  dim.hidden = true;
  shell.hidden = true;
  dim.addEventListener('click', ({ clientX, clientY }) => {
    // On a wide screen the tiles are in plain sight: a press goes straight to the next filter.
    const below = parts.phone() ? [] : document.elementsFromPoint(clientX, clientY);
    const opener = below.find((each) => each.matches('[aria-haspopup="dialog"]'));
    if (opener instanceof HTMLElement) {
      opener.focus({ preventScroll: true });
      opener.click();
    } else close();
  });

  let open: { id: PopoverId; opener: HTMLElement; mounted?: MountedPopover } | null = null;

  function place(): void {
    shell.removeAttribute('style');
    if (!open || parts.phone()) return;
    const at = placeUnder({
      tile: open.opener.getBoundingClientRect(),
      frame: parts.window.getBoundingClientRect(),
      widthPx: shell.offsetWidth || (NARROW.includes(open.id) ? 350 : 360),
      view: { width: innerWidth, height: innerHeight },
    });
    shell.style.left = `${at.left}px`;
    shell.style.top = `${at.top}px`;
    shell.style.maxHeight = `${at.maxHeight}px`;
    shell.style.setProperty('--tip', `${at.tip}px`);
  }

  function refreshed(): void {
    count.textContent = parts.count();
    open?.mounted?.refreshed?.();
  }

  function mark(opener: HTMLElement, isOpen: boolean): void {
    opener.ariaExpanded = String(isOpen);
  }

  function show(id: PopoverId, opener: HTMLElement): void {
    close(true);
    const opening: NonNullable<typeof open> = { id, opener };
    open = opening;
    const popover = POPS[id];
    title.textContent = onDay(parts.date(), popover.title);
    resetButton.hidden = popover.fields.length === 0 && id !== 'place';
    shell.dataset.filter = id;
    body.replaceChildren();
    shell.hidden = false;
    dim.hidden = false;
    opening.mounted = parts.mount(popover, body, () => open === opening);
    mark(opener, true);
    count.textContent = parts.count();
    place();
    body.scrollTop = 0;
    parts.panelFocus.enter(shell);
    parts.panelFocus.setModal(shell, true);
    if (parts.phone()) return; // a field would bring up the keyboard
    body.querySelector<HTMLElement>(FIRST)?.focus({ preventScroll: true });
  }

  function close(isKept = false): void {
    if (!open) return;
    const { opener } = open;
    open = null;
    shell.hidden = true;
    dim.hidden = true;
    body.replaceChildren();
    mark(opener, false);
    parts.panelFocus.setModal(shell, false);
    if (isKept) return;
    parts.closed();
    parts.panelFocus.leave(shell);
  }

  function reset(): void {
    if (!open) return;
    const { id, opener } = open;
    close(true);
    parts.reset(id);
    show(id, opener);
  }

  let heightPx = 0;
  followFinger(shell, {
    begins(event) {
      const target = event.target as Element;
      heightPx = shell.offsetHeight;
      return (
        parts.phone() &&
        !target.closest('button') &&
        (grab.contains(target) || head.contains(target))
      );
    },
    moves: (_, dy) => {
      shell.style.translate = `0 ${Math.max(0, dy)}px`;
    },
    ends(_, dy, isReleased) {
      shell.style.translate = '';
      const left = heightPx - Math.max(0, dy);
      const { stop } = settleHeight({ peek: heightPx, full: heightPx, h: left });
      if (isReleased && stop === 'close') close();
      return Math.abs(dy) > 4;
    },
    holdsPage: () => true,
  });

  return {
    get openId() {
      return open?.id ?? null;
    },
    toggle(id, opener) {
      if (open?.id === id) close();
      else show(id, opener);
    },
    close,
    place,
    refreshed,
  };
}
