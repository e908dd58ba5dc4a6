import { fakeRuntime } from '../../client/core/fake-runtime.ts';
import type { DayRow } from '../../client/forecast/records.ts';
import type { PlaceRow } from '../../client/map/ports/places.ts';
import type { StationRecord } from '../../client/map/ports/stations.ts';
import { createSpotFacts } from '../../client/spot/spot-facts.ts';

const WEDNESDAY = { date: '2027-01-20', stations: 'stations.json' } as DayRow;
const at = [11, 47] as const;

/** A peak so many kilometres north of the point. */
const peak = (name: string, km: number, ele: number): PlaceRow => ({
  name,
  kind: 'peak',
  lon: at[0],
  lat: at[1] + km / 111.195,
  ele,
});

export function nearestPeak(peaks: [name: string, km: number, ele: number][], ele = Number.NaN) {
  const facts = createSpotFacts({
    places: () => peaks.map((each) => peak(...each)),
    stationRow: () => null,
    loadStations: async () => null,
    clock: fakeRuntime(),
    onReady: () => {},
  });
  // The station's comes last.
  const cell = facts.cells(...at, ele, false).at(-2);
  return { text: cell?.textContent, images: cell?.querySelectorAll('img').length };
}

/** What the station's cell says each time: a failure is an answer too. */
export async function nearestStation(
  answers: (Partial<StationRecord> | null)[],
  waitMs = 0,
  isCorrected = false,
) {
  const clock = fakeRuntime();
  const left = [...answers];
  const facts = createSpotFacts({
    places: () => null,
    stationRow: () => WEDNESDAY,
    async loadStations() {
      const station = left.shift();
      if (!station) throw new Error('503');
      const record = { id: 'net:1', network: 'net', lon: at[0], lat: at[1], ...station };
      return { stations: [record as StationRecord] };
    },
    clock,
    onReady: () => {},
  });
  const said: (string | null | undefined)[] = [];
  for (let look = 0; look < 2 * answers.length; look++) {
    said.push(facts.cells(...at, Number.NaN, isCorrected).at(-1)?.textContent);
    await clock.advance(look % 2 ? waitMs : 0);
  }
  return said.map((text) => text?.replace('nearest station', ''));
}
