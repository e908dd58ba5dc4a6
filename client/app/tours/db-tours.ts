// A mapped ski tour in the tour view. All that is known of it is its line.
import { creditLine } from '../../extras/cards/card-parts.ts';
import type { DbTour } from '../../extras/db-tour.ts';
import { TG_ROOT, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { GraphTours } from './graph-tours.ts';
import type { TourAbout, TourExtras } from './tour-extras.ts';
import type { Patient, ReadTour, TourStage } from './tour-stage.ts';
import type { OpenTour } from './tour-view.ts';

export interface DbTours {
  /** Under that name while its line is read. False when it can't be shown. */
  openReadTour(name: string, read: (patient: Patient) => Promise<DbTour>): Promise<boolean>;
}

export function createDbTours(
  root: string,
  { view, show }: TourStage,
  extras: TourExtras,
  { openGraphTourView }: GraphTours,
): DbTours {
  /** What the panel tells from now on, and the line for the map. */
  function present(tour: OpenTour, mapped: DbTour, { isWanted }: Patient): ReadTour {
    const { name: title, traverse, difficulty, c, graphId } = mapped;
    const line = mapped.line.lon.map((lon, i): LonLat => [lon, mapped.line.lat[i]]);
    const folder = tourgraphRegion(regionOfLon(line[0][0])) ?? '';
    const about: TourAbout = {};
    const credit = new DocumentFragment();
    credit.append(...creditLine(mapped.credit).childNodes);
    const source = { traverse, difficulty, credit };
    Object.assign(tour, { title, source, about });
    tour.way = (downKey) => {
      if (graphId) void openGraphTourView(graphId, folder, { downKey, name: title });
    };
    view.renderTourView();
    return {
      start: line[0],
      document: (editor) => editor.tourOfLine(title, mapped.line),
      source,
      opening() {
        extras.read(about, { line, base: `${root}/${TG_ROOT}/${folder}/`, c, graphId, isWanted });
      },
    };
  }

  return {
    async openReadTour(title, read) {
      const tour: OpenTour = { title, source: null, ended: extras.ended };
      const outcome = await show(tour, async (patient) =>
        present(tour, await read(patient), patient),
      );
      return outcome !== 'failed';
    },
  };
}
