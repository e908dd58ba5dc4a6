// A place stays in the address when its panel closes. A page that is loaded anew, as for another language, leaves that
// panel closed.
import { isSent } from '../../core/address/urlstate.ts';
import type { OverlayId } from '../open-overlays.ts';
import type { ShellContext } from '../shell-context.ts';

const KEY = 'brelkan.closedPlace';
/** Places open in one of them. */
const PANELS: readonly OverlayId[] = ['sheetPlace', 'sheetSkiArea', 'ovcard'];

/** Whether it was closed when the page was left. Links open it. */
export const wasPlaceClosed = ({ runtime }: Pick<ShellContext, 'runtime'>): boolean =>
  !isSent && runtime.tab.read(KEY) === location.pathname;

/** From when the place that the address names has been shown: before, its panel is only late. */
export function notePlaceClosed({ overlays, runtime }: ShellContext): void {
  window.addEventListener('pagehide', () => {
    const isOpen = PANELS.some((id) => overlays.open.has(id));
    runtime.tab.write(KEY, isOpen ? '' : location.pathname);
  });
}
