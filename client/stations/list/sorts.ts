// The orders of the list of masts. Each has two ends, either of which may stand on top.
import type { StationRecord } from '../../map/ports/stations.ts';
import { stationName } from '../names.ts';

export interface StationSort {
  readonly label: string;
  /** What stands on top: first as it is usual, then turned round. */
  readonly tops: readonly [usual: string, turned?: string];
}

export const STSORTS = {
  obs: { label: 'Observed snow', tops: ['Deepest', 'Shallowest'] },
  model: { label: 'Model snow', tops: ['Deepest', 'Shallowest'] },
  error: { label: 'Error', tops: ['Worst', 'Best'] },
  elev: { label: 'Elevation', tops: ['Highest', 'Lowest'] },
  name: { label: 'Name starts with', tops: ['A', 'Z'] },
  near: { label: 'Stations nearest the map centre', tops: ['Closest first'] },
} as const satisfies Record<string, StationSort>;

export type SortKey = keyof typeof STSORTS;

export interface ChosenSort {
  readonly key: SortKey;
  readonly isTurned: boolean;
  /** Metres from the middle of the map. */
  distanceOf(station: StationRecord): number;
  readonly locale: string;
}

type Value = (station: StationRecord) => number | null | undefined;

const VALUES: Readonly<Record<Exclude<SortKey, 'name' | 'near'>, Value>> = {
  obs: ({ obs_cm: depth }) => depth,
  model: ({ student_cm: depth }) => depth,
  error: ({ err_converted_cm: error }) => (error == null ? null : Math.abs(error)),
  elev: ({ z }) => z,
};

export function sortStations(
  stations: readonly StationRecord[],
  { key, isTurned, distanceOf, locale }: ChosenSort,
): StationRecord[] {
  const { compare } = new Intl.Collator(locale);
  const turn = isTurned ? -1 : 1;
  const named = stations.map((station) => ({ station, name: stationName(station) }));
  if (key === 'name') {
    return named.sort((a, b) => turn * compare(a.name, b.name)).map(({ station }) => station);
  }
  // The greatest stands on top, but for distances; a mast without a value stands last either way.
  const rankOf: Value = key === 'near' ? (station) => -distanceOf(station) : VALUES[key];
  const keyed = named.map((each) => {
    const value = rankOf(each.station);
    return { ...each, rank: value == null || Number.isNaN(value) ? -Infinity : turn * value };
  });
  return keyed
    .sort((a, b) => (a.rank === b.rank ? compare(a.name, b.name) : b.rank - a.rank))
    .map(({ station }) => station);
}
