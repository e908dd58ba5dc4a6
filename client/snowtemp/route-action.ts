// The offer to compute the snow's temperature along a route, and the figure in its place once it is taken.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import type { PisteGeometry } from './line/plan.ts';
import type { PisteTempController } from './view/piste-temp.ts';

export interface RouteAction {
  /** Shown, or loading. */
  readonly open: boolean;
  /** The route is another one. */
  invalidate(): void;
  dispose(): void;
}

export interface RouteActionOptions {
  /** The route as it is at the press. */
  getGeometry(): Extract<PisteGeometry, { kind: 'route' }> | null;
  /** Loads the module at the first press. */
  getPt(): Promise<PisteTempController>;
  readonly label?: string;
}

export function createRouteAction(
  host: HTMLElement,
  { getGeometry, getPt, label = t('Find snow temperature along this route') }: RouteActionOptions,
): RouteAction {
  const offer = h('button', 'btn pt-go', label);
  const close = h('button', 'btn pt-go', t('Close temperature chart'));
  close.hidden = true;
  const output = h('div');
  const wrapper = h('div', 'pt-act', offer, output, close);
  host.append(wrapper);

  let isOpen = false;
  let ticket = 0;
  let controller: PisteTempController | null = null;

  function setOpen(on: boolean): void {
    isOpen = on;
    offer.hidden = on;
    close.hidden = !on;
  }

  function invalidate(): void {
    ticket++;
    if (!isOpen) return;
    setOpen(false);
    controller?.hide();
    output.replaceChildren();
  }

  async function open(): Promise<void> {
    const route = getGeometry();
    if (!route) return;
    const own = ++ticket;
    setOpen(true);
    output.textContent = t('Loading…');
    try {
      controller ??= await getPt();
    } catch {
      if (own !== ticket) return;
      setOpen(false);
      output.textContent = t('The temperature module could not be loaded.');
      return;
    }
    if (own !== ticket || !isOpen) return;
    output.replaceChildren();
    // A piste's card may take the figure over.
    controller.show(output, route, undefined, invalidate);
  }

  offer.addEventListener('click', (event) => {
    event.stopPropagation();
    void open();
  });
  close.addEventListener('click', (event) => {
    event.stopPropagation();
    invalidate();
  });

  return {
    invalidate,
    get open() {
      return isOpen;
    },
    dispose() {
      invalidate();
      wrapper.remove();
    },
  };
}
