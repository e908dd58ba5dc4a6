// A day of two warning regions, drawn by chance for tests, and what a person reads in it.
import type { AvalancheDayFile, Bulletin } from '../../bulletins/day-file.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { anyBulletin, type Dice, readAt } from '../avalanche/any-bulletin.ts';
import type { Region, Treelines } from '../avalanche/fake-danger.ts';

export const DAY = '2027-01-20';
export const HALVES = ['morning', 'afternoon'] as const;
export const REGIONS = ['here', 'there'] as const;

export interface AnyDay {
  readonly file: AvalancheDayFile;
  readonly treelines: Treelines;
}

/** A bulletin may have ended by now, been withdrawn, or come from a service that failed; our estimates may stand in. */
export function anyDay(dice: Dice): AnyDay {
  const { below, chance, treelineM } = dice;
  const bulletins = REGIONS.map((region): Bulletin => {
    const hour = chance(0.1) ? '07' : '23';
    const times = { from: '2027-01-19T16:00:00Z', to: `${DAY}T${hour}:00:00Z` };
    // All services publish at the same time.
    return { src: region, pub: '2027-01-19T16:00:00Z', ...times, ...anyBulletin(dice) };
  });
  const some = <Thing>(share: number, make: (region: Region, i: number) => Thing) =>
    Object.fromEntries(REGIONS.flatMap((id, i) => (chance(share) ? [[id, make(id, i)]] : [])));
  const file = {
    day: DAY,
    bulletins,
    regions: some(0.9, (_, i) => i),
    coverage: some(1, () => ({ status: chance(0.85) ? 'ok' : 'error' })),
    estimates: some(0.4, () => ({ dl: 1.7 + below(3), ce: 2000 })),
  };
  return { file, treelines: { here: treelineM(), there: treelineM() } };
}

/** What a service says of a region; null where it says nothing. */
export function saidOf({ bulletins = [], regions, coverage }: AvalancheDayFile, id: Region) {
  const bulletin = bulletins[regions?.[id] ?? -1];
  return bulletin && coverage?.[id]?.status === 'ok' ? bulletin : null;
}

export const hasEnded = ({ to = '' }: Bulletin) => to < `${DAY}T08`;

/** Whose word a region's danger is. */
export function ratedBy(file: AvalancheDayFile, id: Region): 'service' | 'estimate' | 'nobody' {
  if (saidOf(file, id)) return 'service';
  return file.estimates?.[id] ? 'estimate' : 'nobody';
}

/** Our own level of a region, where no service gives one; 0 for none. */
export const estimated = (file: AvalancheDayFile, id: Region): number =>
  ratedBy(file, id) === 'estimate' ? Math.round(file.estimates?.[id]?.dl ?? 0) : 0;

/** The highest level of a half that is given for a place, 0 for none, with a third more for "+"; `isValid` leaves out bulletins that have ended. */
export function given(
  { file, treelines }: AnyDay,
  { region, zM }: { readonly region: Region; readonly zM: number },
  half: Period,
  isValid = true,
): number {
  const said = saidOf(file, region);
  if (!said || (isValid && hasEnded(said))) return 0;
  return readAt(said, { zM, treelineM: treelines[region] }, half).rank;
}
