// The numbers of the whole way, in the order in which one asks for them. Pure.
import { inDays } from '../../core/days/dates.ts';
import { number, t } from '../../core/language/i18n.ts';
import { fmtDist, fmtDuration, fmtH } from '../../core/language/measures.ts';
import { cm } from '../../core/language/units.ts';
import type { PassVerdict } from '../../map/ports/labels.ts';
import { path } from '../../route/document/path.ts';
import { variantBrush } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { PathStatsRecord } from '../../route/stats/path-stats.ts';
import { steepestText } from '../../tour/view/ground-note.ts';
import { percent } from './leg-words.ts';

export type DayNumber = readonly [label: string, value: string];

const depthText = (metres: number) => cm(100 * metres);

/** What the depth has gained: where old snow settled by as much, some may have fallen all the same. */
export const isGain = (depthM: number) => Math.round(100 * depthM) >= 1;

/** A variant that neither leaves the main line nor joins it is summed up by itself. */
export function dayHeading(tour: TourDocument, variantId: string): string {
  const isAlone =
    variantId !== 'main' && path(tour, variantId).every((leg) => leg.properties.variant !== 'main');
  const letter = variantBrush(tour, variantId);
  return isAlone && letter ? t('Variant {letter} alone', { letter }) : t('The day');
}

/** The time comes first. `days` is the span that the fresh snow is of. */
export function dayNumbers(
  way: PathStatsRecord,
  days: number,
  isGroundUnread = false,
): readonly DayNumber[] {
  const { descentDepth, descentPowder } = way;
  const numbers: readonly (DayNumber | false)[] = [
    [t('time, about'), fmtDuration(way.seconds)],
    [t('distance'), fmtDist(way.length)],
    way.roadLength > 0 && [t('on roads and paths'), fmtDist(way.roadLength)],
    [t('climbed on your own'), fmtH(way.humanUp, true)],
    way.liftUp > 0 && [t('climbed by lift'), fmtH(way.liftUp, true)],
    [t('skied off-piste'), fmtH(-way.offPisteDown, true)],
    way.pisteDown !== 0 && [t('skied on piste'), fmtH(-way.pisteDown, true)],
    [t('skin transitions'), number(way.transitions)],
    way.bootpacks > 0 && [t('bootpacks'), number(way.bootpacks)],
    [t('highest point'), fmtH(way.hmax)],
    [t('steepest terrain crossed'), steepestText(way.steepTerrain, isGroundUnread)],
    way.skinLength > 0 && [
      t('of the skinning in switchbacks'),
      percent(way.switchbackLength / way.skinLength),
    ],
    Number.isFinite(descentDepth) && [t('snow on the descent'), depthText(descentDepth)],
    isGain(descentPowder) && [inDays(t('fresh on the descent'), days), depthText(descentPowder)],
  ];
  return numbers.filter((each) => each !== false);
}

/** When and where the pass holds belongs to what it says. */
const passText = (verdict: PassVerdict | null): string =>
  [verdict?.text, verdict?.note, verdict?.caution].filter(Boolean).join(' · ');

/** Empty for a way without lifts of a known ski area. */
export function liftTickets(
  { lifts, areas }: Pick<PathStatsRecord, 'lifts' | 'areas'>,
  passOn: (areaId: string, areaName: string) => PassVerdict | null,
): string {
  const each = areas.map(([id, name]) => {
    const n = lifts.filter((ref) => 'area' in ref && ref.area?.[0] === id).length;
    const rides = n === 1 ? t('{n} ride', { n }) : t('{n} rides', { n });
    return `${name} (${[rides, passText(passOn(id, name))].filter(Boolean).join(', ')})`;
  });
  return each.length ? t('Lift tickets: {areas}', { areas: each.join('; ') }) : '';
}
