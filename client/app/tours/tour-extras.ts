// What is told of a published tour beside its route: photos, and the hazards that it runs into. Each shows when it has
// come, and is read again when it could not be.
import {
  boxOfLine,
  hazardsCrossed,
  loadHazardTiles,
  tilesForBox,
} from '../../extras/graph/crossed-hazards.ts';
import type { Overlays } from '../../extras/overlays.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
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
  readonly line: readonly LonLat[];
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
  /** The tour is no longer on show. */
  ended(): void;
}

export function createTourExtras(
  { runtime, roots }: Pick<ShellContext, 'runtime'> & { roots: Pick<DataRoots, 'SITE'> },
  onMap: Overlays['hazards'],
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

  async function readHazards(
    about: TourAbout,
    { base, line, isWanted }: ToldTour,
    fetchJSON: ReadFile,
  ): Promise<void> {
    const box = boxOfLine(line);
    if (!box) return;
    if (!tilesForBox(box).length) {
      about.areHazardsUnread = true; // it reaches too far for any to be asked for
      changed();
      return;
    }
    const crossed = hazardsCrossed(await loadHazardTiles(box, fetchJSON, base), line);
    if (!isWanted()) return;
    about.hazards = crossed.map(({ id, kind = '', label, quote, credit }) => ({
      id,
      kind,
      label,
      quote,
      credit,
    }));
    about.areHazardsUnread = false;
    if (crossed.length) {
      onMap.showHazardsFor(
        box,
        crossed.map(({ id }) => id),
      );
    } else onMap.hideHazards();
    changed();
  }

  return {
    ended: onMap.hideHazards,

    read(about, tour) {
      const patience = { clock: runtime, isWanted: tour.isWanted };
      const left = () => {}; // nobody waits for them any more
      if (!about.photos) {
        const photos = (fetchJSON: ReadFile) => readPhotos(about, tour, fetchJSON);
        untilWhole(photos, patience, readFile).catch(left);
      }
      const hazards = (fetchJSON: ReadFile) => readHazards(about, tour, fetchJSON);
      const failed = () => {
        about.areHazardsUnread = true;
        changed();
      };
      untilWhole(hazards, { ...patience, failed }, readFile).catch(left);
    },
  };
}
