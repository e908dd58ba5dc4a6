// Sun and snow temperature along lines of the map. Their code comes with the first line that asks.
import { button } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import type { RouteSun } from '../../editor/host.ts';
import type { PisteGeometry } from '../../snowtemp/line/plan.ts';
import type { RouteAction, RouteActionOptions } from '../../snowtemp/route-action.ts';
import type { PisteTempController } from '../../snowtemp/view/piste-temp.ts';
import type { SharedInstants } from '../instant.ts';
import type { LateParts } from '../late-parts.ts';
import type { ShellContext } from '../shell-context.ts';

/**
 * Three users of one controller: a panel that shows a line, a route drawn elsewhere, and the
 * action offered along a route. The code behind it is loaded by whichever needs it first.
 */
export interface LineTemperature {
  /** Along a route that somebody else draws. */
  readonly sun: RouteSun;
  /** Nothing happens when the host has left the page by the time that the code is there. */
  show(host: HTMLElement, geometry: PisteGeometry, layout?: () => void): Promise<void>;
  hide(): void;
  /** Offers it along a route. */
  routeAction(
    host: HTMLElement,
    getGeometry: RouteActionOptions['getGeometry'],
  ): Promise<RouteAction>;
}

export function createLineTemperature(
  { S }: Pick<ShellContext, 'S'>,
  { timeFor }: Pick<SharedInstants, 'timeFor'>,
  late: Promise<Pick<LateParts, 'lines'>>,
): LineTemperature {
  // Stays null until the code is there, so that hide and stop can do their part without starting a
  // load.
  let controller: PisteTempController | null = null;

  const getPt = loadOnce(async (): Promise<PisteTempController> => {
    const { makePisteTemp } = await loadModule(() => import('../../snowtemp/make-piste-temp.ts'));
    const { lineSource, lineCursor } = (await late).lines;
    const api = { ...timeFor('piste'), source: lineSource, cursor: lineCursor };
    // Handed over as a function, so the controller reads S.ts when it needs it and not as it stood
    // at loading.
    controller = makePisteTemp(api, () => S.ts);
    return controller;
  });

  async function show(
    host: HTMLElement,
    geometry: PisteGeometry,
    layout?: () => void,
  ): Promise<void> {
    host.textContent = t('Loading…');
    let pt: PisteTempController;
    try {
      pt = await getPt();
    } catch (error) {
      console.warn('the snow temperature did not load', error);
      // Runs show again with the same host and line, which puts the loading text back in place of
      // this message.
      const again = button(t('Try again'), 'btn', () => void show(host, geometry, layout));
      host.replaceChildren(t('The temperature module could not be loaded.'), ' ', again);
      return;
    }
    host.replaceChildren();
    // The host may have been taken off the page during the wait above.
    if (host.isConnected) pt.show(host, geometry, layout);
  }

  /** The last route that was asked for. */
  let tracked: object | null = null;
  const sun: RouteSun = {
    async track(route, tell) {
      // Set before the wait, so that later calls can overrule this one. If route B is asked for
      // while A still loads, A finds B here afterwards and draws nothing.
      tracked = route;
      const pt = await getPt();
      if (tracked === route) pt.track(route, tell);
    },
    stop() {
      // Clearing this stops a track that still waits for the code; untrack takes away one that is
      // already drawn.
      tracked = null;
      controller?.untrack();
    },
  };

  return {
    show,
    sun,
    hide: () => controller?.hide(),

    async routeAction(host, getGeometry) {
      const { createRouteAction } = await loadModule(
        () => import('../../snowtemp/route-action.ts'),
      );
      // getPt is passed on uncalled, so offering the action does not by itself load the
      // controller.
      return createRouteAction(host, { getGeometry, getPt });
    },
  };
}
