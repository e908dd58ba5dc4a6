// A mapped ski tour in the tour view. Its line goes there as a recording, so that the ground cuts it into climbs and
// descents.
import { SITE_HOST } from '../../core/site.ts';
import { creditLine } from '../../extras/cards/card-parts.ts';
import type { DbTour } from '../../extras/db-tour.ts';
import { TG_ROOT, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { escXml } from '../../route/document/xml.ts';
import type { GraphTours } from './graph-tours.ts';
import type { TourAbout, TourExtras } from './tour-extras.ts';
import type { TourStage } from './tour-stage.ts';

/** Without times and heights. */
export function dbTourGpx({ name, line: { lon, lat } }: Pick<DbTour, 'name' | 'line'>): string {
  const points = lon.map((x, i) => `<trkpt lat="${lat[i].toFixed(6)}" lon="${x.toFixed(6)}"/>`);
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<gpx version="1.1" creator="${SITE_HOST}" xmlns="http://www.topografix.com/GPX/1/1">`,
    `<trk><name>${escXml(name)}</name><trkseg>${points.join('')}</trkseg></trk></gpx>`,
  ].join('\n');
}

export interface DbTours {
  /** True once the tour shows. */
  openDbTour(tour: DbTour): Promise<boolean>;
}

export const createDbTours = (
  root: string,
  { show }: TourStage,
  extras: TourExtras,
  { openGraphTourView }: GraphTours,
): DbTours => ({
  openDbTour(tour) {
    const { name: title, traverse, difficulty, c, graphId } = tour;
    const line = tour.line.lon.map((lon, i): LonLat => [lon, tour.line.lat[i]]);
    const folder = tourgraphRegion(regionOfLon(line[0][0])) ?? '';
    const source = { traverse, difficulty, credit: creditLine(tour.credit) };
    const about: TourAbout = {};
    const way = (downKey: string) => {
      if (graphId) void openGraphTourView(graphId, folder, { downKey, name: title });
    };
    return show({ title, source, about, way, ended: extras.ended }, async ({ isWanted }) => ({
      start: line[0],
      file: { name: `${title}.gpx`, text: dbTourGpx(tour) },
      options: { source },
      opening() {
        extras.read(about, { line, base: `${root}/${TG_ROOT}/${folder}/`, c, graphId, isWanted });
      },
    }));
  },
});
