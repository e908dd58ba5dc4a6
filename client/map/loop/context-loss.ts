// The browser may take the graphics context away. It mostly gives it back; else the page starts anew on
// the same view.
import { commitUrl, stateUrl } from '../../core/address/urlstate.ts';
import { t } from '../../core/language/i18n.ts';
import { onPicturesLost } from '../../core/lost-pictures.ts';
import type { MapContext } from '../map-context.ts';

const WAIT_MS = 3000;
/** A page that has run this long without a loss did not start in vain. */
const WELL_MS = 30_000;
const RELOADS_KEY = 'brelkan.ctxlost';
/** In the address: milliseconds from the loss to the new start. */
const LOST_PARAM = 'ctxlost';
const MOST_RELOADS = 2;

/** The page has started anew, and nobody is to share that. */
function forgetLoss(): void {
  const address = stateUrl();
  address.searchParams.delete(LOST_PARAM);
  commitUrl(address);
}

export function watchContext(ctx: MapContext): void {
  const { env, canvas } = ctx;
  const { runtime, q, S, splash } = env;
  if (q.has(LOST_PARAM)) forgetLoss();
  /** When the context was lost; NaN while there is one. */
  let lostMs = Number.NaN;
  let hasGivenUp = false;
  let cancelReload = () => {};
  let cancelForget = runtime.after(WELL_MS, () => runtime.tab.remove(RELOADS_KEY));

  function reload(): void {
    const reloads = Number(runtime.tab.read(RELOADS_KEY)) || 0;
    if (reloads >= MOST_RELOADS) {
      hasGivenUp = true;
      splash.fail(
        t(
          'The map keeps losing its graphics memory. Close other tabs or apps, then reload this page.',
        ),
      );
      return;
    }
    runtime.tab.write(RELOADS_KEY, String(reloads + 1));
    try {
      const address = S.frame ? env.viewUrl() : stateUrl();
      address.searchParams.set(LOST_PARAM, String(Math.round(runtime.ticksMs() - lostMs)));
      commitUrl(address);
    } finally {
      location.reload(); // another address would pass for a link, which opens the place that it names
    }
  }

  onPicturesLost(ctx.poke);

  /** Phones take the memory of pages that nobody sees, and give it back once somebody does. */
  function awaitContext(): void {
    cancelReload();
    if (Number.isNaN(lostMs) || document.hidden || q.get('noreload') === '1') return;
    cancelReload = runtime.after(WAIT_MS, reload);
  }
  document.addEventListener('visibilitychange', awaitContext);

  canvas.addEventListener('webglcontextrestored', () => {
    ctx.mapGlass?.resetGL();
    ctx.castShadows.resetGL();
    S.merc?.resetGL();
    ctx.poke();
    lostMs = Number.NaN;
    cancelReload();
    if (hasGivenUp) {
      splash.hide();
      ctx.fitNodes(); // behind the message the map has to do with few
    }
    hasGivenUp = false;
    cancelForget = runtime.after(WELL_MS, () => runtime.tab.remove(RELOADS_KEY));
    void ctx.updateLOD();
  });

  canvas.addEventListener('webglcontextlost', (event) => {
    event.preventDefault(); // asks for the context back
    console.warn('WebGL context lost');
    cancelForget();
    lostMs = runtime.ticksMs();
    awaitContext();
  });
}
