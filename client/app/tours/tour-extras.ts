// Photos of a published tour. They show when they have come, and are read again when they could not be.
import { loadTourPage, summaryOf, type TourPage } from '../../tour/pages/tour-page.ts';
import { waysDown } from '../../tour/pages/ways-down.ts';
import { loadC2cPhotos, pagePhotos, photoSet } from '../../tour/photos/photo-set.ts';
import type { DataRoots, ShellContext } from '../shell-context.ts';
import type { Patient } from './tour-stage.ts';
import type { TourOnShow } from './tour-view.ts';
import { type ReadFile, untilWhole } from './whole-read.ts';

type About = NonNullable<TourOnShow['about']>;
/** Filled while the tour is on show. */
export type TourAbout = { -readonly [Member in keyof About]: About[Member] };

export interface ToldTour {
  /** The network's folder, with a slash at its end. */
  readonly base: string;
  readonly isWanted: Patient['isWanted'];
  /** Of a tour that was opened from it. */
  readonly page?: TourPage;
  /** Its ids at Camptocamp and in the network. */
  readonly c?: number | null;
  readonly graphId?: string | null;
}

export interface TourExtras {
  /** Into `about`, as it comes. */
  read(about: TourAbout, tour: ToldTour): void;
}

export function createTourExtras(
  { runtime, roots }: Pick<ShellContext, 'runtime'> & { roots: Pick<DataRoots, 'SITE'> },
  changed: () => void,
  readFile?: ReadFile,
): TourExtras {
  async function readPhotos(
    about: TourAbout,
    { base, page: ownPage, c, graphId, isWanted }: ToldTour,
    fetchJSON: ReadFile,
  ): Promise<void> {
    const [page, own] = await Promise.all([
      ownPage ?? loadTourPage(graphId, fetchJSON, base),
      c ? loadC2cPhotos(c, (path) => fetchJSON(`${roots.SITE}/${path}`)) : [],
    ]);
    if (!isWanted()) return;
    if (page && !ownPage) {
      const { list, defaultKey } = waysDown(page);
      Object.assign(about, { ways: { list, selected: defaultKey }, summary: summaryOf(page) });
      changed();
    }
    const photos = own.length ? own : pagePhotos(page ?? {});
    const found = await photoSet({ own: photos, placeId: page?.dest, base, fetchJSON });
    if (!isWanted()) return;
    about.photos = found;
    changed();
  }

  return {
    read(about, tour) {
      if (about.photos) return;
      const photos = (fetchJSON: ReadFile) => readPhotos(about, tour, fetchJSON);
      const patience = { clock: runtime, isWanted: tour.isWanted };
      untilWhole(photos, patience, readFile).catch(() => {}); // nobody waits for them any more
    },
  };
}
