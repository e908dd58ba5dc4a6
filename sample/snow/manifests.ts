// The lists of all forecasts and their files. They are written once the files are there, and what they no
// longer list goes.
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import type { ForecastManifest, ManifestDay } from '../../client/forecast/records.ts';
import { writeJson } from '../files.ts';
import { listedAs, olderDays } from '../made-up/older-days.ts';
import type { Stage, World } from '../stage.ts';
import { stationPaths } from '../stations/station-files.ts';
import { type ProductDay, pathOf } from './calendar.ts';
import { dropOldFields, type Tree, treesOf } from './fields.ts';
import { dropOldPictures, overviewPaths } from './overview-pictures.ts';

export const forecastManifests: Stage = {
  name: 'forecast lists',
  plan: () => [],
  run: () => {},
  finish(_, world) {
    writeManifests(world);
    dropOldFields(world);
    dropOldPictures(world);
  },
};

function datesOf(days: readonly ProductDay[]): Record<string, ManifestDay> {
  const dates: Record<string, ManifestDay> = {};
  for (const day of days.toSorted((a, b) => (a.date < b.date ? -1 : 1))) {
    dates[day.date] ??= {};
    dates[day.date][day.product] = { run: day.run, lead_h: 24 * day.leadDays, path: pathOf(day) };
  }
  return dates;
}

function writeManifests(world: World): void {
  const { today } = world;
  const generated = new Date(world.nowMs).toISOString();
  const [production, corrected, fixture] = treesOf(today);
  const write = ({ root, days }: Tree, more?: Partial<ForecastManifest>) => {
    const manifest: ForecastManifest = {
      today,
      latest_run: `${today.replaceAll('-', '')}00`,
      generated,
      dates: datesOf(days),
      ...more,
    };
    writeJson(world, `${root}/current.json`, manifest);
  };
  const dates = datesOf(production.days);
  for (const [date, stations] of Object.entries(stationPaths(today))) {
    dates[date] = { ...dates[date], stations };
  }
  for (const [date, overview] of Object.entries(overviewPaths(today))) {
    dates[date] = { ...dates[date], overview };
  }
  for (const day of olderDays(world)) {
    dates[day.date] = { ...listedAs(dates[day.like], day), ...dates[day.date] };
  }
  write(production, { dates });
  write(corrected);
  write(fixture, { fixture: true });
  writeJson(world, `${corrected.root}/ingest.json`, {
    generated,
    description: {
      en: 'Corrects the past days with measurements of the sample stations. Experimental.',
      de: 'Korrigiert die vergangenen Tage mit Messungen der Beispielstationen. Experimentell.',
      fr: '',
    },
    stations_through: advanceDay(today, -1),
  });
}
