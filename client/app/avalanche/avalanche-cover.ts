// The avalanche cover as the shell knows it. Its code, and the first bulletin, are read when somebody wants them, or
// the page has time: who taps a slope may have no signal there.
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { escHtml } from '../../core/markup.ts';
import { missingPart } from '../../core/missing-part.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { type AvalancheCover, NO_DANGER } from '../../map/ports/avalanche.ts';
import type { ShellContext } from '../shell-context.ts';
import { awaitColours } from './await-colours.ts';
import type { LoadBulletin } from './bulletin-door.ts';
import type { AvalancheDesk } from './desk.ts';

export function createAvalancheCover(
  ctx: ShellContext,
  loadBulletin: LoadBulletin,
): AvalancheCover {
  const { S, neighbours } = ctx;
  let desk: AvalancheDesk | undefined;
  let hasFailed = false;
  /** Asks again by itself. */
  let isWaiting = false;
  let isShown = false;

  const getDesk = loadOnce(async () => {
    const [{ createDesk }, bulletin] = await Promise.all([
      loadModule(() => import('./desk.ts')),
      loadBulletin(),
    ]);
    void bulletin.regions(); // no card can do without them
    return createDesk(ctx, bulletin);
  });

  async function open(): Promise<void> {
    try {
      desk = await getDesk();
      hasFailed = false;
    } catch (error) {
      hasFailed = true;
      console.warn('avalanche: the layer could not be loaded', error);
      // Else nobody learns why the ground is dark, and a slope that is tapped would pass for safe.
      ctx.env.updateLegend();
      neighbours.spot.refreshReadout();
      throw error;
    }
  }

  function ready(): void {
    const isCover = S.terrain === 'avalanche';
    if (isCover && !isShown) desk?.show();
    isShown = isCover;
    if (neighbours.spot.pinned) desk?.lookAtPlace();
    neighbours.spot.refreshReadout();
  }

  async function ensure(): Promise<void> {
    // Whoever wants it anew does not wait for the next try.
    if (isWaiting) return open().then(ready, () => {});
    isWaiting = true;
    await untilAnswered(open, { clock: ctx.runtime }).then(ready, () => {});
    isWaiting = false;
  }

  const standing = () => (hasFailed ? missingPart(S) : t('Loading the avalanche bulletins ...'));

  return {
    get avyLegend() {
      if (desk) return desk.legend();
      const note = joined(standing(), t('Dark grey: not known'));
      return { ...NO_DANGER, note, warnings: [] };
    },

    ensureAvalanche() {
      awaitColours(ctx);
      void ensure();
    },
    ensureAvalancheForSpot: () => void ensure(),

    stopAvyNearTimer() {
      isShown = false;
      desk?.hide();
    },

    syncAvyIdleState() {
      desk?.syncIdle();
    },
    onAvyInput: () => desk?.idleWork.onInput(),
    onAvyCameraMove: () => desk?.idleWork.onCameraMove(),
    onAvyIdleKick: () => void desk?.idleWork.kick(),

    avyOvSync() {
      if (!desk?.overview.visible) desk?.overview.closeCard();
    },

    avyOv: {
      get visible() {
        return desk?.overview.visible ?? false;
      },
    },

    avyOvAt: (x, y) => desk?.overview.regionAt(x, y) ?? null,
    avyRegionHTML: (region, full) => desk?.overview.html(region, full ? 'card' : 'hover') ?? '',

    avyRegionCard(region) {
      if (region) desk?.overview.openCard(region);
      else desk?.overview.closeCard();
    },

    avySpotAll(hit, ground) {
      if (desk) return desk.spotCard(hit, ground);
      const title = hasFailed ? `<b>${escHtml(t('Avalanche danger unknown'))}</b><br>` : '';
      return { head: `<p>${title}${escHtml(standing())}</p>`, body: '' };
    },
    avalancheHover: (hit, ground) => desk?.hover(hit, ground) ?? null,
  };
}
