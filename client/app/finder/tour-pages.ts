// The published page of a tour, with the steps of its way up by name.
import { isRecord } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import { loadOnce } from '../../core/load-once.ts';
import { TG_ROOT } from '../../extras/graph/graph-files.ts';
import type { FinderTour } from '../../finder/core/finder-tour.ts';
import { isLift, stepsOf, type WayUpStep } from '../../finder/page/way-steps.ts';
import type { FinderTourPage } from '../../finder/page/ways.ts';
import type { GraphRows } from '../../finder/places/graph-rows.ts';
import { hasKindLabel, kindLabel, kindOfId } from '../../finder/places/place-kind.ts';
import type { TourPlaces } from '../../finder/places/tour-places.ts';
import { loadTourChain, type TourChain } from '../../tour/chain/tour-chain.ts';
import { loadTourPage, type TourPage } from '../../tour/pages/tour-page.ts';
import { type ReadFile, readWhole, worthTwoTries } from '../tours/whole-read.ts';

/**
 * Gives a reader that loads one tour's page and hangs two lazy methods on it. Both share one
 * chain, so the connections are not read before one of the methods is called.
 */
export function createTourPages({
  root,
  folderOf,
  places,
  readFile,
}: {
  /** The folder that holds `places/`. */
  readonly root: string;
  readonly folderOf: (region: string) => string | null;
  readonly places: Pick<TourPlaces, 'data'>;
  readonly readFile?: ReadFile;
}): (tour: FinderTour) => Promise<FinderTourPage | null> {
  const baseOf = (folder: string) => `${root}/${TG_ROOT}/${folder}/`;

  const needRows = async (folder: string) => (await places.data()).needGraphRows(folder);

  /** Places tell where a tour's connections lie: without them, all files are looked through. */
  async function readChain(
    page: TourPage,
    folder: string,
    readRows: () => Promise<GraphRows | null | undefined>,
  ): Promise<TourChain> {
    const base = baseOf(folder);
    const rows = await readRows();
    return readWhole(async (fetchJSON) => {
      // A failed read of the index becomes null here, so loadTourChain still runs, only without an
      // index.
      const index = await fetchJSON(`${base}index.json`).catch(() => null);
      return loadTourChain(page, {
        fetchJSON,
        base,
        index: isRecord(index) ? index : null,
        placeAt: (id) => rows?.places.get(id) ?? null,
      });
    }, readFile);
  }

  // A place without a row gets an empty name, while its kind comes from the id alone. A kind that
  // has no label is called a junction.
  const steps = ({ start }: TourPage, { up }: TourChain, rows: GraphRows | null): WayUpStep[] =>
    stepsOf(up, start, {
      nameOf: (id) => rows?.places.get(id)?.name ?? '',
      kindOf(id) {
        const kind = kindOfId(id);
        return t(hasKindLabel(kind) ? kindLabel(kind) : 'junction');
      },
    });

  return async ({ tid, region }) => {
    const folder = folderOf(region) ?? '';
    const page = await readWhole(
      (fetchJSON) => loadTourPage(tid, fetchJSON, baseOf(folder)),
      readFile,
    );
    // A page whose way up already holds records is handed back as it is. Numbers, such as the
    // test's up: [1], still have to be looked up through the chain.
    if (!page || page.up?.some(isRecord)) return page;
    // Made outside the loadOnce callback, so the tries are counted across calls of ways(): in the
    // test the first call rejects and the second goes on without rows.
    const readRows = worthTwoTries(() => needRows(folder));
    const chainOnce = loadOnce(() => readChain(page, folder, readRows));
    return {
      ...page,
      async steps() {
        // Asks needRows and not the lenient readRows: steps without names are of no use, so a
        // failed load rejects here.
        const rows = await needRows(folder);
        return steps(page, await chainOnce(), rows);
      },
      async ways() {
        const { up, down } = await chainOnce();
        // The way up comes before the way down, and lifts drop out of both.
        return [...up, ...down].filter((way) => !isLift(way)).map(({ coords }) => coords);
      },
    };
  };
}
