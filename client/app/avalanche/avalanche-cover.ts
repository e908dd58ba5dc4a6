// The avalanche cover as the shell knows it. Its code, and the first bulletin, are read when somebody wants
// them: the whole cover, or one tapped place.
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import { type AvalancheCover, NO_DANGER } from '../../map/ports/avalanche.ts';
import type { ShellContext } from '../shell-context.ts';
import type { LoadBulletin } from './bulletin-door.ts';
import type { AvalancheDesk } from './desk.ts';

export function createAvalancheCover(
  ctx: ShellContext,
  loadBulletin: LoadBulletin,
): AvalancheCover {
  const { S } = ctx;
  let desk: AvalancheDesk | undefined;
  let hasFailed = false;
  /** Asks again by itself. */
  let isWaiting = false;

  const getDesk = loadOnce(async () => {
    const [{ createDesk }, bulletin] = await Promise.all([
      loadModule(() => import('./desk.ts')),
      loadBulletin(),
    ]);
    return createDesk(ctx, bulletin);
  });

  async function open(): Promise<void> {
    try {
      desk = await getDesk();
      hasFailed = false;
    } catch (error) {
      hasFailed = true;
      console.warn('avalanche: the layer could not be loaded', error);
      // Without a word, ground that stays bare would pass for safe.
      ctx.env.updateLegend();
      throw error;
    }
  }

  /** It may have been left again meanwhile. */
  const isWanted = () => S.terrain === 'avalanche';
  const show = () => void (isWanted() && desk?.show());

  async function ensureAvalanche(): Promise<void> {
    // Whoever chooses the layer anew does not wait for the next try.
    if (isWaiting) return open().then(show, () => {});
    isWaiting = true;
    await untilAnswered(open, { clock: ctx.runtime, isWanted }).then(show, () => {});
    isWaiting = false;
  }

  return {
    get avyLegend() {
      if (desk) return desk.legend();
      const note = hasFailed ? missingPart(S) : t('Loading the avalanche bulletins ...');
      return { ...NO_DANGER, note, warnings: [] };
    },

    ensureAvalanche,

    async ensureAvalancheForSpot(hit: GroundHit) {
      await open().catch(() => {});
      desk?.readPlace(hit);
    },

    stopAvyNearTimer() {
      desk?.hide();
    },

    syncAvyIdleState() {
      desk?.syncIdle();
    },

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

    avySpotAll: (hit) => desk?.spotCard(hit) ?? '',
    avalancheHover: (hit) => desk?.hover(hit) ?? null,
  };
}
