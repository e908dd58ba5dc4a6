// A mapped ski tour in the tour view. All that is known of it is its line.
import { isRecord } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { addressOf } from '../../core/published.ts';
import { creditLine } from '../../extras/cards/card-parts.ts';
import { type DbTour, dbTour } from '../../extras/db-tour.ts';
import { TG_ROOT, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import { idsIn } from '../../extras/lines/tour-layer.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { tileKey } from '../../geo/overlay-tiles.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { tourInTile } from '../search/older-tours.ts';
import type { GraphTours } from './graph-tours.ts';
import type { TourAbout, TourExtras } from './tour-extras.ts';
import { type OlderTourLink, writeTourLink } from './tour-link.ts';
import {
  type OthersTourOptions,
  type Patient,
  type ReadTour,
  TourRefusal,
  type TourStage,
} from './tour-stage.ts';
import type { OpenTour } from './tour-view.ts';

/** Both answer false when it can't be shown. */
export interface DbTours {
  openReadTour(tour: DbTour): Promise<boolean>;
  openOlderTour(link: OlderTourLink, options?: OthersTourOptions): Promise<boolean>;
}

/**
 * Builds the link from the line's first point, so a tour that is already read gets the same kind
 * of address as one opened by link.
 */
function linkOf({ run, line }: DbTour): OlderTourLink {
  const [lon = 0] = line.lon;
  const [lat = 0] = line.lat;
  return { region: regionOfLon(lon), tile: tileKey(lon, lat), run };
}

/**
 * Both ways of opening differ just in how they get the tour. Either one goes through open, which
 * shows a bare tour first and lets present fill it in once it is read.
 */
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
    // One object goes to the tour and to extras.read, so what is put into it later needs no second
    // handing over.
    const about: TourAbout = {};
    const credit = new DocumentFragment();
    // Spread into a list first, because childNodes is live and shrinks while append moves its
    // nodes.
    credit.append(...creditLine(mapped.credit).childNodes);
    const source = { traverse, difficulty, credit };
    // Changes the tour in place, as the view already holds this very object; it has to come before
    // the rendering below.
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
        // Left until the tour opens. It gets isWanted along, to tell whether the reader still
        // waits for this tour.
        extras.read(about, { base: `${root}/${TG_ROOT}/${folder}/`, c, graphId, isWanted });
      },
    };
  }

  // Looks up the index first, then reads the matching tiles one after another and stops at the
  // first that has the run. Throws a TourRefusal if none has it.
  async function readOlder(
    { region, tile, run }: OlderTourLink,
    patient: Patient,
  ): Promise<DbTour> {
    const read = (file: string) => {
      const url = `${root}/${addressOf('overlay', 'tours', region, file)}`;
      return untilAnswered(() => fetchJSON(url, 'ski tours', { cache: 'no-cache' }), patient);
    };
    // An answer that is no record counts as an empty index, which has no tiles and so ends in the
    // refusal.
    const found = await read('index');
    const index = isRecord(found) ? found : {};
    const isListed = (list: Parameters<typeof idsIn>[1]) => idsIn(index, list).has(Number(run));
    // A denied run gets no tiles at all, so it is refused like one that does not exist. In the
    // loop, the dash added to both sides keeps keys whole: tile 7 matches 7 and 7-1, but not 70.
    const tiles = isListed('denied') ? [] : Object.keys(index.tiles ?? {});
    // A crowded tile is split, and its parts stand in the index under their own keys.
    for (const key of tiles.filter((each) => `${each}-`.startsWith(`${tile}-`))) {
      const tour = tourInTile(await read(key), run);
      if (tour) return dbTour(tour, { traverse: isListed('traverses') });
    }
    throw new TourRefusal(t('tour not found'));
  }

  function open(
    link: OlderTourLink,
    read: (patient: Patient) => Promise<DbTour>,
    { name: title = '', isPlaced }: OthersTourOptions,
  ): Promise<boolean> {
    const name = { kind: 'tour', id: writeTourLink(link) } as const;
    // The source stays null until present has run; an older tour opened without a name has an
    // empty title until then.
    const tour: OpenTour = { title, name, source: null };
    return show(tour, async (patient) => present(tour, await read(patient), patient), { isPlaced });
  }

  return {
    // Nothing is fetched here: the reader hands back the tour, whose name can stand as the title
    // at once.
    openReadTour: (tour) => open(linkOf(tour), async () => tour, { name: tour.name }),
    openOlderTour: (link, options = {}) =>
      open(link, (patient) => readOlder(link, patient), options),
  };
}
