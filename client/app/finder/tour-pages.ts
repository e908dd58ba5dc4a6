// The published page of a tour, with the steps of its way up by name.
import { isRecord } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import { loadOnce } from '../../core/load-once.ts';
import { TG_ROOT } from '../../extras/graph/graph-files.ts';
import type { FinderTour } from '../../finder/core/finder-tour.ts';
import { isLift, stepsOf, type WayUpStep } from '../../finder/page/way-steps.ts';
import type { FinderTourPage } from '../../finder/page/ways.ts';
import { hasKindLabel, kindLabel, kindOfId } from '../../finder/places/place-kind.ts';
import type { TourPlaces } from '../../finder/places/tour-places.ts';
import { loadTourChain } from '../../tour/chain/tour-chain.ts';
import { loadTourPage, type TourPage } from '../../tour/pages/tour-page.ts';
import { readWhole } from '../tours/whole-read.ts';

export function createTourPages({
  root,
  folderOf,
  places,
}: {
  /** The folder that holds `places/`. */
  readonly root: string;
  readonly folderOf: (region: string) => string | null;
  readonly places: Pick<TourPlaces, 'data'>;
}): (tour: FinderTour) => Promise<FinderTourPage | null> {
  const baseOf = (folder: string) => `${root}/${TG_ROOT}/${folder}/`;

  async function readChain(page: TourPage, folder: string) {
    const base = baseOf(folder);
    const rows = await (await places.data()).needGraphRows(folder);
    const chain = await readWhole(async (fetchJSON) => {
      const index = await fetchJSON(`${base}index.json`).catch(() => null);
      return loadTourChain(page, {
        ...{ fetchJSON, base, index: isRecord(index) ? index : null },
        placeAt: (id) => rows?.places.get(id) ?? null,
      });
    });
    return { rows, chain };
  }
  type Read = Awaited<ReturnType<typeof readChain>>;

  const steps = ({ start }: TourPage, { rows, chain }: Read): WayUpStep[] =>
    stepsOf(chain.up, start, {
      nameOf: (id) => rows?.places.get(id)?.name ?? '',
      kindOf(id) {
        const kind = kindOfId(id);
        return t(hasKindLabel(kind) ? kindLabel(kind) : 'junction');
      },
    });

  return async ({ tid, region }) => {
    const folder = folderOf(region) ?? '';
    const page = await readWhole((fetchJSON) => loadTourPage(tid, fetchJSON, baseOf(folder)));
    if (!page || page.up?.some(isRecord)) return page;
    const chainOnce = loadOnce(() => readChain(page, folder));
    return {
      ...page,
      steps: async () => steps(page, await chainOnce()),
      async ways() {
        const { up, down } = (await chainOnce()).chain;
        return [...up, ...down].filter((way) => !isLift(way)).map(({ coords }) => coords);
      },
    };
  };
}
