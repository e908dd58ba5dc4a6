// What the spot's card tells of the slopes above: flat ground below one that may release is no safe place.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { aboveWords, isRiskyAbove } from '../../avalanche/risk-words.ts';
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import type { SlopesAbove } from '../../bulletins/card-model.ts';
import { joined } from '../../core/joined.ts';
import { labelled, t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import type { FoundDanger } from '../../editor/checks/leg-search.ts';
import { coarseGroundM } from '../../editor/checks/unsearched.ts';
import { dangerSource } from '../../editor/hazards/bulletins.ts';
import type { GroundPoint } from '../../spot/spot-reading.ts';
import { createSpotReads, type Waiting } from '../../spot/spot-reads.ts';
import { isUnrated } from '../../tour/danger/danger-known.ts';
import type { ShellContext } from '../shell-context.ts';

interface Found {
  /** Null where the ground cannot be searched. */
  readonly danger: FoundDanger | null;
}

/** Null while there is no bulletin to go by. `landed`: there is something else to tell. */
export function createSlopesAbove(
  ctx: Pick<ShellContext, 'S' | 'runtime'>,
  bulletin: ShownBulletin,
  landed: () => void,
  load = loadOnce(async () => {
    const { createAboveSearch } = await loadModule(() => import('./search-above.ts'));
    return createAboveSearch(ctx);
  }),
): (hit: GroundPoint) => SlopesAbove | null {
  const { S, runtime } = ctx;
  const source = dangerSource(bulletin);
  const reads = createSpotReads<Found>(runtime, landed);
  let wanted = '';
  let life = new AbortController();

  return ({ x, z }) => {
    if (!S.frame || bulletin.standing() !== 'held') return null;
    const [lon, lat] = S.frame.toGeo(x, z);
    const point = { lon: Float64Array.of(lon), lat: Float64Array.of(lat) };
    const key = [lon, lat, source.issueKey(point.lon, point.lat)].join();
    if (key !== wanted) {
      wanted = key;
      life.abort();
      life = new AbortController();
      reads.forget();
    }
    const { signal } = life;
    const found = reads.want(key, async () => {
      const search = await load();
      const regions = source.inputsAlong(point.lon, point.lat);
      signal.throwIfAborted();
      if (!regions) throw new Error('the bulletin is another now');
      const danger = await search(point, regions, signal);
      return { value: { danger }, isMissing: danger?.isWhole === false };
    });
    return slopesAbove(found);
  };
}

const notKnown = (why: string): SlopesAbove => ({
  text: labelled(t('slopes above'), t(why)),
  isWarning: false,
});

/** That none was found is told only of ground that has all been searched. */
export function slopesAbove(found: Found | Waiting): SlopesAbove {
  if (found === 'loading') return notKnown('reading …');
  const danger = typeof found === 'string' ? null : found.danger;
  if (!danger?.hazards) return notKnown('not searched');
  const [risk] = danger.hazards.under;
  const lack = lackOf(danger, danger.hazards);
  if (isRiskyAbove(risk)) {
    const words = aboveWords(risk, danger.hazards.underDist[0]);
    return { text: joined(words, risk < 1 && lack && t(lack)), isWarning: true };
  }
  if (lack) return notKnown(lack);
  return { text: t('no risky slope directly above'), isWarning: false };
}

/** Why there may be more than was found; empty where there is not. */
function lackOf(danger: FoundDanger, { on: [risk], msa: [steepest] }: RouteHazards): string {
  if (!danger.isWhole) return 'searched in part';
  if (coarseGroundM([danger])) return 'searched roughly';
  if (isUnrated(risk, steepest)) return 'not rated here';
  return Number.isNaN(steepest) ? 'not searched' : '';
}
